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

static int g_rolesOfProcess = 0;

GameRoles::GameRoles(const ProgramParts& p_parts, ETarget p_roles) : m_parts(p_parts) {
    for (const ETarget role : {ETarget::Server, ETarget::Relay, ETarget::Client})
        if (Overlaps(p_roles, role)) Add(role);
}

GameRoles::~GameRoles() {
    GameRunner::ServerContexts = GameRunner::RelayContexts = GameRunner::ClientContexts = nullptr;
    g_rolesOfProcess -= static_cast<int>(m_roles.size());
    GameRunner::MultiContexts = g_rolesOfProcess > 1;
    // Systems must go before the states, which own the systems' groups and collectors.
    for (Role& role : m_roles) role.Systems.reset();
}

Contexts& GameRoles::Add(ETarget p_role) {
    m_roles.push_back({m_parts.MakeContexts(p_role), nullptr});
    GameRunner::MultiContexts = ++g_rolesOfProcess > 1;
    MakeCurrent();
    return *m_roles.back().State;
}

void GameRoles::MakeCurrent() const {
    GameRunner::ServerContexts = GameRunner::RelayContexts = GameRunner::ClientContexts = nullptr;
    for (const Role& role : m_roles | std::views::reverse) StateOf(role.State->Role()) = role.State.get();
}

void GameRoles::ForEachRole(const std::function<void(Role&)>& p_step) {
    MakeCurrent();
    for (Role& role : m_roles) {
        StateOf(role.State->Role()) = role.State.get();
        p_step(role);
    }
    MakeCurrent();
}

void GameRoles::AddMainFeatures() {
    ForEachRole([this](Role& p_role) {
        if (p_role.Systems) return;
        p_role.Systems = std::make_unique<MainFeature>(*p_role.State, m_parts.Schedule,
                                                       m_parts.MakeReconciliationController(*p_role.State));
    });
}

void GameRoles::Execute() {
    ForEachRole([](Role& p_role) { p_role.Systems->Execute(); });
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
    ForEachRole([](Role& p_role) { EndStep([&] { p_role.Systems->TearDown(); }); });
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
