/*
 * Feeds command lines and made-up environment variables to the option parser, and compares the
 * resulting options, their log text and the messages written on the way. Most tests go through
 * Parse, which touches neither the real environment nor the program's current options. The last
 * two work on CLIOptions itself: one starts it with a bad command line in a child process, the
 * other replaces the current options for one scope.
 */
#include "core/base/CLIOptions.h"

#include <gtest/gtest.h>

#include <map>
#include <vector>

#include "engine/Log.h"

namespace Drovix {
namespace {

using Arguments = std::vector<const char*>;
using Variables = std::map<std::string, const char*>;

// Stands in for the environment with a map. A null pointer tells the parser that a variable is not
// set.
StartOptions Parse(const Arguments& p_arguments, const Variables& p_variables = {}) {
    return ParseOptions(p_arguments, [&](const char* p_name) {
        const auto found = p_variables.find(p_name);
        return found == p_variables.end() ? nullptr : found->second;
    });
}

/// The options as the log shows them: all that differ from the defaults.
std::string Shown(const Arguments& p_arguments, const Variables& p_variables = {}) {
    const std::string text = Describe(Parse(p_arguments, p_variables));
    // Cuts off whatever precedes the JSON object, so that the tests can compare the object alone.
    return text.substr(text.find('{'));
}

// These four are shown even when nothing is set. Target 2 is the client.
constexpr const char* DEFAULTS = R"({"m_target":2,"m_onlineBackup":true,"m_maxPlayerBots":16,"m_maxClientsRelay":20})";

TEST(CLIOptions, AcceptEachSpellingOfAnOption) {
    // Long and short names both take one or two dashes, with the value after "=" or as the next
    // argument. The last case shows that unknown arguments around an option don't disturb it.
    const Arguments spellings[] = {{"-p", "7"},  {"-p=7"},    {"--p=7"},      {"--port", "7"},
                                   {"--port=7"}, {"-port=7"}, {"-port", "7"}, {"file", "--other", "-p", "7", "-"}};
    for (const Arguments& arguments : spellings) EXPECT_EQ(Parse(arguments).Port, 7) << arguments[0];
    EXPECT_EQ(Parse({"-m", "-1"}).Target, ETarget::All) << "a value may begin with a dash";
    // Only the first "=" separates, so a value may contain more of them.
    EXPECT_EQ(Parse({"--token=a=b"}).Token, "a=b");
    // An option that needs a value can't be the last argument.
    EXPECT_THROW(Parse({"--port=7", "--address"}), CommandLineError);
}

TEST(CLIOptions, ReadEveryOptionFromTheCommandLineAndTheEnvironment) {
    // Each row gives an option, its variable, a value for both and the piece of JSON expected.
    // Switches go by presence and not by value: "bot" with "false" still turns the bot on.
    // Passwords and tokens appear as "***", and a byte that is not valid UTF-8 is shown as the
    // replacement character.
    const struct {
        const char* Option;
        const char* Variable;
        const char* Value;
        const char* Shown;
    } cases[] = {
        {"m", "DROVIX_MODE", "Relay", R"("m_target":4)"},
        {"mode", "DROVIX_MODE", "Relay", R"("m_target":4)"},
        {"b", "DROVIX_BACKUP", "/dev/../etc/passwd", R"("m_backupPath":"/dev/../etc/passwd")"},
        {"backup", "DROVIX_BACKUP", "/etc/passwd", R"("m_backupPath":"/etc/passwd")"},
        {"email", "DROVIX_EMAIL", "x", R"("m_email":"x")"},
        {"world", "DROVIX_WORLD", "x", R"("m_world":"x")"},
        {"worldinstance", "DROVIX_WORLDINSTANCE", "x", R"("m_worldInstance":"x")"},
        {"servername", "DROVIX_SERVERNAME", "x", R"("m_serverName":"x")"},
        {"leader", "DROVIX_LEADER", "", R"("m_worldLeader":"")"},
        {"sharestate-off", "DROVIX_SHAREDSATE_OFF", "false", R"("m_sharedStateDisabled":true)"},
        {"matchmaking-off", "DROVIX_MATCHMAKING_OFF", "", R"("m_matchmakingDisabled":true)"},
        {"password", "DROVIX_PASSWORD", "x", R"("m_password":"***")"},
        {"a", "DROVIX_ADDRESS", "x\xff\"", "\"m_address\":\"x\xef\xbf\xbd\\\"\""},
        {"address", "DROVIX_ADDRESS", "x", R"("m_address":"x")"},
        {"port", "DROVIX_PORT", "7", R"("m_port":7)"},
        {"port_relay", "DROVIX_PORT_RELAY", "7", R"("m_portRelay":7)"},
        {"t", "AUTH_TOKEN", "x", R"("m_token":"***")"},
        {"token", "AUTH_TOKEN", "x", R"("m_token":"***")"},
        {"fr", "DROVIX_FRESH_RESTART", "", R"("m_freshRestart":true)"},
        {"fresh-restart", "DROVIX_FRESH_RESTART", "", R"("m_freshRestart":true)"},
        {"bot", "DROVIX_BOT", "false", R"("m_isBot":true)"},
        {"fleet-off", "DROVIX_FLEET_OFF", "", R"("m_fleetDisabled":true)"},
        {"prometheus-off", "DROVIX_PROMETHEUS_OFF", "", R"("m_prometheusDisabled":true)"},
        {"time-session", "DROVIX_TIME_SESSION", "offline", R"("m_timeSessionOnlineServiceDisabled":true)"},
        {"full-realm", "DROVIX_REALM_FULL_SCENE", "", R"("m_useRealmEditorScene":true)"},
        {"tcp-bridge", "DROVIX_TCP_BRIDGE", "", R"("m_enableTcpBridge":true)"},
        {"max-player-bots", "DROVIX_MAX_PLAYER_BOTS", "5", R"("m_maxPlayerBots":5)"},
        {"backend-global", "DROVIX_BACKEND_GLOBAL", "x", R"("m_backendGlobalAddress":"x")"},
        {"backend-regional", "DROVIX_BACKEND_REGIONAL", "x", R"("m_backendRegionalAddress":"x")"},
        {"max-clients", "DROVIX_MAX_CLIENTS", "5", R"("m_maxClientsRelay":5)"},
        {"relay-hosts", "DROVIX_RELAY_HOSTS", "x", R"("m_relayHosts":"x")"},
    };
    const Engine::LogCapture log;
    EXPECT_EQ(Shown({}), DEFAULTS);
    for (const auto& [option, variable, value, shown] : cases) {
        const std::string argument = std::string("--") + option + "=" + value;
        EXPECT_NE(Shown({argument.c_str()}).find(shown), std::string::npos) << argument << Shown({argument.c_str()});
        // Compares the whole text, so a variable must have the same effect as its option and no
        // other effect besides.
        EXPECT_EQ(Shown({}, {{variable, value}}), Shown({argument.c_str()})) << variable;
    }
}

TEST(CLIOptions, ReadRoles) {
    // Roles are bits: server 1, client 2, relay 4, so "relay, SERVER" gives 5, and "all" sets
    // every bit, which is -1. Case and blanks don't matter, and a plain number is taken as the
    // bits. One unknown name spoils the list: "server,x" falls back to the client, 2, as does a
    // number too large for an int.
    const std::pair<const char*, int> cases[] = {
        {"server", 1},      {"Server,Client", 3}, {"relay, SERVER", 5},
        {"ClientRelay", 6}, {"all", -1},          {"7", 7},
        {"nonsense", 2},    {"server,x", 2},      {"", 2},
        {"99999999999", 2},
    };
    for (const auto& [text, roles] : cases) EXPECT_EQ(static_cast<int>(Parse({"-m", text}).Target), roles) << text;
    EXPECT_EQ(Parse({"-m", "Server"}, {{"DROVIX_MODE", "relay"}}).Target, ETarget::Relay) << "the environment wins";
}

TEST(CLIOptions, NameWhatTheyDoNotUnderstandAndRefuseWhatCannotWork) {
    const Engine::LogCapture log;
    Parse({"--mode=sever", "--mdoe=server", "--pasword", "secret", "--port=abc"});
    // The word after the misspelled option belongs to nothing the parser knows. It is reported by
    // its place, fourth, and not by its text, because it may be a password.
    for (const char* named : {"\"sever\"", "\"--mdoe\"", "\"--pasword\"", "Argument 4", "\"abc\""})
        EXPECT_TRUE(log.Contains(named)) << named;
    EXPECT_FALSE(log.Contains("secret"));
    // Unreadable text is only logged, but a number out of range stops the start: 8 and 0 contain
    // no known role, and ports end at 65535.
    for (const char* argument : {"--mode=8", "--mode=0", "--port=99999", "--port_relay=-1"})
        EXPECT_THROW(Parse({argument}), CommandLineError) << argument;
}

TEST(CLIOptions, FallBackWhereAValueMakesNoSense) {
    // The environment normally wins, but a value that can't be read leaves the command line's 7777
    // in place.
    EXPECT_EQ(Parse({"-p", "7777"}, {{"DROVIX_PORT", "abc"}}).Port, 7777);
    // Client limits out of range return to the default of 20.
    for (const char* clients : {"70000", "0"})
        EXPECT_EQ(Parse({}, {{"DROVIX_MAX_CLIENTS", clients}}).MaxClientsRelay, 20);
    // Unlike the other numbers, an unreadable bot limit becomes 0 and not the default of 16.
    EXPECT_EQ(Parse({}, {{"DROVIX_MAX_PLAYER_BOTS", "many"}}).MaxPlayerBots, 0);
    // A path that doesn't exist is dropped without touching the online backup. Only the word
    // "none" turns that off.
    EXPECT_TRUE(Parse({"-b", "/no/such/file"}).OnlineBackup);
    EXPECT_FALSE(Parse({"-b", "/no/such/file"}).BackupPath);
    EXPECT_FALSE(Parse({"-b", "none"}).OnlineBackup);
}

TEST(CLIOptions, TellTheServerTypeByItsName) {
    // The longer "-hq-exploration-" must be told apart from the "-hq-" it begins with. The match
    // is case-sensitive, so "HQ" yields the main type.
    const std::pair<const char*, EServerType> cases[] = {
        {"eu-hq-1", EServerType::Hq},
        {"eu-hq-exploration-1", EServerType::Exploration},
        {"eu-HQ-1", EServerType::Main},
    };
    for (const auto& [name, type] : cases) EXPECT_EQ(Parse({"--servername", name}).ServerType, type) << name;
}

TEST(CLIOptions, TakeOpeningHoursInsteadOfTheOnlineService) {
    // Ranges are separated by semicolons, and a single bad one rejects the whole text. Hours need
    // two digits and stay below 24, minutes stay below 60, and a range from 00:00 to 00:00 doesn't
    // count.
    const std::pair<const char*, bool> cases[] = {
        {"08:00-12:00", true},
        {"08:00-12:00;14:00-18:00", true},
        {"00:00-23:59;x", false},
        {"08:00-12:00;;", false},
        {"08:00-12:00x", false},
        {"24:00-25:00", false},
        {"08:00-12:00;00:00-00:00", false},
        {"08:60-12:00", false},
        {"8:00-12:00", false},
        {"", false},
    };
    const Engine::LogCapture log;
    for (const auto& [text, isRange] : cases) {
        const StartOptions options = Parse({"--time-session", text});
        // A valid range also switches the online service off. A rejected text leaves the service
        // on and no range set.
        EXPECT_EQ(options.TimeSessionOnlineServiceDisabled, isRange) << text;
        EXPECT_EQ(options.TimeSessionRange, isRange ? StartOptions::Text(text) : std::nullopt) << text;
    }
    EXPECT_EQ(log.Lines().at(0).Text, "Drovix.CLIOptions: 08:00-12:00: range");
    // One semicolon at the end is allowed and is not kept in the result.
    EXPECT_EQ(Parse({"--time-session", "08:00-12:00;"}).TimeSessionRange, "08:00-12:00");
}

TEST(CLIOptions, EndTheProcessWhenTheCommandLineCannotBeUnderstood) {
    // As in main, the first entry is the program's name, so "--port" is the last argument and
    // lacks its value.
    const char* const arguments[] = {"marrowvale", "--port"};
    GTEST_FLAG_SET(death_test_style, "threadsafe");  // earlier tests have started workers
    // The call runs in a child process, so its exit doesn't end the test run. The text is matched
    // against what the child wrote to standard error.
    EXPECT_EXIT(CLIOptions::Initialize(2, arguments), testing::ExitedWithCode(1), "--port needs a value");
}

TEST(CLIOptions, CanBeReplacedForATime) {
    {
        // The braces matter: the earlier options return when this object is destroyed, and the
        // checks below them see the defaults again.
        const Replaced scope(CLIOptions::Current, {.Target = ETarget::Server, .Port = 7});
        EXPECT_TRUE(CLIOptions::IsServer());
        EXPECT_EQ(CLIOptions::Port(), 7);
    }
    EXPECT_TRUE(CLIOptions::IsClient());
    EXPECT_FALSE(CLIOptions::Port());
}

}
}
