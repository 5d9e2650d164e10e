// Whole matches of 19 bots and an idle player, one for each seed: who wins, when, and what a tick costs the server. And
// many matches side by side, for the figures that say whether they are fair and exciting.
//
//     build/gameplay_ai_bench --benchmark_filter=Match/7/
//     BOTS=18 STORY=1 build/gameplay_ai_bench --benchmark_filter=Match/7/    # nine against nine, with its course
//     FOLLIES=1 build/gameplay_ai_bench --benchmark_filter=Match/7/    # each silly deed of a bot, and its place
//     NEWCOMER=1 build/gameplay_ai_bench    # the player is not idle: it plays as one would the first time
//     FIRST=122 SEEDS=1 STORY=1 build/gameplay_ai_bench --benchmark_filter=Balance    # one of many matches, again
//     MINUTES=3 NEWCOMER=1 build/gameplay_ai_bench --benchmark_filter=Balance    # only the first minutes of a newcomer
#include <benchmark/benchmark.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <numeric>
#include <thread>

#include "bench/CpuTime.h"
#include "core/assets/AssetLoad.h"
#include "core/life/TimeHelpers.h"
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

/// The health of cores and turrets over a match, once a second.
class Buildings {
public:
    void Watch(GameContext& p_game) {
        for (const auto& kind : {p_game.GetGroup(AllOf<Arena::Core, CurrentHealth>()),
                                 p_game.GetGroup(AllOf<Arena::Turret, CurrentHealth>())})
            for (const GameEntity& one : kind) {
                Course& course = m_courses[IdOf(one)];
                course.FactionId = one.Get<Factions::FactionRef>().FactionId;
                course.IsTurret = one.Has<Arena::Turret>();
                course.Health.resize(m_seconds, 1);
                course.Health.push_back(std::max(one.Get<CurrentHealth>().Value / one.Get<Health>().Value, 0.f));
            }
        ++m_seconds;
        for (auto& [id, course] : m_courses) course.Health.resize(m_seconds, 0);
    }

    /// 0 when no turret has fallen.
    float MinutesToFirstTurret() const {
        size_t first = m_seconds;
        for (const auto& [id, course] : m_courses)
            if (course.IsTurret)
                first = std::min<size_t>(first, std::ranges::find(course.Health, 0) - course.Health.begin());
        return first < m_seconds ? first / 60.f : 0;
    }

    /// The longest time after the third minute in which no building has lost a tenth of its health.
    float LongestLull() const {
        constexpr size_t BEGIN = 180;
        size_t longest = 0, from = BEGIN;
        for (size_t now = BEGIN; now < m_seconds; ++now) {
            for (const auto& [id, course] : m_courses)
                while (from < now && course.LossBetween(from, now) >= 0.1f) ++from;
            longest = std::max(longest, now - from);
        }
        return longest / 60.f;
    }

    /// The faction whose buildings had lost more when half of the match was over.
    uint32_t BehindAtHalfTime() const {
        std::map<uint32_t, float> standing;
        for (const auto& [id, course] : m_courses) standing[course.FactionId] += course.Health[m_seconds / 2];
        return std::ranges::min_element(standing, {}, [](const auto& p_side) { return p_side.second; })->first;
    }

private:
    struct Course {
        uint32_t FactionId = 0;
        bool IsTurret = false;
        std::vector<float> Health;

        float LossBetween(size_t p_from, size_t p_to) const { return Health[p_from] - Health[p_to]; }
    };
    std::map<uint32_t, Course> m_courses;
    size_t m_seconds = 0;
};

struct Mean {
    float Sum = 0;
    int32_t Count = 0;

    void Add(float p_value) { Sum += p_value, ++Count; }
    void Add(const Mean& p_more) { Sum += p_more.Sum, Count += p_more.Count; }
    float Value() const { return Sum / std::max(Count, 1); }
};

/// How long players wait after a knock-out, in seconds.
struct RespawnWaits {
    Mean First, Tenth;  ///< in the first two minutes, and in minute 10
    float Longest = 0;

    void Add(float p_minutes, float p_seconds) {
        if (p_minutes < 2) First.Add(p_seconds);
        if (std::floor(p_minutes) == 10) Tenth.Add(p_seconds);
        Longest = std::max(Longest, p_seconds);
    }
};

/// Counts the players who stand on each side, and how often somebody has fallen.
class Story {
public:
    explicit Story(TestArena& p_arena) : m_arena(p_arena) {}

