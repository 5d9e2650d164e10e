/*
 * Takes hints from the decision to show them to their removal. A setter marks itself as done on
 * the overlay and calls SetupHint, which puts a Hint on the overlay or makes a delay timer for
 * DelayedHintOpener. A shown hint with a length gets a second timer, marked with HintHighlighted,
 * with which TimedHintCloser ends it. HintChecked on the overlay means acknowledged, and a
 * RemoveHint input then empties the overlay. The overlay holds one hint at a time, so code that
 * acts on a certain hint compares its type first. Only the seen flags outlast the run of the
 * program.
 */
#include "presentation/ui/guidance/Hints.h"

#include "core/base/JDebug.h"
#include "core/device/KeyStore.h"
#include "core/life/Timers.h"
#include "core/localization/LocalizedText.h"
#include "core/localization/TermTable.h"
#include "core/math/EnumExt.h"
#include "core/systems/Scheduled.h"
#include "data/body/Players.h"
#include "data/cinematics/Cinematics.h"
#include "data/ui/Overlays.h"
#include "data/world/Episodes.h"
#include "engine/input/Input.h"
#include "net/commands/CommandHandler.h"
#include "net/inputs/InputService.h"
#include "presentation/ui/elements/Displayables.h"
#include "presentation/ui/elements/UISpawner.h"

namespace Drovix::UI {

LocalizedString TermForControlsInUse(const LocalizedString& p_term) {
    // This has a term even when p_term has none, so it can be dereferenced below.
    const LocalizedString forKeys{p_term.Term.value_or("") + "Keys"};
    // Translate gives back the term itself when the table has no entry for it. A result equal to
    // the term therefore means that there is no text for keys.
    const bool isForKeys =
        !Engine::Input::IsTouchScreenInUse() && Localization::TermTable::Translate(forKeys) != *forKeys.Term;
    return isForKeys ? forKeys : p_term;
}

std::string TextForControlsInUse(const LocalizedString& p_term) {
    return Localization::LocalizedTextProvider::WithTerm(TermForControlsInUse(p_term)).GetText();
}

}

