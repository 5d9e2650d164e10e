/*
 * Builds the StartOptions of the process from the command line and the environment. Initialize
 * answers a call for help, passes the arguments to ParseOptions, stores the result in Current and
 * logs it with password and token masked. ParseOptions works from the table OPTIONS, whose rows
 * tie the names of an option to the function that writes its text into the options. The
 * environment is read after the arguments and so wins. A CommandLineError ends the process, while
 * many other mistakes only cause a warning.
 */
#include "core/base/CLIOptions.h"

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <nlohmann/json.hpp>
#include <ranges>
#include <sstream>
#include <string_view>

#include "core/base/JDebug.h"
#include "core/math/Numbers.h"
#include "engine/Fields.h"

namespace Drovix {

// The log shows them in this order.
FIELDS(StartOptions, Target, Address, Port, PortRelay, Email, Password, FreshRestart, World, WorldInstance, ServerName,
       WorldLeader, BackupPath, OnlineBackup, SharedStateDisabled, MatchmakingDisabled, Token, IsBot, FleetDisabled,
       PrometheusDisabled, TimeSessionOnlineServiceDisabled, TimeSessionRange, ServerType, UseRealmEditorScene,
       EnableTcpBridge, MaxPlayerBots, BackendRegionalAddress, BackendGlobalAddress, MaxClientsRelay, RelayHosts)

namespace {

std::optional<ETarget> ParseRole(std::string_view p_name) {
    constexpr std::pair<std::string_view, ETarget> ROLES[] = {
        {"server", ETarget::Server}, {"client", ETarget::Client},           {"clientserver", ETarget::ClientServer},
        {"relay", ETarget::Relay},   {"serverrelay", ETarget::ServerRelay}, {"clientrelay", ETarget::ClientRelay},
        {"all", ETarget::All},
    };
    // Only the given letter is turned to lower case, so the names in ROLES have to be written that
    // way. It is taken as unsigned because tolower is undefined for negative characters.
    const auto equals = [](unsigned char p_letter, char p_lower) { return std::tolower(p_letter) == p_lower; };
    for (const auto& [name, role] : ROLES)
        if (std::ranges::equal(p_name, name, equals)) return role;
    return std::nullopt;
}

// Returns nothing, so that a setter can warn and leave in one statement. The expected form has to
// complete the sentence "is not ...".
void WarnOf(const std::string& p_text, const char* p_expected) {
    JDebug::LogWarning("\"" + p_text + "\" is not " + p_expected + ": it is ignored");
}

/// The text has the bits of the roles as a number, or their names with commas between them.
void SetTarget(StartOptions& p_options, const std::string& p_text) {
    // A number is taken as it is. Whether it contains a role is checked at the end of
    // ParseOptions.
    if (const auto number = ParseNumber<int32_t>(p_text)) {
        p_options.Target = static_cast<ETarget>(*number);
        return;
    }
    int32_t roles = 0;
    std::istringstream names(p_text);
    // std::ws skips the blanks before a name and the erase below cuts those after it: "server ,
    // relay" gives "server" and "relay".
    for (std::string name; std::getline(names >> std::ws, name, ',');) {
        name.erase(name.find_last_not_of(' ') + 1);
        const std::optional<ETarget> role = ParseRole(name);
        // One unknown name drops the whole list, and the target stays as it was.
        if (!role) return WarnOf(p_text, "a mode (server, client, relay, or several with commas)");
        roles |= static_cast<int32_t>(*role);
    }
    // A text without names leaves the target alone.
    if (roles != 0) p_options.Target = static_cast<ETarget>(roles);
}

// Has three outcomes: "none" switches off both kinds of backup, the path of an existing regular
// file selects that file, and other text selects the online backup.
void SetBackup(StartOptions& p_options, const std::string& p_text) {
    std::error_code unreadable;
    // With the error code, a path that can't be examined counts as no file instead of throwing.
    const bool isFile = p_text != "none" && std::filesystem::is_regular_file(p_text, unreadable);
    p_options.BackupPath = isFile ? StartOptions::Text(p_text) : std::nullopt;
    p_options.OnlineBackup = p_text != "none" && !isFile;
}

void SetServerName(StartOptions& p_options, const std::string& p_text) {
    const auto contains = [&](const char* p_part) { return p_text.find(p_part) != std::string::npos; };
    p_options.ServerName = p_text;
    // Exploration is tested first and wins if a name has both parts. The dashes count: "eu-hq-1"
    // is Hq, but "hq-1" is Main.
    p_options.ServerType = contains("-exploration-") ? EServerType::Exploration
                           : contains("-hq-")        ? EServerType::Hq
                                                     : EServerType::Main;
}

/// Opening hours look like "08:00-12:00". If they ended when they begin, the world would never be open.
bool IsTimeRange(std::string_view p_text) {
    // A 0 in the form stands for any digit; other characters stand for themselves.
    const auto fits = [](char p_character, char p_form) {
        return p_form == '0' ? p_character >= '0' && p_character <= '9' : p_character == p_form;
    };
    // The form is tested first, which also fixes the length, so the positions read after it exist.
    // Hours compare as text because both sides have two digits. "08:00-12:00" passes,
    // "24:00-08:00" fails at its hour and "08:00-08:00" at its equal ends; "22:00-06:00" passes,
    // so a range may run over midnight.
    return std::ranges::equal(p_text, std::string_view("00:00-00:00"), fits) && p_text.substr(0, 2) < "24" &&
           p_text[3] < '6' && p_text.substr(6, 2) < "24" && p_text[9] < '6' && p_text.substr(0, 5) != p_text.substr(6);
}

/// Half of the hours would be worse than none: players would find a closed world without a reason.
bool AreTimeRanges(std::string_view p_text) {
    const auto isRange = [](auto&& p_item) { return IsTimeRange({p_item.begin(), p_item.end()}); };
    // The test for an empty text is needed because splitting it gives no items, and all_of is true
    // for none. An empty item between two semicolons is no range and fails the whole text.
    return !p_text.empty() && std::ranges::all_of(std::views::split(p_text, ';'), isRange);
}

void SetTimeSession(StartOptions& p_options, const std::string& p_text) {
    // ends_with counts as 0 or 1 here, so one semicolon at the end is cut off: "08:00-12:00;" is
    // accepted.
    const std::string ranges = p_text.substr(0, p_text.size() - p_text.ends_with(';'));
    const bool areRanges = AreTimeRanges(ranges);
    // Written for any text, so one that is neither hours nor "offline" sets the flag to false.
    p_options.TimeSessionOnlineServiceDisabled = areRanges || p_text == "offline";
    if (areRanges) {
        p_options.TimeSessionRange = ranges;
        JDebug::Log(p_text + ": range");
    } else if (p_text == "offline") {
        JDebug::Log(p_text + ": default value in editor");
    } else {
        WarnOf(p_text, "a range of hours such as 08:00-12:00, or several with \";\" between them");
    }
}

// The field is a template argument, so each option gets a plain function that fits the pointer
// OptionRow::Set.
template <auto TField>
void SetText(StartOptions& p_options, const std::string& p_text) {
    p_options.*TField = p_text;
}

/// A variable that exists switches the flag on, whatever its text says.
template <auto TField>
void SetFlag(StartOptions& p_options, const std::string& p_text) {
    if (p_text == "0" || p_text == "false" || p_text == "no" || p_text == "off")
        JDebug::LogWarning("\"" + p_text + "\" switches an option on, as any text does. Remove the variable instead");
    p_options.*TField = true;
}

template <auto TField>
void SetPort(StartOptions& p_options, const std::string& p_text) {
    // Read with more bits than a port has, so that 70000 still counts as a number and reaches the
    // range check.
    const auto port = ParseNumber<int64_t>(p_text);
    if (!port) return WarnOf(p_text, "the number of a port");
    // A number out of range ends the start, while a text that is no number leaves the former port
    // in place.
    if (*port < 0 || *port > UINT16_MAX) throw CommandLineError("There is no port " + p_text + ": the last is 65535");
    p_options.*TField = static_cast<int32_t>(*port);
}

void SetMaxPlayerBots(StartOptions& p_options, const std::string& p_text) {
    const auto bots = ParseNumber<int32_t>(p_text);
    if (!bots) JDebug::LogWarning("\"" + p_text + "\" is not a number of bots: there are none");
    // Text that can't be read overwrites an earlier value with 0.
    p_options.MaxPlayerBots = bots.value_or(0);
}

void SetMaxClients(StartOptions& p_options, const std::string& p_text) {
    // Unreadable text becomes 0 and shares its path: both cause the warning and a limit of 20.
    const uint16_t clients = ParseNumber<uint16_t>(p_text).value_or(0);
    if (clients == 0) WarnOf(p_text, "a number of clients");
    p_options.MaxClientsRelay = clients == 0 ? 20 : clients;
}

// Decides whether an option without "=" takes the next argument as its value.
enum class ETakes : uint8_t { Value, Nothing };

// One option as the command line, the environment and the help see it. The names stand without
// dashes, and an empty ShortName means that there is none. Set serves both sources and gets an
// empty text for a flag that stands alone.
struct OptionRow {
    std::string_view Name;
    std::string_view ShortName;
    ETakes Takes;
    const char* Variable;
    void (*Set)(StartOptions& p_options, const std::string& p_text);
    const char* Meaning;
};

using O = StartOptions;

// The environment is applied and the help is printed in this order. Names have to be unique, since
// FindOption takes the first row that fits.
constexpr OptionRow OPTIONS[] = {
    {"mode", "m", ETakes::Value, "DROVIX_MODE", SetTarget, "server, client, relay, or several with commas"},
    {"backup", "b", ETakes::Value, "DROVIX_BACKUP", SetBackup, "an existing file that keeps the world, or none"},
    {"email", "", ETakes::Value, "DROVIX_EMAIL", SetText<&O::Email>, "the account to sign in with"},
    {"world", "", ETakes::Value, "DROVIX_WORLD", SetText<&O::World>, "the world that a server belongs to"},
    {"worldinstance", "", ETakes::Value, "DROVIX_WORLDINSTANCE", SetText<&O::WorldInstance>,
     "the instance of that world"},
    {"servername", "", ETakes::Value, "DROVIX_SERVERNAME", SetServerName,
     "with -hq- or -exploration- in it, a server does only that"},
    {"leader", "", ETakes::Value, "DROVIX_LEADER", SetText<&O::WorldLeader>, "the server that leads the world's clock"},
    {"sharestate-off", "", ETakes::Nothing, "DROVIX_SHAREDSATE_OFF", SetFlag<&O::SharedStateDisabled>,
     "share nothing with other servers"},
    {"matchmaking-off", "", ETakes::Nothing, "DROVIX_MATCHMAKING_OFF", SetFlag<&O::MatchmakingDisabled>,
     "keep the waiting line on the server itself"},
    {"password", "", ETakes::Value, "DROVIX_PASSWORD", SetText<&O::Password>, "the password of that account"},
    {"address", "a", ETakes::Value, "DROVIX_ADDRESS", SetText<&O::Address>, "the server of a client or a relay"},
    {"port", "p", ETakes::Value, "DROVIX_PORT", SetPort<&O::Port>, "where a server listens, or where to find it"},
    {"port_relay", "", ETakes::Value, "DROVIX_PORT_RELAY", SetPort<&O::PortRelay>, "where a relay listens"},
    {"token", "t", ETakes::Value, "AUTH_TOKEN", SetText<&O::Token>, "a bearer token in place of an account"},
    {"fresh-restart", "fr", ETakes::Nothing, "DROVIX_FRESH_RESTART", SetFlag<&O::FreshRestart>,
     "forget the stored sign-in"},
    {"bot", "", ETakes::Nothing, "DROVIX_BOT", SetFlag<&O::IsBot>, "play as a test bot"},
    {"fleet-off", "", ETakes::Nothing, "DROVIX_FLEET_OFF", SetFlag<&O::FleetDisabled>, "ignore the fleet manager"},
    {"prometheus-off", "", ETakes::Nothing, "DROVIX_PROMETHEUS_OFF", SetFlag<&O::PrometheusDisabled>,
     "has no effect: there are no metrics"},
    {"time-session", "", ETakes::Value, "DROVIX_TIME_SESSION", SetTimeSession,
     "opening hours in UTC, HH:MM-HH:MM, or offline"},
    {"full-realm", "", ETakes::Nothing, "DROVIX_REALM_FULL_SCENE", SetFlag<&O::UseRealmEditorScene>,
     "load the whole realm at once"},
    {"tcp-bridge", "", ETakes::Nothing, "DROVIX_TCP_BRIDGE", SetFlag<&O::EnableTcpBridge>,
     "also take players over TCP"},
    {"max-player-bots", "", ETakes::Value, "DROVIX_MAX_PLAYER_BOTS", SetMaxPlayerBots, "how many bots fill a match"},
    {"backend-global", "", ETakes::Value, "DROVIX_BACKEND_GLOBAL", SetText<&O::BackendGlobalAddress>,
     "the address of the global services"},
    {"backend-regional", "", ETakes::Value, "DROVIX_BACKEND_REGIONAL", SetText<&O::BackendRegionalAddress>,
     "the address of the regional services"},
    {"max-clients", "", ETakes::Value, "DROVIX_MAX_CLIENTS", SetMaxClients, "how many clients a relay takes"},
    {"relay-hosts", "", ETakes::Value, "DROVIX_RELAY_HOSTS", SetText<&O::RelayHosts>,
     "other machines that may be relays, with commas"},
};

/// Any name may follow "-" or "--". Null when the argument is no option.
const OptionRow* FindOption(std::string_view p_argument) {
    if (!p_argument.starts_with('-')) return nullptr;
    p_argument.remove_prefix(p_argument.starts_with("--") ? 2 : 1);
    // Without "=", find returns npos and the name is the whole rest.
    const std::string_view name = p_argument.substr(0, p_argument.find('='));
    // An argument such as "--" has an empty name, which would otherwise match the first row
    // without a short name.
    if (name.empty()) return nullptr;
    const auto* row = std::ranges::find_if(
        OPTIONS, [&](const OptionRow& p_row) { return p_row.Name == name || p_row.ShortName == name; });
    return row == std::end(OPTIONS) ? nullptr : row;
}

}

// Later settings overwrite earlier ones: arguments from left to right, then the environment. With
// --port=5000 and DROVIX_PORT=6000 the port is 6000. Throws a CommandLineError for a missing
// value, an impossible port or a mode without a role.
StartOptions ParseOptions(std::span<const char* const> p_arguments, const Environment& p_environment) {
    StartOptions options;
    for (size_t i = 0; i < p_arguments.size(); ++i) {
        const std::string argument = p_arguments[i];
        const OptionRow* row = FindOption(argument);
        if (!row) {
            // The warning leaves out the option's value and the word after it, because a mistyped option may carry a
            // password.
            if (argument.starts_with('-'))
                WarnOf(argument.substr(0, argument.find('=')), "an option (--help lists them)");
            else
                JDebug::LogWarning("Argument " + std::to_string(i + 1) + " belongs to no option: it is ignored");
            continue;
        }
        // The first "=" ends the name, so a value may contain others: --world=a=b gives "a=b".
        const size_t equals = argument.find('=');
        if (equals != std::string::npos) {
            row->Set(options, argument.substr(equals + 1));
        } else if (row->Takes == ETakes::Nothing) {
            row->Set(options, {});
        } else if (++i < p_arguments.size()) {
            // The condition has already moved i to the value, so the loop doesn't read it as an
            // option. The value may therefore begin with a dash.
            row->Set(options, p_arguments[i]);
        } else {
            throw CommandLineError("Option " + argument + " needs a value: " + argument + "=VALUE");
        }
    }
    // A variable that is set but empty isn't null, so its setter still runs, with an empty text.
    for (const OptionRow& row : OPTIONS)
        if (const char* value = p_environment(row.Variable)) row.Set(options, value);
    // Checked last because the environment may still change the target. A number such as 8 has
    // none of the three lowest bits and is refused.
    if (!Overlaps(options.Target, static_cast<ETarget>(0b111)))
        throw CommandLineError("That mode has no role: take server, client, relay, or several with commas");
    return options;
}

// Takes a copy, so that masking doesn't change the options of the caller.
std::string Describe(StartOptions p_options) {
    // Only a secret that has a value is masked, so the log still tells whether one was given.
    for (StartOptions::Text* secret : {&p_options.Password, &p_options.Token})
        if (*secret) *secret = "***";

    // The ordered kind keeps the order of insertion, which is that of FIELDS; the usual one would
    // sort by name.
    nlohmann::ordered_json fields = nlohmann::ordered_json::object();
    ForEachField(p_options, [&](std::string p_name, const auto& p_field) {
        nlohmann::ordered_json value;
        // A field that can be dereferenced is optional. Without a value it leaves the JSON value
        // null, which is skipped below.
        if constexpr (requires { *p_field; }) {
            if (p_field) value = *p_field;
        } else {
            value = p_field;
        }
        // Keeps the line short, but an option that was set to 0 or false looks the same as one
        // that was not set.
        if (value == nullptr || value == false || value == 0) return;
        // "Target" is logged as "m_target".
        p_name[0] = static_cast<char>(std::tolower(p_name[0]));
        fields["m_" + p_name] = value;
    });
    // Arguments may be any bytes; what is no UTF-8 is replaced.
    using Errors = nlohmann::ordered_json::error_handler_t;
    // The -1 puts everything on one line. With the default handler, dump would throw on such bytes
    // and a line of the log could end the start.
    return "Marrowvale started with options: " + fields.dump(-1, ' ', false, Errors::replace);
}

static void PrintHelp() {
    std::puts("marrowvale [OPTION]...\n\nEach option is also an environment variable, which wins.\n");
    for (const OptionRow& row : OPTIONS) {
        const std::string name = std::string(row.Name) + (row.Takes == ETakes::Value ? "=VALUE" : "");
        // The widths line up the columns: "backend-regional=VALUE", the longest name, has 22
        // characters and fits into 23.
        std::printf("  --%-23s %-24s %s\n", name.c_str(), row.Variable, row.Meaning);
    }
}

// constinit makes the compiler prove that no code has to run for its initialization, so it is
// ready before other globals are built. The parsed options are in it once Initialize has run.
constinit Provided<StartOptions> CLIOptions::Current;

void CLIOptions::Initialize(int p_count, const char* const* p_arguments) {
    const std::span arguments(p_arguments, p_count);
    // Looks at every argument before any is parsed, so help is printed even when the rest of the
    // line has mistakes.
    if (std::ranges::any_of(arguments, [](std::string_view p_one) { return p_one == "--help" || p_one == "-h"; })) {
        PrintHelp();
        std::exit(EXIT_SUCCESS);
    }
    try {
        // The first argument is the name of the program. The minimum covers an empty list, for
        // which an offset of 1 would be out of range.
        Current.Provide(ParseOptions(arguments.subspan(std::min<size_t>(1, arguments.size())), std::getenv));
    } catch (const CommandLineError& error) {
        // Goes to stderr and ends with a failure code, so that a script that starts the process
        // can notice it.
        std::fprintf(stderr, "%s\n", error.what());
        std::exit(EXIT_FAILURE);
    }
    JDebug::Log(Describe(*Current));
}

}
