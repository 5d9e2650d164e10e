/*
 * Joins a touch button and a raised tool into one wish to transmit over the radio. Finger events
 * only set a flag. The update combines it with the item in the hand, shows or hides the button,
 * and compares the wish with the transmission reported on the entity to decide whether to send an
 * input. Without voice or a radio group in the game, the wish is false.
 */
#include "core/views/Listed.h"
#include "data/audio/Voice.h"
#include "net/inputs/Wish.h"
#include "presentation/audio/voice/VoiceSystem.h"
#include "presentation/combat/CombatViews.h"
#include "presentation/ui/widgets/ScreenView.h"

namespace Drovix::Audio::Voice::WalkieTalkie {

/// The player speaks over the radio while "Talk" is held, or while the walkie-talkie in the hand is raised.
class WalkieTalkieBtnView final : public Drovix::UI::ScreenView<ViewOf<GameEntity>> {
    void OnStart() override {
        m_talk->OnFingerDown.Always([this] { m_isHeld = true; });
        m_talk->OnFingerUp.Always([this] { m_isHeld = false; });
    }

    void OnUpdate() override {
        const bool hasRadio = IsLinked() && Role().network.Is<VoiceEnabled>() &&
                              !Role().game.GetGroup(AllOf<WalkieTalkieVoiceChat, VoiceChatEnabled>()).empty();
        // m_isShown starts empty, which differs from both true and false, so the first update sets
        // the button in either case.
        if (std::exchange(m_isShown, hasRadio) != hasRadio) m_talkGroup->Display(hasRadio);
        // A finger that stays down while the radio disappears has to press again when it returns.
        m_isHeld = m_isHeld && hasRadio;
        if (!IsLinked()) return;
        const bool wantsToTalk = m_isHeld || (hasRadio && IsToolRaised());
        // The exchange gives the wish of the previous update, so the warning comes once at the
        // start of a wish and not on each update.
        if (!std::exchange(m_wantsToTalk, wantsToTalk) && wantsToTalk) WarnOfMute();
        if (m_wish.MustSend(Role(), Entity(), wantsToTalk, Entity().Has<TransmittingWalkieTalkie>()))
            Send(SetWalkieTalkieTransmission{wantsToTalk});
    }

    /// Warns a muted player. Otherwise the player would speak, and wonder why nobody answers.
    void WarnOfMute() const {
        if (const char* reason = WhyMicrophoneIsOff(Role())) Tell(Role(), reason);
    }

    bool IsToolRaised() const {
        const GameEntity* item = CombatViews::LocalItem(Role().game);
        return item && item->Is<Holdables::WalkieTalkie>() && item->Is<Holdables::HoldableInFocus>();
    }

    Part<Drovix::UI::DrovButtonBase> m_talk{*this, "Talk"};
    Part<Engine::CanvasGroup> m_talkGroup{*this, "Talk"};
    std::optional<bool> m_isShown;
    bool m_isHeld = false, m_wantsToTalk = false;
    Networking::Wish m_wish;
};

}

LISTED(Audio::Voice::WalkieTalkie::WalkieTalkieBtnView)
