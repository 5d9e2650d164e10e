// Every player is in a team, perhaps alone. All servers know a team by its name, which never changes. The team's entity
// exists on a server as long as a member is there.
#include <algorithm>

#include "core/base/Format.h"
#include "core/base/Guid.h"
#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/systems/Scheduled.h"
#include "data/body/Players.h"
#include "data/world/Factions.h"
#include "data/world/Users.h"
#include "ecs/ChangeFlag.h"
#include "gameplay/world/teams/TeamsUtil.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Teams {

using Factions::FactionRef;
using Networking::Snapshots::Authority;
using Players::Player;
using Players::PlayerName;
using Users::UserRef;

// Needs a TeamNameRef, which the callers' filters ensure. A team flagged as Destroyed can be found
// too, and TeamRefUpdater relies on that.
static GameEntity* NamedTeamOf(GameContext& p_game, const GameEntity& p_member) {
    return p_game.Find<Indices::Team>(View(p_member.Get<TeamNameRef>().TeamName));
}

// The new team takes over the member's team name, so servers that each create an entity for the
// same team agree on its name. Callers must first check that no team of that name exists here.
static GameEntity& CreateTeamFor(GameContext& p_game, GameEntity& p_member) {
    GameEntity& team = p_game.CreateEntity();
    team.Add<Team>({p_member.Get<TeamNameRef>().TeamName});
    p_member.Replace<TeamRef>({team.Get<Id>().Value});
    return team;
}

struct TeamDestroyer : DrovSystem {
    static constexpr auto Whom = AllOf<Team, Authority>();
    void Update(GameEntity& p_team) {
        // Any entity with a TeamRef keeps the team, not only players. The flag can still be taken
        // back by TeamRefUpdater.
        if (Game().Find<Indices::TeamRef>(p_team.Get<Id>().Value).empty()) p_team.Set<Destroyed>(true);
    }
};

// For members that aren't players. Their team gets neither TeamPlayers nor a faction, so players
// can't join it. The first member creates it, and others with the same name get their reference
// from TeamRefUpdater.
struct TeamCreator : DrovSystem {
    static constexpr auto Whom = AllOf<TeamNameRef, Authority>().NoneOf<Player>();
    void Update(GameEntity& p_member) {
        if (!NamedTeamOf(Game(), p_member)) CreateTeamFor(Game(), p_member);
    }
};

// Without a name, other servers couldn't know the team. Once the reference is gone,
// PlayerTeamNameAdder and PlayerTeamCreator give the player a new team.
struct PlayerTeamRefRemover : DrovSystem {
    static constexpr auto Whom = AllOf<Player, TeamRef, Authority>().NoneOf<TeamNameRef>();
    void Update(GameEntity& p_player) {
        JDebug::LogWarning(Format("Player has team ref without team name ref (PlayerId=%u, TeamId=%u)",
                                  p_player.Get<Id>().Value, p_player.Get<TeamRef>().TeamId));
        p_player.Remove<TeamRef>();
    }
};

// A new Guid matches no existing team, so a player who is new or has left gets a team of its own.
struct PlayerTeamNameAdder : DrovSystem {
    static constexpr auto Whom = AllOf<Player, Authority>().NoneOf<TeamNameRef>();
    void Update(GameEntity& p_player) { p_player.Add<TeamNameRef>({Guid::New().ToText()}); }
};

// Also serves a player whose team exists on other servers but not yet here: the name is kept, and
// only the entity is created.
struct PlayerTeamCreator : DrovSystem {
    static constexpr auto Whom = AllOf<Player, PlayerName, FactionRef, UserRef, TeamNameRef, Authority>();
    void Update(GameEntity& p_player) {
        // A player gets a team only with a name, because the others must be able to read who is in it.
        if (NamedTeamOf(Game(), p_player) || IsEmpty(p_player.Get<PlayerName>().Value)) return;
        GameEntity& team = CreateTeamFor(Game(), p_player);
        // The team takes the faction of the player for whom it is created. CanJoin and
        // TeamFactionMismatchLeaver compare against it.
        team.Put(p_player.Share<FactionRef>());
        // Starts with this player alone; TeamPlayersUpdater adds members from other servers.
        team.Add<TeamPlayers>({{TeamPlayerData{p_player.Get<UserRef>().UserID, p_player.Get<PlayerName>().Value}}});
    }
};

// The name decides and the id follows. This has to run after TeamDestroyer in a tick, or the flag
// that it clears would be set again afterwards.
struct TeamRefUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<TeamNameRef, Authority>();
    void Update(GameEntity& p_member) {
        GameEntity* team = NamedTeamOf(Game(), p_member);
        if (!team || team == TeamOf(Game(), p_member)) return;
        p_member.Replace<TeamRef>({team->Get<Id>().Value});
        // The last member may have left in the same tick in which this one came.
        team->Set<Destroyed>(false);
    }
};

