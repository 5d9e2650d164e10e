// Shows each player the end of a match: first who has won, and then, when the player asks for them, the results and the
// reward.
#include "core/components/Components.h"
#include "core/life/Destruction.h"
#include "core/systems/Scheduled.h"
#include "data/ai/AIState.h"
#include "data/ai/Arena.h"
#include "data/backend/Requests.h"
#include "data/backend/Rewards.h"
#include "data/body/Players.h"
#include "data/cinematics/Cinematics.h"
#include "data/combat/Health.h"
#include "data/combat/Revive.h"
#include "data/meta/Leveling.h"
#include "data/world/EpisodesConfig.h"
#include "data/world/Factions.h"
#include "data/world/Matchmaking.h"
#include "data/world/Spawning.h"
#include "data/world/Users.h"
#include "gameplay/common/EpisodeUtil.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Episodes {

using Episodes::Inputs::OpenEpisodeResults;
using Episodes::Inputs::QuitEpisodeResults;
using Factions::FactionNameRef;
using Players::Player;
using Users::UserRef;

/// A player who dies has lost at once. At the end, the players win whose core is the only one left.
struct EpisodeGameOverAdder : DrovSystem {
    // Both components are excluded, so a player isn't judged again after the verdict:
    // EpisodeGameOver is there at first, and EpisodeResults after the player has opened the
    // results.
    static constexpr auto Whom = AllOf<Player, FactionNameRef, InExploration, Combat::Damages::CurrentHealth>()
                                     .NoneOf<EpisodeResults, EpisodeGameOver>();

    void Initialize() { m_cores = Game().GetGroup(AllOf<Arena::Core>()); }
    void UpdateAll(GameEntities p_players) {
        const EPhase phase = EpisodeUtil::PhaseOf(Game());
        const GameEntity* lastCore = m_cores.size() == 1 ? m_cores.Single() : nullptr;
        // One core left ends the exploration. The phase was read before this, so living players
        // are still skipped in this pass and get their verdict once the phase is Result.
        if (lastCore && phase == EPhase::Exploration) Game().UniqueEntity<Episode>()->Set<PhaseCompleted>(true);
        if (!lastCore && phase == EPhase::Result) lastCore = OnlyStandingCore();

        const auto* winners = lastCore ? lastCore->TryGet<FactionNameRef>() : nullptr;
        for (GameEntity* player : p_players) {
            const bool isAlive = player->Is<Combat::Damages::Alive>();
            if (isAlive && phase != EPhase::Result) continue;
            // A dead player is judged in whatever phase it is, a living one only in the Result
            // phase. Victory needs a living player, a winning core with a faction, and the same
            // faction name on both. So a player of the winning side who is dead at this moment
            // loses too.
            player->Add<EpisodeGameOver>(
                {isAlive && winners && winners->FactionName == player->Get<FactionNameRef>().FactionName});
            player->TryRemove<Spawning::TeleportingToSpawn>();  // its light would stand in the closing scene
        }
    }

private:
    /// A core that has fallen stays for some seconds. The time of the match may run out meanwhile, and the side that
    /// has destroyed the core has won all the same.
    const GameEntity* OnlyStandingCore() const {
        // With two cores at health 0 and 350, the second is returned. With 200 and 350 both stand,
        // so the result is null and nobody wins.
        const GameEntity* standing = nullptr;
        for (const GameEntity& core : m_cores) {
            if (core.GetOrDefault<Combat::Damages::CurrentHealth>().Value <= 0) continue;
            if (standing) return nullptr;
            standing = &core;
        }
        return standing;
    }

    GroupOf<In::Game> m_cores;
};

// Gives players an id while the match is still undecided. The id is made for one player, not
// shared by the match. It later carries the results and goes into the keys of the reward.
struct MatchIdAdder : DrovSystem {
    static constexpr auto Whom = AllOf<Player, InExploration>().NoneOf<MatchId>();
    /// A player who comes after the match was decided gets no id, and so no reward.
    bool IsReady() { return EpisodeUtil::PhaseOf(Game()) == EPhase::Exploration; }
    void Update(GameEntity& p_player) { p_player.Add<MatchId>({Guid::New()}); }
};

