#pragma once
#include <utility>

#include "core/systems/DrovSystem.h"
#include "replication/ContextListening.h"

namespace Drovix::Networking::Snapshots {

/// For developers, who add it to a feature of the client: reports who changes what only the server may change.
struct SyncComponentChecker : DrovSystem, AContextListening {
    static inline bool CheckSeriableChanges = true;

    /// While it lives, nothing is reported: for those who write what the server has sent, such as interpolators.
    class Suspension {
    public:
        Suspension() = default;
        ~Suspension() { CheckSeriableChanges = m_former; }
        Suspension(const Suspension&) = delete;
        Suspension& operator=(const Suspension&) = delete;

    private:
        const bool m_former = std::exchange(CheckSeriableChanges, false);
    };

    void Initialize() { Listen(Game()); }
    void TearDown() { StopListening(); }

private:
    void ComponentChanged(Entity& p_entity, ComponentNumber p_number) override;
};

}
