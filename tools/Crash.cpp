// crash: how the game gets over the sudden end of its processes. Test bots play, half of them through a relay, while
// services, server and relay are killed at random moments and started again. Each time everybody must play again within
// 15 seconds, and what was paid meanwhile must be there in the end, once. With --split there is no relay, and matches
// have a server of their own. With --travel the players are thin, and go from the hub into matches and back, while each
// minute a process is killed: nobody may be without a game for 15 seconds, nobody may be stuck, and no log may repeat
// an error. On a busy machine, --busy gives them two minutes, and nobody may stay away in the end. The last line is
// JSON.
#include <cstdio>

#include "backend/api/Meta.h"
#include "core/base/Format.h"
#include "core/math/Numbers.h"
#include "core/math/Random.h"
#include "services/Accounts.h"
#include "tools/crowd/Travellers.h"

namespace Drovix::Crowd {
namespace {

constexpr const char* USAGE = "crash --kills N [--players N] [--split | --travel [--minute SECONDS]] [--busy]\n";

struct Options {
    int Kills = 0;
    int Players = 4;
    bool IsSplit = false;
    bool IsTravel = false;
    bool IsBusy = false;
    int SecondsOfMinute = 60;  ///< of a travel; also how long a match lasts

    double Patience() const { return IsBusy ? 120 : 15; }
};

std::optional<Options> Parse(const std::vector<std::string_view>& p_words) {
    Options options;
    for (auto word = p_words.begin(); word != p_words.end();) {
        const std::string_view name = *word++;
        if (name == "--split" || name == "--travel" || name == "--busy") {
            (name == "--split" ? options.IsSplit : name == "--travel" ? options.IsTravel : options.IsBusy) = true;
            continue;
        }
        int* const number = name == "--kills"     ? &options.Kills
                            : name == "--players" ? &options.Players
                            : name == "--minute"  ? &options.SecondsOfMinute
                                                  : nullptr;
        if (!number || word == p_words.end()) return std::nullopt;
        *number = ParseNumber<int>(*word++).value_or(0);
    }
    constexpr int MOST_BOTS = 100, MOST_TRAVELLERS = 290;
    if (options.Kills < 1 || options.Players < 1 || options.SecondsOfMinute < 1) return std::nullopt;
    if (options.Players > (options.IsTravel ? MOST_TRAVELLERS : MOST_BOTS)) return std::nullopt;
    return options;
}

/// Pays one coin after the other, and counts those that the services have confirmed.
class Ledger {
public:
    Ledger(DB::CallOptions p_options, std::string p_user)
        : m_options(std::move(p_options)), m_user(std::move(p_user)), m_paying(Pay()) {}

    void Close() { m_isOpen = false; }
    /// True once the last payment has been answered.
    bool IsSettled() const { return !m_paying.IsRunning(); }

    int Confirmed = 0;
    std::string Fault;

private:
    Engine::Routine Pay() {
        while (m_isOpen && Fault.empty()) {
            const auto paid = DB::Call(m_options, Api::Bank::AddMoney, {{{m_user, 1}}});
            co_await paid;
            if (!paid.HasFailed())
                ++Confirmed;
            else if (!DB::WasNotCarriedOut(DB::StatusOf(paid)))
                Fault = paid.ErrorMessage();
        }
    }

    const DB::CallOptions m_options;
    const std::string m_user;
    bool m_isOpen = true;
    Engine::RunningRoutine m_paying;
};

/// Creates the account that is paid. Call it before the services start.
std::string MakePayee(const std::filesystem::path& p_folder) {
    Services::Store store = StoreIn(p_folder);
    const std::string email = Services::PlayerAccount(store, "Payee").Email;
    return Services::Call(store).Db.First("SELECT id FROM users WHERE login = ?", {email}).value().Text();
}

/// Chooses each part once, and then all of them again.
class Victims {
public:
    explicit Victims(const BotWorld& p_world) : m_world(p_world) {}