// Leaving the match drops the id together with the results kept in it, so MatchIdAdder can give a
// new one, and with it new reward keys, in the next match.
struct MatchIdRemover : AComponentRemover<GameEntity, MatchId> {
    static constexpr auto Whom = AllOf<MatchId>().NoneOf<InExploration>();
};

namespace {

// Needs EpisodeGameOver on the player, since the victory is read from it. With rates of 10 per
// level, 20 per victim, 15 per revive, 100 for victory and a multiplier of 2, a winner at level 5
// with 3 victims and 1 revive gets (50 + 60 + 15 + 100) * 2 = 450. The same player on the losing
// side gets 125.
EpisodeResults Count(const GameEntity& p_player, const EpisodeResultsConfig& p_rates) {
    EpisodeResults results{.Victory = p_player.Get<EpisodeGameOver>().Victory};
    results.LevelReached = static_cast<uint8_t>(p_player.GetOrDefault<Leveling::PlayerExperience>().Level);
    results.VictimsCount = p_player.GetOrDefault<Combat::Damages::Victims>().Count;
    results.RevivedCount = p_player.GetOrDefault<Combat::Revive::RevivedCount>().Value;

    results.VictoryPoints = results.Victory ? p_rates.PointsForVictory : 0;
    results.VictoryMultiplier = results.Victory ? p_rates.VictoryMultiplier : 1;
    results.LevelPoints = p_rates.PointsPerLevel * results.LevelReached;
    results.VictimsPoints = p_rates.PointsPerVictim * results.VictimsCount;
    results.RevivedPoints = p_rates.PointsPerRevive * results.RevivedCount;
    const int32_t sum = results.LevelPoints + results.VictimsPoints + results.RevivedPoints + results.VictoryPoints;
    results.TotalPoints = ToInteger<int32_t>(static_cast<float>(sum) * results.VictoryMultiplier);
    return results;
}

// Only records what is owed; UnpaidRewardRequester turns the records into requests. The caller has
// to make sure that the player has a MatchId, because the key is built from it.
void Reward(GameContext& p_game, const GameEntity& p_player, int32_t p_points) {
    if (p_points <= 0 || !p_player.Has<UserRef>() || p_player.Has<AI::PlayerBot>()) return;
    const Text& user = p_player.Get<UserRef>().UserID;
    const std::string key = "/" + p_player.Get<MatchId>().Value.ToText() + "/" + user.value_or("");
    // The fields after the user are money and then points. The total is given in full twice, so
    // 450 becomes 450 points and 450 of money, and the prefixes keep the two keys apart.
    p_game.CreateEntity().Add<DB::UnpaidReward>({"xp" + key, user, 0, p_points});
    p_game.CreateEntity().Add<DB::UnpaidReward>({"money" + key, user, p_points, 0});
}

}

/// The reward doesn't wait until the player opens the results: the player may host the match, and close the window
/// before that.
struct EpisodeSettler : DrovSystem {
    static constexpr auto Whom = AllOf<Player, EpisodeGameOver>();
    static constexpr ETrigger When = ETrigger::Added;
    void Update(GameEntity& p_player) {
        if (!p_player.Has<MatchId>()) return;
        const EpisodeResults results = Count(p_player, Config().Unique<EpisodesConfigComponent>().Results);
        // The results are stored with the match id, where OpenEpisodeResultsHandler finds them
        // later. What the player does after the verdict no longer changes them.
        p_player.Change<MatchId>([&](MatchId& p_match) { p_match.Results = results; });
        Reward(Game(), p_player, results.TotalPoints);
    }
};

struct OpenEpisodeResultsHandler : CommandHandler<OpenEpisodeResults, {.NeedCommandTarget = true}> {
    void Handle(const OpenEpisodeResults&, const Command& p_command) override {
        GameEntity& player = p_command.Target();
        if (!player.Has<EpisodeGameOver>() || player.Has<EpisodeResults>()) return;
        // A player who came after the verdict has no results, but reads who has won.
        EpisodeResults results = player.GetOrDefault<MatchId>().Results;
        results.Victory = player.Get<EpisodeGameOver>().Victory;
        player.Add<EpisodeResults>(results);
        // EpisodeGameOverAdder passes over players with either component, so swapping one for the
        // other within this call doesn't bring a second verdict.
        player.Remove<EpisodeGameOver>();
    }
};