    /// Call it once a tick.
    void Watch() {
        for (const GameEntity& player : m_arena.Game().GetGroup(AllOf<Players::Player, CurrentHealth>())) {
            const auto* respawn = player.TryGet<Episodes::Spawning::RespawnTime>();
            bool& wasDown = m_isDown[IdOf(player)];
            if (respawn && !wasDown) {
                ++m_falls[player.Get<Factions::FactionRef>().FactionId];
                if (&player == &m_arena.OnServer()) {
                    ++PlayerFalls;
                    EarlyPlayerFalls += Minutes() < EARLY_MINUTES;
                    if (IsTold) TellFall(player);
                }
                Waits.Add(Minutes(), (respawn->Tick - TimeHelpers::Now(m_arena.Server())) / 30.f);
            }
            wasDown = respawn;
        }
        for (const GameEntity& building :
             m_arena.Game().GetGroup(AllOf<DamageTaken, Factions::FactionRef>().AnyOf<Arena::Core, Arena::Turret>())) {
            const auto& hit = building.Get<DamageTaken>();
            const GameEntity* attacker = m_arena.Game().Find<Indices::Id>(hit.InstigatorRef);
            const bool isMinion = attacker && attacker->Has<Arena::Minion>();
            (isMinion ? m_byMinions : m_byPlayers)[building.Get<Factions::FactionRef>().FactionId] += hit.Value;
        }
        if (m_tick++ % A_SECOND == 0) Siege.Watch(m_arena.Game());
        if (IsTold && m_tick % (60 * A_SECOND) == 0) Tell();
    }

    int Falls(const char* p_faction) { return m_falls[m_arena.FactionId(p_faction)]; }
    float Minutes() const { return m_tick / Times::Duration::TICKS_PER_MINUTE; }

    Buildings Siege;
    RespawnWaits Waits;
    static constexpr float EARLY_MINUTES = 3;
    int32_t PlayerFalls = 0, EarlyPlayerFalls = 0;
    bool IsTold = false;

private:
    /// "1.4 min: a bot knocks the player out"
    void TellFall(const GameEntity& p_player) {
        const auto* fall = p_player.TryGet<KnockedOut>();
        const GameEntity* attacker = fall ? m_arena.Game().Find<Indices::Id>(fall->AttackerId) : nullptr;
        const char* who = !attacker                        ? "somebody"
                          : attacker->Is<AI::PlayerBot>()  ? "a bot"
                          : attacker->Has<Arena::Turret>() ? "a turret"
                          : attacker->Has<Arena::Minion>() ? "a minion"
                                                           : "a robot";
        std::printf("%.1f min: %s knocks the player out\n", Minutes(), who);
    }

    /// A line a minute: "6 min   occult: core 100 %, turrets 80 - 100 %, lost 320 + 40, 8 of 10 stand, 12 falls, level
    /// 3.1   fixers: ...". The two numbers say how much health the buildings have lost to players and to minions.
    void Tell() {
        const auto share = [](const GameEntity& p_one) {
            return 100 * std::max(p_one.Get<CurrentHealth>().Value, 0.f) / p_one.Get<Health>().Value;
        };
        std::printf("%2.0f min", Minutes());
        for (const char* name : {"occult", "fixers"}) {
            const uint32_t faction = m_arena.FactionId(name);
            const GameEntity* core = m_arena.CoreOf(name);
            std::printf("   %s: core %3.0f %%, turrets", name, core ? share(*core) : 0);
            std::array<float, 3> turrets{};
            for (const GameEntity& one : m_arena.Game().GetGroup(AllOf<Arena::Turret, CurrentHealth>()))
                if (one.Get<Factions::FactionRef>().FactionId == faction)
                    turrets[one.Get<Arena::Turret>().LaneIndex] = share(one);
            for (const float health : turrets) health > 0 ? std::printf(" %3.0f", health) : std::printf("   -");
            int standing = 0, count = 0;
            float level = 0;
            for (const GameEntity& player : m_arena.Game().Find<Indices::PlayersByFaction>(faction)) {
                ++count;
                standing += !player.Has<KnockedOut>();
                if (player.Has<Leveling::PlayerExperience>()) level += player.Get<Leveling::PlayerExperience>().Level;
            }
            std::printf(" %%, lost %4.0f + %4.0f, %2d of %d stand, %3d falls, level %.1f",
                        std::exchange(m_byPlayers[faction], 0), std::exchange(m_byMinions[faction], 0), standing, count,
                        m_falls[faction], level / count);
        }
        std::printf("\n");
        std::fflush(stdout);
    }

    static constexpr size_t A_SECOND = 30;  // ticks
    TestArena& m_arena;
    size_t m_tick = 0;
    std::map<uint32_t, bool> m_isDown;
    // These are by faction.
    std::map<uint32_t, int> m_falls;
    std::map<uint32_t, float> m_byPlayers, m_byMinions;
};

