// Bots take the empty places of a match, and leave when players need them.
#include "backend/users/UserDBUtil.h"
#include "core/assets/AssetsExtensions.h"
#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "core/components/TransformComponents.h"
#include "core/life/TimeHelpers.h"
#include "core/math/Random.h"
#include "core/systems/Scheduled.h"
#include "data/ai/AIState.h"
#include "data/body/Players.h"
#include "data/replication/Snapshots.h"
#include "data/world/Factions.h"
#include "data/world/Matchmaking.h"
#include "data/world/Teams.h"
#include "data/world/Users.h"
#include "gameplay/ai/arena/ArenaUtil.h"

namespace Drovix::AI {

using namespace Episodes;
using EpisodeUtil::PhaseOf;
using Factions::FactionNameRef;
using Players::Player;
using Users::UserRef;

static int32_t PlacesPerFaction(ConfigContext& p_config) {
    return p_config.Unique<Matchmaking::MatchmakingConfigComponent>().MaxPlayersPerFaction;
}

// The list of users must exist too, since the systems that ask this read it without a further
// test.
static bool IsExploring(GameContext& p_game) {
    return PhaseOf(p_game) == EPhase::Exploration && p_game.HasUnique<EpisodeUserList>();
}

/// Bots come when the exploration begins, and again when players have left it.
struct PlayerBotSpawner : DrovSystem {
    static constexpr auto Whom = AllOf<Episode>();
    bool IsReady() { return IsExploring(Game()) && CLIOptions::MaxPlayerBots() != 0; }

    void Update(GameEntity& p_episode) {
        const std::vector<Text>& users = Game().Unique<EpisodeUserList>().UserIds;
        const auto hasLeft = [&](const Text& p_user) { return !std::ranges::count(users, p_user); };
        // Due at the first run of a match, and when someone from the last count is missing now. A
        // newcomer alone calls no bots.
        const bool isDue = !p_episode.Is<PlayerBotSpawned>() || std::ranges::any_of(m_users, hasLeft);
        // Without any player, the match is about to end.
        if (users.empty() || (isDue && !Spawn(users))) return;
        // Reached only if Spawn succeeded or wasn't due. After a failure the old list and the
        // missing flag remain, so the next tick tries again.
        if (m_users != users) m_users = users;
        p_episode.Set<PlayerBotSpawned>(true);
    }

private:
    // One faction while places are filled: the bot accounts that are still free, and the players
    // and bots it has so far.
    struct Side {
        std::vector<Text> Accounts;
        int32_t Players = 0;
    };

    /// False when the faction of a player isn't known yet.
    bool Spawn(const std::vector<Text>& p_users) {
        const auto& config = Config().Unique<PlayerBotConfigComponent>();
        // Copies of the lists from the config, because used accounts are struck out below.
        Side occult{config.OccultAccounts}, fixers{config.FixersAccounts};
        for (const Text& id : p_users) {
            const auto* user = DB::UserDBUtil::Find(DB(), View(id));
            // Gives up before any bot exists, so the repeated attempt starts from a clean count.
            if (!user) return false;
            occult.Players += user->Faction == Arena::FACTION_A;
            fixers.Players += user->Faction == Arena::FACTION_B;
        }
        int32_t known = 0;
        for (const GameEntity& bot : Game().GetGroup(AllOf<PlayerBot, UserRef>().NoneOf<Destroyed>())) {
            for (Side* side : {&occult, &fixers})
                side->Players += static_cast<int32_t>(std::erase(side->Accounts, bot.Get<UserRef>().UserID));
            ++known;
        }
        const int32_t places = 2 * PlacesPerFaction(Config());
        // Two limits apply: the bots still allowed, and the places still free. With 4 places per
        // faction, 3 players against 1, no bots yet and 20 allowed, it is min(20, 8 - 4) = 4.
        const int32_t bots = std::min(CLIOptions::MaxPlayerBots() - known, places - occult.Players - fixers.Players);
        if (bots > 0) JDebug::Log(Format("Spawn %d player bots", bots));
        // Each bot joins the smaller side, and the fixers on a tie. From 3 against 1 the fixers
        // grow to 2, 3 and 4, then the occult side gets the last one: 4 against 4.
        for (int32_t n = 0; n < bots; ++n)
            if (!Fill(occult.Players < fixers.Players ? occult : fixers, config.PlayerBotTemplate)) break;
        return true;
    }

    bool Fill(Side& p_side, const ObjectReference& p_template) {
        if (p_side.Accounts.empty()) {
            JDebug::LogWarning("PlayerBotConfig has too few accounts: places of this match stay empty");
            return false;
        }
        // The upper end is excluded: 3 accounts give 0, 1 or 2. The list must not be empty, which
        // the test above ensures.
        const auto account = p_side.Accounts.begin() + Random::Integer(0, std::ssize(p_side.Accounts));
        GameEntity& bot = AddEntityTemplateInstance(Game().CreateEntity(), p_template);
        bot.Set<PlayerBot>(true);
        bot.Add<Times::CreationTick>({TimeHelpers::Now(Role())});
        bot.Add<Transforms::Position>({Players::PARK_POSITION});
        bot.Add<Transforms::Rotation>({Quaternion::IDENTITY});
        bot.Add<UserRef>({*account});
        // Must follow the use of the account above, because erasing invalidates the iterator. It
        // keeps two bots from sharing an account.
        p_side.Accounts.erase(account);
        ++p_side.Players;
        return true;
    }

