// crowd: measures a server with many players. The last line is JSON. Its figures begin soon after all players are in.
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <fstream>
#include <numeric>
#include <ranges>

#include "core/base/Format.h"
#include "core/math/Geometry.h"
#include "core/math/Numbers.h"
#include "engine/Log.h"
#include "engine/Loop.h"
#include "tools/crowd/Allocations.h"
#include "tools/crowd/Flood.h"
#include "tools/crowd/ThinClient.h"
#include "tools/crowd/World.h"

namespace Drovix::Crowd {
namespace {

using Engine::SecondsSinceStart;
using Networking::NETWORK_PROFILES;
using Networking::NetworkProfile;
namespace fs = std::filesystem;

constexpr const char* USAGE =
    "crowd --players N --seconds S [--match] [--network wifi|4g|4g-poor|worst] [--snapshot-frequency TICKS]\n"
    "      [--deltas] [--allocations] [--flood KIND,KIND|all]\n"
    "  --flood   attacks the server in these ways, one after the other. It fails when the match or a new player "
    "suffers.\n"
    "            With less than 10 seconds it doesn't judge times, because they say little then\n"
    "  --deltas  lists how many bytes of a snapshot each component takes\n"
    "  --allocations  lists who takes memory from the heap on the server's main thread\n";
// One step of the simulated clients. PlayASecond takes 30 of them, so one call covers one second.
constexpr double TICK_SECONDS = 1.0 / 30;
constexpr uint32_t FIRST_ADDRESS_OF_NEWCOMERS = 0x7F000101;  // 127.0.1.1

// A signal handler may portably write little more than such a flag. The constructor of Run and
// each tick of PlayASecond look at it.
volatile std::sig_atomic_t s_isAskedToEnd = 0;

struct Options {
    int Players = 0;
    int Seconds = 0;
    bool IsMatch = false;  ///< the players run and shoot in a match instead of walking in the hub
    // Points into the static NETWORK_PROFILES, so nobody owns it. Null when no network was asked
    // for.
    const NetworkProfile* Network = nullptr;
    int SnapshotFrequency = 0;  ///< 0: the game's
    std::vector<const FloodKind*> Floods;
    bool ListsDeltas = false;
    bool ListsAllocations = false;
};

/// Empty when one of the names is unknown.
std::vector<const FloodKind*> FloodsNamed(std::string_view p_names) {
    // The floods keep the order of the names. A kind that is named twice, or once by name and once
    // by "all", runs twice.
    std::vector<const FloodKind*> floods;
    for (const auto& part : std::views::split(p_names, ',')) {
        const size_t before = floods.size();
        for (const FloodKind& kind : FloodKinds())
            if (const std::string_view name(part.begin(), part.end()); name == kind.Name || name == "all")
                floods.push_back(&kind);
        // One unknown name spoils the whole list. Parse then refuses the command line, so a
        // misspelt flood isn't silently left out.
        if (floods.size() == before) return {};
    }
    return floods;
}

std::optional<Options> Parse(const std::vector<std::string_view>& p_words) {
    constexpr int MAX_PLAYERS = 5000;
    Options options;
    for (auto word = p_words.begin(); word != p_words.end();) {
        const std::string_view name = *word++;
        // Takes the word after the option and moves past it, so the loop next sees an option
        // again. At the end of the words it takes nothing.
        const auto value = [&] { return word != p_words.end() ? *word++ : ""; };
        if (name == "--players") {
            options.Players = ParseNumber<int>(value()).value_or(0);
        } else if (name == "--seconds") {
            options.Seconds = ParseNumber<int>(value()).value_or(0);
        } else if (name == "--snapshot-frequency") {
            options.SnapshotFrequency = ParseNumber<int>(value()).value_or(0);
        } else if (name == "--match") {
            options.IsMatch = true;
        } else if (name == "--flood") {
            options.Floods = FloodsNamed(value());
            if (options.Floods.empty()) return std::nullopt;
        } else if (name == "--deltas") {
            options.ListsDeltas = true;
        } else if (name == "--allocations") {
            options.ListsAllocations = true;
        } else if (name == "--network") {
            // Looks the profile up by its name. CALM and NO_NETWORK aren't in this array, so they
            // can't be chosen here.
            options.Network = std::ranges::find(NETWORK_PROFILES, value(), &NetworkProfile::Name);
            if (options.Network == std::end(NETWORK_PROFILES)) return std::nullopt;
        } else {
            return std::nullopt;
        }
    }
    // A number that couldn't be read has become 0 and is refused here. That there is at least one
    // player also matters to Measure, which divides by their number.
    if (options.Players < 1 || options.Players > MAX_PLAYERS || options.Seconds < 1) return std::nullopt;
    return options;
}

// Plays the clients on one thread, and collects what the server and the relays report about their
// ticks. Time passes in PlayASecond, which the other steps call and which fills the lists of
// ticks. Main calls Gather, Measure, WithstandsAll and, at the very end, EndsInTime. The first
// clients in the list are the players that were asked for; newcomers are added behind them and
// leave first.
class Run {
public:
    Run(const Options& p_options, const fs::path& p_folder)
        : m_options(p_options),
          m_allocationsFile(p_folder / "allocations"),
          m_world(p_folder, p_options.Players, p_options.Network, p_options.IsMatch, p_options.SnapshotFrequency,
                  !p_options.Floods.empty()) {
        World::GiveWay();
        std::printf("Services, a server and %d relays; %d players sign in\n", m_world.Relays(), p_options.Players);
        // The players take the two threads in turn: player 4 gets the first, player 5 the second.
        // An interrupt ends this loop without an error, and the first PlayASecond then throws.
        for (int player = 0; player < p_options.Players && !s_isAskedToEnd; ++player)
            m_clients.emplace_back(m_threads[player % m_threads.size()], m_world.SignIn(player),
                                   m_world.PortFor(player), player, p_options.IsMatch,
                                   p_options.ListsDeltas ? &m_deltas : nullptr);
    }

