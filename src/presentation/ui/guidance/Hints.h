// Hints. Each is shown once on a device, when its setter decides that the moment is right. Main thread only.
#pragma once
#include "core/systems/DrovSystem.h"
#include "data/ui/Guidance.h"
#include "engine/input/Input.h"

namespace Drovix::UI {

/// Without a touch screen, this is the term with "Keys" at its end, if that has a translation.
LocalizedString TermForControlsInUse(const LocalizedString& p_term);
std::string TextForControlsInUse(const LocalizedString& p_term);

/// Tells a view to write such a text again: the player has changed between keys and fingers, or to another keyboard.
class ControlsInUse {
public:
    /// Call it in each frame.
    bool HaveChanged() {
        const bool isTouched = Engine::Input::IsTouchScreenInUse();
        const bool isOtherKeyboard = std::exchange(m_isOtherKeyboard, false);
        return std::exchange(m_isTouched, isTouched) != isTouched || isOtherKeyboard;
    }

private:
    JSubscription m_keyboard = Engine::Input::OnKeyboardChanged.Subscribe([this] { m_isOtherKeyboard = true; });
    bool m_isTouched = Engine::Input::IsTouchScreenInUse(), m_isOtherKeyboard = false;
};

}

namespace Drovix::UI::Hints {

namespace HintsUtil {

bool IsAlreadySeen(EHintType p_type);
/// The hint counts as seen from now on.
void CheckHint(EHintType p_type);
void ResetHintsSeen();

/// The settings have the type None when the configuration doesn't have the hint.
HintSettings GetSettings(Contexts& p_client, EHintType p_type);
/// Shows the hint now, or after its delay. The overlay must not have a hint already.
void SetupHint(Contexts& p_client, UIEntity& p_overlay, EHintType p_type);

/// The hints overlay while it holds a hint of that type, else null.
UIEntity* OverlayWith(UIContext& p_ui, EHintType p_type);
/// Call it when the player does what the hint says. It also works while the hint still waits for its delay.
void Acknowledge(UIContext& p_ui, EHintType p_type);

}

class AHintSetter : public DrovSystem {
public:
    virtual ~AHintSetter() = default;
    void Initialize();
    void Execute();

protected:
    /// TShown is the flag on the overlay which says that this run of the program needs the hint no more.
    template <class TShown>
    AHintSetter(EHintType p_type, TShown)
        : m_type(p_type),
          m_isDone([](const UIEntity& p_overlay) { return p_overlay.Is<TShown>(); }),
          m_setDone([](UIEntity& p_overlay, bool p_isDone) { p_overlay.Set<TShown>(p_isDone); }) {}

    /// True when the moment for the hint has come. It is asked only while the advice is good.
    virtual bool ShouldShowHint(const GameEntity& p_localPlayer) const = 0;
    /// False while the player can't follow the advice, or while that would do harm. A hint that is on the screen goes
    /// then. It doesn't count as seen, and comes again.
    virtual bool IsGoodAdvice(const GameEntity& p_localPlayer) const = 0;

private:
    void TakeBack(UIEntity& p_overlay);

    const EHintType m_type;
    bool (*const m_isDone)(const UIEntity&);
    void (*const m_setDone)(UIEntity&, bool);
    GroupOf<In::UI> m_waiting;
};

class AHintHighlighter : public DrovSystem {
public:
    explicit AHintHighlighter(EHintType p_type) : m_type(p_type) {}
    virtual ~AHintHighlighter() = default;
    void Execute();

private:
    /// The element at which the hint points; null while it doesn't exist.
    virtual UIEntity* TargetEntity() const = 0;

    const EHintType m_type;
};

}
