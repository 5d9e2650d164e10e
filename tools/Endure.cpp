// endure: checks whether the game holds on while its players have a hard time. Test bots play on, through networks as
// bad as those of phones, from changing addresses, or for match after match. Each run ends with a line of JSON, and
// fails when something is not as a player must find it.
#include <cstdio>
#include <fstream>

#include "app/Types.h"
#include "core/base/Format.h"
#include "core/math/Geometry.h"
#include "core/math/Numbers.h"
#include "core/math/Random.h"
#include "tools/crowd/BotWorld.h"

namespace Drovix::Crowd {
namespace {

using Engine::SecondsSinceStart;
using namespace Networking;
namespace fs = std::filesystem;

// The text ends open because main writes the name of each network profile after it, on the same
// line.
constexpr const char* USAGE =
    "endure network PROFILE  plays through a bad network. When it is calm again, every client must have the server's\n"
    "                        state\n"
    "endure moves            players get other addresses, then lose the network: each must be back in time, and have\n"
    "                        the same body\n"
    "endure matches          match after match, with players who come and go: the server may not grow\n"
    "  --seconds S           of the bad network, the absence or the matches (30)\n"
    "  --players N           (4)\n"
    "  --busy                the machine has other work: players get more time, and may lose their connection\n"
    "PROFILE is one of:";

struct Options {
    std::string Scene;
    // Set only for the scene "network". Run chooses that scene by this pointer, so it has to stay
    // null for the others. It points into NETWORK_PROFILES and owns nothing.
    const NetworkProfile* Network = nullptr;
    int Seconds = 30, Players = 4;
    bool IsBusy = false;

    // The limit for Await once the network is good again. AwaitBodies has a longer one of its own
    // for the start.
    double Patience() const { return IsBusy ? 120 : 15; }
};

// Any word that is unknown, missing or out of range gives nullopt, which makes main show the
// usage. The scene must come first; the options may follow in any order, and a repeated one
// overrides the earlier.
std::optional<Options> Parse(std::vector<std::string_view> p_words) {
    if (p_words.empty()) return std::nullopt;
    Options options{.Scene = std::string(p_words[0])};
    auto word = p_words.begin() + 1;
    // "network" without a profile fails this condition and is then refused by the next branch, as
    // it is neither "moves" nor "matches".
    if (options.Scene == "network" && word != p_words.end()) {
        options.Network = std::ranges::find(NETWORK_PROFILES, *word++, &NetworkProfile::Name);
        if (options.Network == std::end(NETWORK_PROFILES)) return std::nullopt;
    } else if (options.Scene != "moves" && options.Scene != "matches") {
        return std::nullopt;
    }
    while (word != p_words.end()) {
        const std::string_view name = *word++;
        if (name == "--busy") {
            options.IsBusy = true;
            continue;
        }
        // The word after the option has to be there before it is read below, so "--seconds" at the
        // very end is refused.
        if ((name != "--seconds" && name != "--players") || word == p_words.end()) return std::nullopt;
        int& number = name == "--seconds" ? options.Seconds : options.Players;
        // The reference writes straight into the options. Text that is no number becomes 0, so
        // "--players x" and "--players 0" are both refused by the check for less than 1.
        number = ParseNumber<int>(*word++).value_or(0);
        if (number < 1) return std::nullopt;
    }
    return options;
}

/// Shows the first such line of each log, and fails when there is any.
void ExpectNone(std::string_view p_part, const fs::path& p_folder, const char* p_otherwise) {
    bool hasSome = false;
    for (const fs::path& file : fs::directory_iterator(p_folder)) {
        if (file.extension() != ".log") continue;
        std::ifstream log(file);
        std::string line;
        // The loop ends either on a line with the text, with the stream still good, or at the end
        // of the file, with the stream failed. That is why the state of the stream tells below
        // whether something was found.
        while (std::getline(log, line) && line.find(p_part) == std::string::npos) {
        }
        if (log) std::printf("%s: %s\n", file.filename().c_str(), line.c_str());
        hasSome = hasSome || log;
    }
    // Thrown only after the loop, so that the lines of all logs are shown first.
    if (hasSome) throw std::runtime_error(p_otherwise);
}
void ExpectNoErrors(const fs::path& p_folder) { ExpectNone(" ERROR ", p_folder, "There are errors in the logs"); }

/// Follows the players by the reports of their clients and of the server.
class Observer {
public:
    struct Player {
        uint32_t Body = 0;      ///< its entity; 0 until the client has told it
        uint32_t SeenTick = 0;  ///< of the last state that the client has told
        // It stays 0 until CheckClock sets it, and is then never changed. Other code takes 0 for
        // "not in the game yet".
        double Came = 0;        ///< when its client had a body
        double ClockRight = 0;  ///< since when its clock was right for a second
        int Compared = 0;
        int Different = 0;
        std::string Difference;  ///< the last one
        // Inputs that the server has run for this player, and the ticks in which it could have run
        // them, summed by Note over spans of one second.
        uint32_t Steps = 0, Ticks = 0;
        std::vector<float> Milliseconds;  ///< of the client's work, for each tick

