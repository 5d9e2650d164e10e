// The public data of a player, and the clients that may see it.
#include "backend/users/UserDBUtil.h"
#include "backend/users/Whitelist.h"
#include "core/components/Components.h"
#include "core/systems/Scheduled.h"
#include "data/backend/Whitelist.h"
#include "data/body/Players.h"
#include "data/cinematics/Cinematics.h"
#include "data/replication/Snapshots.h"
#include "data/world/Episodes.h"
#include "data/world/Factions.h"
#include "data/world/Moderation.h"
#include "data/world/Teams.h"
#include "data/world/Users.h"
#include "ecs/ChangeFlag.h"
#include "engine/Equality.h"

namespace Drovix::Players {

using namespace Networking::Snapshots;
using Users::UserRef;

// Keeps the public facts about players up to date and decides who may see a player. Display names
// go from the database to the players of this game. PlayerInfoUpdater turns the players of the
// world into PlayerInfo entities, one for each user, and PlayerScopeUpdater limits a player to
// itself or its team. The first two work only after a watched group has reported news, while the
// last compares the wanted limits with the present ones.
struct PlayerNameSetter : DrovSystem {
    static constexpr auto Whom = AllOf<Player, UserRef>();

    void Initialize() {
        m_news.Watch(DB().GetGroup(AllOf<Backend::UserAPI::V1::User>()));
        m_news.Watch(Game().GetGroup(Whom));
        m_news.Watch(Game().GetGroup(AllOf<Player, PlayerName>()));
    }
    // News about one user leads to a pass over all matching players, because the flag doesn't say
    // who has changed.
    bool IsReady() { return m_news.Take(); }
    void Update(GameEntity& p_player) {
        const auto* user = DB::UserDBUtil::Find(DB(), View(p_player.Get<UserRef>().UserID));
        // The name stays as it is until the user's record arrives, which the watch on the database
        // group reports.
        if (!user) return;
        // PlayerName is watched by this system too, so an equal name must not be written again.
        p_player.ReplaceIfDifferent<PlayerName>({user->DisplayName});
    }

private:
    ChangeFlag m_news;
};

/// Lists the players of the whole world, also those of its other servers.
struct PlayerInfoUpdater : DrovSystem {
    void Initialize() {
        m_infos = Game().GetGroup(AllOf<PlayerInfo>());
        m_players =
            World().GetGroup(AllOf<Player, UserRef, PlayerName, Teams::TeamNameRef, Factions::FactionNameRef>());
        m_news.Watch(m_infos);
        m_news.Watch(m_players);
        // This group is wider than m_players: a player without a name, team or faction isn't
        // listed, but its coming and going still matters to the search in Execute.
        m_news.Watch(World().GetGroup(AllOf<Player, UserRef>()));
        m_news.Watch(World().GetGroup(AllOf<PlayerDisconnected>()));
        m_news.Watch(World().GetGroup(AllOf<InFTUe>()));
        m_news.Watch(World().GetGroup(AllOf<Moderation::Banned>()));
        m_news.Watch(World().GetGroup(AllOf<Moderation::ForceMuted>()));
        // For `HasAuthority`:
        m_news.Watch(World().GetGroup(AllOf<Episodes::InExploration>()));
        m_news.Watch(DB().GetGroup(AllOf<DB::WhitelistUsers>()));
    }

    void Execute() {
        if (!m_news.Take()) return;
        // An info goes when its user has no player in the world any more. A player who merely
        // lacks one of the components of m_players keeps the info that was listed last.
        for (GameEntity& info : m_infos)
            if (!World().Find<Indices::WorldPlayerByUser>(View(info.Get<PlayerInfo>().UserId)))
                info.Set<Destroyed>(true);
        for (const WorldEntity& player : m_players) List(player);
    }

private:
    // Each field of m_info has to be assigned here, also when it is false or empty, or it would
    // still hold the value of the player listed before.
    void List(const WorldEntity& p_player) {
        const Text& user = p_player.Get<UserRef>().UserID;
        m_info.UserId = user;
        m_info.DisplayName = p_player.Get<PlayerName>().Value;
        m_info.TeamName = p_player.Get<Teams::TeamNameRef>().TeamName;
        m_info.FactionName = p_player.Get<Factions::FactionNameRef>().FactionName;
        // A player who has left stays for two minutes, but nobody can meet this player. Neither can a new one be met
        // during the opening film.
        m_info.IsOnSamePlayground =
            DB::HasAuthority(Role(), View(user)) && !p_player.Has<PlayerDisconnected>() && !p_player.Has<InFTUe>();
        m_info.IsBanned = p_player.Is<Moderation::Banned>();
        m_info.IsForceMuted = p_player.Is<Moderation::ForceMuted>();
        GameEntity* listed = Game().Find<Indices::PlayerInfoUserId>(View(user));
        // The infos are watched as well, so writing an equal one would be news without a change.
        if (listed && AreEqual(listed->Get<PlayerInfo>(), m_info)) return;
        (listed ? *listed : Game().CreateEntity()).Replace<PlayerInfo>(m_info);
    }

    GroupOf<In::Game> m_infos;
    GroupOf<In::World> m_players;
    ChangeFlag m_news;
    PlayerInfo m_info;  ///< reused for each player, so that its texts keep their memory
};

// Banned players are passed by, so this system leaves their limits as they are.
struct PlayerScopeUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<Player, Authority>().NoneOf<Moderation::Banned>();

    void Update(GameEntity& p_player) {
        using enum Cinematics::EPlayerVisibility;
        // The opening film comes before any cinematic. Without either, the value is empty and
        // equals neither case below, so both limits are removed.
        const auto visibility = p_player.Has<InFTUe>() ? OnlyPlayer : VisibilityInCinematic(p_player);
        Keep<PrivateToPlayer>(p_player, visibility == OnlyPlayer, p_player.Get<Id>().Value);
        // The default team id is never stored, because a player without a team doesn't get this
        // limit.
        Keep<PrivateToTeam>(p_player, visibility == Team && p_player.Has<Teams::TeamRef>(),
                            p_player.GetOrDefault<Teams::TeamRef>().TeamId);
    }

private:
    std::optional<Cinematics::EPlayerVisibility> VisibilityInCinematic(const GameEntity& p_player) const {
        const auto* reference = p_player.TryGet<Cinematics::CinematicRef>();
        const GameEntity* cinematic = reference ? Game().Find<Indices::Id>(reference->Id) : nullptr;
        // A reference to a cinematic that is gone counts like no cinematic, so a player can't stay
        // hidden because of it.
        if (!cinematic || !cinematic->Has<Cinematics::Cinematic>()) return std::nullopt;
        return cinematic->Get<Cinematics::Cinematic>().PlayerVisibility;
    }

    template <class TLimit>
    static void Keep(GameEntity& p_player, bool p_isWanted, uint32_t p_whom) {
        if (p_isWanted && !p_player.Has<TLimit>()) p_player.Add<TLimit>({p_whom});
        if (!p_isWanted) p_player.TryRemove<TLimit>();
    }
};

}

SCHEDULED(Players::PlayerNameSetter)
SCHEDULED(Players::PlayerInfoUpdater)
SCHEDULED(Players::PlayerScopeUpdater)