/// Plays until a core falls, or the time is over, or MINUTES have passed. p_eachTick is called after each tick.
void Play(TestArena& p_arena, Story& p_story, uint64_t p_seed, const std::function<void()>& p_eachTick) {
    Newcomer newcomer(p_arena.Match.Client(), p_seed);
    const bool plays = Setting("NEWCOMER", 0);
    const int32_t mostMinutes = Setting("MINUTES", INT32_MAX);
    if (!plays) p_arena.Match.ClientsRunEvery = 30;  // it has nothing to do
    while (p_story.Minutes() < mostMinutes && p_arena.Phase() == Episodes::EPhase::Exploration &&
           (p_story.Minutes() < 0.05f || (p_arena.CoreOf("occult") && p_arena.CoreOf("fixers")))) {
        if (plays) newcomer.Play();
        p_eachTick();
        Assets::FinishLoads();  // else the same seed would play differently on a busy machine
        p_story.Watch();
    }
}

/// "4.16 min: bot 370 stands at (146, 262), on its way to (150, 260), aims at somebody 10 m away".
void TellFolly(GameContext& p_game, float p_minutes, const std::string& p_deed, const GameEntity& p_bot) {
    std::printf("%.2f min: bot %u %s at (%.0f, %.0f)", p_minutes, IdOf(p_bot), p_deed.c_str(), PlaceOf(p_bot).X,
                PlaceOf(p_bot).Z);
    if (const auto* goal = p_bot.TryGet<AI::Pathfinding::AgentDestination>())
        std::printf(", on its way to (%.0f, %.0f)", goal->Position.X, goal->Position.Z);
    const auto* aim = p_bot.TryGet<AI::AIFacingTarget>();
    if (const GameEntity* target = aim ? p_game.Find<Indices::Id>(aim->EntityRef) : nullptr)
        std::printf(", aims at somebody %.0f m away", Distance(PlaceOf(*target), PlaceOf(p_bot)));
    std::printf("\n");
}

void Match(benchmark::State& p_state) {
    TestArena arena(p_state.range(0), Setting("BOTS", 19));
    Story story(arena);
    story.IsTold = Setting("STORY", 0);
    Deeds deeds(arena.Server());
    if (Setting("FOLLIES", 0))
        deeds.OnSeen = [&](const std::string& p_deed, const GameEntity& p_bot) {
            if (Deeds::IsSilly(p_deed)) TellFolly(arena.Game(), story.Minutes(), p_deed, p_bot);
        };
    std::vector<double> ticks;
    int32_t stuck = 0;
    for (auto _ : p_state)
        Play(arena, story, p_state.range(0), [&] {
            const double start = CpuSeconds(CLOCK_THREAD_CPUTIME_ID) * 1e3;
            arena.Match.RunTicks();
            ticks.push_back(CpuSeconds(CLOCK_THREAD_CPUTIME_ID) * 1e3 - start);
            if (ticks.size() % 30 == 0) stuck = arena.WatchForStuck();
            deeds.Watch();
        });
    if (!arena.Match.Errors().empty()) p_state.SkipWithError(arena.Match.Errors().substr(0, 600).c_str());
    p_state.SetLabel(!arena.CoreOf("occult") ? "fixers win" : !arena.CoreOf("fixers") ? "occult win" : "NO CORE FELL");
    std::ranges::sort(ticks);
    p_state.counters["minutes"] = story.Minutes();
    p_state.counters["stuck_s"] = stuck;
    for (const char* name : {"occult", "fixers"}) p_state.counters[std::string(name) + "_falls"] = story.Falls(name);
    for (const auto& [deed, count] : deeds.Counts) p_state.counters[deed] = count;
    // This includes the idle player's client, which runs once a second on the same thread.
    p_state.counters["mean_ms"] = std::reduce(ticks.begin(), ticks.end()) / ticks.size();
    p_state.counters["p99_ms"] = ticks[ticks.size() * 99 / 100];
}
BENCHMARK(Match)->DenseRange(1, 20)->Iterations(1)->Unit(benchmark::kSecond);

struct Outcome {
    int32_t Seed = 0, PlayerFalls = 0, EarlyPlayerFalls = 0;
    float Minutes = 0, FirstTurret = 0, Lull = 0;
    bool HasEnded = false, OccultWins = false, PlayerWins = false;
    bool WasBehind = false;  ///< true when the winner was behind at half-time
    RespawnWaits Waits;
};

