// The visible parts of voice chat: the names of speakers, and the microphone's button.
#include <set>

#include "core/base/AsyncOperation.h"
#include "core/base/JDebug.h"
#include "core/device/Permissions.h"
#include "core/systems/Scheduled.h"
#include "core/views/Listed.h"
#include "data/cinematics/Cinematics.h"
#include "data/ui/Elements.h"
#include "data/ui/Overlays.h"
#include "data/world/Episodes.h"
#include "data/world/Factions.h"
#include "data/world/Teams.h"
#include "engine/Routine.h"
#include "gameplay/common/EpisodeUtil.h"
#include "presentation/audio/voice/VoiceSystem.h"
#include "presentation/avatars/AnimatorView.h"
#include "presentation/ui/elements/Displayables.h"
#include "presentation/ui/elements/UISpawner.h"
#include "presentation/ui/widgets/GradientImage.h"
#include "presentation/ui/widgets/ScreenView.h"

namespace Drovix::Audio::Voice::UI {

using Drovix::UI::Displayable;
using Drovix::UI::OverlayConfigComponent;
using Drovix::UI::ScreenView;

struct SpeakingIndicatorOverlaySpawner final : Drovix::UI::UISpawner<&OverlayConfigComponent::SpeakingIndicator> {};

struct SpeakingIndicatorOverlayVisibilityUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<Players::LocalPlayer>();
    bool IsReady() const { return UI().Is<SpeakingIndicatorOverlay>(); }
    void Update(GameEntity& p_player) {
        // The dereference relies on IsReady, which requires the overlay to exist.
        UIEntity& overlay = *UI().UniqueEntity<SpeakingIndicatorOverlay>();
        if (!overlay.Has<Displayable>())
            return JDebug::LogError("Speaking Indicator Overlay doesn't have displayable component");
        // A menu or the result of a match would cover half of the names.
        overlay.ReplaceIfDifferent<Displayable>(
            {EpisodeUtil::PhaseOf(Game()) == Episodes::EPhase::Exploration && !p_player.Is<Episodes::InHQ>() &&
             !p_player.Has<Cinematics::CinematicRef>() && !UI().Is<Episodes::UI::EpisodeResultsOverlay>() &&
             !Drovix::UI::IsMenuOpen(UI())});
    }
};

struct SpeakingIndicatorSettings {
    SpriteReference LocalIconSprite, WalkieTalkieIconSprite;
};
FIELDS(SpeakingIndicatorSettings, LocalIconSprite, WalkieTalkieIconSprite)

/// Shows the names of the two players who have spoken for the longest time, in "FirstLine" and "SecondLine".
class SpeakingIndicatorOverlayView final : public Engine::ComponentWith<SpeakingIndicatorSettings, ScreenView<>> {
    // Equality compares both fields. Somebody who changes from the radio to nearby speech is
    // therefore a new speaker, who leaves the old place in m_usersSpeaking and joins its end.
    struct Speaker {
        std::string UserId;
        bool IsNearby = false;
        friend bool operator==(const Speaker&, const Speaker&) = default;
    };
    // One row of the overlay. The icon and the text are found by paths below the row's own name,
    // such as "FirstLine/Icon", so both must be its children.
    struct Line {
        Line(Engine::Component& p_view, const std::string& p_name)
            : Group(p_view, p_name), Icon(p_view, p_name + "/Icon"), Name(p_view, p_name + "/Text") {}

        Part<Engine::CanvasGroup> Group;
        Part<Engine::Image> Icon;
        Part<Engine::Label> Name;
    };

    void OnUpdate() override {
        if (!IsLinked()) return;
        const std::vector<Speaker> now = SpeakingNow();
        // Erasing keeps the order of those who still speak, and newcomers are appended afterwards,
        // so the list stays sorted by the start of speech. With A, B and C in it, the lines show A
        // and B. When A stops, they show B and C, and if A speaks again, A waits behind C.
        std::erase_if(m_usersSpeaking, [&](const Speaker& p_one) { return std::ranges::count(now, p_one) == 0; });
        for (const Speaker& speaker : now)
            if (std::ranges::count(m_usersSpeaking, speaker) == 0) m_usersSpeaking.push_back(speaker);
        for (size_t line = 0; line < m_shown.size(); ++line) {
            const Speaker speaker = line < m_usersSpeaking.size() ? m_usersSpeaking[line] : Speaker();
            // A line is redrawn only when its speaker changes. If Show fails, an empty Speaker is
            // stored, which differs from the wanted one, so the next update tries again until the
            // name is known. For a line without a speaker both sides are empty after the first
            // clearing, and nothing is repeated.
            if (m_shown[line] != speaker) m_shown[line] = Show(m_lines[line], speaker) ? speaker : Speaker();
        }
    }

