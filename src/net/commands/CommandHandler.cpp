/*
 * Carries out command entities by type. Initialize builds the group of matching commands and, if
 * the options ask for it, registers their types so that inputs become commands. Execute passes
 * each command first to TryHandle, which looks up target and source and calls the handler, and
 * then to End, which decides what becomes of the entity. A command that End marks Inactive stays
 * until its timer has finished, and then InactiveCommandDestroyer marks it Destroyed.
 */
#include "net/commands/CommandHandler.h"

#include <algorithm>

#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/components/TimeComponents.h"
#include "core/systems/Scheduled.h"
#include "core/threads/SafeExceptionHandler.h"
#include "ecs/Retained.h"
#include "engine/Failure.h"
#include "engine/Log.h"
#include "net/commands/InputCommandInjector.h"

namespace Drovix {

GameEntity& Command::Target() const {
    if (!TargetOrNull) throw std::logic_error(Entity.ToText() + " has no target: its handler needs NeedCommandTarget");
    return *TargetOrNull;
}

ACommandHandler::ACommandHandler(std::initializer_list<ComponentNumber> p_types, HandlerOptions p_options)
    : m_types(p_types), m_options(p_options) {}

ACommandHandler::~ACommandHandler() = default;

void ACommandHandler::Initialize() {
    Matcher::Numbers without;
    // Once End has marked a command Inactive, this exclusion takes it out of the group, so it
    // isn't handled again while it waits.
    if (m_options.InactiveLifeTime > 0) without.push_back(NUMBER<In::Commands, Inactive>);
    m_commands = Commands().GetGroup(MatcherOf<In::Commands>(Matcher(m_types, {}, without)));
    if (m_options.AutoConvertInputToCommand)
        for (const ComponentNumber type : m_types)
            m_registrations.push_back(Role().State<Networking::InputCommandInjector>().RegisterHandler(type));
    OnInitialize();
}

void ACommandHandler::Execute() {
    if (m_commands.empty() || !IsReady()) return;
    // A handler may create or end commands, which can change m_commands, so the loop runs over a
    // copy. Commands created meanwhile wait for the next turn.
    Retained<CommandsEntity> kept(m_turn);
    for (CommandsEntity& command : m_commands) kept.Add(command);
    for (CommandsEntity* command : m_turn) {
        if (command->IsEnabled()) TryHandle(*command);
        // Also reached when TryHandle returned early or the handler threw, so a command that lacks
        // its target doesn't come back every tick under the default options.
        if (command->IsEnabled()) End(*command);
    }
}

void ACommandHandler::TryHandle(CommandsEntity& p_entity) {
    // The group doesn't exclude Destroyed, so commands that an earlier handler has finished still
    // come here.
    if (p_entity.Is<Destroyed>() && !m_options.IncludeDestroyed) return;
    const auto* target = p_entity.TryGet<Commands::CommandTarget>();
    const auto* source = p_entity.TryGet<Commands::NetworkCommandSource>();
    const Command command{p_entity, target ? Game().Find<Indices::Id>(target->TargetID) : nullptr,
                          source ? std::optional(source->SourceID) : std::nullopt};
    if (m_options.NeedCommandTarget && !command.TargetOrNull) return;
    try {
        HandleOne(command);
    } catch (...) {
        // A changed client can cause hundreds a second, each with another text, and only lines of JDebug have a limit.
        if (IsServer() && command.Source)
            JDebug::LogError(Engine::NameOfType(typeid(*this)) + ": " + Engine::TextOf(std::current_exception()));
        else
            SafeExceptionHandler::Add(std::current_exception());
    }
}

/// The time for which a predicted command must be remembered. The server repeats it as many ticks later as the client
/// runs ahead. For the same time after that, replays still pass the tick in which the repetition came.
static int32_t TicksOfRepetitions(GameContext& p_game) {
    using Networking::Time::PredictionDuration;
    constexpr int32_t ON_A_BAD_WIRE = 6;
    const auto* ahead = p_game.TryUnique<PredictionDuration>();
    // For a client 5 ticks ahead this gives 2 * 5 + 6 = 16. Without a PredictionDuration it is 0,
    // and InactiveLifeTime alone counts.
    return ahead ? 2 * ahead->Value + ON_A_BAD_WIRE : 0;
}

void ACommandHandler::End(CommandsEntity& p_entity) {
    if (m_options.InactiveLifeTime > 0) {
        // With those 16 ticks, an InactiveLifeTime of 10 becomes 16, and one of 20 stays 20.
        const int32_t ticks = std::max(m_options.InactiveLifeTime, TicksOfRepetitions(Game()));
        p_entity.Set<Inactive>(true);
        p_entity.Replace<Times::Timer>({Game().Unique<Times::Tick>().Current, {ticks}});
    } else if (m_options.DestroyBehaviour == EDestroyBehaviour::Execute) {
        p_entity.Set<Destroyed>(true);
    }
}

void ACommandHandler::Cleanup() {
    if (m_options.DestroyBehaviour != EDestroyBehaviour::Cleanup) return;
    for (CommandsEntity& command : m_commands) command.Set<Destroyed>(true);
}

namespace Networking {

struct InactiveCommandDestroyer : DrovSystem {
    static constexpr auto Whom = AllOf<Inactive, Times::TimerFinished>().NoneOf<Destroyed>();
    void Cleanup(CommandsEntity& p_command) { p_command.Set<Destroyed>(true); }
};

}

}

SCHEDULED(Networking::InactiveCommandDestroyer)
