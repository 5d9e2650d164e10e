#pragma once
#include <memory>
#include <vector>

namespace Drovix {

/// Something that happens in a tick. What it takes part in, the four interfaces below say.
class ISystem {
public:
    virtual ~ISystem() = default;
};
class IInitializeSystem {
public:
    virtual ~IInitializeSystem() = default;
    virtual void Initialize() = 0;  ///< once, before the first tick
};
class IExecuteSystem {
public:
    virtual ~IExecuteSystem() = default;
    virtual void Execute() = 0;  ///< each tick
};
class ICleanupSystem {
public:
    virtual ~ICleanupSystem() = default;
    virtual void Cleanup() = 0;  ///< each tick, after all systems of the phase have executed
};
class ITearDownSystem {
public:
    virtual ~ITearDownSystem() = default;
    virtual void TearDown() = 0;  ///< once, at the end
};
/// Runs on what it has collected since its last run.
class IReactiveSystem : public IExecuteSystem {
public:
    virtual void SetActive(bool p_active) = 0;
};

/// An ordered list of systems that is a system itself.
class Systems : public ISystem,
                public IInitializeSystem,
                public IExecuteSystem,
                public ICleanupSystem,
                public ITearDownSystem {
public:
    virtual void Add(std::unique_ptr<ISystem> p_system);

    void Initialize() override;
    void Execute() override;
    void Cleanup() override;
    void TearDown() override;

    /// Also those of nested lists.
    void DeactivateReactiveSystems();

protected:
    std::vector<std::unique_ptr<ISystem>> m_systems;
    std::vector<IInitializeSystem*> m_initializeSystems;
    std::vector<IExecuteSystem*> m_executeSystems;
    std::vector<ICleanupSystem*> m_cleanupSystems;
    std::vector<ITearDownSystem*> m_tearDownSystems;
};

}
