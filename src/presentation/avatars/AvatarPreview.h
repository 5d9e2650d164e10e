// An avatar in a menu. Main thread only.
//
//     {"Name": "Preview", "Size": 420, "RawImage": {}, "AvatarPreview": {"TurnSpeed": 25}}
//     Engine::Named<AvatarPreview>(Owner(), "Preview").Show(Role(), player.Get<AvatarHolder>().Avatar);
#pragma once
#include "core/assets/AssetSlot.h"
#include "core/systems/Contexts.h"
#include "presentation/avatars/AvatarRenderer.h"

namespace Drovix::Avatars {

struct AvatarPreviewSettings {
    ObjectReference PreviewPrefab{"AvatarObject"};
    int32_t RenderTextureResolution = 512;
    float LookAtHeight = 0.98f, Distance = 3.9f, FieldOfView = 30;
    float TurnSpeed = 0;  ///< degrees a second
};
FIELDS(AvatarPreviewSettings, PreviewPrefab, RenderTextureResolution, LookAtHeight, Distance, FieldOfView, TurnSpeed)

/// Beside a square RawImage, which then shows what its camera sees of a stage far from all else, on nothing.
class AvatarPreview final : public Engine::ComponentWith<AvatarPreviewSettings> {
public:
    /// Over the role's default avatar, facing the viewer.
    void Show(Contexts& p_role, Avatar p_avatar);
    /// Takes the stage away: its camera draws in every frame, also while a canvas group hides the menu.
    void Hide();
    void Turn(float p_degrees);
    /// Null until it is shown.
    AvatarRenderer* Renderer() const { return m_renderer.Get(); }

private:
    void OnAwake() override;
    void OnUpdate() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnDestroy() override { Hide(); }
    void CreateStage(const Engine::Object& p_template);
    void FaceTheSun() const;

    Assets::AssetSlot m_template;
    Engine::Ref<Engine::Object> m_stage;
    Engine::Ref<AvatarRenderer> m_renderer;
};

}
