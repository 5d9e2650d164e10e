#include "core/views/Listed.h"
#include "data/audio/Voice.h"
#include "engine/Loop.h"
#include "presentation/audio/voice/VoiceSystem.h"
#include "presentation/combat/CombatViews.h"
#include "presentation/ui/widgets/ScreenView.h"

namespace Drovix::Audio::Voice::WalkieTalkie {

/// The player speaks over the radio while "Talk" is held, or while the walkie-talkie in the hand is raised.
class WalkieTalkieBtnView final : public Drovix::UI::ScreenView<ViewOf<GameEntity>> {
    static constexpr double REPETITION_SECONDS = 1;

    void OnStart() override {
        m_talk->OnFingerDown.Always([this] { m_isHeld = true; });
        m_talk->OnFingerUp.Always([this] { m_isHeld = false; });
    }

    void OnUpdate() override {
        const bool hasRadio = IsLinked() && Role().network.Is<VoiceEnabled>() &&
                              !Role().game.GetGroup(AllOf<WalkieTalkieVoiceChat, VoiceChatEnabled>()).empty();
        if (std::exchange(m_isShown, hasRadio) != hasRadio) m_talkGroup->Display(hasRadio);
        m_isHeld = m_isHeld && hasRadio;
        if (!IsLinked()) return;
        const bool wantsToTalk = m_isHeld || (hasRadio && IsToolRaised());
        // The input may be lost together with a connection. So it is repeated: without the release, the whole faction
        // would go on hearing the player.
        const bool isOverdue = Entity().Has<TransmittingWalkieTalkie>() != wantsToTalk &&
                               Engine::GameTime() > m_sentAt + REPETITION_SECONDS;
        const bool hasChanged = std::exchange(m_wantsToTalk, wantsToTalk) != wantsToTalk;
        if (hasChanged && wantsToTalk) WarnOfMute();
        if (!hasChanged && !isOverdue) return;
        m_sentAt = Engine::GameTime();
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
    double m_sentAt = 0;
};

}

LISTED(Audio::Voice::WalkieTalkie::WalkieTalkieBtnView)
