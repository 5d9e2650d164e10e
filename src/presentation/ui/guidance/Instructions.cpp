// A card that explains a phase of the game for some seconds. Each match begins with one.
#include "core/life/Timers.h"
#include "core/systems/Scheduled.h"
#include "core/views/Listed.h"
#include "data/cinematics/Cinematics.h"
#include "data/combat/Health.h"
#include "data/ui/Overlays.h"
#include "data/world/Episodes.h"
#include "engine/tweens/AnimationSequence.h"
#include "gameplay/common/EpisodeUtil.h"
#include "net/commands/CommandHandler.h"
#include "presentation/audio/AudioManager.h"
#include "presentation/ui/elements/Displayables.h"
#include "presentation/ui/elements/UISpawner.h"
#include "presentation/ui/guidance/Hints.h"
#include "presentation/ui/widgets/ScreenView.h"

namespace Drovix::UI::Instructions {

using Episodes::InExploration;
using Episodes::InHQ;
using Players::LocalPlayer;
using Times::Timer;

// Puts one explanatory card on the screen and takes it away when its timer ends. A command leaves
// an Instruction on the unique overlay entity; InstructionDisplayer waits for its tick, starts the
// Timer and displays the overlay, and InstructionRemover clears it once the timer has finished.
// The view follows the two components separately: the Instruction sets the text, the Timer starts
// the animation and the sound. The introduction is sent from exploration, and the
// FirstInstructionShown flag holds back a second one until the player is in the HQ again.
static bool IsScreenFree(Contexts& p_client) {
    const GameEntity* player = LocalPlayerOf(p_client.game);
    return player && !player->Has<Cinematics::CinematicRef>() && !EpisodeUtil::IsMatchOver(*player) &&
           !IsMenuOpen(p_client.uI) && !IsLoadingScreenUp(p_client.uI);
}

struct InstructionOverlayCreator final : UISpawner<&OverlayConfigComponent::Instructions> {};

// The Timer has to go with the Instruction. InstructionDisplayer only adds a Timer where there is
// none, so one left behind would deny the next instruction its own start and duration. Both
// callers make sure that there is an Instruction to remove.
static void TakeAway(UIEntity& p_overlay) {
    Times::RemoveTimer(p_overlay);
    p_overlay.Remove<Instruction>();
    SetDisplayed(p_overlay, false);
}

/// Shows the first instruction of a tick, unless one is already on the screen.
struct CommandInstructionHandler : CommandHandler<Instruction> {
    bool IsReady() override {
        m_isFirstOfTick = true;  // asked once a tick, before its commands
        return true;
    }
    void Handle(const Instruction& p_instruction, const Command&) override {
        UIEntity* overlay = UI().UniqueEntity<InstructionsOverlay>();
        // The exchange stands first, so the first command uses up the turn of this tick even if it
        // is then dropped. An instruction that is hidden behind a menu doesn't count as displayed,
        // so a newer command replaces it.
        if (!std::exchange(m_isFirstOfTick, false) || !overlay || IsDisplayed(overlay)) return;
        const auto& [content, onEmptyScreen, delay] = p_instruction;
        // Delay changes its meaning here: in the command it is a number of ticks, on the overlay
        // it is the tick from which the card may show. Sent at tick 500 with a delay of 10, it is
        // stored as 510, and the displayer still returns at 509.
        overlay->Replace<Instruction>({content, onEmptyScreen, TimeHelpers::Now(Role()) + delay.value_or(0)});
    }

private:
    bool m_isFirstOfTick = true;
};

struct InstructionDisplayer : DrovSystem {
    static constexpr auto Whom = AllOf<Instruction>();

