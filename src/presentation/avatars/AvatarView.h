// Shows the avatar of an entity, on an object of its own: "Avatar" as others see it, or "LocalPlayerAvatar", the arms
// below the first-person camera. Main thread only.
#pragma once
#include "core/assets/AssetSlot.h"
#include "core/views/SimplePool.h"
#include "presentation/avatars/AvatarRenderer.h"
#include "presentation/avatars/CharacterAnimator.h"
#include "presentation/rendering/NearEye.h"
#include "presentation/ui/widgets/View.h"

namespace Drovix::Avatars {

/// The avatar on which every player's avatar is based. Empty while the role has no configuration.
Avatar DefaultAvatar(Contexts& p_role);

struct AvatarViewSettings {
    ObjectReference AvatarRendererPrefab{"AvatarObject"};
    Vector3 FpsOffset{0, -1.6f, 0.2f};  ///< from the camera
};
FIELDS(AvatarViewSettings, AvatarRendererPrefab, FpsOffset)

/// The CharacterAnimator stays the same, but there is a new body after each change of the look, or between first and
/// third person. Props on the body must listen to the renderer's OnBodyClearing and OnBodyCreated.
class AvatarView final : public GameView<AvatarViewSettings, AvatarHolder, FirstPersonAvatar>,
                         public Animations::IAnimatorContainer {
public:
    /// Null when there is no local player, or when it isn't shown yet.
    static AvatarView* TryGetLocalAvatarView(GameContext& p_game);

    // Null until the entity has had an AvatarHolder.
    AvatarRenderer* Renderer() const { return m_renderer.Get(); }
    Animation::AvatarAnimator* Animator() const { return m_avatarAnimator.Get(); }
    Animations::CharacterAnimator* GetCharacterAnimator() override { return Animator(); }
    bool IsFirstPerson() const { return m_mode == EMode::FirstPerson; }

private:
    enum class EMode : uint8_t { Loading, External, FirstPerson };

    void OnChanged(GameEntity&, const AvatarHolder& p_holder) override;
    void OnRemoved(GameEntity&, Removed<AvatarHolder>) override {}
    void OnChanged(GameEntity&, const FirstPersonAvatar&) override { OnPersonChanged(); }
    void OnRemoved(GameEntity&, Removed<FirstPersonAvatar>) override { OnPersonChanged(); }
    void OnUpdate() override;

    void OnPersonChanged();
    void CreateAvatarObject(const Engine::Object& p_template);
    void Apply();
    void SetMode(EMode p_mode);
    void FollowCamera();
    bool IsInTheWay() const;

    Views::UntilUnlinked<Assets::AssetSlot> m_template{*this};
    Views::UntilUnlinked<SimplePool::KeptObject> m_avatar{*this};
    Engine::Ref<AvatarRenderer> m_renderer;
    Engine::Ref<Animation::AvatarAnimator> m_avatarAnimator;
    EMode m_mode = EMode::Loading;
    bool m_isOffStage = false;
    Rendering::NearEyeFade m_nearEye;
};

}