        bool IsClockSettled = false;
        // The share of ticks that had an input: 57 steps in 60 ticks give 0.95. Without any ticks
        // it is 0, not a division by zero.
        double StepsInTime() const { return static_cast<double>(Steps) / std::max(Ticks, 1u); }
    };

    explicit Observer(BotWorld& p_world) : m_world(p_world), m_players(p_world.PlayerCount()) {}

    // The server comes first, so that CheckClock has its newest tick and Compare finds its states
    // when those of the clients are handled. A client's body is learned from its states, after its
    // reports, so CheckClock can use it from the next round on.
    void Update() {
        for (const TickReport& report : m_world.Server().TakeReports()) m_server = report;
        for (PlayerState& state : m_world.Server().TakeStates()) Note(std::move(state));
        for (size_t i = 0; i < m_players.size(); ++i) {
            for (const TickReport& report : m_world.Player(i).TakeReports()) {
                CheckClock(m_players[i], report);
                // Work done before the client had a body stays out of the percentile.
                if (m_players[i].Came > 0) m_players[i].Milliseconds.push_back(report.Milliseconds);
            }
            for (const PlayerState& state : m_world.Player(i).TakeStates()) Compare(m_players[i], state);
        }
    }
    void RunFor(double p_seconds) {
        for (const double end = SecondsSinceStart() + p_seconds; SecondsSinceStart() < end; Crowd::RunFor(0)) Update();
    }
    /// Waits until the condition holds for every player, and says how long that took.
    double Await(const std::function<bool(const Player&)>& p_isSo, double p_patience, const std::string& p_otherwise) {
        const double start = SecondsSinceStart();
        // The condition does the updating itself, so the players change while RunUntil waits. It
        // must hold for all players in the same check, not for one after the other.
        const auto isSoForAll = [&] {
            Update();
            return std::ranges::all_of(m_players, p_isSo);
        };
        RunUntil(isSoForAll, p_patience, p_otherwise);
        return SecondsSinceStart() - start;
    }

    std::vector<Player>& Players() { return m_players; }
    const TickReport& Server() const { return m_server; }

private:
    static constexpr double SECONDS_TO_SETTLE = 5;

    void CheckClock(Player& p_player, const TickReport& p_report) const {
        constexpr double TOLERANCE = 3;  // ticks
        if (p_player.Body == 0 || p_report.PlayersIn == 0) return;
        const double time = SecondsSinceStart();
        if (p_player.Came == 0) p_player.Came = p_player.ClockRight = time;
        // The server's tick is carried on to the moment of the client's report. If the server told
        // tick 600 at 20.0 s and the client reports at 20.5 s, 615 is expected, and 612 to 618
        // count as right.
        const double now = m_server.Tick + (p_report.Time - m_server.Time) * TICKS_PER_SECOND;
        // Later on, a clock is wrong for a moment only when the machine has no time for its process.
        if (p_player.IsClockSettled) return;
        // Each wrong report starts the second anew. With a body at 10.0 s and the last wrong
        // report at 12.5 s, the clock is settled after 13.5 s, and the time to settle is 2.5 s.
        if (std::abs(p_report.Tick - now) > TOLERANCE) p_player.ClockRight = time;
        p_player.IsClockSettled = time > p_player.ClockRight + 1;
    }

