// Handlers: systems that carry out commands. A handler names the type that it takes and its options, and has one
// function.
//
//     struct JumpHandler : CommandHandler<Jump, {.NeedCommandTarget = true}> {
//         void Handle(const Jump&, const Command& p_command) override { LetJump(p_command.Target()); }
//     };
//     SCHEDULED(Controls::JumpHandler)    // and a row in the schedule or a feature, like any system
//
// Inputs of its type (net/inputs/InputService.h) become commands in the phase of its row. A system of the same role
// gives a command without an input: `CreateCommand<Teleport>(Role(), {...}, playerId)`.
#pragma once
#include <memory>
#include <optional>
#include <vector>

#include "core/systems/DrovSystem.h"
#include "data/net/Commands.h"

namespace Drovix {

enum class EDestroyBehaviour : uint8_t {
    Execute,  ///< at once: later handlers of the type don't get it
    Cleanup,  ///< at the end of the phase
    None,     ///< for handlers that only watch, or change what a later handler carries out
};

struct HandlerOptions {
    /// Only commands whose target exists are handled. The others are destroyed too.
    bool NeedCommandTarget = false;
    /// Also handles commands that an earlier handler has carried out.
    bool IncludeDestroyed = false;
    EDestroyBehaviour DestroyBehaviour = EDestroyBehaviour::Execute;
    /// False: only commands that systems create, no inputs.
    bool AutoConvertInputToCommand = true;
    /// For so many ticks a handled command stays, marked `Inactive`, so that a validator can recognise its repetition.
    int32_t InactiveLifeTime = 0;
};

/// A handler knows this about a command besides its value.
struct Command {
    CommandsEntity& Entity;
    GameEntity* TargetOrNull;        ///< the player for whom it acts; for an input, the sender's player
    std::optional<uint16_t> Source;  ///< the sender's client id, for a networked input. A peer cannot forge it

    /// With NeedCommandTarget there always is a target. Throws when there is none.
    GameEntity& Target() const;
};

/// When a handler throws, the error is reported after the tick. Its other commands and the tick go on.
class ACommandHandler : public DrovSystem {
public:
    // These are final, so that no handler hides one by mistake.
    virtual void Initialize() final;
    virtual void Execute() final;
    virtual void Cleanup() final;

protected:
    ACommandHandler(std::initializer_list<ComponentNumber> p_types, HandlerOptions p_options);
    virtual ~ACommandHandler();

    virtual void OnInitialize() {}
    /// While false, commands wait.
    virtual bool IsReady() { return true; }

private:
    virtual void HandleOne(const Command& p_command) = 0;
    void TryHandle(CommandsEntity& p_entity);
    void End(CommandsEntity& p_entity);

    const std::vector<ComponentNumber> m_types;
    const HandlerOptions m_options;
    std::vector<std::shared_ptr<const void>> m_registrations;  ///< HandlerRegistration
    GroupOf<In::Commands> m_commands;
    Engine::PooledVector<CommandsEntity*> m_turn;
};

/// With more types, it takes only commands that have all of them.
template <class T, HandlerOptions OPTIONS = HandlerOptions{}, class... TAlso>
class CommandHandler : public ACommandHandler {
public:
    CommandHandler() : ACommandHandler({NUMBER<In::Commands, T>, NUMBER<In::Commands, TAlso>...}, OPTIONS) {}

protected:
    virtual void Handle(const T& p_value, const Command& p_command) = 0;

private:
    void HandleOne(const Command& p_command) final { Handle(*p_command.Entity.Share<T>(), p_command); }
};

/// For commands that may come twice, predicted and from the server: see InputCommandInjector::AddValidator.
template <class T, int32_t INACTIVE_TICKS>
using ActiveCommandHandler = CommandHandler<T, HandlerOptions{.InactiveLifeTime = INACTIVE_TICKS}>;

/// Creates a command only for this role. Its handler runs it in its next turn. The target is the id of a Game entity.
template <ComponentIn<In::Commands> T>
CommandsEntity& CreateCommand(Contexts& p_role, T p_value = {}, std::optional<uint32_t> p_target = std::nullopt) {
    CommandsEntity& command = p_role.commands.CreateEntity();
    command.Add<T>(std::move(p_value));
    if (p_target) command.Add<Commands::CommandTarget>({*p_target});
    return command;
}

}