    /// Runs until all players are in, or until nobody has come for a long time.
    void Gather() {
        // The patience counts from the last second in which the number of players reached a new
        // high; a number that falls and rises again doesn't renew it. Giving up is no error here:
        // AreAllIn tells later that somebody is missing.
        const double patience = Patience(30);
        for (int most = 0, waited = 0; most < m_options.Players && waited < patience; ++waited) {
            PlayASecond("joining");
            if (m_last.PlayersIn > most) waited = 0;
            most = std::max(most, m_last.PlayersIn);
        }
        // The server reads the cards of all, and hears of each player from the services. Hundreds never come at once.
        constexpr int SECONDS_UNTIL_SETTLED = 5;
        // It ends after five seconds in a row in which all had their cards, or at the latest after
        // this time: 35 seconds for 300 players.
        const int longest = SECONDS_UNTIL_SETTLED + m_options.Players / 10;
        for (int second = 0, settled = 0; second < longest && settled < SECONDS_UNTIL_SETTLED; ++second) {
            PlayASecond("settling");
            // One second in which somebody lacks cards starts the count again.
            settled = m_last.PlayersWithCards < m_options.Players ? 0 : settled + 1;
        }
    }

    /// Returns the last line of the output.
    std::string Measure() {
        // What is taken here is dropped, so the traffic and the deltas of joining don't count in
        // the figures.
        for (ThinClient& client : m_clients) {
            client.TakeTraffic();
            client.TakeDeltas();
        }
        m_deltas.Restart();
        m_ticks.clear();
        m_cpuOfTicks.clear();
        m_ticksOfRelays.clear();
        m_lateTicks = 0;
        m_allocations = 0;
        m_ticksWithoutAllocation = 0;
        // ListAllocations gets this size later, to tell what was written before the measurement.
        // The file is only looked at with --allocations, because otherwise Main tells no process
        // to write one.
        const uintmax_t allocationsBefore = m_options.ListsAllocations ? fs::file_size(m_allocationsFile) : 0;
        const double start = SecondsSinceStart(), cpuAtStart = m_world.Server().CpuSeconds();
        for (int second = 1; second <= m_options.Seconds; ++second)
            PlayASecond(Format("%d of %d s", second, m_options.Seconds));
        // The means and percentiles below divide by the number of ticks or pick from them, so they
        // need at least one.
        if (m_ticks.empty()) throw std::runtime_error("The server has not ticked");

        // The time that really passed, which is longer than what was asked for when this process
        // falls behind.
        const double seconds = SecondsSinceStart() - start;
        double down = 0, up = 0;
        std::vector<float> deltas;
        for (ThinClient& client : m_clients) {
            const ThinClient::Traffic traffic = client.TakeTraffic();
            down += static_cast<double>(traffic.BytesDown);
            up += static_cast<double>(traffic.BytesUp);
            std::ranges::copy(client.TakeDeltas(), std::back_inserter(deltas));
        }
        if (m_options.ListsAllocations)
            std::fputs(ListAllocations(m_allocationsFile, allocationsBefore).c_str(), stdout);
        if (m_options.ListsDeltas) std::fputs(m_deltas.ToText().c_str(), stdout);
        // A delta of up to this size fits into a single datagram, so the loss of one datagram
        // costs no more than that delta.
        const auto inOneDatagram = std::ranges::count_if(
            deltas, [](float p_size) { return p_size <= Networking::Udp::UdpPeer::MAX_PAYLOAD_SIZE; });
        // Turns bytes of all players into kilobits per second of one. With 200 players and 10
        // seconds the factor is 0.000004, so 50,000,000 bytes become 200 kbit/s.
        const double toKilobits = 8e-3 / seconds / m_options.Players;
        // The share of the CPU counts one core as 100: 15 seconds of CPU in 10 seconds give 150.
        // Lists that may be empty, those of the relays and of the deltas, show 0 instead of a
        // percentile.
        return Format(R"({"players_in":%d,"tick_mean_ms":%.2f,"tick_p99_ms":%.2f,"late_ticks":%d,)"
                      R"("tick_cpu_mean_ms":%.2f,"tick_cpu_p99_ms":%.2f,"relay_tick_p99_ms":%.2f,)"
                      R"("allocations_a_tick":%.1f,)"
                      R"("ticks_without_allocation_percent":%.1f,)"
                      R"("server_cpu_percent":%.1f,"server_mb":%.0f,"down_kbit":%.1f,"up_kbit":%.1f,)"
                      R"("deltas_in_one_datagram_percent":%.1f,"delta_p95_bytes":%.0f})",
                      m_last.PlayersIn, MeanOf(m_ticks), MathExtension::GetPercentile(m_ticks, 0.99f), m_lateTicks,
                      MeanOf(m_cpuOfTicks), MathExtension::GetPercentile(m_cpuOfTicks, 0.99f),
                      m_ticksOfRelays.empty() ? 0 : MathExtension::GetPercentile(m_ticksOfRelays, 0.99f),
                      m_allocations / static_cast<double>(m_ticks.size()),
                      100.0 * m_ticksWithoutAllocation / static_cast<double>(m_ticks.size()),
                      (m_world.Server().CpuSeconds() - cpuAtStart) / seconds * 100, m_world.Server().Megabytes(),
                      down * toKilobits, up * toKilobits, 100.0 * inOneDatagram / std::max<double>(deltas.size(), 1),
                      deltas.empty() ? 0 : MathExtension::GetPercentile(deltas, 0.95f));
    }