    void Note(PlayerState p_state) {
        // The state of the same body one second earlier. In the first 30 ticks the unsigned
        // subtraction wraps round to a huge tick, which is not found, so nothing is counted.
        const auto before = m_states.find({p_state.Tick - TICKS_PER_SECOND, p_state.PlayerId});
        for (Player& player : m_players) {
            if (player.Body != p_state.PlayerId || before == m_states.end() || player.Came == 0) continue;
            if (SecondsSinceStart() < player.Came + SECONDS_TO_SETTLE) continue;
            // With 1000 inputs run at tick 600 and 1029 at tick 630, this adds 29 steps for 30
            // ticks.
            player.Steps += p_state.InputsRun - before->second.InputsRun;
            player.Ticks += TICKS_PER_SECOND;
        }
        constexpr uint32_t TICKS_KEPT = 1800;
        // Keeps the last minute, for clients whose states arrive late. At tick 5000 everything
        // before 3200 goes. The sum on the left avoids a subtraction that would wrap round in the
        // first minute.
        std::erase_if(m_states, [&](const auto& p_entry) { return p_entry.first.first + TICKS_KEPT < p_state.Tick; });
        // The key is copied out before the state is moved away.
        const std::pair key(p_state.Tick, p_state.PlayerId);
        m_states.insert_or_assign(key, std::move(p_state));
    }

    // Body and tick are taken even when the server's state for that tick is not known, because
    // awaiting a return depends on them. Only states that can be compared are counted.
    void Compare(Player& p_player, const PlayerState& p_state) const {
        p_player.Body = p_state.PlayerId;
        p_player.SeenTick = p_state.Tick;
        const auto ofServer = m_states.find({p_state.Tick, p_state.PlayerId});
        if (ofServer == m_states.end()) return;
        ++p_player.Compared;
        const std::string difference = p_state.DifferenceFrom(ofServer->second);
        if (difference.empty()) return;
        ++p_player.Different;
        p_player.Difference = difference;
        std::printf("Tick %u, player %u: a client has another %s\n", p_state.Tick, p_state.PlayerId,
                    difference.c_str());
    }

