// The speakers in a client's voice channels: their places and volumes, and whether they are muted.
#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/device/KeyStore.h"
#include "core/device/Permissions.h"
#include "core/life/TimeHelpers.h"
#include "core/life/Timers.h"
#include "core/localization/LocalizedText.h"
#include "core/math/Numbers.h"
#include "core/systems/Scheduled.h"
#include "core/views/WorldTransformComputer.h"
#include "data/audio/Sounds.h"
#include "data/replication/Snapshots.h"
#include "data/world/Moderation.h"
#include "data/world/Teams.h"
#include "gameplay/common/NotificationsUtil.h"
#include "gameplay/world/teams/TeamsUtil.h"
#include "net/commands/CommandHandler.h"
#include "presentation/audio/voice/VoiceSystem.h"

namespace Drovix::Audio::Voice {

using Inputs::VoiceLocalMute;
using Players::LocalPlayer;
using Users::UserRef;

static bool IsNearbyChannel(const ChannelSession& p_session) {
    return p_session.IsPositional() && p_session.AudioState() == EConnectionState::Connected;
}

// Copies the state of each speaker in the nearby channel onto the player's entity. All players
// that have the component count as absent at first; those found in the channel are struck out, and
// the rest lose it.
struct VoiceChatParticipantUpdater : AVoiceSystem {
    void Execute() {
        std::vector<GameEntity*> absent;
        // The players are gathered in a list of their own, so that the removal below does not
        // change the group while it is walked.
        for (GameEntity& player : Game().GetGroup(AllOf<VoiceChatParticipant>())) absent.push_back(&player);
        for (const NetworkEntity& channel : Channels()) {
            const ChannelSession& session = SessionOf(channel);
            if (!IsNearbyChannel(session)) continue;
            for (const Participant& participant : session.Participants) {
                GameEntity* player = Game().Find<Indices::PlayerByUser>(participant.UserId);
                if (player) Mirror(participant, session, *player);
                // For a user without an entity this is null, which is not in the list, so nothing
                // is erased.
                std::erase(absent, player);
            }
            // Only the first connected positional channel counts. If there is none, the loop
            // strikes nobody out and every player loses the component.
            break;
        }
        for (GameEntity* player : absent) player->Remove<VoiceChatParticipant>();
    }

private:
    void Mirror(const Participant& p_participant, const ChannelSession& p_session, GameEntity& p_player) const {
        // The local player's own mute is that of the microphone, since LocalMute only tells whom
        // he has muted himself.
        p_player.ReplaceIfDifferent<VoiceChatParticipant>(
            {p_session.Name(), p_participant.SpeechDetected,
             p_player.Is<LocalPlayer>() ? Sdk()->InputDevices.Muted : p_participant.LocalMute,
             p_player.Is<Moderation::ForceMuted>(), p_participant.LocalVolumeAdjustment});
    }
};

/// The filter belongs to the channel's session, and ends with it.
struct RadioFilterInitializer : AVoiceSystem {
    static constexpr auto Whom = AllOf<WalkieTalkieVoiceChat, VoiceChatChannelInfo, VoiceChatEnabled>();
    bool IsReady() const { return Config().HasUnique<WalkieTalkieChannelConfigComponent>(); }
    void Update(GameEntity& p_radio) {
        const auto& config = Config().Unique<WalkieTalkieChannelConfigComponent>();
        // The session is found through the channel's name. If there is no such channel yet, no
        // filter is set.
        if (const NetworkEntity* channel = ChannelNamed(p_radio.Get<VoiceChatChannelInfo>().ChannelName.value_or("")))
            SessionOf(*channel).SetFilter(config.FilterType, config.FilterFrequency);
    }
};

/// Earlier versions had one list for all users of the device.
constexpr const char* SHARED_MUTES_KEY = "Voice.MutedUsers";
/// The device remembers for each of its users whom that one has muted. Each muted user has a line.
static std::string MutesKeyOf(const Text& p_user) { return "Voice.MutedUsers." + *p_user; }

// Loads the mute list of the local user and publishes it as LocalMutes. VoiceLocalMuteHandler
// changes nothing until that has happened.
struct LocalMutesReader : DrovSystem {
    static constexpr auto Whom = AllOf<LocalPlayer, UserRef>();
    void Update(GameEntity& p_player) {
        const Text& user = p_player.Get<UserRef>().UserID;
        // The user is remembered, so the store is read again only when another user takes over.
        if (IsEmpty(user) || user == m_user) return;
        m_user = user;
        // The shared list goes to the first user who comes along, in place of any list of his own.
        // It is then deleted, so that the next user does not inherit it.
        if (SettingsStore::HasKey(SHARED_MUTES_KEY)) {
            SettingsStore::SetString(MutesKeyOf(user), SettingsStore::GetString(SHARED_MUTES_KEY));
            SettingsStore::DeleteKey(SHARED_MUTES_KEY);
        }
        LocalMutes mutes;
        std::istringstream lines(SettingsStore::GetString(MutesKeyOf(user)));
        // The newline that ends the last line makes no empty entry: "a\nb\n" gives just a and b,
        // and an empty text gives no one.
        for (std::string muted; std::getline(lines, muted);) mutes.UserIds.Add(muted);
        Network().ReplaceUnique(std::move(mutes));
    }

private:
    Text m_user;
};

struct VoiceLocalMuteHandler : CommandHandler<VoiceLocalMute> {
    void Handle(const VoiceLocalMute& p_mute, const Command&) override {
        const GameEntity* player = LocalPlayerOf(Game());
        // Before the stored list is loaded, a command is dropped. Otherwise a list with one entry
        // would overwrite the stored one.
        if (!player || !player->Has<UserRef>() || !Network().HasUnique<LocalMutes>()) return;
        const Text& own = player->Get<UserRef>().UserID;
        // Muting oneself means the microphone, not an entry in the list. LocalPlayerMuteApplier
        // carries it out and stores it.
        if (own == p_mute.UserId) return Network().Set<LocalPlayerMuted>(p_mute.Value);
        LocalMutes mutes = Network().Unique<LocalMutes>();
        // Add and Remove tell whether the list has changed. If it has not, nothing is written or
        // published.
        if (!(p_mute.Value ? mutes.UserIds.Add(p_mute.UserId) : mutes.UserIds.Remove(p_mute.UserId))) return;
        std::string lines;
        // One user per line, each ended by a newline, as LocalMutesReader expects it.
        for (const Text& user : mutes.UserIds) lines.append(View(user)).append("\n");
        SettingsStore::SetString(MutesKeyOf(own), lines);
        Network().ReplaceUnique(std::move(mutes));
    }
};

struct LocalPlayerMuteApplier : AVoiceSystem {
    void Initialize() {
        using namespace Native;
        m_stored.emplace("DROVIX_LOCAL_MUTE", true, true);
        const bool isAllowed = Permissions::GetStatus(EPermission::Mic) == EPermissionStatus::Authorized;
        // Without permission for the microphone the player starts as muted, whatever was stored.
        Network().Set<LocalPlayerMuted>(m_stored->Value() || !isAllowed);
    }
    void Execute() {
        const bool isMuted = Network().Is<LocalPlayerMuted>();
        // The stored value also serves as the memory of the last state, so a difference means that
        // the player has just switched. This comes before the check for the SDK, so the choice is
        // kept even without one.
        if (m_stored->Value() != isMuted) {
            m_stored->SetValue(isMuted);
            m_isCountedOn = !isMuted;
        }
        if (!Sdk()) return;
        // Without this message, the player would go on speaking although nobody can hear it.
        if (Sdk()->InputDevices.IsOpen) m_isCountedOn = true;
        // The exchange makes the message appear once per loss. If an open microphone is unplugged,
        // the player is told at once, and then not again until it has been open or he has unmuted
        // himself anew.
        if (Sdk()->InputDevices.IsMissing && std::exchange(m_isCountedOn, false)) Tell(Role(), "Settings.NoMicrophone");
        // Muting closes the microphone immediately. Unmuting only clears the flag, and the next
        // Pump opens the microphone if the user is logged in.
        if (isMuted)
            Sdk()->MuteInput();
        else
            Sdk()->InputDevices.Muted = false;
    }

private:
    std::optional<KeyChainBool> m_stored;
    bool m_isCountedOn = false;  // the player has just switched the microphone on, or was heard until now
};

// Lays the mute list over the participants of connected channels. It can't be done once for all,
// because a participant who leaves and returns gets a new entry that is not muted.
// LoginSession::Update then turns LocalMute into a gain of zero.
struct LocalMutesApplier : DrovSystem {
    static constexpr auto Whom = AllOf<VoiceChannel, VoiceChannelAudioConnected>();
    bool IsReady() const { return Network().HasUnique<LocalMutes>(); }
    void Update(NetworkEntity& p_channel) {
        for (Participant& participant : SessionOf(p_channel).Participants)
            participant.LocalMute = Network().Unique<LocalMutes>().UserIds.Contains(participant.UserId);
    }
};

struct VoiceVolumesUpdater : AVoiceSystem {
    void Execute() {
        if (!Sdk() || !Config().HasUnique<VoiceConfigComponent>()) return;
        // The volumes are filled in only when there are none, so later changes to VoiceVolumes are
        // kept.
        if (!Network().HasUnique<VoiceVolumes>()) Network().SetUnique(FirstVolumes());
        const VoiceVolumes& volumes = Network().Unique<VoiceVolumes>();
        SetVolume(Sdk()->InputDevices, volumes.InputVolume, "input");
        SetVolume(Sdk()->OutputDevices, volumes.OutputVolume, "output");
    }

private:
    // The input volume comes from the configuration in either case; only the output and team
    // volumes can come from the player's audio settings.
    VoiceVolumes FirstVolumes() const {
        const auto& config = Config().Unique<VoiceConfigComponent>();
        const auto* settings = Game().TryUnique<AudioSettingsComponent>();
        if (!settings)
            return {config.DefaultInputVolume, config.DefaultOuputVolume, config.DefaultTeamVolumeAdjustment};
        return {config.DefaultInputVolume, ToInteger<int32_t>(settings->VoiceChatVolume),
                ToInteger<int32_t>(settings->TeamAttenuationVolume)};
    }
    static void SetVolume(AudioDevices& p_devices, int32_t p_volume, const std::string& p_which) {
        // The new volume is always assigned, but logged only when it differs. It becomes a gain at
        // the next Pump.
        if (std::exchange(p_devices.VolumeAdjustment, p_volume) != p_volume)
            JDebug::Log("End setting " + p_which + " volume to " + std::to_string(p_volume));
    }
};

struct PositionnalVoiceChatTeamVolumeUpdater : AVoiceSystem {
    static constexpr auto Whom = AllOf<VoiceChannel>();
    bool IsReady() const { return Config().HasUnique<VoiceConfigComponent>() && Network().HasUnique<VoiceVolumes>(); }
    // Sets how loud each other user is in the nearby channel: teammates get the team volume, all
    // others the configured default. New participants start at 0 and are brought to their volume
    // here.
    void Update(NetworkEntity& p_channel) {
        if (!IsNearbyChannel(SessionOf(p_channel))) return;
        const std::string self = LocalUserId();
        for (Participant& other : SessionOf(p_channel).Participants) {
            const int32_t target = IsTeammate(other.UserId)
                                       ? Network().Unique<VoiceVolumes>().TeamVolumeAdjustment
                                       : Config().Unique<VoiceConfigComponent>().DefaultLocalOutputVolume;
            // The local user's own entry is left alone, and equal volumes are skipped so that the
            // log shows only changes.
            if (other.UserId == self || other.LocalVolumeAdjustment == target) continue;
            JDebug::Log("Set volume from " + std::to_string(other.LocalVolumeAdjustment) + " to " +
                        std::to_string(target) + " for " + other.UserId);
            other.LocalVolumeAdjustment = target;
        }
    }

private:
    bool IsTeammate(const std::string& p_user) const {
        const GameEntity* player = LocalPlayerOf(Game());
        const GameEntity* team = player ? Teams::TeamOf(Game(), *player) : nullptr;
        // Without a local player or a team nobody is a teammate, so everyone gets the default
        // volume.
        return team && std::ranges::any_of(team->GetOrDefault<Teams::TeamPlayers>().PlayersData,
                                           [&](const auto& p_one) { return p_one.UserId == p_user; });
    }
};

// Tells the nearby channel where the local player is. It works in turns with
// VoicePositionTimerStarter: this one waits for the finished timer and removes it, and that one
// starts the next.
struct VoicePositionUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<VoiceChannel, Times::TimerFinished>();
    bool IsReady() const { return Game().Is<Networking::Snapshots::SnapshotApplied>() && Game().Is<LocalPlayer>(); }
    void Update(NetworkEntity& p_channel) {
        // The finished timer stays on a channel that is not connected, because it is removed only
        // after a position was set.
        if (!IsNearbyChannel(SessionOf(p_channel))) return;
        const auto [position, rotation] = WorldTransformComputer::GetWorldTransform(LocalPlayerOf(Game()));
        const Vector3 up = rotation * UP;
        // The player speaks and listens at the same place. Adding up to the forward direction does
        // not turn the listener: Set3DPosition takes the cross product with up, in which the part
        // along up vanishes, and normalizes the result.
        SessionOf(p_channel).Set3DPosition(position, position, (rotation * FORWARD + up).Normalized(), up);
        Times::RemoveTimer(p_channel);
    }
};

struct VoicePositionTimerStarter : DrovSystem {
    static constexpr auto Whom = AllOf<VoiceChannel>().NoneOf<Times::Timer>();
    // A channel without a timer gets one of 0.2 seconds, so its position is set at most about five
    // times per second.
    void Update(NetworkEntity& p_channel) { TimeHelpers::ReplaceTimer(p_channel, Role(), 0.2f); }
};

}

SCHEDULED(Audio::Voice::VoiceChatParticipantUpdater)
SCHEDULED(Audio::Voice::RadioFilterInitializer)
SCHEDULED(Audio::Voice::LocalMutesReader)
SCHEDULED(Audio::Voice::VoiceLocalMuteHandler)
SCHEDULED(Audio::Voice::LocalPlayerMuteApplier)
SCHEDULED(Audio::Voice::LocalMutesApplier)
SCHEDULED(Audio::Voice::VoiceVolumesUpdater)
SCHEDULED(Audio::Voice::PositionnalVoiceChatTeamVolumeUpdater)
SCHEDULED(Audio::Voice::VoicePositionUpdater)
SCHEDULED(Audio::Voice::VoicePositionTimerStarter)
