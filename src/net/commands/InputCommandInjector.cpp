/*
 * Keeps a table of command types, each with the phase of its handlers, and makes command entities
 * from inputs. At the start of each phase, an InputCommandsInjectorSystem sets the current phase
 * and lets the InputService handle its inputs for the tick. Handle then checks a networked input
 * with the validators of its type and creates the entity with its source and target.
 */
#include "net/commands/InputCommandInjector.h"

#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/components/TimeComponents.h"
#include "core/systems/Scheduled.h"
#include "data/body/Players.h"
#include "data/net/Commands.h"
#include "net/inputs/InputService.h"

namespace Drovix::Networking {

InputCommandInjector::InputCommandInjector(Contexts& p_role)
    : m_role(p_role), m_types(p_role.commands.ComponentPlaces()) {}

HandlerRegistration InputCommandInjector::RegisterHandler(ComponentNumber p_type) {
    HandledType& type = m_types[p_type];
    // The first handler of a type fixes its phase. Once all registrations are gone, the next one
    // may choose anew. A handler that registers from another phase is logged but still gets the
    // registration, and the type keeps its first phase.
    if (!type.HasHandler()) type.Phase = m_phase;
    if (type.Phase != m_phase)
        JDebug::LogError(
            "CommandsHandler already registered (Type=" + std::string(m_role.commands.Info().ComponentNames[p_type]) +
            ", CurrentSimulationOrder=" + std::string(NameOf(type.Phase)) +
            ", NewSimulationOrder=" + std::string(NameOf(m_phase)) + ")");
    return type.Registration;
}

void InputCommandInjector::Handle(ComponentNumber p_type, const AnyComponent& p_input,
                                  std::optional<uint16_t> p_source) {
    const GameEntity* player =
        p_source ? m_role.game.Find<Indices::PlayerByClient>(*p_source) : LocalPlayerOf(m_role.game);
    if (p_source) {
        // Validators run before the entity is created, so a refused input leaves nothing behind.
        // Inputs without a source skip them.
        for (const auto& isValid : m_types[p_type].Validators)
            if (!isValid(m_role, p_input)) return;
    }
    CommandsEntity& command = m_role.commands.CreateEntity();
    command.Put(p_type, p_input);
    if (p_source) command.Add<Commands::NetworkCommandSource>({*p_source});
    // Without a player the command gets no target, and handlers with NeedCommandTarget don't carry
    // it out.
    if (player) command.Add<Commands::CommandTarget>({player->Get<Id>().Value});
}

/// Must be the first system of its phase, also at the start: handlers that are initialized after it register for that
/// phase.
template <ESimulationOrder PHASE>
struct InputCommandsInjectorSystem : DrovSystem {
    void Initialize() { Role().State<InputCommandInjector>().SetSimulationOrder(PHASE); }
    void Execute() {
        // The systems of all three phases write the same m_phase, so it still holds the phase of
        // another one here. Takes compares with it and would refuse the types of this phase.
        Initialize();
        // A relay has no clock of the game.
        const auto* tick = Game().template TryUnique<Times::Tick>();
        auto& inputs = Role().template State<InputService>();
        inputs.HandleCurrentInputs(PHASE, tick ? tick->Current : inputs.Tick());
    }
};
struct InputCommandsInjectorSystemBefore : InputCommandsInjectorSystem<ESimulationOrder::Before> {};
struct InputCommandsInjectorSystemDuring : InputCommandsInjectorSystem<ESimulationOrder::During> {};
struct InputCommandsInjectorSystemAfter : InputCommandsInjectorSystem<ESimulationOrder::After> {};

/// Clients run ahead of their server, so the tick of a server's input would already be over there.
struct InputHandlingTimeForceAtReceptionSetter : DrovSystem {
    void Initialize() { Role().State<InputService>().SendInputWithReceptionTickByDefault = !IsClient(); }
};

}

SCHEDULED(Networking::InputCommandsInjectorSystemBefore)
SCHEDULED(Networking::InputCommandsInjectorSystemDuring)
SCHEDULED(Networking::InputCommandsInjectorSystemAfter)
SCHEDULED(Networking::InputHandlingTimeForceAtReceptionSetter)
