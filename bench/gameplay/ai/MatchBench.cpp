// Whole matches of 19 bots and an idle player, one for each seed: who wins, when, and what a tick costs the server.
//
//     build/gameplay_ai_bench --benchmark_filter=Match/7/
//     BOTS=18 STORY=1 build/gameplay_ai_bench --benchmark_filter=Match/7/    # nine against nine, with its course
//     NEWCOMER=1 build/gameplay_ai_bench    # the player is not idle: it plays as one would the first time
#include <benchmark/benchmark.h>

#include <numeric>

#include "bench/CpuTime.h"
#include "core/assets/AssetLoad.h"
#include "data/meta/Leveling.h"
#include "gameplay/combat/CombatUtility.h"
#include "tests/gameplay/ai/Deeds.h"
#include "tests/gameplay/ai/Newcomer.h"
#include "tests/gameplay/ai/TestArena.h"

namespace Drovix {
namespace {

using namespace Combat::Damages;

int32_t Setting(const char* p_name, int32_t p_default) {
    const char* value = std::getenv(p_name);
    return value ? std::atoi(value) : p_default;
}

/// For each side what stands of its core and turrets, who stands, the levels, and how often somebody has fallen.
class Story {
public:
    explicit Story(TestArena& p_arena) : m_arena(p_arena) {}

    void Watch() {
        for (const GameEntity& core : m_arena.Game().GetGroup(AllOf<Arena::Core, CurrentHealth>())) {
            int32_t& ticks = m_ticksNearlyDown[IdOf(core)];
            ticks = core.Get<CurrentHealth>().Value < 0.05f * core.Get<Health>().Value ? ticks + 1 : 0;
            LongestNearlyDown = std::max(LongestNearlyDown, ticks);
        }
        for (const GameEntity& player : m_arena.Game().GetGroup(AllOf<Players::Player, CurrentHealth>())) {
            bool& wasDown = m_isDown[IdOf(player)];
            if (player.Has<KnockedOut>() && !wasDown) ++m_falls[player.Get<Factions::FactionRef>().FactionId];
            wasDown = player.Has<KnockedOut>();
        }
        WatchPlayer();
    }

    int Falls(const char* p_faction) { return m_falls[m_arena.FactionId(p_faction)]; }
    int Turrets(const char* p_faction) {
        const uint32_t faction = m_arena.FactionId(p_faction);
        int standing = 0;
        for (const GameEntity& one : m_arena.Game().GetGroup(AllOf<Arena::Turret, Factions::FactionRef>()))
            standing += one.Get<Factions::FactionRef>().FactionId == faction;
        return standing;
    }
    int32_t PlayerFalls = 0;
    int32_t TicksToFall = 0;        ///< of all its falls, from 60 % of its health
    int32_t LongestNearlyDown = 0;  ///< ticks that a core has stood with hardly any health

    void Tell(size_t p_tick) {
        std::printf("%4.1f min", p_tick / Times::Duration::TICKS_PER_MINUTE);
        for (const char* name : {"occult", "fixers"}) {
            const uint32_t faction = m_arena.FactionId(name);
            const GameEntity* core = m_arena.CoreOf(name);
            std::printf(" | %s core %4.0f turrets", name, core ? core->Get<CurrentHealth>().Value : 0);
            std::array<float, 3> turrets{};
            for (const GameEntity& one : m_arena.Game().GetGroup(AllOf<Arena::Turret, CurrentHealth>()))
                if (one.Get<Factions::FactionRef>().FactionId == faction)
                    turrets[one.Get<Arena::Turret>().LaneIndex] = one.Get<CurrentHealth>().Value;
            for (const float health : turrets) std::printf(" %3.0f", health);
            int standing = 0, level = 0;
            for (const GameEntity& player : m_arena.Game().Find<Indices::PlayersByFaction>(faction)) {
                standing += !player.Has<KnockedOut>();
                if (player.Has<Leveling::PlayerExperience>()) level += player.Get<Leveling::PlayerExperience>().Level;
            }
            std::printf(" standing %2d levels %2d falls %3d", standing, level, m_falls[faction]);
        }
        const GameEntity& player = m_arena.OnServer();
        const auto* victims = player.TryGet<Victims>();
        std::printf(" | the player at %3.0f %3.0f victims %d\n", PlaceOf(player).X, PlaceOf(player).Z,
                    victims ? victims->Count : 0);
        std::fflush(stdout);
    }

private:
    void WatchPlayer() {
        const GameEntity& player = m_arena.OnServer();
        if (player.Has<KnockedOut>()) {
            if (m_ticksHurt > 0) ++PlayerFalls;
            TicksToFall += std::exchange(m_ticksHurt, 0);
        } else {
            m_ticksHurt = player.Get<CurrentHealth>().Value < 0.6f * player.Get<Health>().Value ? m_ticksHurt + 1 : 0;
        }
    }