    /// Attacks the server in each way that was asked for. False when it has suffered.
    bool WithstandsAll() {
        if (m_options.Floods.empty()) return true;
        std::puts("A tick around and during each attack, in ms. CPU is that of the main thread alone.");
        std::printf("%-14s%8s%8s%8s  |%8s%8s%8s%8s%9s%9s%9s%8s\n", "", "p99", "CPU p99", "longest", "p99", "CPU p99",
                    "longest", "times", "MB more", "MB after", "new in s", "log KB");
        // Counts the failures instead of stopping at the first, so that each flood runs and gets
        // its line in the table.
        const auto failed = std::ranges::count_if(m_options.Floods, [this](const auto* p_kind) {  //
            return !Withstands(*p_kind);
        });
        std::printf("The longest p99 was %.2f times that around the attack: %s\n", m_slowest.first,
                    std::string(m_slowest.second).c_str());
        return failed == 0;
    }

    /// Containers and services kill a server that hasn't ended after ten seconds. No frame may run after this.
    bool EndsInTime() {
        const double mostSeconds = Patience(10);
        // The first of the chosen floods that holds on is started once more for this. Without such
        // a flood there is nothing to check.
        const auto kind = std::ranges::find_if(m_options.Floods, &FloodKind::HoldsOn);
        if (kind == m_options.Floods.end()) return true;
        m_flood = (*kind)->Start(Target());
        const double latest = SecondsSinceStart() + Patience(30);
        while (!m_flood->HasBegun() && SecondsSinceStart() < latest) PlayASecond("");
        // A server that ends without the flood would prove nothing, so this counts as a failure.
        if (!m_flood->HasBegun()) {
            std::puts("The last attack never began");
            return false;
        }
        // The flood still exists while the server ends, because m_flood isn't reset before.
        // Reaching the limit counts as too late.
        const double seconds = m_world.Server().End(mostSeconds);
        std::printf("The server has ended within %.1f s of \"%s\"\n", seconds, std::string((*kind)->Name).c_str());
        return seconds < mostSeconds;
    }

