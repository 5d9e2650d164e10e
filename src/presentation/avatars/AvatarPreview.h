// An avatar in a menu. Main thread only.
//
//     {"Name": "Preview", "Size": 420, "RawImage": {}, "AvatarPreview": {"TurnSpeed": 25}}
//     PartOf<AvatarPreview>(Owner(), "Preview").Show(Role(), avatar);
#pragma once
#include "core/assets/AssetSlot.h"
#include "core/systems/Contexts.h"
#include "core/views/SimplePool.h"
#include "engine/render/Camera.h"
#include "engine/ui/Image.h"
#include "presentation/avatars/AvatarRenderer.h"

namespace Drovix::Avatars {

struct AvatarPreviewSettings {
    ObjectReference PreviewPrefab{"AvatarObject"};
    int32_t RenderTextureResolution = 512;
    float LookAtHeight = 0.98f, Distance = 3.9f, FieldOfView = 30;
    float TurnSpeed = 0;  ///< degrees a second
    Color Background;
};
FIELDS(AvatarPreviewSettings, PreviewPrefab, RenderTextureResolution, LookAtHeight, Distance, FieldOfView, TurnSpeed,
       Background)

/// Put it on an object with a square RawImage. The image then shows an avatar, on a transparent background if
/// none is set. The avatar stands on a stage far away from everything else, with a camera of its own.
class AvatarPreview final : public Engine::ComponentWith<AvatarPreviewSettings> {
public:
    /// Shows the avatar on top of the role's default avatar. It faces the viewer.
    void Show(Contexts& p_role, Avatar p_avatar);
    /// Shows the present avatar of a user, and nothing without one. Call it in each frame: it is cheap while the avatar
    /// stays the same.
    void Follow(Contexts& p_client, const Text& p_user);
    /// Removes the stage. Call it when the menu is hidden, because the stage's camera draws in every frame.
    void Hide();
    void Turn(float p_degrees);
    /// Null until an avatar is shown.
    AvatarRenderer* Renderer() const { return m_renderer.Get(); }

private:
    void OnAwake() override;
    void OnUpdate() override;
    void OnEnable() override;
    void OnDisable() override;
    Engine::Routine Load(Contexts& p_client, std::string p_user);
    void CreateStage(const Engine::Object& p_template);
    void FaceTheSun() const;

    Part<Engine::RawImage> m_image{*this};
    Assets::AssetSlot m_template;
    Text m_user;
    AnyComponent m_followed;  // the AvatarHolder of the user's player, if this client sees it
    Engine::RunningRoutine m_loading;
    SimplePool::KeptObject m_stage;
    Engine::Ref<AvatarRenderer> m_renderer;
    Engine::Ref<Engine::Camera> m_camera;
};

}
