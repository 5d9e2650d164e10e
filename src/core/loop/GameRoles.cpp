/*
 * Keeps a state and a set of systems for each role that the process plays, and runs them in step.
 * The states come first and AddMainFeatures gives them their systems, which Execute and TearDown
 * dereference without a check, so it must run before both. A tick is Execute followed by
 * PostExecute, and TearDown ends the systems of all roles before it empties a state.
 */
#include "core/loop/GameRoles.h"

#include <algorithm>
#include <ranges>

#include "core/base/JDebug.h"
#include "engine/Failure.h"
#include "engine/Log.h"
#include "engine/ShownPoses.h"

namespace Drovix {

GameRoles::GameRoles(const ProgramParts& p_parts, ETarget p_roles) : m_parts(p_parts) {
    for (const ETarget role : {ETarget::Server, ETarget::Relay, ETarget::Client})
        if (Overlaps(p_roles, role)) Add(role);
}

GameRoles::~GameRoles() {
    // Systems must go before the states, which own the systems' groups and collectors.
    for (Role& role : m_roles) role.Systems.reset();
}

// The role has no systems until the next AddMainFeatures. The vector may move its entries as it
// grows, but the state is on the heap, so the returned reference stays valid.
Contexts& GameRoles::Add(ETarget p_role) {
    m_roles.push_back({m_parts.MakeContexts(p_role), nullptr});
    return *m_roles.back().State;
}

Contexts* GameRoles::Find(ETarget p_role) const {
    const auto found = std::ranges::find(m_roles, p_role, [](const Role& p_one) { return p_one.State->Role(); });
    return found == m_roles.end() ? nullptr : found->State.get();
}

void GameRoles::AddMainFeatures() {
    for (Role& role : m_roles)
        if (!role.Systems)
            role.Systems = std::make_unique<MainFeature>(*role.State, m_parts.Schedule,
                                                         m_parts.MakeReconciliationController(*role.State));
}

void GameRoles::Execute(ETarget p_roles) {
    Engine::ShownPoses::BeginTick();
    for (Role& role : m_roles)
        if (Overlaps(p_roles, role.State->Role())) role.Systems->Execute();
    Engine::ShownPoses::EndTick();
}

void GameRoles::PostExecute(ETarget p_roles) {
    for (Role& role : m_roles) {
        if (!Overlaps(p_roles, role.State->Role())) continue;
        // Both places are declared outside the try, so they still exist when the handler calls
        // Note. The rethrow skips the roles after this one.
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
    // The systems must not hear of the end of every entity.
    for (Role& role : m_roles) role.Systems.reset();
    // Last added, first emptied: client, relay, server.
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