    /// There may be more players than asked for: on a busy machine, the last newcomer leaves late.
    bool AreAllIn() const { return m_last.PlayersIn >= m_options.Players; }

private:
    // The numbers go on after those of the players and never return: with 200 players the extra
    // accounts are 200, 201 and so on. Floods and newcomers share the count.
    Api::AuthResponse NewAccount() { return m_world.SignIn(m_options.Players + m_accounts++); }

    Victim Target() {
        // The flood gets the function too, so that it can sign in accounts of its own while it
        // runs.
        return {m_world.PortFor(0), m_world.PortFor(1), m_world.AdminPort(), m_world.PortFromAfar(),
                [this] { return NewAccount(); }};
    }

    struct Summary {
        float P99, CpuP99, Longest;
        void Print() const { std::printf("%8.2f%8.2f%8.2f", P99, CpuP99, Longest); }
    };
    /// The milliseconds of ticks.
    struct Ticks {
        std::vector<float> Times, Cpu;
        void Add(const Ticks& p_more) {
            Times.insert(Times.end(), p_more.Times.begin(), p_more.Times.end());
            Cpu.insert(Cpu.end(), p_more.Cpu.begin(), p_more.Cpu.end());
        }
        // Without any ticks, the longest is 0.
        Summary Sum() const {
            return {MathExtension::GetPercentile(Times, 0.99f), MathExtension::GetPercentile(Cpu, 0.99f),
                    Times.empty() ? 0 : std::ranges::max(Times)};
        }
    };
    // Hands the ticks over and leaves both lists empty, so the next ones belong to a new stretch
    // of time. HasNoTick counts from here as well.
    Ticks TakeTicks() { return {std::exchange(m_ticks, {}), std::exchange(m_cpuOfTicks, {})}; }

    /// On a busy machine, a second may pass without a tick.
    bool HasNoTick(int p_second) const { return m_ticks.empty() && p_second < 10; }

    /// This machine's own address has no limits, so a newcomer has another one, which nobody has used before.
    const ThinClient& AddNewcomer(bool p_comesToRelay) {
        // Must be read before NewAccount raises the count. With 3 extra accounts so far, the
        // newcomer gets 127.0.1.4.
        const uint32_t address = FIRST_ADDRESS_OF_NEWCOMERS + m_accounts;
        // The flag serves as the number of a player: PortFor(1) when the newcomer comes to a
        // relay, otherwise PortFor(0). These are also the first two ports that Target gives to a
        // flood.
        return m_clients.emplace_back(m_threads[0], NewAccount(), m_world.PortFor(p_comesToRelay), 0, false, nullptr,
                                      address);
    }

    /// Plays without an attack, but with a newcomer, as during an attack: the arrival alone makes some ticks longer.
    Ticks PlayQuietly(bool p_comesToRelay) {
        // Drops the ticks from before, which don't belong to the quiet time.
        TakeTicks();
        AddNewcomer(p_comesToRelay);
        for (int second = 0; second < m_options.Seconds || HasNoTick(second); ++second) PlayASecond("");
        // The newcomer is last in the list, so this removes nobody else.
        m_clients.pop_back();
        return TakeTicks();
    }

