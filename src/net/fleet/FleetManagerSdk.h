// The fleet manager, which we reach over HTTP through its Agones sidecar. Nothing blocks. Main thread only.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "core/base/AsyncOperation.h"
#include "data/net/Fleet.h"
#include "engine/Component.h"

namespace Drovix::Networking::Infra {

/// Pings the manager as long as it lives. An operation fails when the manager doesn't accept it.
class FleetManagerSdk final : public Engine::ComponentWith<FleetSettings> {
public:
    using Answer = AsyncOperation<std::string>;
    using ComponentWith::ComponentWith;

    /// True when this process runs beside a sidecar.
    static bool IsThere();

    /// Tries for half a minute: the sidecar may start after us.
    static Answer Connect();
    static Answer Ready();
    static Answer Allocate();
    static Answer SetPlayerCapacity(int32_t p_capacity);
    static Answer PlayerConnect(const std::string& p_id);
    static Answer PlayerDisconnect(const std::string& p_id);

    struct Players {
        int32_t Capacity = 0;  ///< 0: none is set
        std::vector<std::string> Ids;
    };
    static Answer GetPlayers();
    /// The players in an answer; empty when the answer has failed or makes no sense.
    static Players PlayersIn(const Answer& p_answer);

private:
    void OnUpdate() override;

    double m_nextPing = 0;
};

}