    TestArena& m_arena;
    int32_t m_ticksHurt = 0;
    std::map<uint32_t, bool> m_isDown;
    std::map<uint32_t, int> m_falls;  // by faction
    std::map<uint32_t, int32_t> m_ticksNearlyDown;
};

void Match(benchmark::State& p_state) {
    TestArena arena(p_state.range(0), Setting("BOTS", 19));
    Story story(arena);
    Deeds deeds(arena.Server());
    Newcomer newcomer(arena.Match.Client(), p_state.range(0));
    std::vector<double> ticks;
    int32_t stuck = 0;
    for (auto _ : p_state)
        while (arena.Phase() == Episodes::EPhase::Exploration &&
               (ticks.size() < 90 || (arena.CoreOf("occult") && arena.CoreOf("fixers")))) {
            if (Setting("NEWCOMER", 0)) newcomer.Play();
            const double start = CpuSeconds(CLOCK_THREAD_CPUTIME_ID) * 1e3;
            arena.Match.RunTicks();
            ticks.push_back(CpuSeconds(CLOCK_THREAD_CPUTIME_ID) * 1e3 - start);
            Assets::FinishLoads();  // else the same seed would play differently on a busy machine
            if (ticks.size() % 30 == 0) stuck = arena.WatchForStuck();
            story.Watch();
            deeds.Watch();
            if (Setting("STORY", 0) && ticks.size() % 900 == 0) story.Tell(ticks.size());
        }
    if (!arena.Match.Errors().empty()) p_state.SkipWithError(arena.Match.Errors().substr(0, 600).c_str());
    p_state.SetLabel(!arena.CoreOf("occult") ? "fixers win" : !arena.CoreOf("fixers") ? "occult win" : "NO CORE FELL");
    const uint32_t side = arena.OnServer().Get<Factions::FactionRef>().FactionId;
    p_state.counters["player_wins"] = side == arena.FactionId(arena.CoreOf("occult") ? "occult" : "fixers");
    std::ranges::sort(ticks);
    p_state.counters["minutes"] = ticks.size() / Times::Duration::TICKS_PER_MINUTE;
    p_state.counters["stuck_s"] = stuck;
    for (const char* name : {"occult", "fixers"}) {
        p_state.counters[std::string(name) + "_falls"] = story.Falls(name);
        p_state.counters[std::string(name) + "_turrets"] = story.Turrets(name);
    }
    p_state.counters["player_falls"] = story.PlayerFalls;
    p_state.counters["player_falls_in_s"] =
        story.TicksToFall / Times::Duration::TICKS_PER_SECOND / std::max(story.PlayerFalls, 1);
    p_state.counters["core_nearly_down_s"] = story.LongestNearlyDown / Times::Duration::TICKS_PER_SECOND;
    for (const auto& [deed, count] : deeds.Counts) p_state.counters[deed] = count;
    // This includes the tick of the idle player's client, which runs on the same thread.
    p_state.counters["mean_ms"] = std::reduce(ticks.begin(), ticks.end()) / ticks.size();
    p_state.counters["p99_ms"] = ticks[ticks.size() * 99 / 100];
}
BENCHMARK(Match)->DenseRange(1, 20)->Iterations(1)->Unit(benchmark::kSecond);

}
}