    /// Attacks in that way, and prints a line about it. False when the server has suffered.
    bool Withstands(const FloodKind& p_kind) {
        const double mostSecondsToComeIn = Patience(30);
        constexpr double MOST_MEGABYTES = 20, USUAL_SECONDS_TO_COME_IN = 3, MOST_TIMES = 1.2;
        // Only the first flood needs quiet seconds before it. Each later one uses those that were
        // played after the flood before it.
        if (m_quiet.Times.empty()) m_quiet = PlayQuietly(p_kind.AimsAtRelay);
        // If this number has changed in the end, a player has had to call again, even if everybody
        // is served by then.
        const int calls = CallsOfPlayers();
        const double megabytes = m_world.Megabytes(), logSize = static_cast<double>(m_world.LogSize());
        m_flood = p_kind.Start(Target());
        const double start = SecondsSinceStart();
        // A changed client logs in first.
        while (!m_flood->HasBegun() && SecondsSinceStart() < start + mostSecondsToComeIn) PlayASecond("");
        const bool hasBegun = m_flood->HasBegun();
        // The ticks during the start of the flood don't count, nor does that time for the
        // newcomer, whose clock starts on the next line.
        TakeTicks();
        const double begin = SecondsSinceStart();
        const ThinClient& newcomer = AddNewcomer(p_kind.AimsAtRelay);
        const auto isWaiting = [&] {
            return !newcomer.LoggedInAt() && SecondsSinceStart() < begin + mostSecondsToComeIn;
        };
        double most = 0;
        // Lasts as long as was asked for, and longer while the newcomer still waits to be let in
        // or no tick has been reported.
        for (int second = 0; second < m_options.Seconds || isWaiting() || HasNoTick(second); ++second) {
            PlayASecond("");
            most = std::max(most, m_world.Megabytes() - megabytes);
        }
        // A newcomer who never got in gives infinity, which fails the check at the end. One who
        // logged in 1.5 seconds after the start of the stretch gives 1.5. This must come before
        // the newcomer leaves the list, since the reference ends with it.
        const double patience = newcomer.LoggedInAt().value_or(INFINITY) - begin;
        const Summary during = TakeTicks().Sum();
        // The flood ends here, before the server is given time to recover and its memory is
        // measured again.
        m_flood.reset();
        m_clients.pop_back();
        // AreAllServed lets seconds pass and so has to come first: the calls are then counted
        // after the recovery, and include those of players who came back during it.
        const bool haveAllStayed = AreAllServed() && CallsOfPlayers() == calls;
        const double megabytesAfter = m_world.Megabytes() - megabytes;
        const double logged = static_cast<double>(m_world.LogSize()) - logSize;
        // A match gets fuller with time, so the quiet seconds on both sides of the attack count.
        Ticks around = std::exchange(m_quiet, PlayQuietly(p_kind.AimsAtRelay));
        // The exchange has put the quiet seconds before the flood into this list, and m_quiet now
        // holds those after it. They stay there for the next flood.
        around.Add(m_quiet);
        const Summary quiet = around.Sum();
        // A p99 of 15 ms during the flood against 10 ms around it gives 1.5.
        const float times = during.P99 / quiet.P99;
        // A flood that aims at nobody shows how much its work alone slows this machine. If it
        // makes ticks 1.3 times as long, the later floods may reach 1.2 * 1.3 = 1.56. Floods that
        // ran before it were judged with 1, so the order of the floods matters.
        if (p_kind.AimsAtNobody) m_timesByMachine = std::max(times, 1.f);
        // Pairs compare by their first value, so the name of the slowest flood comes along.
        m_slowest = std::max(m_slowest, {times, p_kind.Name});
        std::printf("%-14s", std::string(p_kind.Name).c_str());
        quiet.Print();
        std::printf("  |");
        during.Print();
        std::printf("%8.2f%9.1f%9.1f%9.1f%8.1f%s%s\n", times, most, megabytesAfter, patience, logged / 1e3,
                    hasBegun ? "" : "  it never began", haveAllStayed ? "" : "  players were put out");
        // A short run doesn't hold the newcomer to the usual time, but he must still get in at
        // all.
        const bool isInTime = !JudgesTimes() || patience < USUAL_SECONDS_TO_COME_IN;
        // Floods that are players themselves may cost memory and time like players. For the others
        // the memory is limited even in a short run, the time only in a long one.
        const bool isCheap =
            p_kind.ArePlayers || (most < MOST_MEGABYTES && (!JudgesTimes() || times < MOST_TIMES * m_timesByMachine));
        return hasBegun && std::isfinite(patience) && haveAllStayed && isInTime && isCheap;
    }

    // In 10 seconds there are about 300 ticks, so that some three of them lie above the p99. In a
    // shorter run a single slow tick could decide.
    bool JudgesTimes() const { return m_options.Seconds >= 10; }
    /// A run that judges no times may be on a busy machine. There, a limit only ends what is stuck.
    double Patience(double p_usualSeconds) const { return JudgesTimes() ? p_usualSeconds : 300; }

