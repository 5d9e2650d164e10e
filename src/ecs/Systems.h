#pragma once
#include <memory>
#include <string_view>
#include <vector>

namespace Drovix {

/// Something that happens in a tick.
class ISystem {
public:
    virtual ~ISystem() = default;
    virtual std::string_view Name() const = 0;  ///< "TickUpdater"

    virtual void Initialize() {}     ///< once, before the first tick
    virtual void Execute() {}        ///< each tick
    virtual void Cleanup() {}        ///< each tick, after all systems of the phase have executed
    virtual void TearDown() {}       ///< once, at the end
    virtual void SetActive(bool) {}  ///< for a reactive system: whether it collects changes

    // These functions are asked once. Most systems have nothing to do in most steps, and are not called for those.
    virtual bool Initializes() const { return true; }
    virtual bool Executes() const { return true; }
    virtual bool Cleans() const { return true; }
};

/// An ordered list of systems that is a system itself.
class Systems : public ISystem {
public:
    /// The name must outlive it.
    explicit Systems(std::string_view p_name = {}) : m_name(p_name) {}
    void Add(std::unique_ptr<ISystem> p_system);

    std::string_view Name() const override { return m_name; }
    void Initialize() override;
    void Execute() override;
    void Cleanup() override;
    void TearDown() override;
    void SetActive(bool p_active) override;
    bool Cleans() const override { return !m_cleanupSystems.empty(); }

protected:
    std::vector<std::unique_ptr<ISystem>> m_systems;

private:
    struct Named {
        ISystem* System;
        std::string_view Name;
    };

    const std::string_view m_name;
    std::vector<Named> m_executeSystems;
    std::vector<Named> m_cleanupSystems;
};

}
