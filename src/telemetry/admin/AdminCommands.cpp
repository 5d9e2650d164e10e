// Commands with which privileged players can change a running server.
#include "data/telemetry/AdminCommands.h"

#include <chrono>

#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/components/TimeComponents.h"
#include "core/systems/Scheduled.h"
#include "data/net/Connections.h"
#include "data/world/Episodes.h"
#include "data/world/Worlds.h"
#include "net/commands/CommandHandler.h"
#include "net/inputs/InputService.h"
#include "net/transport/Peer.h"
#include "telemetry/admin/RemoteDebug.h"

namespace Drovix::Debugging {

using namespace Inputs;
using Worlds::WorldLeader;

// A server that is not the WorldLeader leaves the command as an entity in the world context.
// WorldAdminSkipTimeHandler takes it from there on the leader, and both ways end in Apply.
struct AdminSkipTimeHandler : CommandHandler<AdminSkipTime, {.NeedCommandTarget = true}> {
    static void Apply(Contexts& p_role, AdminSkipTime p_skip) {
        // Time never runs backwards here: a negative duration becomes 0, and a skip of three hours
        // becomes one hour.
        const int32_t ticks = std::clamp(p_skip.Duration.Ticks, 0, Times::Duration::FromHours(1).Ticks);
        p_role.game.ReplaceUnique<Times::Tick>({p_role.game.Unique<Times::Tick>().Current + ticks});
    }
    void Handle(const AdminSkipTime& p_skip, const Command&) override {
        DB().Is<WorldLeader>() ? Apply(Role(), p_skip) : World().CreateEntity().Add(p_skip);
    }
};

// Unlike the skip of time, this first tries the episode on the server that got the command,
// whether or not that server leads the world. Only without an episode does it leave a request for
// WorldAdminSkipPhaseHandler.
struct AdminSkipPhaseHandler : CommandHandler<AdminSkipPhase, {.NeedCommandTarget = true}> {
    /// False on a server without an episode.
    static bool Apply(Contexts& p_role) {
        GameEntity* episode = p_role.game.UniqueEntity<Episodes::Episode>();
        if (episode) episode->Set<Episodes::PhaseCompleted>(true);
        return episode;
    }
    void Handle(const AdminSkipPhase&, const Command&) override {
        // One waiting request is enough: three commands that arrive before the leader has handled
        // the first add one entity, and so skip one phase instead of three.
        if (!Apply(Role()) && World().GetGroup(AllOf<AdminSkipPhase>()).empty())
            World().CreateEntity().Set<AdminSkipPhase>(true);
    }
};

struct WorldAdminSkipTimeHandler : DrovSystem {
    // A handled request is only marked as Destroyed and may exist a while longer. Without this
    // exclusion, its time could be added again.
    static constexpr auto Whom = AllOf<AdminSkipTime>().NoneOf<Destroyed>();
    bool IsReady() { return DB().Is<WorldLeader>(); }
    void Update(WorldEntity& p_request) {
        AdminSkipTimeHandler::Apply(Role(), p_request.Get<AdminSkipTime>());
        p_request.Set<Destroyed>(true);
    }
};

struct WorldAdminSkipPhaseHandler : DrovSystem {
    static constexpr auto Whom = AllOf<AdminSkipPhase>().NoneOf<Destroyed>();
    bool IsReady() { return DB().Is<WorldLeader>(); }
    void Update(WorldEntity& p_request) {
        // The result is not used: the request is marked as handled even if the leader has no
        // episode, so it does not wait for a later one.
        AdminSkipPhaseHandler::Apply(Role());
        p_request.Set<Destroyed>(true);
    }
};

/// Closes relays too, and with them the connections of all their clients.
struct CloseDirectConnectionHandler : CommandHandler<CloseDirectConnection, {.NeedCommandTarget = true}> {
    void Handle(const CloseDirectConnection&, const Command&) override {
        using namespace Networking;
        // A client whose peer is not found in the index is passed over.
        for (const NetworkEntity& client : Network().GetGroup(AllOf<NetworkClient>().NoneOf<IndirectConnection>()))
            if (const NetworkEntity* peer =
                    Network().Find<Indices::NetworkPeer>(client.Get<NetworkClient>().NetworkPeerId))
                peer->Get<NetworkPeer>().Peer->Disconnect();
    }
};

struct FreezeServerHandler : CommandHandler<FreezeServer, {.NeedCommandTarget = true}> {
    static constexpr float MOST_SECONDS = 30;
    void Handle(const FreezeServer& p_freeze, const Command&) override {
        using Clock = std::chrono::steady_clock;
        // NaN and both infinities are refused here. The limit below would otherwise turn positive
        // infinity into a freeze of 30 seconds.
        if (!std::isfinite(p_freeze.Duration)) return;
        // A duration of 45 is cut to 30. Zero or a negative one ends the loop at its first test.
        const std::chrono::duration<float> length(std::min(p_freeze.Duration, MOST_SECONDS));
        // The loop keeps the thread busy, like a server that hangs.
        for (const auto start = Clock::now(); Clock::now() - start < length;) {
        }
    }
};

/// The memory that MemoryBomb has taken. The role has it as a state, so it is free again when the role ends.
struct BombedMemory {
    // Set by MemoryBombHandler and read by MemoryBombRunner. Neither resets it, so growth goes on
    // until the limit on the number of blocks.
    bool IsGrowing = false;
    std::vector<std::vector<char>> Blocks;
};

struct MemoryBombRunner : DrovSystem {
    // One block of 100 MB for each run, at most 20 of them: the memory grows in steps up to 2 GB.
    // More commands add nothing after that.
    static constexpr size_t BYTES_PER_TICK = 100'000'000, MOST_TICKS = 20;
    void Execute() {
        auto& [isGrowing, blocks] = Role().State<BombedMemory>();
        if (isGrowing && blocks.size() < MOST_TICKS) blocks.emplace_back(BYTES_PER_TICK, 1);  // unused memory is free
    }
};

struct MemoryBombHandler : CommandHandler<MemoryBomb, {.NeedCommandTarget = true}> {
    void Handle(const MemoryBomb&, const Command&) override { Role().State<BombedMemory>().IsGrowing = true; }
};

// Writes nothing itself: the line becomes an input of the server's role, and Handle prints it when
// that input is processed.
void RemoteDebug::Log(Contexts& p_server, uint16_t p_level, std::string p_content) {
    CreateInput<DebugLog>(p_server, {std::move(p_content), p_level});
}

// A level other than these three prints nothing.
void RemoteDebug::Handle(const DebugLog& p_line, const Command&) {
    const std::string text = "[RemoteDebug] " + std::string(View(p_line.Content));
    if (p_line.Level == Line) JDebug::Log(text);
    if (p_line.Level == Warning) JDebug::LogWarning(text);
    if (p_line.Level == Error) JDebug::LogError(text);
}

}

SCHEDULED(Debugging::AdminSkipTimeHandler)
SCHEDULED(Debugging::AdminSkipPhaseHandler)
SCHEDULED(Debugging::WorldAdminSkipTimeHandler)
SCHEDULED(Debugging::WorldAdminSkipPhaseHandler)
SCHEDULED(Debugging::CloseDirectConnectionHandler)
SCHEDULED(Debugging::FreezeServerHandler)
SCHEDULED(Debugging::MemoryBombRunner)
SCHEDULED(Debugging::MemoryBombHandler)
SCHEDULED(Debugging::RemoteDebug)