/// Lists the members on all servers of the world.
struct TeamPlayersUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<Team, TeamPlayers, Authority>();

    // Three things can make a list outdated: the teams themselves, players on this server, and
    // players in the shared world. While none of them has news, IsReady skips the work for all
    // teams.
    void Initialize() {
        m_news.Watch(Game().GetGroup(Whom));
        m_news.Watch(Game().GetGroup(AllOf<Player, TeamRef, UserRef, PlayerName>()));
        m_news.Watch(World().GetGroup(AllOf<Player, TeamNameRef, UserRef, PlayerName>()));
    }
    bool IsReady() { return m_news.Take(); }
    void Update(GameEntity& p_team) {
        m_members.clear();
        // Game entities come before World entities. A player found in both is noted once, with the
        // name from this server.
        for (const GameEntity& player : Game().Find<Indices::PlayersByTeam>(p_team.Get<Id>().Value)) Note(player);
        for (const WorldEntity& player : World().Find<Indices::PlayersByTeamName>(View(p_team.Get<Team>().Name)))
            Note(player);

        const Set<TeamPlayerData>& listed = p_team.Get<TeamPlayers>().PlayersData;
        const auto isKnown = [&](const auto& p_member) {
            return std::ranges::any_of(listed, [&](const TeamPlayerData& p_entry) {
                return p_entry.UserId == *p_member.first && p_entry.DisplayName == *p_member.second;
            });
        };
        // Note keeps users unique, so equal sizes and no unknown member mean equal lists. Listed A
        // and B against members A and C have equal sizes, but C is unknown, so the list is
        // replaced. Writing without this test could raise m_news again each time, as the teams are
        // watched too.
        if (listed.size() == m_members.size() && std::ranges::all_of(m_members, isKnown)) return;
        TeamPlayers players;
        for (const auto& [user, name] : m_members) players.PlayersData.Add({*user, *name});
        p_team.Replace<TeamPlayers>(std::move(players));
    }

private:
    // Takes entities of both contexts. The lambda reads user only when it is called, which is
    // after the null test.
    void Note(const auto& p_player) {
        const auto* user = p_player.template TryGet<UserRef>();
        const auto* name = p_player.template TryGet<PlayerName>();
        const auto isUser = [&](const auto& p_member) { return *p_member.first == user->UserID; };
        if (user && name && std::ranges::none_of(m_members, isUser))
            m_members.emplace_back(&user->UserID, &name->Value);
    }

    ChangeFlag m_news;
    // Points into the components of the players, so it is valid only during one Update, which
    // clears it first.
    std::vector<std::pair<const Text*, const Text*>> m_members;  // user and name
};

// A team without a faction is left alone. Going through the LeaveTeam command removes both
// references and tells the other members.
struct TeamFactionMismatchLeaver : DrovSystem {
    static constexpr auto Whom = AllOf<TeamRef, FactionRef, Authority>();
    void Update(GameEntity& p_member) {
        const GameEntity* team = TeamOf(Game(), p_member);
        const auto* side = team ? team->TryGet<FactionRef>() : nullptr;
        if (side && side->FactionId != p_member.Get<FactionRef>().FactionId)
            CreateCommand<Teams::Inputs::LeaveTeam>(Role(), {}, p_member.Get<Id>().Value);
    }
};

// Applies without Authority too. Only the id is removed; the team name stays, so TeamRefUpdater
// can link the member again once the team exists here.
struct InvalidTeamRefChecker : DrovSystem {
    static constexpr auto Whom = AllOf<TeamRef>();
    void Cleanup(GameEntity& p_member) {
        if (TeamOf(Game(), p_member)) return;
        JDebug::LogWarning(
            Format("Team %u on entity %u doesn't exist", p_member.Get<TeamRef>().TeamId, p_member.Get<Id>().Value));
        p_member.Remove<TeamRef>();
    }
};

}

SCHEDULED(Teams::TeamDestroyer)
SCHEDULED(Teams::TeamCreator)
SCHEDULED(Teams::PlayerTeamRefRemover)
SCHEDULED(Teams::PlayerTeamNameAdder)
SCHEDULED(Teams::PlayerTeamCreator)
SCHEDULED(Teams::TeamRefUpdater)
SCHEDULED(Teams::TeamPlayersUpdater)
SCHEDULED(Teams::TeamFactionMismatchLeaver)
SCHEDULED(Teams::InvalidTeamRefChecker)
