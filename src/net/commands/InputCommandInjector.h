// Turns inputs into command entities: each type in the one phase in which its handlers run.
#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "core/systems/Contexts.h"
#include "core/systems/Schedule.h"

namespace Drovix::Networking {

/// Somebody takes the commands of a type, for as long as this or a copy of it lives.
using HandlerRegistration = std::shared_ptr<const void>;

/// State of a role. Main thread only.
class InputCommandInjector {
public:
    explicit InputCommandInjector(Contexts& p_role);

    void SetSimulationOrder(ESimulationOrder p_phase) { m_phase = p_phase; }
    ESimulationOrder SimulationOrder() const { return m_phase; }

    /// Inputs of that type become commands in the current phase, as long as somebody keeps the result. Handlers do this
    /// by themselves. A view that reads commands calls it with `NUMBER<In::Commands, T>`, and destroys the commands
    /// that it has read.
    [[nodiscard]] HandlerRegistration RegisterHandler(ComponentNumber p_type);

    /// When p_isValid returns false, the networked input becomes no command. app/Program.cpp adds all validators.
    template <ComponentIn<In::Commands> T>
    void AddValidator(bool (*p_isValid)(Contexts&, const T&)) {
        m_types[NUMBER<In::Commands, T>].Validators.push_back(
            [p_isValid](Contexts& p_role, const AnyComponent& p_input) { return p_isValid(p_role, p_input.As<T>()); });
    }

    bool Takes(ComponentNumber p_type) const {
        return m_types[p_type].HasHandler() && m_types[p_type].Phase == m_phase;
    }
    /// Makes a command from an input whose type it takes. The command acts for the player of the source; without a
    /// source, for the local player.
    void Handle(ComponentNumber p_type, const AnyComponent& p_input, std::optional<uint16_t> p_source);

private:
    struct HandledType {
        HandlerRegistration Registration = std::make_shared<char>();
        bool HasHandler() const { return Registration.use_count() > 1; }
        ESimulationOrder Phase = ESimulationOrder::Before;
        std::vector<std::function<bool(Contexts&, const AnyComponent&)>> Validators;
    };

    Contexts& m_role;
    std::vector<HandledType> m_types;  // by number
    ESimulationOrder m_phase = ESimulationOrder::Before;
};

}
