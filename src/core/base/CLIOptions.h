// The options of the program: command line first, then environment variables, which win.
#pragma once
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <stdexcept>
#include <string>

#include "engine/Fields.h"
#include "engine/Provided.h"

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

/// True when two sets have a role in common.
constexpr bool Overlaps(ETarget p_left, ETarget p_right) {
    return (static_cast<int32_t>(p_left) & static_cast<int32_t>(p_right)) != 0;
}

enum class EServerType : uint8_t { Main, Hq, Exploration };

/// One set of options with its defaults. A text that was not given is absent, which is not the same as empty.
struct StartOptions {
    using Text = std::optional<std::string>;

    // The empty braces let a test write {.Port = 7} without a warning.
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

/// Reads the arguments after the program's name. A warning names each one that is not understood, and the default
/// stays. Throws CommandLineError: for a missing value, a mode without a role, a port that can't exist.
StartOptions ParseOptions(std::span<const char* const> p_arguments, const Environment& p_environment);

/// One line for the log, without secrets.
std::string Describe(StartOptions p_options);

/// The options of this process, for any thread.
struct CLIOptions {
    using Text = StartOptions::Text;

    /// Reads and logs them. A command line that cannot be understood ends the process: otherwise a server might start
    /// as a client by mistake, and nobody would notice at once.
    static void Initialize(int p_count, const char* const* p_arguments);

    static Provided<StartOptions> Current;

    static ETarget Target() { return Current->Target; }
    /// These three mean "exactly this one role"; test for a role among others with Overlaps.
    static bool IsClient() { return Target() == ETarget::Client; }
    static bool IsServer() { return Target() == ETarget::Server; }
    static bool IsRelay() { return Target() == ETarget::Relay; }

    static const Text& Address() { return Current->Address; }
    static std::optional<int32_t> Port() { return Current->Port; }
    static std::optional<int32_t> PortRelay() { return Current->PortRelay; }
    static const Text& Email() { return Current->Email; }
    static const Text& Password() { return Current->Password; }
    static const Text& Token() { return Current->Token; }
    static bool FreshRestart() { return Current->FreshRestart; }
    static bool IsBot() { return Current->IsBot; }
    static bool FleetDisabled() { return Current->FleetDisabled; }
    static bool PrometheusDisabled() { return Current->PrometheusDisabled; }
    static bool SharedStateDisabled() { return Current->SharedStateDisabled; }
    static bool MatchmakingDisabled() { return Current->MatchmakingDisabled; }
    static bool UseRealmEditorScene() { return Current->UseRealmEditorScene; }
    static bool EnableTcpBridge() { return Current->EnableTcpBridge; }
    static const Text& World() { return Current->World; }
    static const Text& WorldInstance() { return Current->WorldInstance; }
    static const Text& ServerName() { return Current->ServerName; }
    static EServerType ServerType() { return Current->ServerType; }
    static const Text& WorldLeader() { return Current->WorldLeader; }
    static const Text& BackupPath() { return Current->BackupPath; }
    static bool OnlineBackup() { return Current->OnlineBackup; }
    static bool TimeSessionOnlineServiceDisabled() { return Current->TimeSessionOnlineServiceDisabled; }
    static const Text& TimeSessionRange() { return Current->TimeSessionRange; }
    static int32_t MaxPlayerBots() { return Current->MaxPlayerBots; }
    static uint16_t MaxClientsRelay() { return Current->MaxClientsRelay; }
    static const Text& RelayHosts() { return Current->RelayHosts; }
    static const Text& BackendGlobalAddress() { return Current->BackendGlobalAddress; }
    static const Text& BackendRegionalAddress() { return Current->BackendRegionalAddress; }
};

}
