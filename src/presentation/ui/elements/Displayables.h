// Systems show and hide an element by its Displayable; its view makes a transition of that.
#pragma once
#include "core/views/ObjectView.h"
#include "data/ui/Elements.h"
#include "engine/Routine.h"

namespace Drovix::UI {

inline bool IsDisplayed(const UIEntity* p_element) {
    return p_element && p_element->Has<Displayable>() && p_element->Get<Displayable>().IsVisible;
}

/// No event when it is so already.
inline void SetDisplayed(UIEntity& p_element, bool p_isVisible) {
    if (IsDisplayed(&p_element) != p_isVisible) p_element.Replace<Displayable>({p_isVisible});
}

/// Or the map, which fills the screen as a menu does.
bool IsMenuOpen(UIContext& p_ui);

/// Beside a DisplayableView: how its object comes and goes.
class DisplayBehaviour : public Engine::Component {
public:
    virtual Engine::Routine Transition(bool p_toVisible) = 0;

    /// For a view that drives it without a DisplayableView. Each ends the one before.
    void Show() { Start(true); }
    void Hide() { Start(false); }

private:
    void Start(bool p_toVisible);
    void OnDestroy() final { m_visibilityCoroutine.Stop(); }

    Engine::RunningRoutine m_visibilityCoroutine;
};

/// Switches the canvas of its object, or else its canvas group. That takes fingers once it is all there, and until it
/// is all gone.
class DisplayableView : public Views::ReactiveObjectView<UIEntity, Displayable> {
public:
    /// Also on its way there.
    bool IsVisibleSelf() const { return m_isVisible; }
    void SetVisibility(bool p_isVisible);

protected:
    void OnAwake() override;
    void OnChanged(UIEntity&, const Displayable& p_displayable) override { SetVisibility(p_displayable.IsVisible); }
    /// As it was authored, at once.
    void OnUnlinked() override;

private:
    Engine::Routine Change(bool p_toVisible);
    void Display(bool p_isVisible);

    Engine::RunningRoutine m_visibilityCoroutine;
    bool m_showByDefault = false, m_isVisible = false;
};

}