    // Lets Update notice who has left, since the list of the episode holds only those present.
    std::vector<Text> m_users;  // the users of the match when its bots were last counted
};

// Marks the teams of bots as well, so that PlayerBotDespawner finds them in the same group as the
// bots.
struct PlayerBotTeamFlagger : DrovSystem {
    static constexpr auto Whom = AllOf<Player, PlayerBot, Teams::TeamRef>();
    void Update(GameEntity& p_bot) {
        if (GameEntity* team = Game().Find<Indices::Id>(p_bot.Get<Teams::TeamRef>().TeamId)) team->Set<PlayerBot>(true);
    }
};

struct PlayerBotInSessionAdder : DrovSystem {
    static constexpr auto Whom = AllOf<PlayerBot, UserRef, Factions::FactionRef>().NoneOf<InExploration>();
    bool IsReady() { return IsExploring(Game()); }

    void UpdateAll(GameEntities p_bots) {
        // Changes a copy and puts it back as a whole. Bots go to BotIds and not to UserIds,
        // because the spawner counts everyone in UserIds as a player.
        EpisodeUserList list = Game().Unique<EpisodeUserList>();
        const size_t known = list.BotIds.size();
        for (const GameEntity* bot : p_bots)
            if (const Text& user = bot->Get<UserRef>().UserID; !std::ranges::count(list.BotIds, user))
                list.BotIds.push_back(user);
        // Bots stay in this group until they are in the exploration. Without this test the list
        // would be replaced on each tick until then.
        if (list.BotIds.size() == known) return;
        JDebug::Log(Format("Added %zu player bots to episode user list", list.BotIds.size()));
        Game().ReplaceUnique(std::move(list));
    }
};

/// Players who come late take the places of bots.
struct ExcessivePlayerBotDespawner : DrovSystem {
    static constexpr auto Whom =
        AllOf<Player, UserRef, FactionNameRef, InExploration, Networking::Snapshots::Authority>();
    bool IsReady() { return Game().HasUnique<EpisodeUserList>(); }

    // Each side has its own places. When a player has left the other one, the match as a whole isn't too full.
    void UpdateAll(GameEntities p_players) {
        const int32_t places = PlacesPerFaction(Config());
        for (const std::string_view faction : {Arena::FACTION_A, Arena::FACTION_B}) {
            const auto isOfFaction = [faction](const GameEntity* p_player) {
                return View(p_player->Get<FactionNameRef>().FactionName) == faction;
            };
            // Negative or 0 while the side has room. With 4 places and 5 members it is 1, so one
            // bot has to go.
            int64_t excess = std::ranges::count_if(p_players, isOfFaction) - places;
            for (GameEntity* player : p_players) {
                if (excess <= 0) break;
                // Only bots make room, never real players, and one that is already going isn't
                // taken twice.
                if (!isOfFaction(player) || !player->Is<PlayerBot>() || player->Is<Destroyed>()) continue;
                Remove(*player);
                --excess;
            }
            // Friends may all be on one side.
            if (excess > 0 && std::ssize(p_players) > 2 * places)
                JDebug::LogError("Can't find a player bot to destroy");
        }
    }

private:
    void Remove(GameEntity& p_bot) {
        EpisodeUserList list = Game().Unique<EpisodeUserList>();
        const Text& user = p_bot.Get<UserRef>().UserID;
        JDebug::Log("Destroy bot " + std::string(View(user)));
        // The id leaves the list before the bot goes. PlayerBotInSessionAdder won't put it back,
        // since it skips bots in the exploration, and only those come here.
        std::erase(list.BotIds, user);
        Game().ReplaceUnique(std::move(list));
        p_bot.Set<Destroyed>(true);
    }
};

struct PlayerBotDespawner : DrovSystem {
    // Holds bots and also the teams that PlayerBotTeamFlagger has marked.
    void Initialize() { m_flagged = Game().GetGroup(AllOf<PlayerBot>()); }

    // This also runs when there is no bot: after a match in which players had all places, the next one needs bots
    // again.
    void Execute() {
        GameEntity* episode = Game().UniqueEntity<Episode>();
        // Goes on if there is no episode, or if its match is over and the spawner has run for it.
        // The flag is cleared at the end, so this happens once per match.
        if (episode && !(episode->Is<PlayerBotSpawned>() && PhaseOf(Game()) == EPhase::None)) return;
        for (GameEntity& flagged : m_flagged) {
            // A team with a real player loses only its mark and lives on. Bots are destroyed but
            // keep PlayerBot, so the result for a team is the same whether its members come before
            // or after it.
            if (HasRealPlayers(flagged))
                flagged.Set<PlayerBot>(false);
            else
                flagged.Set<Destroyed>(true);
        }
        // Makes the spawner due again for the next match.
        if (episode) episode->Set<PlayerBotSpawned>(false);
    }

private:
    bool HasRealPlayers(const GameEntity& p_team) {
        // For a bot, the id isn't that of a team, so no members are found and the bot is
        // destroyed. The same goes for a team without members.
        for (const GameEntity& member : Game().Find<Indices::PlayersByTeam>(p_team.Get<Id>().Value))
            if (!member.Is<PlayerBot>()) return true;
        return false;
    }

    GroupOf<In::Game> m_flagged;
};

}

SCHEDULED(AI::PlayerBotSpawner)
SCHEDULED(AI::PlayerBotTeamFlagger)
SCHEDULED(AI::PlayerBotInSessionAdder)
SCHEDULED(AI::ExcessivePlayerBotDespawner)
SCHEDULED(AI::PlayerBotDespawner)
