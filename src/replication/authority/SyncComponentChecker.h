#pragma once
#include <utility>

#include "core/systems/DrovSystem.h"
#include "ecs/ContextListener.h"

namespace Drovix::Networking::Snapshots {

/// Reports code that changes components which only the server may change. Developers can add it to a feature of the
/// client.
struct SyncComponentChecker : DrovSystem, AChangeListener {
    static inline bool CheckSeriableChanges = true;

    /// While it lives, nothing is reported. It is for code that writes the server's own values, such as interpolators.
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

private:
    void ComponentChanged(Entity& p_entity, ComponentNumber p_number) override;
};

}
