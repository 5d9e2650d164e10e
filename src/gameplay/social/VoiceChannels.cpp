// Creates the voice channels of each faction on the server, and decides which players are in them.
#include "core/assets/AssetsExtensions.h"
#include "core/base/Guid.h"
#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/Scheduled.h"
#include "data/audio/Voice.h"
#include "data/body/Players.h"
#include "data/replication/Snapshots.h"
#include "data/world/Episodes.h"
#include "data/world/Factions.h"
#include "data/world/Moderation.h"
#include "data/world/TimedSessions.h"
#include "engine/Loop.h"
#include "engine/Routine.h"
#include "gameplay/social/VoiceService.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Audio::Voice {

using Factions::FactionRef;
using Moderation::ForceMuted;
using Networking::Snapshots::PrivateToPlayer;
using Players::Player;

static uint32_t IdOf(const GameEntity& p_entity) { return p_entity.Get<Id>().Value; }
// Both entities must have a FactionRef. The callers get them from groups that require it.
static bool IsOfFactionOf(const GameEntity& p_channel, const GameEntity& p_player) {
    return p_channel.Get<FactionRef>().FactionId == p_player.Get<FactionRef>().FactionId;
}

// The key is the player first, then the channel, in the order in which SetMember fills
// VoiceChatMember.
static GameEntity* MembershipOf(GameContext& p_game, const GameEntity& p_player, const GameEntity& p_channel) {
    return p_game.Find<Indices::VoiceChatMember>({IdOf(p_player), IdOf(p_channel)});
}

// Brings the membership to the wanted state and does nothing if it is already so. The dispatchers
// can therefore call this on every update, for members and others alike.
static void SetMember(GameContext& p_game, const GameEntity& p_player, const GameEntity& p_channel, bool p_isMember) {
    GameEntity* membership = MembershipOf(p_game, p_player, p_channel);
    if (membership && !p_isMember) membership->Set<Destroyed>(true);
    if (membership || !p_isMember) return;
    GameEntity& made = p_game.CreateEntity();
    made.Add<CascadeDestroyed>({IdOf(p_player)});
    made.Add<PrivateToPlayer>({IdOf(p_player)});
    // A new member starts silent; SetTransmitting turns the voice on.
    made.Add<VoiceChatMember>({IdOf(p_player), IdOf(p_channel), false});
}

// Null is accepted, so callers can pass the result of a lookup as it is. The component is changed
// only when the value differs, because this too is called on every update.
static void SetTransmitting(GameEntity* p_membership, bool p_isTransmitting) {
    if (p_membership && p_membership->Get<VoiceChatMember>().IsTransmitting != p_isTransmitting)
        p_membership->Change<VoiceChatMember>([&](auto& p_member) { p_member.IsTransmitting = p_isTransmitting; });
}

/// Without a voice service there are no channels, and then clients don't try to connect to one.
struct VoiceChatChannelInfosCreator : DelayedInitSystem {
    static constexpr double PATIENCE = 10;  // seconds for a template

    // Setup reads the factions once, so it must wait until they have spawned. A faction that came
    // later would get no channels.
    bool IsReady() override {
        return *VoiceServiceOfProcess && Config().HasUnique<VoiceConfigComponent>() &&
               Game().Is<Factions::FactionSpawned>();
    }
    void Setup() override {
        std::vector<uint32_t> factions;
        for (const GameEntity& faction : Game().GetGroup(AllOf<Factions::Faction>())) factions.push_back(IdOf(faction));
        // The routine takes both lists by value, since it goes on over many frames after Setup has
        // returned and its local list is gone.
        m_routine.Start(CreateAll(factions, Config().Unique<VoiceConfigComponent>().ChannelInfoTemplates));
    }

private:
    /// Channels are created one after the other: each has the name of its template until it is renamed, and no two
    /// channels may have the same name. The last backup may have some of them, if its server ended early.
    Engine::Routine CreateAll(std::vector<uint32_t> p_factions, std::vector<AssetReference> p_templates) {
        for (const uint32_t faction : p_factions)
            for (const AssetReference& channel : p_templates)
                if (!IsRestored(faction, channel)) co_await Create(faction, channel);
    }