/// Asks the backend to pay each new reward. At the start it asks again for those from a backup: they were perhaps not
/// paid before the server ended.
struct UnpaidRewardRequester : DrovSystem {
    static constexpr auto Whom = AllOf<DB::UnpaidReward>();
    static constexpr ETrigger When = ETrigger::Added;
    void Initialize() {
        for (GameEntity& reward : Game().GetGroup(Whom)) Update(reward);
    }
    void Update(GameEntity& p_reward) {
        // The key is stored in the record, so a request repeated after a restart carries the same
        // key as the first one.
        const auto& [key, user, money, points] = p_reward.Get<DB::UnpaidReward>();
        if (money != 0) DBIO().CreateEntity().Add<DB::Bank::WalletOperationRequest>({user, money, key});
        // The cast to unsigned needs points that aren't negative. Reward writes no record for a
        // total at or below zero.
        if (points != 0)
            DBIO().CreateEntity().Add<DB::Progression::UserPoints>({user, static_cast<uint32_t>(points), key});
    }
};

struct EpisodeResultsRemover : AComponentRemover<GameEntity, EpisodeResults> {
    static constexpr auto Whom = AllOf<EpisodeResults>().NoneOf<InExploration>();
};

// If EpisodeGameOver stayed on the player, EpisodeGameOverAdder would skip that player in the next
// match.
struct EpisodeGameOverRemover : AComponentRemover<GameEntity, EpisodeGameOver> {
    static constexpr auto Whom = AllOf<EpisodeGameOver>().NoneOf<InExploration>();
};

struct QuitEpisodeResultsHandler : CommandHandler<QuitEpisodeResults, {.NeedCommandTarget = true}> {
    void Handle(const QuitEpisodeResults&, const Command& p_command) override {
        const GameEntity& player = p_command.Target();
        // Quitting works only from the open results. It doesn't remove them itself:
        // EpisodeResultsRemover does so when the player no longer has InExploration.
        if (player.Has<EpisodeResults>() && player.Has<UserRef>())
            CreateCommand<Matchmaking::Inputs::LeaveSession>(Role(), {player.Get<UserRef>().UserID});
    }
};

struct EpisodeResultsCinematicStarter : DrovSystem {
    static constexpr auto Whom = AllOf<Player, EpisodeResults>().NoneOf<Cinematics::CinematicRef>();

    bool IsReady() { return Config().HasUnique<Cinematics::CinematicConfigComponent>(); }
    void Update(GameEntity& p_player) {
        const auto& cinematics = Config().Unique<Cinematics::CinematicConfigComponent>();
        const bool hasWon = p_player.Get<EpisodeResults>().Victory;
        if (const Text key = (hasWon ? cinematics.ResultsCinematicWin : cinematics.ResultsCinematicFail).RuntimeKey())
            CreateCommand<Cinematics::Inputs::StartCinematicRequest>(Role(), {key}, p_player.Get<Id>().Value);
    }
};

struct EpisodeResultsCinematicStopper : DrovSystem {
    static constexpr auto Whom = AllOf<EpisodeResultsCinematic, Cinematics::CinematicPlayerInfos>();

    void Update(GameEntity& p_cinematic) {
        const uint32_t playerId = p_cinematic.Get<Cinematics::CinematicPlayerInfos>().PlayerId;
        const GameEntity* player = Game().Find<Indices::Id>(playerId);
        // The player may be gone from the game, so the null check comes first. Otherwise the
        // cinematic may run as long as the player has EpisodeResults.
        if (!player || !player->Has<EpisodeResults>())
            CreateCommand<Cinematics::Inputs::CinematicStop>(Role(), {p_cinematic.Get<Id>().Value, true}, playerId);
    }
};

}

SCHEDULED(Episodes::EpisodeGameOverAdder)
SCHEDULED(Episodes::MatchIdAdder)
SCHEDULED(Episodes::MatchIdRemover)
SCHEDULED(Episodes::EpisodeSettler)
SCHEDULED(Episodes::OpenEpisodeResultsHandler)
SCHEDULED(Episodes::UnpaidRewardRequester)
SCHEDULED(Episodes::EpisodeResultsRemover)
SCHEDULED(Episodes::EpisodeGameOverRemover)
SCHEDULED(Episodes::QuitEpisodeResultsHandler)
SCHEDULED(Episodes::EpisodeResultsCinematicStarter)
SCHEDULED(Episodes::EpisodeResultsCinematicStopper)
