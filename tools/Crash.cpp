// crash: how the game gets over the sudden end of its processes. Test bots play, half of them through a relay, while
// services, server and relay are killed at random moments and started again. Each time everybody must play again within
// 15 seconds, and what was paid meanwhile must be there in the end, once. With --split there is no relay, and matches
// have a server of their own. The last line is JSON.
#include <cstdio>

#include "backend/api/Meta.h"
#include "core/base/ContentFolder.h"
#include "core/base/Format.h"
#include "core/math/Numbers.h"
#include "core/math/Random.h"
#include "services/Accounts.h"
#include "tools/crowd/BotWorld.h"

namespace Drovix::Crowd {
namespace {

constexpr const char* USAGE = "crash --kills N [--players N] [--split]\n";
constexpr double PATIENCE_SECONDS = 15;

struct Options {
    int Kills = 0;
    int Players = 4;
    bool IsSplit = false;
};

std::optional<Options> Parse(const std::vector<std::string_view>& p_words) {
    Options options;
    for (auto word = p_words.begin(); word != p_words.end();) {
        const std::string_view name = *word++;
        if (name == "--split") {
            options.IsSplit = true;
            continue;
        }
        if ((name != "--kills" && name != "--players") || word == p_words.end()) return std::nullopt;
        (name == "--kills" ? options.Kills : options.Players) = ParseNumber<int>(*word++).value_or(0);
    }
    if (options.Kills < 1 || options.Players < 1 || options.Players > 100) return std::nullopt;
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
    Services::Store store(
        {.Folder = p_folder / "services", .Catalogue = Services::ReadCatalogue(ContentFolder() / "services")});
    const std::string email = Services::PlayerAccount(store, "Payee").Email;
    return Services::Call(store).Db.First("SELECT id FROM users WHERE login = ?", {email}).value().Text();
}

void Run(const Options& p_options, const std::filesystem::path& p_folder) {
    constexpr double PATIENCE_AT_START = 90;
    BotWorld world({.Players = p_options.Players, .IsSplit = p_options.IsSplit, .HasRelay = !p_options.IsSplit},
                   p_folder);
    const std::string payee = MakePayee(p_folder);
    world.Start();
    world.AwaitEverybody(PATIENCE_AT_START);

    const std::string token = Ended(world.SignIn(), PATIENCE_SECONDS).AuthorizationToken;
    const DB::CallOptions asServer{world.Channel(), [token] { return token; }};
    Ledger ledger(asServer, payee);
    double slowest = 0;
    std::vector<const BotWorld::Part*> next;
    for (int kill = 0; kill < p_options.Kills; ++kill) {
        constexpr float LONGEST_CALM = 3, LONGEST_ABSENCE = 2;
        RunFor(Random::Float(0, LONGEST_CALM));
        if (next.empty()) {
            for (const BotWorld::Part& one : world.Parts()) next.push_back(&one);
            ListUtil::Shuffle(next);
        }
        const BotWorld::Part& victim = *next.back();
        next.pop_back();
        victim.Kill();
        RunFor(Random::Float(0, LONGEST_ABSENCE));
        victim.Start();
        const double seconds = world.AwaitEverybody(PATIENCE_SECONDS);
        std::printf("%s: all play after %.1f s\n", victim.Name.c_str(), seconds);
        slowest = std::max(slowest, seconds);
    }

    ledger.Close();
    RunUntil([&] { return ledger.IsSettled(); }, PATIENCE_SECONDS, "The last payment was never answered");
    if (!ledger.Fault.empty()) throw std::runtime_error("A payment is uncertain: " + ledger.Fault);
    const auto stored = Ended(DB::Call(asServer, Api::Bank::GetMany, {{payee}}), PATIENCE_SECONDS).UserMoney;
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
        return InFolder("crash", [&](const auto& p_folder) { return Run(*options, p_folder); });
    std::fputs(USAGE, stderr);
    return 2;
}