    // Compares the template's key and not the channel's name: the name contains the identifier of
    // the server run that made it, so it would not match after a restart.
    bool IsRestored(uint32_t p_faction, const AssetReference& p_template) const {
        using Templates::EntityTemplateInstance;
        for (const GameEntity& channel :
             Game().GetGroup(AllOf<VoiceChatChannelInfo, FactionRef, EntityTemplateInstance>()))
            if (channel.Get<FactionRef>().FactionId == p_faction &&
                channel.Get<EntityTemplateInstance>().Id == p_template.RuntimeKey())
                return true;
        return false;
    }

    Engine::Routine Create(uint32_t p_faction, AssetReference p_template) {
        // The entity may be destroyed while the routine waits for a frame, so a plain pointer
        // could dangle. The handle is asked again after each wait.
        const EntityHandle<GameEntity> handle(AddEntityTemplateInstance(Game().CreateEntity(), p_template));
        handle.Get()->Set<ExcludeFromBackup>(true);  // until it has its own name
        const double limit = Engine::GameTime() + PATIENCE;
        // The template's components may arrive some frames later. The wait ends when the channel
        // info is there, the entity is gone or the time is up: begun at game time 30, it gives up
        // at 40.
        while (handle && !handle.Get()->Has<VoiceChatChannelInfo>() && Engine::GameTime() < limit)
            co_await Engine::NextFrame();
        GameEntity* channel = handle.Get();
        if (!channel || !channel->Has<VoiceChatChannelInfo>()) {
            JDebug::LogError("No voice channel comes of the template " + p_template.RuntimeKey().value_or(""));
            if (channel) channel->Set<Destroyed>(true);
            // Ends only this channel; CreateAll goes on with the next one.
            co_return;
        }
        // The name becomes identifier, faction and template name: identifier G, faction 12 and the
        // name Radio give G_12_Radio. The faction keeps channels of one template apart.
        channel->Change<VoiceChatChannelInfo>([&](VoiceChatChannelInfo& p_info) {
            p_info.ChannelName = m_identifier + "_" + std::to_string(p_faction) + "_" + p_info.ChannelName.value_or("");
        });
        // Added only after the renaming, because the dispatchers look for channels with a
        // FactionRef. So they put nobody into a channel that still has the name of its template.
        channel->Add<FactionRef>({p_faction});
        channel->Set<ExcludeFromBackup>(false);
    }

    // Made once and shared by the channels created here, so that their names differ from those of
    // another server. Restored channels keep their old names.
    const std::string m_identifier = Guid::New().ToText();
    Engine::RunningRoutine m_routine;
};

// Puts each player into the world channel or the HQ channel of his faction, or into neither, anew
// on every update. The voice is open there without a button, unless the player is force-muted.
struct PositionalChannelDispatcher : DrovSystem {
    static constexpr auto Whom = AllOf<Player, FactionRef>();
    void UpdateAll(GameEntities p_players) {
        const auto& ofWorld = Game().GetGroup(AllOf<WorldVoiceChat, FactionRef>());
        const auto& ofHq = Game().GetGroup(AllOf<HqVoiceChat, FactionRef>());
        // Until both kinds of channel exist, no membership is changed, not even removed.
        if (ofWorld.empty() || ofHq.empty()) return;
        const bool isClosed = IsWorldClosed();
        for (const GameEntity* player : p_players) {
            // A player who is replicated only to himself or to his team belongs in neither
            // channel, nor does anyone while the world is closed.
            const bool isAround =
                !isClosed && !player->Has<PrivateToPlayer>() && !player->Has<Networking::Snapshots::PrivateToTeam>();
            const bool isInHq = player->Is<Episodes::InHQ>();
            // Both kinds are visited for each player, because a false also removes an old
            // membership. A player who enters the HQ leaves the world channel and joins the other
            // in the same pass.
            for (const GameEntity& channel : ofWorld) Dispatch(*player, channel, isAround && !isInHq);
            for (const GameEntity& channel : ofHq) Dispatch(*player, channel, isAround && isInHq);
        }
    }

private:
    bool IsWorldClosed() const {
        using namespace TimedSessions;
        const GameEntity* hours = Game().UniqueEntity<TimedSession>();
        // While the session is in transition the world still counts as open, as it does when there
        // is no timed session.
        return hours && hours->Get<TimedSession>().State == ETimedSessionState::Closed &&
               !hours->Is<TimedSessionInTransition>();
    }
    void Dispatch(const GameEntity& p_player, const GameEntity& p_channel, bool p_isThere) const {
        // Channels of other factions give false here, so a player who changes faction loses the
        // old memberships.
        const bool isMember = p_isThere && IsOfFactionOf(p_channel, p_player);
        SetMember(Game(), p_player, p_channel, isMember);
        // Looked up again, because SetMember may have just made the membership.
        if (isMember) SetTransmitting(MembershipOf(Game(), p_player, p_channel), !p_player.Is<ForceMuted>());
    }
};

