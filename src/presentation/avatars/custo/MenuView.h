// The base of the views of the customization menu. They all sit on its root.
#pragma once
#include "data/avatars/AvatarCustomization.h"
#include "engine/Loop.h"
#include "engine/Routine.h"
#include "engine/tweens/Tweens.h"
#include "presentation/ui/widgets/ScreenView.h"

namespace Drovix::Avatars::Custo::UI {

template <class TBase>
class AMenuView : public Drovix::UI::ScreenView<TBase> {
protected:
    /// The action is called until the view is unlinked. When the menu opens again, the view subscribes again.
    void OnClickOf(Engine::Object& p_button, std::function<void()> p_action) {
        this->WhileLinked(PartOf<Drovix::UI::DrovButtonBase>(p_button, ".").OnClick.Subscribe(std::move(p_action)));
    }
    void OnClickOf(std::string_view p_button, std::function<void()> p_action) {
        OnClickOf(PartOf<Drovix::UI::DrovButtonBase>(this->Owner(), p_button).Owner(), std::move(p_action));
    }
    /// Another view of the menu.
    template <class T>
    T& Beside() const {
        return PartOf<T>(this->Owner(), ".");
    }
    /// Runs one routine at a time. It ends when the view is unlinked.
    void Run(Engine::Routine p_routine) { m_routine.Start(std::move(p_routine)); }

private:
    Views::LinkedRoutine m_routine{*this};
};

using ACustoMenuView = AMenuView<ViewOf<UIEntity>>;
using ACustoCategoryView = AMenuView<ViewOf<UIEntity, CustoCategory>>;

/// Makes an active copy of a pattern, which is an inactive element of the screen. The copy becomes the last of its
/// siblings.
inline Engine::Object& CopyOf(const Engine::Object& p_pattern, std::string p_name) {
    Engine::Object& copy = p_pattern.Clone(p_pattern.Parent(), std::move(p_name));
    copy.SetActive(true);
    return copy;
}

/// An item of a grid that can be chosen. It pops up when it is shown, and wobbles when it is chosen.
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
        m_frame->SetAlpha(p_isSelected ? 1 : 0);
        if (std::exchange(m_selected, p_isSelected) || !p_isSelected || m_tween.IsActive()) return;
        m_tween = Engine::PunchScale(Owner(), ONE * 0.12f, 0.3f);
    }

private:
    Part<Engine::CanvasGroup> m_frame{*this, "Selected"};
    bool m_selected = false;
    Engine::RunningTween m_tween;
};

}
