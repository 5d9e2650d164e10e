// What the program was started with: command line first, then environment variables, which win.
#pragma once
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <stdexcept>
#include <string>
#include <utility>

#include "engine/Fields.h"

namespace Drovix {

/// A set of roles: those of the process, or those in which a system runs.
enum class ETarget : int32_t {
    Server = 1,
    Client = 2,
    ClientServer = 3,
    Relay = 4,
    ServerRelay = 5,
    ClientRelay = 6,
    All = -1,
};
VALUES(ETarget, Server, Client, ClientServer, Relay, ServerRelay, ClientRelay, All)

/// Whether two sets have a role in common.
constexpr bool Overlaps(ETarget p_left, ETarget p_right) {
    return (static_cast<int32_t>(p_left) & static_cast<int32_t>(p_right)) != 0;
}

enum class EServerType : uint8_t { Main, Hq, Exploration };

/// One set of options with its defaults. A text that was not given is absent, which is not the same as empty.
struct StartOptions {
    using Text = std::optional<std::string>;

    // Braces without need, but with them a test may write {.Port = 7} without a warning.
    ETarget Target = ETarget::Client;
    Text Address{};
    std::optional<int32_t> Port{};
    std::optional<int32_t> PortRelay{};
    Text Email{};
    Text Password{};
    Text Token{};
    bool FreshRestart = false;
    bool IsBot = false;
    bool FleetDisabled = false;
    bool PrometheusDisabled = false;
    bool SharedStateDisabled = false;
    bool MatchmakingDisabled = false;
    bool UseRealmEditorScene = false;
    bool EnableTcpBridge = false;
    Text World{};
    Text WorldInstance{};
    Text ServerName{};
    EServerType ServerType = EServerType::Main;
    Text WorldLeader{};
    Text BackupPath{};
    bool OnlineBackup = true;
    bool TimeSessionOnlineServiceDisabled = false;
    Text TimeSessionRange{};
    int32_t MaxPlayerBots = 16;
    uint16_t MaxClientsRelay = 20;
    Text RelayHosts{};  ///< other machines from which relays may connect, separated by commas
    Text BackendGlobalAddress{};
    Text BackendRegionalAddress{};
};

/// The command line cannot be understood; says which argument.
class CommandLineError : public std::runtime_error {
    using std::runtime_error::runtime_error;
};

/// The value of a variable, or null.
using Environment = std::function<const char*(const char* p_name)>;

/// Arguments without the program's name. What is not understood is named in a warning and leaves the default.
/// Throws CommandLineError: for a missing value, a mode without a role, a port that can't exist.
StartOptions ParseOptions(std::span<const char* const> p_arguments, const Environment& p_environment);

/// One line for the log, without secrets.
std::string Describe(StartOptions p_options);

/// The options of this process: set once at the start, then read from any thread.
class CLIOptions {
public:
    using Text = StartOptions::Text;

    /// Reads and logs them. A command line that cannot be understood ends the process: started by mistake as a client
    /// with default settings, a server would be missed only later.
    static void Initialize(int p_count, const char* const* p_arguments);

    static ETarget Target() { return s_current.Target; }
    /// These three mean "exactly this one role"; test for a role among others with Overlaps.
    static bool IsClient() { return Target() == ETarget::Client; }
    static bool IsServer() { return Target() == ETarget::Server; }
    static bool IsRelay() { return Target() == ETarget::Relay; }

    static const Text& Address() { return s_current.Address; }
    static std::optional<int32_t> Port() { return s_current.Port; }
    static std::optional<int32_t> PortRelay() { return s_current.PortRelay; }
    static const Text& Email() { return s_current.Email; }
    static const Text& Password() { return s_current.Password; }
    static const Text& Token() { return s_current.Token; }
    static bool FreshRestart() { return s_current.FreshRestart; }
    static bool IsBot() { return s_current.IsBot; }
    static bool FleetDisabled() { return s_current.FleetDisabled; }
    static bool PrometheusDisabled() { return s_current.PrometheusDisabled; }
    static bool SharedStateDisabled() { return s_current.SharedStateDisabled; }
    static bool MatchmakingDisabled() { return s_current.MatchmakingDisabled; }
    static bool UseRealmEditorScene() { return s_current.UseRealmEditorScene; }
    static bool EnableTcpBridge() { return s_current.EnableTcpBridge; }
    static const Text& World() { return s_current.World; }
    static const Text& WorldInstance() { return s_current.WorldInstance; }
    static const Text& ServerName() { return s_current.ServerName; }
    static EServerType ServerType() { return s_current.ServerType; }
    static const Text& WorldLeader() { return s_current.WorldLeader; }
    static const Text& BackupPath() { return s_current.BackupPath; }
    static bool OnlineBackup() { return s_current.OnlineBackup; }
    static bool TimeSessionOnlineServiceDisabled() { return s_current.TimeSessionOnlineServiceDisabled; }
    static const Text& TimeSessionRange() { return s_current.TimeSessionRange; }
    static int32_t MaxPlayerBots() { return s_current.MaxPlayerBots; }
    static uint16_t MaxClientsRelay() { return s_current.MaxClientsRelay; }
    static const Text& RelayHosts() { return s_current.RelayHosts; }
    static const Text& BackendGlobalAddress() { return s_current.BackendGlobalAddress; }
    static const Text& BackendRegionalAddress() { return s_current.BackendRegionalAddress; }

private:
    friend class OptionsScope;
    static StartOptions s_current;
};

/// While it lives, the process has these options instead of its own. For tests.
class OptionsScope {
public:
    explicit OptionsScope(StartOptions p_options) : m_previous(std::exchange(CLIOptions::s_current, p_options)) {}
    ~OptionsScope() { CLIOptions::s_current = std::move(m_previous); }
    OptionsScope(const OptionsScope&) = delete;
    OptionsScope& operator=(const OptionsScope&) = delete;

private:
    StartOptions m_previous;
};

}