    /// A player who is heard both directly and over the radio counts as a speaker on the radio. Somebody whom the local
    /// player has muted is not heard, and must not take the line of others.
    std::vector<Speaker> SpeakingNow() const {
        std::vector<Speaker> speakers;
        // A hidden overlay reports nobody. That also empties m_usersSpeaking, so the order of
        // speakers starts afresh when the overlay is shown again.
        if (!Entity().Has<Displayable>() || !Entity().Get<Displayable>().IsVisible) return speakers;
        // Channels that aren't positional go first. The check for a known UserId then drops the
        // same user from the positional ones, which is how the radio wins.
        for (const bool isNearby : {false, true})
            for (const NetworkEntity& channel : Role().network.GetGroup(AllOf<VoiceChannel>()))
                for (const Participant& one : SessionOf(channel).Participants)
                    if (SessionOf(channel).IsPositional() == isNearby && one.SpeechDetected && !one.LocalMute &&
                        std::ranges::count(speakers, one.UserId, &Speaker::UserId) == 0)
                        speakers.push_back({one.UserId, isNearby});
        return speakers;
    }

    /// False while the client can't name the speaker: the voice of a new player may come before the player's name.
    bool Show(const Line& p_line, const Speaker& p_speaker) {
        // The line is hidden before any check, so every early return leaves it hidden and no old
        // name remains beside a new icon.
        p_line.Group->SetAlpha(0);
        if (p_speaker.UserId.empty()) return false;
        const GameEntity* info = Role().game.Find<Indices::PlayerInfoUserId>(p_speaker.UserId);
        const auto* colors = Role().config.TryUnique<Factions::FactionsConfigComponent>();
        if (!info || !colors || IsEmpty(info->Get<Players::PlayerInfo>().DisplayName)) return false;
        p_line.Icon->SetSprite(p_speaker.IsNearby ? Get().LocalIconSprite : Get().WalkieTalkieIconSprite);
        p_line.Name->SetPlainText(*info->Get<Players::PlayerInfo>().DisplayName);
        p_line.Name->SetColor(IsTeammate(p_speaker.UserId) ? colors->SameTeamColor : colors->AlliesColor);
        p_line.Group->SetAlpha(1);
        return true;
    }

    // False also when either team is unknown. Such a speaker gets the AlliesColor.
    bool IsTeammate(const std::string& p_user) const {
        const GameEntity* player = Role().game.Find<Indices::PlayerByUser>(p_user);
        const auto *own = OfLocalPlayer<Teams::TeamRef>(),
                   *theirs = player ? player->TryGet<Teams::TeamRef>() : nullptr;
        return own && theirs && own->TeamId == theirs->TeamId;
    }

    // Needs as many entries as m_shown, because OnUpdate uses one index for both.
    Line m_lines[2]{{*this, "FirstLine"}, {*this, "SecondLine"}};
    std::vector<Speaker> m_usersSpeaking;  // the oldest first
    // What each line shows now. An empty UserId stands for a hidden line.
    std::array<Speaker, 2> m_shown;
};

/// Three icons share one place, so the one for "muted" hides the others.
class VoiceChatIndicatorView final : public ScreenView<ViewOf<GameEntity, VoiceChatParticipant>> {
    void OnChanged(GameEntity&, const VoiceChatParticipant& p_voice) override {
        m_mutedForAll->SetAlpha(p_voice.IsMutedForAll);
        // IsMutedForAll wins over IsLocalMuted, and both win over IsSpeaking. If all three are
        // set, only the first icon has an alpha of 1.
        m_mutedByMe->SetAlpha(p_voice.IsLocalMuted && !p_voice.IsMutedForAll);
        m_speaking->SetAlpha(p_voice.IsSpeaking && !p_voice.IsLocalMuted && !p_voice.IsMutedForAll);
        // Most players of a crowd are silent: then no frame looks at their icons.
        m_voice->SetAlpha(p_voice.IsSpeaking || p_voice.IsLocalMuted || p_voice.IsMutedForAll);
    }
    // Goes through OnChanged with a default participant, so removal and change use the same rules
    // for the icons.
    void OnRemoved(GameEntity& p_player, Removed<VoiceChatParticipant>) override { OnChanged(p_player, {}); }

    Part<Engine::CanvasGroup> m_voice{*this, "Voice"};
    Part<Engine::CanvasGroup> m_mutedForAll{*this, "MutedForAll"};
    Part<Engine::CanvasGroup> m_mutedByMe{*this, "MutedByMe"};
    Part<Engine::CanvasGroup> m_speaking{*this, "Speaking"};
};