    void Update(UIEntity& p_overlay) {
        const uint32_t now = TimeHelpers::Now(Role());
        if (now < p_overlay.Get<Instruction>().Delay.value_or(0)) return;
        const bool isHidden = p_overlay.Get<Instruction>().OnEmptyScreen && !IsScreenFree(Role());
        // Hiding drops the Timer, so an interrupted card gets its full duration again when the
        // screen is free. While the card stays visible, the check for a Timer keeps the running
        // one from being restarted at each update.
        if (isHidden)
            Times::RemoveTimer(p_overlay);
        else if (!p_overlay.Has<Timer>())
            p_overlay.Add<Timer>({now, Config().Unique<InstructionConfigComponent>().DurationOnScreen});
        SetDisplayed(p_overlay, !isHidden);
    }
};

struct InstructionRemover : DrovSystem {
    static constexpr auto Whom = AllOf<Instruction, Timer, Times::TimerFinished>();
    void Update(UIEntity& p_overlay) { TakeAway(p_overlay); }
};

struct FirstInstructionDisplayer : DrovSystem {
    static constexpr uint32_t DELAY_TICKS = 10;
    static constexpr auto Whom = AllOf<LocalPlayer, InExploration>().NoneOf<InHQ, Combat::Damages::KnockedOut>();

    bool IsReady() { return !UI().Is<FirstInstructionShown>() && Config().HasUnique<InstructionConfigComponent>(); }
    void Update(GameEntity&) {
        // Returning here only postpones the introduction: the flag is still unset, so the next
        // update tries again.
        if (!IsScreenFree(Role()) || IsDisplayed(UI().UniqueEntity<Hints::HintsOverlay>())) return;
        // This creates a command, because an input of this type would be sent to the server.
        CreateCommand<Instruction>(
            Role(), {Config().Unique<InstructionConfigComponent>().IntroductionPhase, true, DELAY_TICKS});
        // Set as soon as the command is created, not when the card appears. Otherwise another
        // command would follow at each update during the delay.
        UI().Set<FirstInstructionShown>(true);
    }
};

struct FirstInstructionResetter : DrovSystem {
    // This filter and that of FirstInstructionDisplayer exclude each other. A player with both
    // InHQ and InExploration matches neither, so the flag can't flip back and forth in between.
    static constexpr auto Whom = AllOf<LocalPlayer, InHQ>().NoneOf<InExploration>();
    bool IsReady() { return UI().Is<FirstInstructionShown>(); }
    void Update(GameEntity&) {
        UI().Set<FirstInstructionShown>(false);
        // An instruction may still wait for an empty screen when the match ends.
        UIEntity* overlay = UI().UniqueEntity<InstructionsOverlay>();
        if (overlay && overlay->Has<Instruction>()) TakeAway(*overlay);
    }
};

struct InstructionViewSettings {
    AssetReference Sound;
};
FIELDS(InstructionViewSettings, Sound)

class InstructionView final
    : public Engine::ComponentWith<InstructionViewSettings, ScreenView<ViewOf<UIEntity, Instruction, Timer>>> {
    void OnChanged(UIEntity&, const Instruction& p_instruction) override { ShowText(p_instruction); }
    void OnUpdate() override {
        // The text depends on the controls in use, so it must be written again when they change,
        // although the Instruction is the same. The overlay is also linked while it has no
        // Instruction, hence the check before Get.
        if (m_controls.HaveChanged() && IsLinked() && Entity().Has<Instruction>())
            ShowText(Entity().Get<Instruction>());
    }
    void ShowText(const Instruction& p_instruction) const {
        const InstructionContent content = p_instruction.Content.value_or(InstructionContent());
        m_title->SetText(TextForControlsInUse(content.Title));
        m_content->SetText(TextForControlsInUse(content.Content));
    }

    // The card plays when its Timer comes, not when its text does, because an Instruction may
    // first wait for its tick or for a free screen.
    void OnChanged(UIEntity&, const Timer&) override {
        m_card->Play();
        if (Get().Sound) Audio::AudioManager::Play(Get().Sound);
    }
    // Nothing to undo: the code that removes the Timer also hides the overlay.
    void OnRemoved(UIEntity&, Removed<Timer>) override {}

    Part<Engine::AnimationSequence> m_card{*this, "Card"};
    Part<Engine::Label> m_title{*this, "Title"};
    Part<Engine::Label> m_content{*this, "Content"};
    ControlsInUse m_controls;
};

}

SCHEDULED(UI::Instructions::InstructionOverlayCreator)
SCHEDULED(UI::Instructions::CommandInstructionHandler)
SCHEDULED(UI::Instructions::InstructionDisplayer)
SCHEDULED(UI::Instructions::InstructionRemover)
SCHEDULED(UI::Instructions::FirstInstructionDisplayer)
SCHEDULED(UI::Instructions::FirstInstructionResetter)
LISTED(UI::Instructions::InstructionView)
