// What the views of the customization menu share. They all sit on its root, and find their parts by name.
#pragma once
#include "data/avatars/AvatarCustomization.h"
#include "engine/Routine.h"
#include "engine/tweens/Tweens.h"
#include "presentation/ui/widgets/ScreenView.h"

namespace Drovix::Avatars::Custo::UI {

template <class TBase>
class AMenuView : public Drovix::UI::ScreenView<TBase> {
protected:
    using Drovix::UI::ScreenView<TBase>::OnClickOf;
    void OnClickOf(Engine::Object& p_button, std::function<void()> p_action) {
        Engine::Named<Drovix::UI::DrovButtonBase>(p_button, ".").OnClick += [this, p_action] {
            if (this->IsLinked()) p_action();
        };
    }
    /// Another view of the menu.
    template <class T>
    T& Beside() const {
        return this->template Part<T>(".");
    }
    /// One at a time. It ends with the link.
    void Run(Engine::Routine p_routine) {
        m_routine.Stop();
        m_routine = Engine::StartRoutine(std::move(p_routine));
    }

private:
    void OnUnlinked() final { m_routine.Stop(); }

    Engine::RunningRoutine m_routine;
};

using ACustoMenuView = AMenuView<Views::ObjectView<UIEntity>>;
using ACustoCategoryView = AMenuView<Views::ReactiveObjectView<UIEntity, CustoCategory>>;

/// An active copy of an element that stands inactive in the screen as a pattern, after its siblings.
inline Engine::Object& CopyOf(const Engine::Object& p_pattern, std::string p_name) {
    Engine::Object& copy = p_pattern.Clone(p_pattern.Parent(), std::move(p_name));
    copy.SetActive(true);
    return copy;
}

/// What can be chosen in a grid: pops in when it is shown, and wobbles when it is picked.
class AGridItem : public Engine::Component {
public:
    bool IsVisible() const { return Owner().IsActive(); }
    void ToggleVisible(bool p_isVisible) {
        if (p_isVisible == IsVisible()) return;
        Owner().SetActive(p_isVisible);
        m_tween.Kill();
        if (p_isVisible) m_tween = Engine::TweenScale(Owner(), ONE, 0.25f).From(Vector3{}).Ease(Engine::EEase::OutBack);
    }
    void ToggleSelect(bool p_isSelected) {
        Engine::Named<Engine::CanvasGroup>(Owner(), "Selected").SetAlpha(p_isSelected ? 1 : 0);
        if (std::exchange(m_selected, p_isSelected) || !p_isSelected || m_tween.IsActive()) return;
        m_tween = Engine::PunchScale(Owner(), ONE * 0.12f, 0.3f);
    }

private:
    bool m_selected = false;
    Engine::Tween m_tween;
};

}