class VoiceChatParticipantView final : public Animations::AnimatorView<VoiceChatParticipant> {
    void Show(Animations::CharacterAnimator& p_animator, const VoiceChatParticipant* p_voice) override {
        // The pointer is tested first, so a character without voice data stops talking instead of
        // keeping its last state.
        p_animator.SetTalking(p_voice && p_voice->IsSpeaking);
    }
};

struct SelfMuteSettings {
    ColorPalette OffOutlineColor, OnOutlineColor;
};
FIELDS(SelfMuteSettings, OffOutlineColor, OnOutlineColor)

class SelfMuteButtonView final : public Engine::ComponentWith<SelfMuteSettings, ScreenView<ViewOf<GameEntity>>> {
    void OnStart() override {
        OnClickOf("Microphone", [this] { m_click.Start(Toggle()); });
    }

    void OnUpdate() override {
        // A world without a voice service has no channels.
        const bool isEnabled = IsLinked() && Role().network.Is<VoiceEnabled>() &&
                               !Role().game.GetGroup(AllOf<VoiceChatChannelInfo>()).empty();
        // The second value means "shown as muted". It is true for a disabled button, for any
        // reason that WhyMicrophoneIsOff returns, and while no channel is connected. A world
        // without voice thus gives (false, true).
        const std::pair state(isEnabled, !isEnabled || WhyMicrophoneIsOff(Role()) || !IsConnected());
        // The new state is stored and compared with the old one in one step. m_shown starts empty,
        // which equals no state, so the first update always sets up the button.
        if (std::exchange(m_shown, state) == state) return;
        m_microphone->SetInteractable(isEnabled);
        m_microphone->UpdateState(state.second);
        m_microphoneOutline->SetPalette(state.second ? Get().OnOutlineColor : Get().OffOutlineColor);
    }

    // Looks at the channels of the network, while isEnabled looks at VoiceChatChannelInfo in the
    // game. The button can therefore be clickable, yet shown as muted, before a channel is there.
    bool IsConnected() const { return !Role().network.GetGroup(AllOf<VoiceChannel>()).empty(); }

    Engine::Routine Toggle() {
        using namespace Native;
        // The player's own switch and the forced mute are kept apart, since only the former is
        // changed here.
        const bool isMuted = Role().network.Is<LocalPlayerMuted>(), isForced = Entity().Is<Moderation::ForceMuted>();
        // The microphone can be switched off at any time. Otherwise the player would be heard as soon as voices work.
        if (!IsConnected())
            TellThatVoiceIsAway(Role());
        else if (const char* reason = isMuted && !isForced ? nullptr : WhyMicrophoneIsOff(Role()))
            Tell(Role(), reason);
        // Only switching on is refused here. A player who isn't muted passes this line even
        // without a connection or under a forced mute, and the request to mute is still sent.
        if (isMuted && (isForced || !IsConnected())) co_return;
        // Permission matters only for switching on, so muting never waits for the system's dialog.
        if (isMuted && Permissions::GetStatus(EPermission::Mic) != EPermissionStatus::Authorized) {
            const AsyncOperation<EPermissionStatus> answer;
            // The callback captures its own copy of the operation and holds no reference to a
            // local of the coroutine.
            Permissions::Request(EPermission::Mic, [answer](EPermissionStatus p_status) { answer.Complete(p_status); });
            co_await answer;
            if (answer.Result() != EPermissionStatus::Authorized)
                co_return JDebug::LogWarning("Mic access not Authorized");
        }
        // Sends the opposite of the state read at the click: a muted player sends false. A change
        // of LocalPlayerMuted during the wait for permission doesn't alter this.
        if (const auto* user = Entity().TryGet<Users::UserRef>())
            Send(Voice::Inputs::VoiceLocalMute{user->UserID, !isMuted});
    }

    Part<Drovix::UI::DrovButtonToggle> m_microphone{*this, "Microphone"};
    Part<Drovix::UI::GradientImage> m_microphoneOutline{*this, "Microphone/Outline"};
    Views::LinkedRoutine m_click{*this};
    std::optional<std::pair<bool, bool>> m_shown;  // enabled, muted
};

}

SCHEDULED(Audio::Voice::UI::SpeakingIndicatorOverlaySpawner)
SCHEDULED(Audio::Voice::UI::SpeakingIndicatorOverlayVisibilityUpdater)
LISTED(Audio::Voice::UI::SpeakingIndicatorOverlayView)
LISTED(Audio::Voice::UI::VoiceChatIndicatorView)
LISTED(Audio::Voice::UI::VoiceChatParticipantView)
LISTED(Audio::Voice::UI::SelfMuteButtonView)