    /// Gives the server time to recover, and longer when it needs that. The number of players that it reports would say
    /// less: it can include the attacker.
    bool AreAllServed() {
        // Plays at least three seconds, or fewer if the run itself is shorter, and then until all
        // are served or the time is up. The last second decides.
        const double mostSeconds = Patience(10);
        // Served means that the client has heard something within the last second.
        const auto isServed = [](const ThinClient& p_client) { return p_client.HeardAt() > SecondsSinceStart() - 1; };
        bool areServed = false;
        for (int second = 0; second < mostSeconds && (!areServed || second < std::min(m_options.Seconds, 3));
             ++second) {
            PlayASecond("");
            areServed = std::ranges::all_of(m_clients | std::views::take(m_options.Players), isServed);
        }
        return areServed;
    }

    /// How often the players have called the server. Newcomers and attackers don't count.
    int CallsOfPlayers() const {
        int calls = 0;
        for (const ThinClient& client : m_clients | std::views::take(m_options.Players)) calls += client.Calls();
        return calls;
    }

    static double MeanOf(std::span<const float> p_values) {
        // The divisor is at least 1, so an empty list has the mean 0.
        return std::accumulate(p_values.begin(), p_values.end(), 0.0) / std::max<double>(p_values.size(), 1);
    }

    void PlayASecond(const std::string& p_stage) {
        // Marks where the ticks of this second begin, since the list may hold those of many
        // seconds. The mean that is printed covers only the new ones.
        const size_t before = m_ticks.size();
        // After a long stall it goes on from now: the clients find the server's clock again.
        m_nextTick = std::max(m_nextTick, SecondsSinceStart() - 1);
        // The time of the next tick is kept from call to call, so small delays don't add up. When
        // it lies in the past, the ticks follow each other without sleep until they have caught
        // up.
        for (int tick = 0; tick < 30; ++tick, m_nextTick += TICK_SECONDS) {
            // The exception unwinds to main, which destroys Run on the way. The folder with the
            // logs then stays, because Main doesn't get as far as removing it.
            if (s_isAskedToEnd) throw std::runtime_error("Interrupted");
            if (const double rest = m_nextTick - SecondsSinceStart(); rest > 0)
                Engine::SleepFor(std::chrono::microseconds(std::lround(rest * 1e6)));
            for (ThinClient& client : m_clients) client.Tick();
            // The flood gets the tick from the newest report of the server, which may be some
            // ticks old.
            if (m_flood) m_flood->Tick(m_last.Tick);
            const auto [ofServer, ofRelays] = m_world.TakeReports();
            for (const TickReport& report : ofRelays) m_ticksOfRelays.push_back(report.Milliseconds);
            for (const TickReport& report : ofServer) {
                // Keeps the newest report. A tick without reports leaves the old values, so the
                // number of players can lag a little.
                m_last = report;
                m_ticks.push_back(report.Milliseconds);
                m_cpuOfTicks.push_back(report.CpuMilliseconds);
                m_lateTicks += report.LateTicks;
                m_allocations += report.Allocations;
                m_ticksWithoutAllocation += report.Allocations == 0;
            }
        }
        // Without a stage nothing is printed. The floods use this to keep their table in one
        // piece.
        if (p_stage.empty()) return;
        std::printf("%s: %d of %d in, %d with cards, %d walking, tick %.2f ms\n", p_stage.c_str(), m_last.PlayersIn,
                    m_options.Players, m_last.PlayersWithCards, m_last.PlayersWalking,
                    MeanOf(std::span(m_ticks).subspan(before)));
    }

