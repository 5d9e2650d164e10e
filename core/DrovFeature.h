#pragma once
#include "core/SystemOf.h"

namespace Drovix {

/// An ordered list of systems that runs as one system.
///
///     class MarkersFeature : public DrovFeature {
///         void AddSystems() override {
///             Add<MarkerCreator>();
///             if (IsServer()) Add<MarkerRemover>();
///         }
///     };
class DrovFeature : public Systems, public IRoleSystem {
public:
    std::string Name() const override;
    void SetContexts(Contexts& p_contexts) override;
    void Initialize() override;

    using Systems::Add;
    void Add(std::unique_ptr<ISystem> p_system) override;

protected:
    /// Once, when the role is known.
    virtual void AddSystems() {}

    template <class T, class... TArguments>
    void Add(TArguments&&... p_arguments) {
        if constexpr (std::derived_from<T, ISystem>)
            Add(std::make_unique<T>(std::forward<TArguments>(p_arguments)...));
        else
            Add(std::make_unique<SystemOf<T>>(std::forward<TArguments>(p_arguments)...));
    }

    Contexts& Role() const { return *m_contexts; }
    bool IsServer() const { return m_contexts->IsServer(); }
    bool IsRelay() const { return m_contexts->IsRelay(); }
    bool IsClient() const { return m_contexts->IsClient(); }
    // What this server is responsible for; a main server does both.
    static bool ManageExploration() { return CLIOptions::ServerType() != EServerType::Hq; }
    static bool ManageHQ() { return CLIOptions::ServerType() != EServerType::Exploration; }

private:
    Contexts* m_contexts = nullptr;
};

}