Outcome PlayedBy(int32_t p_seed) {
    TestArena arena(p_seed, Setting("BOTS", 19));
    Story story(arena);
    story.IsTold = Setting("STORY", 0);
    Play(arena, story, p_seed, [&] { arena.Match.RunTicks(); });
    const bool occultWins = arena.CoreOf("occult"), hasEnded = !occultWins || !arena.CoreOf("fixers");
    const uint32_t winner = arena.FactionId(occultWins ? "occult" : "fixers");
    return {p_seed,
            story.PlayerFalls,
            story.EarlyPlayerFalls,
            story.Minutes(),
            story.Siege.MinutesToFirstTurret(),
            story.Siege.LongestLull(),
            hasEnded,
            occultWins,
            arena.OnServer().Get<Factions::FactionRef>().FactionId == winner,
            story.Siege.BehindAtHalfTime() == winner,
            story.Waits};
}

/// One process for each match, as many at a time as JOBS says.
std::vector<Outcome> PlayAll(int32_t p_matches, int32_t p_jobs) {
    int pipe[2];
    if (::pipe(pipe) != 0) throw std::runtime_error("No pipe for the results of the matches");
    std::vector<Outcome> outcomes;
    std::fflush(stdout);
    const int32_t first = Setting("FIRST", 1);
    for (int32_t seed = first, running = 0; std::ssize(outcomes) < p_matches;) {
        if (seed < first + p_matches && running < p_jobs) {
            if (fork() == 0) {
                prctl(PR_SET_PDEATHSIG, SIGKILL);  // nobody would read its result
                const Outcome outcome = PlayedBy(seed);
                _exit(write(pipe[1], &outcome, sizeof(outcome)) != sizeof(outcome));
            }
            ++seed, ++running;
            continue;
        }
        int status = 0;
        wait(&status);
        --running;
        Outcome& outcome = outcomes.emplace_back();
        if (status != 0 || read(pipe[0], &outcome, sizeof(outcome)) != sizeof(outcome))
            throw std::runtime_error("A match has crashed");
        std::fprintf(stderr, "%3d: %4.1f min, first turret %4.1f, longest lull %4.1f, player falls %2d times, %s%s\n",
                     outcome.Seed, outcome.Minutes, outcome.FirstTurret, outcome.Lull, outcome.PlayerFalls,
                     outcome.OccultWins ? "occult" : "fixers",
                     outcome.HasEnded ? outcome.WasBehind ? " from behind" : "" : " NOT BEATEN");
    }
    return outcomes;
}

/// The figures that tell whether matches are fair and never dull, in percent of the matches:
///
///     SEEDS=100 build/gameplay_ai_bench --benchmark_filter=Balance
void Balance(benchmark::State& p_state) {
    std::vector<Outcome> all;
    for (auto _ : p_state)
        all = PlayAll(Setting("SEEDS", 20), Setting("JOBS", static_cast<int32_t>(std::thread::hardware_concurrency())));
    const auto percent = [&](const char* p_name, auto p_isSo) {
        p_state.counters[p_name] = 100.0 * std::ranges::count_if(all, p_isSo) / all.size();
    };
    percent("8_to_20_min", [](const Outcome& p_it) { return p_it.Minutes >= 8 && p_it.Minutes <= 20; });
    percent("first_turret_2_to_6", [](auto& p_it) { return p_it.FirstTurret >= 2 && p_it.FirstTurret <= 6; });
    percent("no_lull_of_4", [](const Outcome& p_it) { return p_it.Lull <= 4; });
    percent("won_from_behind", &Outcome::WasBehind);
    percent("occult_wins", &Outcome::OccultWins);
    percent("player_wins", &Outcome::PlayerWins);
    percent("ended", &Outcome::HasEnded);
    float falls = 0, earlyFalls = 0, minutes = 0;
    RespawnWaits waits;
    for (const Outcome& one : all) {
        falls += one.PlayerFalls;
        earlyFalls += one.EarlyPlayerFalls;
        minutes += one.Minutes;
        waits.First.Add(one.Waits.First);
        waits.Tenth.Add(one.Waits.Tenth);
        waits.Longest = std::max(waits.Longest, one.Waits.Longest);
    }
    p_state.counters["wait_s_at_first"] = waits.First.Value();
    p_state.counters["wait_s_in_minute_10"] = waits.Tenth.Value();
    p_state.counters["wait_s_longest"] = waits.Longest;
    p_state.counters["minutes"] = minutes / all.size();
    p_state.counters["player_s_per_fall"] = 60 * minutes / std::max(falls, 1.f);
    p_state.counters["player_falls_in_3_min"] = earlyFalls / all.size();
}
BENCHMARK(Balance)->Iterations(1)->Unit(benchmark::kSecond);

}
}