    const Options m_options;
    const fs::path m_allocationsFile;
    World m_world;
    std::array<Networking::Udp::SharedThread, 2> m_threads;
    DeltaContents m_deltas;
    // A list, because AddNewcomer returns a reference that has to last while others come and go.
    // It stands after the world, the threads and the deltas, so the clients are destroyed before
    // what they use.
    std::list<ThinClient> m_clients;
    std::unique_ptr<Flood> m_flood;
    Ticks m_quiet;                                 ///< since the last attack
    std::pair<float, std::string_view> m_slowest;  ///< how many times as long a tick took, and during which attack
    /// How many times as long a tick takes only because the attacker works on the same machine.
    float m_timesByMachine = 1;
    // Counts the accounts made after the players' own. It also numbers the addresses of the
    // newcomers, so it must never go back.
    int m_accounts = 0;
    double m_nextTick = 0;
    TickReport m_last;
    std::vector<float> m_ticks;       // milliseconds
    std::vector<float> m_cpuOfTicks;  // of the main thread alone
    std::vector<float> m_ticksOfRelays;
    int m_lateTicks = 0;
    double m_allocations = 0;
    int m_ticksWithoutAllocation = 0;
};

/// Lines that a server rightly writes about an attacker.
bool IsAboutAttack(std::string_view p_line) {
    // These must match the texts in the logs to the letter. A line that matches none of them
    // counts as an error even during a flood.
    constexpr std::string_view EXPECTED[] = {": Datagram dropped: ", ": Failed to confirm a login: PermissionDenied",
                                             ": ClientIdGenerator TryGetUniqueClientID Error with : Client",
                                             ": Failed to report: NotFound"};
    return std::ranges::any_of(EXPECTED, [&](auto p_text) { return p_line.find(p_text) != std::string_view::npos; });
}

/// Shows the first error of each log.
bool HasErrors(const fs::path& p_folder, bool p_wasAttacked) {
    bool hasErrors = false;
    for (const fs::path& file : fs::directory_iterator(p_folder)) {
        if (file.extension() != ".log") continue;
        std::ifstream log(file);
        std::string line;
        // Reads on until a line counts as an error, so the loop needs no body. Afterwards the
        // stream is still good only if such a line was found.
        while (std::getline(log, line) &&
               (line.find(" ERROR ") == std::string::npos || (p_wasAttacked && IsAboutAttack(line)))) {
        }
        if (log) std::printf("%s: %s\n", file.c_str(), line.c_str());
        hasErrors = hasErrors || log;
    }
    return hasErrors;
}

int Main(const Options& p_options) {
    for (const int signal : {SIGINT, SIGTERM}) std::signal(signal, [](int) { s_isAskedToEnd = 1; });
    // Writes out each line at once, even into a pipe or a file, so that the progress can be
    // followed.
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    // Hundreds of clients would bury the progress.
    const Engine::LogCapture ownLog;
    ThinClient::LoadConfigs();

    std::string folder = fs::temp_directory_path() / "marrowvale-crowd-XXXXXX";
    // Replaces the X's in the string itself, so afterwards it holds the real name.
    if (!mkdtemp(folder.data())) throw std::runtime_error("No temporary folder");
    // Has to happen before Run exists, because processes inherit the environment as it is when
    // they are started.
    if (p_options.ListsAllocations) setenv(GameProcess::ALLOCATIONS_FILE, (folder + "/allocations").c_str(), 1);
    // An optional, so that the world can be ended below before its folder is removed.
    std::optional<Run> run(std::in_place, p_options, folder);
    run->Gather();
    const std::string figures = run->Measure();
    const bool withstands = run->WithstandsAll();
    // The logs are read before the end, because a relay then complains that it has lost its server.
    const bool hasErrors = HasErrors(folder, !p_options.Floods.empty()), areAllIn = run->AreAllIn();
    // Comes after everything that needs a running server, because it ends that server.
    const bool endsInTime = run->EndsInTime();
    // Ends what is left of the world, so that nothing writes into the folder any more when it is
    // removed.
    run.reset();
    if (hasErrors || !areAllIn || !withstands || !endsInTime)
        std::printf("The logs stay in %s\n", folder.c_str());
    else
        fs::remove_all(folder);
    std::puts(figures.c_str());
    // Errors in the logs make the run fail only when there were floods. Without floods they are
    // printed, and the folder is kept, but the exit code ignores them.
    const bool isQuiet = p_options.Floods.empty() || !hasErrors;
    return areAllIn && withstands && endsInTime && isQuiet ? EXIT_SUCCESS : EXIT_FAILURE;
}

}
}

int main(int p_count, char** p_arguments) try {
    using namespace Drovix::Crowd;
    // The program also serves as the game process: with this one argument it runs the game instead
    // of measuring. That has to be checked first, because Parse would refuse the word.
    if (p_count == 2 && p_arguments[1] == GameProcess::AS_GAME) return GameProcess::RunGame(p_arguments);
    if (const std::optional<Options> options = Parse({p_arguments + 1, p_arguments + p_count})) return Main(*options);
    std::fputs(USAGE, stderr);
    // Tells a wrong command line from a run that has failed, which returns EXIT_FAILURE.
    return 2;
} catch (const std::exception& error) {
    std::fprintf(stderr, "crowd: %s\n", error.what());
    return EXIT_FAILURE;
}