namespace WalkieTalkie {

// Null has two meanings here: the faction has no radio channel, or the player is not a member of
// it. The player must have a FactionRef.
static GameEntity* RadioMembershipOf(GameContext& p_game, const GameEntity& p_player) {
    const GameEntity* channel = p_game.Find<Indices::WalkieTalkieChannel>(p_player.Get<FactionRef>().FactionId);
    return channel ? MembershipOf(p_game, p_player, *channel) : nullptr;
}

struct SetWalkieTalkieTransmissionHandler : CommandHandler<SetWalkieTalkieTransmission, {.NeedCommandTarget = true}> {
    void Handle(const SetWalkieTalkieTransmission& p_set, const Command& p_command) override {
        GameEntity& player = p_command.Target();
        // A repeated command changes nothing: a second start would add a component that is already
        // there, and the first start tick is kept.
        if (!player.Is<Networking::Snapshots::Authority>() || p_set.Value == player.Has<TransmittingWalkieTalkie>())
            return;
        if (p_set.Value)
            player.Add<TransmittingWalkieTalkie>({TimeHelpers::Now(Role())});
        else
            player.Remove<TransmittingWalkieTalkie>();
    }
};

// Computes the state from the player's components each time. A force-muted player falls silent
// though the button is still held, and is heard again if the mute ends before the release. Players
// without a membership pass null, which is ignored.
struct WalkieTalkieVoiceChatMemberUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<Player, FactionRef>();
    void Update(GameEntity& p_player) {
        SetTransmitting(RadioMembershipOf(Game(), p_player),
                        p_player.Has<TransmittingWalkieTalkie>() && !p_player.Is<ForceMuted>());
    }
};

// Handles only players in exploration; WalkieTalkieChatMemberDestroyer takes care of the others.
// Who mutes the radio or is banned loses the membership itself, and not just the right to
// transmit.
struct WalkieTalkieChannelDispatcher : DrovSystem {
    static constexpr auto Whom = AllOf<Player, Episodes::InExploration, FactionRef>();
    void UpdateAll(GameEntities p_players) {
        for (const GameEntity& channel : Game().GetGroup(AllOf<WalkieTalkieVoiceChat, FactionRef>()))
            for (const GameEntity* player : p_players)
                SetMember(Game(), *player, channel,
                          !player->Is<WalkieTalkieMuted>() && !player->Is<Moderation::Banned>() &&
                              IsOfFactionOf(channel, *player));
    }
};

// Only sets the flag. The membership follows when WalkieTalkieChannelDispatcher next runs, in both
// directions.
struct SetWalkieTalkieMutedHandler : CommandHandler<SetWalkieTalkieMuted, {.NeedCommandTarget = true}> {
    void Handle(const SetWalkieTalkieMuted& p_set, const Command& p_command) override {
        p_command.Target().Set<WalkieTalkieMuted>(p_set.Mute);
    }
};

// The dispatcher does not visit players outside exploration, so without this they would keep their
// radio membership after leaving it.
struct WalkieTalkieChatMemberDestroyer : DrovSystem {
    static constexpr auto Whom = AllOf<Player, FactionRef>().NoneOf<Episodes::InExploration>();
    void Update(GameEntity& p_player) {
        if (GameEntity* membership = RadioMembershipOf(Game(), p_player)) membership->Set<Destroyed>(true);
    }
};

}

}

SCHEDULED(Audio::Voice::VoiceChatChannelInfosCreator)
SCHEDULED(Audio::Voice::PositionalChannelDispatcher)
SCHEDULED(Audio::Voice::WalkieTalkie::SetWalkieTalkieTransmissionHandler)
SCHEDULED(Audio::Voice::WalkieTalkie::WalkieTalkieVoiceChatMemberUpdater)
SCHEDULED(Audio::Voice::WalkieTalkie::WalkieTalkieChannelDispatcher)
SCHEDULED(Audio::Voice::WalkieTalkie::SetWalkieTalkieMutedHandler)
SCHEDULED(Audio::Voice::WalkieTalkie::WalkieTalkieChatMemberDestroyer)
