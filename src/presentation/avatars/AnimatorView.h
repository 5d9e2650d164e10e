// Views that pass a component to the CharacterAnimator of their object. Main thread only.
//
//     class AvatarPoseView final : public AnimatorView<AvatarPose> {
//         void Show(CharacterAnimator& p_animator, const AvatarPose* p_pose) override { ... }
//     };
#pragma once
#include "presentation/avatars/CharacterAnimator.h"
#include "presentation/ui/widgets/View.h"

namespace Drovix::Animations {

/// The animator from the object's IAnimatorContainer. Null when there is none, and until the avatar is loaded.
inline CharacterAnimator* AnimatorOf(const Engine::Object& p_object) {
    auto* container = p_object.Find<IAnimatorContainer>();
    return container ? container->GetCharacterAnimator() : nullptr;
}

/// Avatars are loaded late, so this also shows the present value when the animator appears.
template <class T>
class AnimatorView : public ViewOf<GameEntity, T> {
protected:
    /// p_value is null when the entity doesn't have the component.
    virtual void Show(CharacterAnimator& p_animator, const T* p_value) = 0;

    void OnChanged(GameEntity&, const T&) final { RefreshPresent(); }
    void OnRemoved(GameEntity&, Removed<T>) { RefreshPresent(); }

private:
    void OnAwake() final {
        if (m_container) m_container->OnAnimatorSet.Always(this, &AnimatorView::Refresh);
    }
    void RefreshPresent() {
        if (m_container) Refresh(m_container->GetCharacterAnimator());
    }
    void Refresh(CharacterAnimator* p_animator) {
        if (!p_animator || !this->IsLinked()) return;
        const Shared<T> value = this->Entity().template TryShare<T>();
        Show(*p_animator, value ? &*value : nullptr);
    }

    OptionalPart<IAnimatorContainer> m_container{*this};
};

}