namespace Drovix::UI::Hints {

using Cinematics::CinematicRef;
using Hints::Inputs::RemoveHint;
using Players::LocalPlayer;
using Times::Timer;
using Times::TimerFinished;

namespace HintsUtil {

/// The flag has no cache, because signing out deletes the keys.
static KeyChainBool SeenFlag(EHintType p_type) {
    // The name of the enum value is part of the key, as in HintPrefLowLife. Renaming a value would
    // make players see its hint again.
    const std::string key = "HintPref" + std::string(NameOf(p_type));
    KeyChainBool flag(key, false, false);
    // Older versions of the game stored the flag here.
    if (SettingsStore::GetInt(key) == 1) {
        // Written to the new place before the old key goes, so a stop between the two steps loses
        // nothing.
        flag.SetValue(true);
        SettingsStore::DeleteKey(key);
    }
    return flag;
}

bool IsAlreadySeen(EHintType p_type) { return SeenFlag(p_type).Value(); }
void CheckHint(EHintType p_type) { SeenFlag(p_type).SetValue(true); }
void ResetHintsSeen() {
    // SeenFlag moves an old entry over before false is written, so the old value can't come back
    // later. The setters' own flags on the overlay stay as they are.
    for (const EHintType type : EnumExt::Values<EHintType>()) SeenFlag(type).SetValue(false);
}

HintSettings GetSettings(Contexts& p_client, EHintType p_type) {
    if (const auto* config = p_client.config.TryUnique<HintsConfigComponent>())
        for (const HintSettings& settings : config->HintsSettings)
            if (settings.HintType == p_type) return settings;
    return {};
}

// The Hint on a timer carries only the type; the text is looked up when it is needed. Without
// HintHighlighted the timer is a delay, with it the time on the screen. The systems below tell
// them apart by that alone.
static UIEntity& CreateTimer(Contexts& p_client, EHintType p_type, Times::Duration p_length) {
    UIEntity& timer = p_client.uI.CreateEntity();
    timer.Add<Timer>({TimeHelpers::Now(p_client), p_length});
    timer.Add<Hint>({p_type, {}});
    return timer;
}

static void ShowHint(Contexts& p_client, const HintSettings& p_settings, UIEntity& p_overlay) {
    const auto& [type, term, delay, length] = p_settings;
    if (type == EHintType::None) return JDebug::LogError("No hint settings for hint None");
    p_overlay.Add<Hint>({type, term});
    // With a length below one tick there is no closing timer, and the hint stays until something
    // acknowledges or removes it.
    if (length.Ticks >= 1) CreateTimer(p_client, type, length).Add<HintHighlighted>({type});
}

void SetupHint(Contexts& p_client, UIEntity& p_overlay, EHintType p_type) {
    const HintSettings settings = GetSettings(p_client, p_type);
    if (settings.HintDelayDuration.Ticks < 1) return ShowHint(p_client, settings, p_overlay);
    CreateTimer(p_client, p_type, settings.HintDelayDuration);
}

UIEntity* OverlayWith(UIContext& p_ui, EHintType p_type) {
    UIEntity* overlay = p_ui.UniqueEntity<HintsOverlay>();
    return overlay && overlay->Has<Hint>() && overlay->Get<Hint>().HintType == p_type ? overlay : nullptr;
}

void Acknowledge(UIContext& p_ui, EHintType p_type) {
    // Setting the flag is enough here, because HintCheckedView stores the hint as seen and sends
    // its removal.
    if (UIEntity* overlay = OverlayWith(p_ui, p_type)) return (void)overlay->Set<HintChecked>(true);
    for (UIEntity& timer : p_ui.GetGroup(AllOf<Hint, Timer>())) {
        if (timer.Get<Hint>().HintType != p_type) continue;
        // A waiting hint has no view that would store it, so it is done here. With its timer gone
        // it never opens, and since the setter stays done, it isn't set up again.
        CheckHint(p_type);
        timer.Set<Destroyed>(true);
    }
}

}

void AHintSetter::Initialize() { m_waiting = UI().GetGroup(AllOf<Hint, Timer>().NoneOf<HintHighlighted>()); }

void AHintSetter::Execute() {
    UIEntity* overlay = UI().UniqueEntity<HintsOverlay>();
    const GameEntity* player = LocalPlayerOf(Game());
    if (!overlay || !player || IsLoadingScreenUp(UI())) return;
    // Comes before the tests for instructions and for done, so that a hint which has become wrong
    // goes even while an instruction is up.
    if (!IsGoodAdvice(*player)) return TakeBack(*overlay);
    const UIEntity* instructions = UI().UniqueEntity<Instructions::InstructionsOverlay>();
    if (instructions && instructions->Has<Instructions::Instruction>()) return;
    // Another hint on the overlay only postpones this one: the flag isn't set yet, so the next run
    // asks again.
    if (m_isDone(*overlay) || overlay->Has<Hint>() || !ShouldShowHint(*player)) return;
    m_setDone(*overlay, true);  // also for a hint that was seen in an earlier run: the answer is in a file
    if (!HintsUtil::IsAlreadySeen(m_type)) HintsUtil::SetupHint(Role(), *overlay, m_type);
}

void AHintSetter::TakeBack(UIEntity& p_overlay) {
    if (!m_isDone(p_overlay)) return;
    // An acknowledged hint is left alone. It has counted as seen and goes by itself after its
    // short wait.
    const bool isShown = HintsUtil::OverlayWith(UI(), m_type) && !p_overlay.Is<HintChecked>();
    if (isShown) CreateInput<RemoveHint>(Role(), {m_type});
    bool isWaiting = false;
    for (UIEntity& timer : m_waiting) {
        if (timer.Get<Hint>().HintType != m_type) continue;
        timer.Set<Destroyed>(true);
        isWaiting = true;
    }
    // Only a hint that was really withdrawn may come again. Without this condition, one that was
    // seen or acknowledged would be tried anew each time the advice turns good.
    if (isShown || isWaiting) m_setDone(p_overlay, false);
}

void AHintHighlighter::Execute() {
    UIEntity* target = TargetEntity();
    if (!target || !Game().Is<LocalPlayer>()) return;
    const UIEntity* overlay = HintsUtil::OverlayWith(UI(), m_type);
    const bool isActive = overlay && !overlay->Is<HintChecked>();
    const auto* highlighted = target->TryGet<HintHighlighted>();
    // An element has room for one mark. If it still carries another hint's, this one waits until
    // the other highlighter has removed it.
    if (!highlighted && isActive) target->Add<HintHighlighted>({m_type});
    if (highlighted && highlighted->HintType == m_type && !isActive) target->Remove<HintHighlighted>();
}

/// This command does nothing, because every hint has its own setter on the client, and needs no server.
struct ServerShowHintHandler : CommandHandler<ShowHint> {
    void Handle(const ShowHint&, const Command&) override {}
};

struct ServerCheckHintHandler : CommandHandler<CheckHint> {
    void Handle(const CheckHint& p_check, const Command&) override {
        if (UIEntity* overlay = HintsUtil::OverlayWith(UI(), p_check.HintType)) overlay->Set<HintChecked>(true);
    }
};

struct HintsOverlayCreator final : UISpawner<&OverlayConfigComponent::Hints> {};

struct DelayedHintOpener : DrovSystem {
    // Destroyed is excluded because a timer that was opened, acknowledged or taken back may still
    // exist for a while, and must not open its hint.
    static constexpr auto Whom = AllOf<Hint, Timer, TimerFinished>().NoneOf<HintHighlighted, Destroyed>();
    void UpdateAll(UIEntities p_due) {
        UIEntity* overlay = UI().UniqueEntity<HintsOverlay>();
        // Of several finished timers, one opens per run. The others stay finished and wait here
        // until the overlay is free.
        if (!overlay || overlay->Has<Hint>()) return;
        HintsUtil::ShowHint(Role(), HintsUtil::GetSettings(Role(), p_due.front()->Get<Hint>().HintType), *overlay);
        p_due.front()->Set<Destroyed>(true);
    }
};

struct TimedHintCloser : DrovSystem {
    // TimerFinished isn't required, because Update must also see running timers to restart them
    // behind a menu. With a length of ten seconds and a menu opened after four, the hint gets ten
    // full seconds once the menu has closed.
    static constexpr auto Whom = AllOf<Hint, Timer, HintHighlighted>();
    void Update(UIEntity& p_timer) {
        const EHintType type = p_timer.Get<Hint>().HintType;
        UIEntity* overlay = HintsUtil::OverlayWith(UI(), type);
        // Nobody can read it behind a menu, so its time begins after that.
        if (overlay && !IsDisplayed(overlay))
            return p_timer.Replace<Timer>({TimeHelpers::Now(Role()), p_timer.Get<Timer>().Duration});
        if (!p_timer.Is<TimerFinished>()) return;
        // Without the overlay's hint, it has already gone or given way to another. Then the timer
        // just ends and nothing counts as seen.
        if (overlay) {
            HintsUtil::CheckHint(type);
            overlay->Set<HintChecked>(true);
        }
        p_timer.Set<Destroyed>(true);
    }
};

struct RemoveHintHandler : CommandHandler<RemoveHint> {
    void Handle(const RemoveHint& p_remove, const Command&) override {
        UIEntity* overlay = HintsUtil::OverlayWith(UI(), p_remove.HintType);
        if (!overlay) return;
        overlay->Remove<Hint>();
        // Left set, it would make the next hint on this overlay start as acknowledged.
        overlay->Set<HintChecked>(false);
        // The hint may come again soon, and has its full time then.
        for (UIEntity& timer : UI().GetGroup(AllOf<Hint, Timer, HintHighlighted>()))
            if (timer.Get<Hint>().HintType == p_remove.HintType) timer.Set<Destroyed>(true);
    }
};

/// Removes a hint that doesn't fit any more. It doesn't count as seen.
struct AHintInterrupter : DrovSystem {
    void Update(GameEntity&) {
        const UIEntity* overlay = UI().UniqueEntity<HintsOverlay>();
        // Leaves the setter's flag on the overlay set. TakeBack is what clears it, when the advice
        // has turned bad.
        if (overlay && overlay->Has<Hint>()) CreateInput<RemoveHint>(Role(), {overlay->Get<Hint>().HintType});
    }
};
// Only for cinematics in the exploration. During others, the hint stays on the overlay and is
// merely hidden by HintsOverlayVisibilityUpdater.
struct HideHintsInCinematic : AHintInterrupter {
    static constexpr auto Whom = AllOf<LocalPlayer, Episodes::InExploration, CinematicRef>();
};
struct HideHintsAtEndOfSession : AHintInterrupter {
    static constexpr auto Whom = AllOf<LocalPlayer, Episodes::EpisodeGameOver>();
};

struct HintsOverlayVisibilityUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<HintsOverlay, Displayable>();
    // Update dereferences the local player without a test, and relies on this.
    bool IsReady() { return Game().Is<LocalPlayer>(); }
    void Update(UIEntity& p_overlay) {
        const bool isCovered = IsMenuOpen(UI()) || LocalPlayerOf(Game())->Has<CinematicRef>();
        // A covered hint keeps its place on the overlay. TimedHintCloser sees that it isn't
        // displayed and holds its time back.
        SetDisplayed(p_overlay, p_overlay.Has<Hint>() && !isCovered);
    }
};

}

SCHEDULED(UI::Hints::ServerShowHintHandler)
SCHEDULED(UI::Hints::ServerCheckHintHandler)
SCHEDULED(UI::Hints::HintsOverlayCreator)
SCHEDULED(UI::Hints::DelayedHintOpener)
SCHEDULED(UI::Hints::TimedHintCloser)
SCHEDULED(UI::Hints::RemoveHintHandler)
SCHEDULED(UI::Hints::HideHintsInCinematic)
SCHEDULED(UI::Hints::HideHintsAtEndOfSession)
SCHEDULED(UI::Hints::HintsOverlayVisibilityUpdater)