    const BotWorld::Part& Next() {
        if (m_next.empty()) {
            for (const BotWorld::Part& one : m_world.Parts()) m_next.push_back(&one);
            ListUtil::Shuffle(m_next);
        }
        const BotWorld::Part* next = m_next.back();
        m_next.pop_back();
        return *next;
    }

private:
    const BotWorld& m_world;
    std::vector<const BotWorld::Part*> m_next;
};

void Travel(const Options& p_options, const std::filesystem::path& p_folder) {
    constexpr int PLAYERS_OF_MATCH = 20, RELAYS = 2;
    constexpr double PATIENCE_AT_START = 90, SECONDS_UNTIL_RESTART = 1;  // as the units of systemd do it
    ThinClient::LoadConfigs();
    const int minute = p_options.SecondsOfMinute;
    BotWorld world({.Players = 0,
                    .MatchServers = 1 + (p_options.Players - 1) / PLAYERS_OF_MATCH,
                    .Relays = RELAYS,
                    .Fill = PLAYERS_OF_MATCH,
                    .HasBackups = true,
                    .SettingsOfServers = {Format("%s=1", GameProcess::PLAYERS_OF_MATCH),
                                          Format("%s=%d", GameProcess::MATCH_SECONDS, minute)}},
                   p_folder);
    Travellers players(p_folder, p_options.Players);
    world.Start();
    players.SignIn(world);
    const auto awaitAll = [&](double p_patience, const char* p_otherwise) {
        for (const double start = Engine::SecondsSinceStart(); !players.HaveAllPlayedSince(start); players.RunFor(1))
            if (Engine::SecondsSinceStart() > start + p_patience) throw std::runtime_error(p_otherwise);
    };
    awaitAll(PATIENCE_AT_START, "Somebody never gets in");

    Victims victims(world);
    LogWatch logs(p_folder);
    logs.TakeErrors();
    Travellers::News all;
    std::map<std::string, int> errors;
    for (int kill = 0; kill < p_options.Kills; ++kill) {
        players.TakeNews();
        const double end = Engine::SecondsSinceStart() + minute;
        players.RunFor(Random::Float(0, static_cast<float>(minute) / 4));
        const BotWorld::Part& victim = victims.Next();
        victim.Kill();
        players.RunFor(SECONDS_UNTIL_RESTART);
        victim.Start();
        players.RunFor(end - Engine::SecondsSinceStart());
        world.CheckServers();

        const auto [arrivals, absence, stay] = players.TakeNews();
        std::printf("%s: the longest absence was %.1f s, the longest stay %.0f s; %d arrivals\n", victim.Name.c_str(),
                    absence, stay, arrivals);
        for (const auto& [text, times] : logs.TakeErrors()) {
            // Each call fails while the services are down.
            if (victim.Name == "services" && text.find(" Unavailable: ") != std::string::npos) continue;
            const int timesInAll = errors[text] += times;
            if (timesInAll > 1) std::printf("    %d times %s\n", timesInAll, text.c_str());
        }
        all = {all.Arrivals + arrivals, std::max(all.LongestAbsence, absence), std::max(all.LongestStay, stay)};
    }
    const auto repeated = std::ranges::count_if(errors, [](const auto& p_error) { return p_error.second > 1; });
    std::printf(R"({"kills":%d,"arrivals":%d,"longest_absence_s":%.1f,"longest_stay_s":%.0f,"repeated_errors":%td})"
                "\n",
                p_options.Kills, all.Arrivals, all.LongestAbsence, all.LongestStay, repeated);
    awaitAll(p_options.Patience(), "Somebody stays away");
    if (!p_options.IsBusy && all.LongestAbsence > p_options.Patience())
        throw std::runtime_error("Somebody had to wait too long");
    if (!p_options.IsBusy && all.LongestStay > 2 * minute) throw std::runtime_error("Somebody was stuck");
    if (repeated > 0) throw std::runtime_error("An error repeats");
}

void Run(const Options& p_options, const std::filesystem::path& p_folder) {
    constexpr double PATIENCE_AT_START = 90;
    BotWorld world({.Players = p_options.Players, .MatchServers = p_options.IsSplit, .Relays = !p_options.IsSplit},
                   p_folder);
    const std::string payee = MakePayee(p_folder);
    world.Start();
    world.AwaitEverybody(PATIENCE_AT_START);

    const std::string token = Ended(world.SignIn(), p_options.Patience()).AuthorizationToken;
    const DB::CallOptions asServer{world.Channel(), [token] { return token; }};
    Ledger ledger(asServer, payee);
    double slowest = 0;
    Victims victims(world);
    for (int kill = 0; kill < p_options.Kills; ++kill) {
        constexpr float LONGEST_CALM = 3, LONGEST_ABSENCE = 2;
        RunFor(Random::Float(0, LONGEST_CALM));
        const BotWorld::Part& victim = victims.Next();
        victim.Kill();
        RunFor(Random::Float(0, LONGEST_ABSENCE));
        victim.Start();
        const double seconds = world.AwaitEverybody(p_options.Patience());
        std::printf("%s: all play after %.1f s\n", victim.Name.c_str(), seconds);
        slowest = std::max(slowest, seconds);
    }

    ledger.Close();
    RunUntil([&] { return ledger.IsSettled(); }, p_options.Patience(), "The last payment was never answered");
    if (!ledger.Fault.empty()) throw std::runtime_error("A payment is uncertain: " + ledger.Fault);
    const auto stored = Ended(DB::Call(asServer, Api::Bank::GetMany, {{payee}}), p_options.Patience()).UserMoney;
    if (stored.at(payee) != static_cast<uint64_t>(ledger.Confirmed))
        throw std::runtime_error(Format("%d coins were confirmed, and %llu are there", ledger.Confirmed,
                                        static_cast<unsigned long long>(stored.at(payee))));
    std::printf(R"({"kills":%d,"slowest_return_s":%.1f,"payments":%d})"
                "\n",
                p_options.Kills, slowest, ledger.Confirmed);
}

}
}

int main(int p_count, char** p_arguments) {
    using namespace Drovix::Crowd;
    if (p_count == 2 && p_arguments[1] == GameProcess::AS_GAME) return GameProcess::RunGame(p_arguments);
    if (const std::optional<Options> options = Parse({p_arguments + 1, p_arguments + p_count}))
        return InFolder("crash", [&](const auto& p_folder) {  //
            options->IsTravel ? Travel(*options, p_folder) : Run(*options, p_folder);
        });
    std::fputs(USAGE, stderr);
    return 2;
}
