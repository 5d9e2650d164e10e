// Decides to which world a process belongs, and whether it leads that world.
#include "core/base/JDebug.h"
#include "core/systems/DrovSystem.h"
#include "core/systems/Scheduled.h"
#include "data/net/NetworkConfig.h"
#include "data/world/Worlds.h"
#include "ecs/ContextListener.h"

namespace Drovix::Worlds {

// Settles in Initialize who this server is: each part of the world's identity comes from the
// command line if it is set there, else from the network config. Every new World entity gets a
// fresh id on creation, which Receiving.cpp replaces for entities that come from other servers.
// The leader flag needs only the command line.
struct WorldInfosSetter : DrovSystem {
    void Initialize() {
        const auto* config = Config().TryUnique<Networking::NetworkConfigComponent>();
        if (!config) return;
        DB().ReplaceUnique<WorldInfos>(
            {CLIOptions::World() ? CLIOptions::World() : config->World,
             CLIOptions::WorldInstance() ? CLIOptions::WorldInstance() : config->WorldInstance});
    }
};

struct ServerInfosLogger : DrovSystem {
    void Initialize() {
        // The enum's value is the index, so the names must stand in the enum's order.
        constexpr const char* TYPES[] = {"Main", "Hq", "Exploration"};
        JDebug::Log("World=" + CLIOptions::World().value_or("") + ", WorldInstance=" +
                    CLIOptions::WorldInstance().value_or("") + ", ServerName=" + CLIOptions::ServerName().value_or("") +
                    ", ServerType=" + TYPES[static_cast<size_t>(CLIOptions::ServerType())] +
                    ", Leader=" + CLIOptions::WorldLeader().value_or(""));
    }
};

struct WorldIdAdder : DrovSystem, AContextListener {
    void Initialize() { Listen(World()); }
    void OnCreated(Entity& p_entity) override { static_cast<WorldEntity&>(p_entity).Add<WorldId>({Guid::New()}); }
};

/// A server that knows neither its own name nor the leader's is the only one, so it leads.
struct WorldLeaderSetter : DrovSystem {
    // An unset option differs from every set one: a server that is told only the leader's name
    // doesn't lead.
    void Initialize() { DB().Set<WorldLeader>(CLIOptions::ServerName() == CLIOptions::WorldLeader()); }
};

}

SCHEDULED(Worlds::WorldInfosSetter)
SCHEDULED(Worlds::ServerInfosLogger)
SCHEDULED(Worlds::WorldIdAdder)
SCHEDULED(Worlds::WorldLeaderSetter)
