// Hints: each is shown once on a device, when its setter finds that its moment has come. Main thread only.
#pragma once
#include "core/systems/DrovSystem.h"
#include "data/ui/Guidance.h"

namespace Drovix::UI {

/// Unless a touch screen is in use: the translation of the term with "Keys" after it, if there is one.
std::string TextForControlsInUse(const LocalizedString& p_term);

}

namespace Drovix::UI::Hints {

namespace HintsUtil {

bool IsAlreadySeen(EHintType p_type);
/// It counts as seen from now on.
void CheckHint(EHintType p_type);
void ResetHintsSeen();

/// Of type None when the configuration has none.
HintSettings GetSettings(Contexts& p_client, EHintType p_type);
/// Shows it now, or after its delay. The overlay has no hint.
void SetupHint(Contexts& p_client, UIEntity& p_overlay, EHintType p_type);

/// The hints overlay while it holds a hint of that type, else null.
UIEntity* OverlayWith(UIContext& p_ui, EHintType p_type);
/// Its player does what it says, and has understood it: also when it still waits for its delay.
void Acknowledge(UIContext& p_ui, EHintType p_type);

}

class AHintSetter : public DrovSystem {
public:
    virtual ~AHintSetter() = default;
    void Initialize();
    void Execute();

protected:
    /// The flag on the overlay says that the hint had its turn in this run of the program.
    template <class TShown>
    AHintSetter(EHintType p_type, TShown)
        : m_type(p_type),
          m_wasShown([](const UIEntity& p_overlay) { return p_overlay.Is<TShown>(); }),
          m_setHintFlag([](UIEntity& p_overlay, bool p_isSet) { p_overlay.Set<TShown>(p_isSet); }) {}

    virtual bool ShouldShowHint(const GameEntity& p_localPlayer) const = 0;

private:
    void DropWaiting(UIEntity& p_overlay);

    const EHintType m_type;
    bool (*const m_wasShown)(const UIEntity&);
    void (*const m_setHintFlag)(UIEntity&, bool);
    bool m_isKnownAsSeen = false;  // while its moment lasts: the answer lies in a file
    GroupOf<In::UI> m_loading, m_waiting;
};

class AHintHighlighter : public DrovSystem {
public:
    explicit AHintHighlighter(EHintType p_type) : m_type(p_type) {}
    virtual ~AHintHighlighter() = default;
    void Execute();

private:
    /// What the hint is about; null while that is not there.
    virtual UIEntity* TargetEntity() const = 0;

    const EHintType m_type;
};

}
