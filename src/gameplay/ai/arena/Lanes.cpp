// Decides on which lane a player stands, and on which one a bot should fight.
#include <algorithm>

#include "core/components/TransformComponents.h"
#include "core/systems/Scheduled.h"
#include "data/ai/AIState.h"
#include "data/ai/Arena.h"
#include "data/body/Players.h"
#include "data/combat/Health.h"
#include "data/realm/Realms.h"
#include "data/replication/Snapshots.h"
#include "data/world/Factions.h"
#include "gameplay/ai/arena/ArenaUtil.h"

namespace Drovix::Arena {

using AI::PlayerBot;
using Episodes::InExploration;
using Episodes::InHQ;
using Factions::FactionRef;
using Networking::Snapshots::PrivateToFaction;
using Players::Player;
using Transforms::Position;

struct LaneGuidePrivacySetter : DrovSystem {
    // Excluding PrivateToFaction makes this run once per guide, as Update adds that very
    // component.
    static constexpr auto Whom = AllOf<LaneGuide, FactionRef>().NoneOf<PrivateToFaction>();
    void Update(GameEntity& p_guide) { p_guide.Add<PrivateToFaction>({p_guide.Get<FactionRef>().FactionId}); }
};

struct CurrentLaneRemover : DrovSystem {
    static constexpr auto Whom = AllOf<Player, CurrentLane>().AnyOf<InHQ, Combat::Damages::KnockedOut>();
    void Update(GameEntity& p_player) { p_player.Remove<CurrentLane>(); }
};

// Unlike the current lane, the target lane outlasts a knockout; only the HQ clears it.
struct TargetLaneRemover : DrovSystem {
    static constexpr auto Whom = AllOf<Player, TargetLane, InHQ>();
    void Update(GameEntity& p_player) { p_player.Remove<TargetLane>(); }
};

/// The lane with the lowest index counts where several overlap.
struct CurrentLaneSetter : DrovSystem {
    static constexpr auto Whom = AllOf<Player, InExploration, Realms::InRealm, Position>();

    void Update(GameEntity& p_player) {
        // Outside all lanes nothing is written, so a player who crosses between two lanes keeps
        // the last one.
        for (uint8_t index = 0; index < LANES_COUNT; ++index) {
            const GameEntity* lane = Game().Find<Indices::Lane>(index);
            if (!lane || !IsInBounds(lane->Get<Lane>(), p_player.Get<Position>().Value)) continue;
            // Writes only a real change, so a player who stays in a lane doesn't set off the
            // systems that react to CurrentLane.
            return p_player.ReplaceIfDifferent<CurrentLane>({index});
        }
    }

private:
    static bool IsInBounds(const Lane& p_lane, Vector3 p_place) {
        // The bounds are flat: their Y is compared with the Z of the world, and height is ignored.
        // A place exactly on an edge is outside.
        return p_place.X > p_lane.BoundsMin.X && p_place.Z > p_lane.BoundsMin.Y && p_place.X < p_lane.BoundsMax.X &&
               p_place.Z < p_lane.BoundsMax.Y;
    }
};

// A real player's target is the lane they have entered. PlayerBotTargetLaneSetter counts it, so
// bots make room for people.
struct RealPlayerTargetLaneSetter : DrovSystem {
    static constexpr auto Whom = AllOf<Player, CurrentLane>().NoneOf<PlayerBot>();
    static constexpr ETrigger When = ETrigger::Added;
    void Update(GameEntity& p_player) { p_player.Replace<TargetLane>({p_player.Get<CurrentLane>().LaneIndex}); }
};

/// Sends each bot to the lane with the fewest players of its faction, first to the middle.
struct PlayerBotTargetLaneSetter : DrovSystem {
    static constexpr auto Whom = AllOf<PlayerBot, FactionRef, InExploration>().NoneOf<InHQ>();

    void Initialize() { m_assigned = Game().GetGroup(AllOf<Player, FactionRef, TargetLane>()); }

    void UpdateAll(GameEntities p_bots) {
        Count();
        m_bots.assign(p_bots.begin(), p_bots.end());
        // Each choice affects the ones after it, so a fixed order by id makes the result
        // independent of the order in the group.
        std::ranges::sort(m_bots, {}, [](const GameEntity* p_bot) { return p_bot->Get<Id>().Value; });
        for (GameEntity* bot : m_bots) {
            // LANES_COUNT stands for "no lane". BestLane never returns it, so a bot without a lane
            // always gets one.
            const uint8_t own = bot->Has<TargetLane>() ? bot->Get<TargetLane>().LaneIndex : LANES_COUNT;
            const uint8_t best = BestLane(bot->Get<FactionRef>().FactionId, own);
            if (best == own) continue;
            bot->Replace<TargetLane>({best});
            // Counts again at once, so that the next bot sees this move. Otherwise several bots
            // would rush to the same empty lane.
            Count();
        }
    }

private:
    using Counts = std::array<int32_t, LANES_COUNT>;

    void Count() {
        // The map outlives the call, so old numbers must go before the new count.
        for (auto& [faction, counts] : m_players) counts = {};
        // Holds real players and bots alike. An index past the last lane is ignored, as it would
        // write outside the array.
        for (const GameEntity& player : m_assigned)
            if (const uint8_t lane = player.Get<TargetLane>().LaneIndex; lane < LANES_COUNT)
                ++m_players[player.Get<FactionRef>().FactionId][lane];
    }

    uint8_t BestLane(uint32_t p_faction, uint8_t p_own) const {
        constexpr uint8_t MIDDLE = 1;
        const auto found = m_players.find(p_faction);
        if (found == m_players.end()) return 0;
        Counts others = found->second;
        // Takes the bot's own place out, so that it compares the lanes as if it stood on none. Its
        // own presence would otherwise drive it away.
        if (p_own < LANES_COUNT) --others[p_own];
        const auto fewest = std::ranges::min_element(others);
        if (others[MIDDLE] == *fewest) return MIDDLE;
        // On a tie the middle wins, then the own lane, then the lowest index. Counts of 1, 2, 2
        // with the bot on lane 2 become 1, 2, 1, and it stays. Counts of 2, 1, 1 with the bot on
        // lane 0 become 1, 1, 1, and it goes to the middle.
        return p_own < LANES_COUNT && others[p_own] == *fewest ? p_own : fewest - others.begin();
    }

    GroupOf<In::Game> m_assigned;
    std::vector<GameEntity*> m_bots;
    std::map<uint32_t, Counts> m_players;  // by faction
};

}

SCHEDULED(Arena::LaneGuidePrivacySetter)
SCHEDULED(Arena::CurrentLaneRemover)
SCHEDULED(Arena::TargetLaneRemover)
SCHEDULED(Arena::CurrentLaneSetter)
SCHEDULED(Arena::RealPlayerTargetLaneSetter)
SCHEDULED(Arena::PlayerBotTargetLaneSetter)
