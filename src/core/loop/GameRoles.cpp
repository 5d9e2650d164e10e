#include "core/loop/GameRoles.h"

#include <ranges>

#include "core/base/JDebug.h"
#include "core/loop/GameRunner.h"
#include "engine/Failure.h"
#include "engine/Log.h"

namespace Drovix {

static Contexts*& StateOf(ETarget p_role) {
    return p_role == ETarget::Server  ? GameRunner::ServerContexts
           : p_role == ETarget::Relay ? GameRunner::RelayContexts
                                      : GameRunner::ClientContexts;
}

GameRoles::GameRoles(const ProgramParts& p_parts, ETarget p_roles) : m_parts(p_parts) {
    for (const ETarget role : {ETarget::Server, ETarget::Relay, ETarget::Client})
        if (Overlaps(p_roles, role)) m_roles.push_back({m_parts.MakeContexts(role), nullptr});
    for (const Role& role : m_roles) StateOf(role.State->Role()) = role.State.get();
    GameRunner::MultiContexts = m_roles.size() > 1;
}

GameRoles::~GameRoles() {
    for (const Role& role : m_roles) StateOf(role.State->Role()) = nullptr;
    GameRunner::MultiContexts = false;
    // Systems before states: their groups and collectors belong to these.
    for (Role& role : m_roles) role.Systems.reset();
}

void GameRoles::AddMainFeatures() {
    for (Role& role : m_roles)
        role.Systems = std::make_unique<MainFeature>(*role.State, m_parts.Schedule,
                                                     m_parts.MakeReconciliationController(*role.State));
}

void GameRoles::Execute() {
    for (Role& role : m_roles) role.Systems->Execute();
}

void GameRoles::PostExecute() {
    for (Role& role : m_roles) {
        const Engine::Place inRole(NameOf(role.State->Role())), step("PostRender");
        try {
            role.State->OnPostRenderExecution.InvokeOrThrow();
        } catch (...) {
            Engine::Place::Note();
            throw;
        }
    }
}

void GameRoles::TearDown() {
    for (Role& role : m_roles) EndStep([&] { role.Systems->TearDown(); });
    for (Role& role : m_roles | std::views::reverse) EndStep([&] { role.State->Reset(); });
}

void EndStep(const std::function<void()>& p_step) {
    try {
        p_step();
    } catch (...) {
        JDebug::LogError("The game did not end cleanly: " + Engine::TextOf(std::current_exception()));
    }
}

}
