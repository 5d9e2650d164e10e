// Systems show and hide an element through its Displayable. The element's view turns that into a transition.
#pragma once
#include "data/ui/Elements.h"
#include "engine/Routine.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Layout.h"
#include "presentation/ui/widgets/View.h"

namespace Drovix::UI {

inline bool IsDisplayed(const UIEntity* p_element) {
    return p_element && p_element->GetOrDefault<Displayable>().IsVisible;
}

/// There is no event when the value is the same already.
inline void SetDisplayed(UIEntity& p_element, bool p_isVisible) {
    if (IsDisplayed(&p_element) != p_isVisible) p_element.Replace<Displayable>({p_isVisible});
}

/// True also for the map, which fills the screen like a menu.
bool IsMenuOpen(UIContext& p_ui);

/// Stands on the object of a DisplayableView. It animates how the object appears and disappears.
class DisplayBehaviour : public Engine::Component {
public:
    virtual Engine::Routine Transition(bool p_toVisible) = 0;

    /// For views that use it without a DisplayableView. Each call ends the animation before it.
    void Show() { Start(true); }
    void Hide() { Start(false); }

private:
    void Start(bool p_toVisible);

    Engine::RunningRoutine m_visibilityCoroutine;
};

/// Switches the canvas of its object on and off, or else its canvas group. The group reacts to fingers from the end of
/// its appearance until it is completely gone.
class DisplayableView : public ViewOf<UIEntity, Displayable> {
public:
    /// True also while the element is still appearing.
    bool IsVisibleSelf() const { return m_isVisible; }
    void SetVisibility(bool p_isVisible);

protected:
    void OnAwake() override;
    void OnChanged(UIEntity&, const Displayable& p_displayable) override { SetVisibility(p_displayable.IsVisible); }
    /// Restores the authored state at once.
    void OnUnlinked() override;

private:
    Engine::Routine Change(bool p_toVisible);
    void Display(bool p_isVisible);

    OptionalPart<DisplayBehaviour> m_behaviour{*this};
    OptionalPart<Engine::LayoutElement> m_element{*this};
    Views::LinkedRoutine m_visibilityCoroutine{*this};
    bool m_showByDefault = false, m_isVisible = false;
};

}