    static constexpr int TICKS_PER_SECOND = 30;
    BotWorld& m_world;
    std::vector<Player> m_players;
    TickReport m_server;
    std::map<std::pair<uint32_t, uint32_t>, PlayerState> m_states;  // of the server, by tick and player
};

constexpr int FILL = 8;

void AwaitBodies(Observer& p_observer) {
    constexpr double PATIENCE = 300;
    p_observer.Await([](const auto& p_player) { return p_player.Came > 0; }, PATIENCE,
                     "Not everybody got into the game");
}

void PlayOnBadNetwork(const Options& p_options, const fs::path& p_folder) {
    BotWorld world({.Players = p_options.Players, .Fill = FILL, .Network = p_options.Network, .TellsStates = true},
                   p_folder);
    world.Start();
    Observer observer(world);
    AwaitBodies(observer);
    observer.RunFor(p_options.Seconds);
    // The worst player decides each figure. They are taken before the network becomes calm, so
    // that the calm cannot improve them.
    double settled = 0, inTime = 1;
    float slowest = 0;
    for (Observer::Player& player : observer.Players()) {
        slowest = std::max(slowest, MathExtension::GetPercentile(player.Milliseconds, 0.99f));
        settled = std::max(settled, player.ClockRight - player.Came);
        inTime = std::min(inTime, player.StepsInTime());
    }

    for (size_t player = 0; player < world.PlayerCount(); ++player) world.NetworkOf(player).ChangeTo(CALM);
    constexpr double SECONDS_OF_CALM = 5;
    observer.RunFor(SECONDS_OF_CALM);
    const uint32_t calmTick = observer.Server().Tick;
    int compared = 0, different = 0;
    // Differences up to here are only reported. Emptying the counters makes the check below fail
    // only for those found from now on.
    for (Observer::Player& player : observer.Players()) {
        compared += std::exchange(player.Compared, 0);
        different += std::exchange(player.Different, 0);
    }
    // A tick after calmTick shows that the client still receives states, and three comparisons
    // that its state was really checked.
    observer.Await([&](const auto& p_player) { return p_player.SeenTick > calmTick && p_player.Compared >= 3; },
                   p_options.Patience(), "Somebody does not follow the server");
    for (const Observer::Player& player : observer.Players())
        if (player.Different > 0) throw std::runtime_error("A client has another state: " + player.Difference);
    std::printf(R"({"network":"%s","clocks_settled_s":%.1f,"steps_in_time_percent":%.2f,"states":%d,"different":%d,)"
                R"("client_p99_ms":%.1f})"
                "\n",
                p_options.Network->Name.data(), settled, inTime * 100, compared, different, slowest);
    // On a busy machine a lost connection is allowed, so the logs are not judged.
    if (!p_options.IsBusy) {
        ExpectNone("Peer disconnected", p_folder, "Somebody was thrown out");
        ExpectNoErrors(p_folder);
    }
}

void MoveAndComeBack(const Options& p_options, const fs::path& p_folder) {
    BotWorld world({.Players = p_options.Players, .Fill = FILL, .Network = &CALM, .TellsStates = true}, p_folder);
    world.Start();
    Observer observer(world);
    AwaitBodies(observer);
    observer.RunFor(5);
    std::vector<uint32_t> bodies;
    for (const Observer::Player& player : observer.Players()) bodies.push_back(player.Body);
    const auto awaitReturn = [&](const char* p_after) {
        // A state more than a second past the server's present tick is needed: at tick 900 the
        // first that counts is 931. States already under way at the change prove nothing.
        const uint32_t tick = observer.Server().Tick;
        const double seconds =
            observer.Await([&](const auto& p_player) { return p_player.SeenTick > tick + 30; }, p_options.Patience(),
                           std::string("Somebody stays away after ") + p_after);
        for (size_t player = 0; player < bodies.size(); ++player)
            if (observer.Players()[player].Body != bodies[player])
                throw std::runtime_error(std::string("Somebody has another body after ") + p_after);
        return seconds;
    };

    for (size_t player = 0; player < bodies.size(); ++player) world.NetworkOf(player).MoveCallers();
    const double afterMove = awaitReturn("a change of address");
    for (size_t player = 0; player < bodies.size(); ++player) world.NetworkOf(player).ChangeTo(NO_NETWORK);
    observer.RunFor(p_options.Seconds);
    for (size_t player = 0; player < bodies.size(); ++player) world.NetworkOf(player).ChangeTo(CALM);
    // The time counts from the return of the network and does not include the absence.
    const double afterAbsence = awaitReturn("an absence");
    std::printf(R"({"back_after_move_s":%.1f,"absence_s":%d,"back_after_absence_s":%.1f})"
                "\n",
                afterMove, p_options.Seconds, afterAbsence);
}

/// The first two players stay, so that no match ends for lack of players.
void ComeAndGo(BotWorld& p_world, std::vector<double>& p_next) {
    constexpr float SHORTEST_VISIT = 60, LONGEST_VISIT = 400, LONGEST_PAUSE = 20;
    for (size_t player = 2; player < p_next.size(); ++player) {
        if (SecondsSinceStart() < p_next[player]) continue;
        // Asked before the change, because it also decides the next time: who leaves comes back
        // within 20 seconds, who comes stays for 60 to 400.
        const bool isIn = p_world.IsIn(player);
        isIn ? p_world.EndPlayer(player) : p_world.StartPlayer(player);
        p_next[player] = SecondsSinceStart() +
                         (isIn ? Random::Float(0, LONGEST_PAUSE) : Random::Float(SHORTEST_VISIT, LONGEST_VISIT));
    }
}

void PlayMatches(const Options& p_options, const fs::path& p_folder) {
    struct Size {
        int Entities = 0;
        double Megabytes = 0;
    };
    constexpr double LARGEST_GROWTH = 1.1;  // the players of the moment make a difference
    constexpr size_t WARM = 2;              // matches, until pools and caches are filled
    BotWorld world({.Players = p_options.Players, .Fill = 14}, p_folder);
    world.Start();
    // Nobody leaves or comes in the first two minutes.
    std::vector<double> next(p_options.Players, SecondsSinceStart() + 120);
    std::vector<Size> sizes;  // of the server before each match, when it has removed all things of the last one
    bool isInMatch = false;
    for (const double end = SecondsSinceStart() + p_options.Seconds; SecondsSinceStart() < end; RunFor(0.1)) {
        ComeAndGo(world, next);
        for (const TickReport& report : world.Server().TakeReports()) {
            // Only the step from no match to a match passes. For false then true, 0 >= 1 is false
            // and a size is taken; the other three cases skip.
            if (std::exchange(isInMatch, report.IsInMatch) >= report.IsInMatch) continue;
            const Size size = sizes.emplace_back(Size{report.Entities, world.Server().Megabytes()});
            std::printf("Before match %zu: %d entities, %.1f MB\n", sizes.size(), size.Entities, size.Megabytes);
        }
    }
    ExpectNoErrors(p_folder);
    // Four sizes are needed, since a match lies between each two of them.
    if (sizes.size() <= WARM + 1) throw std::runtime_error("That was too short for three matches");
    // The first size, from before any match, is left out. The larger of the next two is the
    // measure: with 200 and 210 entities, the last size may have 231.
    const auto warm = std::span(sizes).subspan(1, WARM);
    const int entities = std::ranges::max_element(warm, {}, &Size::Entities)->Entities;
    const double megabytes = std::ranges::max_element(warm, {}, &Size::Megabytes)->Megabytes;
    const Size& last = sizes.back();
    if (last.Entities > entities * LARGEST_GROWTH || last.Megabytes > megabytes * LARGEST_GROWTH)
        throw std::runtime_error("The server grows");
    std::printf(R"({"matches":%zu,"entities":[%d,%d],"server_mb":[%.1f,%.1f]})"
                "\n",
                sizes.size() - 1, entities, last.Entities, megabytes, last.Megabytes);
}

void Run(const Options& p_options, const fs::path& p_folder) {
    TypesOfProgram();  // to name what differs
    if (p_options.Network) return PlayOnBadNetwork(p_options, p_folder);
    // Parse lets no other scene through, so what is not "moves" is "matches".
    return p_options.Scene == "moves" ? MoveAndComeBack(p_options, p_folder) : PlayMatches(p_options, p_folder);
}

}
}

int main(int p_count, char** p_arguments) {
    using namespace Drovix::Crowd;
    // Has to come before Parse, which would refuse this word as an unknown scene.
    if (p_count == 2 && p_arguments[1] == GameProcess::AS_GAME) return GameProcess::RunGame(p_arguments);
    if (const std::optional<Options> options = Parse({p_arguments + 1, p_arguments + p_count}))
        return InFolder("endure", [&](const auto& p_folder) { return Run(*options, p_folder); });
    std::fputs(USAGE, stderr);
    for (const auto& profile : Drovix::Networking::NETWORK_PROFILES) std::fprintf(stderr, " %s", profile.Name.data());
    std::fputs("\n", stderr);
    return 2;
}
