#include "core/views/Listed.h"
#include "data/audio/Voice.h"
#include "engine/Loop.h"
#include "presentation/combat/CombatViews.h"
#include "presentation/ui/widgets/ScreenView.h"

namespace Drovix::Audio::Voice::WalkieTalkie {

/// The player talks over the radio while "Talk" is held, or the walkie-talkie in his hand is raised.
class WalkieTalkieBtnView final : public Drovix::UI::ScreenView<Views::ObjectView<GameEntity>> {
    static constexpr double REPETITION_SECONDS = 1;

    void OnStart() override {
        Button("Talk").OnFingerDown += [this] { m_isHeld = true; };
        Button("Talk").OnFingerUp += [this] { m_isHeld = false; };
    }

    void OnUpdate() override {
        const bool hasRadio = IsLinked() && Role().network.Is<VoiceEnabled>() &&
                              !Role().game.GetGroup(AllOf<WalkieTalkieVoiceChat, VoiceChatEnabled>()).empty();
        if (std::exchange(m_isShown, hasRadio) != hasRadio) Group("Talk").Display(hasRadio);
        m_isHeld = m_isHeld && hasRadio;
        if (!IsLinked()) return;
        const bool wantsToTalk = m_isHeld || (hasRadio && IsToolRaised());
        // Inputs can be lost, and a lost release would leave the whole faction listening in.
        const bool isOverdue = Entity().Has<TransmittingWalkieTalkie>() != wantsToTalk &&
                               Engine::GameTime() > m_sentAt + REPETITION_SECONDS;
        if (std::exchange(m_wantsToTalk, wantsToTalk) == wantsToTalk && !isOverdue) return;
        m_sentAt = Engine::GameTime();
        Send(SetWalkieTalkieTransmission{wantsToTalk});
    }

    bool IsToolRaised() const {
        const GameEntity* item = CombatViews::LocalItem(Role().game);
        return item && item->Is<Holdables::WalkieTalkie>() && item->Is<Holdables::HoldableInFocus>();
    }

    std::optional<bool> m_isShown;
    bool m_isHeld = false, m_wantsToTalk = false;
    double m_sentAt = 0;
};

}

LISTED(Audio::Voice::WalkieTalkie::WalkieTalkieBtnView)
