// A match of one idle player and bots, which plays itself.
#pragma once
#include "core/math/Random.h"
#include "data/ai/Arena.h"
#include "data/ai/Pathfinding.h"
#include "data/combat/Health.h"
#include "tests/TestEpisode.h"

namespace Drovix {

/// Gives the server the records of its bots, as the backend does. Without its record, a bot has no faction.
inline void SendRecordsOfBots(Contexts& p_server) {
    for (const GameEntity& bot : p_server.game.GetGroup(AllOf<AI::PlayerBot, Users::UserRef>())) {
        const std::string id = *bot.Get<Users::UserRef>().UserID;
        DB::Upsert(p_server.dB, Backend::UserAPI::V1::User{id, id, "User", id.substr(4, 6)});
    }
}

class TestArena : public TestEpisode {
public:
    /// The player is a fixer when the seed is odd. Its side has one fighter less.
    explicit TestArena(uint64_t p_seed, int32_t p_bots = 19) : TestEpisode({SideOfIdle(p_seed)}, p_bots) {
        Start();
        SendRecordsOfBots(Server());
    }

    GameContext& Game() { return Server().game; }
    uint32_t FactionId(std::string_view p_name) { return Game().Find<Indices::Faction>(p_name)->Get<Id>().Value; }
    /// The faction's core, or null when it has fallen.
    GameEntity* CoreOf(std::string_view p_faction) {
        GameEntity* core = Game().Find<Indices::Core>(FactionId(p_faction));
        return core && !core->Has<Combat::Damages::KnockedOut>() ? core : nullptr;
    }

    /// Call it once a second. Returns the longest time, in seconds, that an agent has had a destination without getting
    /// closer to it.
    int32_t WatchForStuck() {
        using AI::Pathfinding::AgentDestination;
        for (const GameEntity& agent : Game().GetGroup(AllOf<AI::Pathfinding::AgentSettings, Transforms::Position>())) {
            auto& [anchor, seconds] = m_watched[agent.Get<Id>().Value];
            const Vector3 place = agent.Get<Transforms::Position>().Value;
            const bool wantsAway = agent.Has<AgentDestination>() && !agent.Is<Inactive>() &&
                                   Distance(place, agent.Get<AgentDestination>().Position) > 1;
            seconds = wantsAway && Distance(place, anchor) < 1 ? seconds + 1 : 0;
            if (seconds == 0) anchor = place;
            m_longestStuck = std::max(m_longestStuck, seconds);
        }
        return m_longestStuck;
    }

private:
    /// The seed is set here, before the match: the choice of who comes into it is already random.
    static std::string SideOfIdle(uint64_t p_seed) {
        Random::Seed(p_seed);
        return p_seed % 2 == 1 ? "fixers" : "occult";
    }

    std::map<uint32_t, std::pair<Vector3, int32_t>> m_watched;
    int32_t m_longestStuck = 0;
};

}
