// Views that pass a component on to the animator facade of their object. Main thread only.
//
//     class AvatarPoseView final : public AnimatorView<AvatarPose> {
//         void Show(CharacterAnimator& p_animator, const AvatarPose* p_pose) override { ... }
//     };
#pragma once
#include "core/views/ObjectView.h"
#include "presentation/avatars/CharacterAnimator.h"

namespace Drovix::Animations {

/// Of the IAnimatorContainer on that object. Null without one, and until its avatar has come.
inline CharacterAnimator* AnimatorOf(const Engine::Object& p_object) {
    auto* container = p_object.Find<IAnimatorContainer>();
    return container ? container->GetCharacterAnimator() : nullptr;
}

/// Avatars come late, so it also shows the present value when the facade does.
template <class T>
class AnimatorView : public Views::ReactiveObjectView<GameEntity, T> {
protected:
    /// Null when the entity has no such component.
    virtual void Show(CharacterAnimator& p_animator, const T* p_value) = 0;

    void OnChanged(GameEntity&, const T&) final { Refresh(AnimatorOf(this->Owner())); }
    void OnRemoved(GameEntity&, Removed<T>) { Refresh(AnimatorOf(this->Owner())); }

private:
    void OnAwake() final {
        if (auto* container = this->Owner().template Find<IAnimatorContainer>())
            container->OnAnimatorSet += {this, &AnimatorView::Refresh};
    }
    void Refresh(CharacterAnimator* p_animator) {
        if (!p_animator || !this->IsLinked()) return;
        const GameEntity& entity = this->Entity();
        const Shared<T> value = entity.Has<T>() ? entity.Share<T>() : Shared<T>();
        Show(*p_animator, value ? &*value : nullptr);
    }
};

}
