// The roles of one match in one process, with all their systems: no sockets, no sleep, time by hand.
//
//     TestMatch match;
//     match.Server().game.CreateEntity();
//     match.RunTicks(10);
#pragma once
#include <gtest/gtest.h>

#include <memory>
#include <vector>

#include "app/Program.h"
#include "assets/Config.h"
#include "core/GameUpdate.h"
#include "core/IOThreadPool.h"
#include "engine/Log.h"
#include "engine/Loop.h"

namespace Drovix {

class TestMatch {
public:
    /// With the configurations of the game, or with others: {} for none.
    explicit TestMatch(std::vector<ETarget> p_roles = {ETarget::Server, ETarget::Client},
                       const std::vector<AnyComponent>& p_configs = ConfigsOfGame()) {
        const ProgramParts parts = PartsOfProgram();
        Configs::RuntimeConfigCollection::Set(p_configs);
        AIOThreadPool::ThreadingDisabled = true;  // what is asked for comes in the same tick of each run
        for (const ETarget role : p_roles) {
            auto contexts = parts.MakeContexts(role);
            SlotOf(role) = contexts.get();
            auto controller = parts.MakeReconciliationController(*contexts);
            auto systems = std::make_unique<MainFeature>(*contexts, parts.Schedule, std::move(controller));
            m_roles.push_back({std::move(contexts), std::move(systems)});
        }
    }
    ~TestMatch() {
        for (Role& role : m_roles) role.Systems->TearDown();
        for (Role& role : m_roles) {
            role.State->Reset();
            SlotOf(role.State->Role()) = nullptr;
            role.Systems.reset();
        }
        m_roles.clear();
        Engine::ClearScenes();
    }

    /// The first call in a process loads the content.
    static const std::vector<AnyComponent>& ConfigsOfGame() {
        static const auto& configs = *new std::vector<AnyComponent>([] {
            const auto loading = Engine::StartRoutine(InvokeHooksAndWait(PartsOfProgram().MainPreInit));
            while (loading.IsRunning()) Engine::RunFrame(0);
            EXPECT_TRUE(Configs::RuntimeConfigCollection::IsLoaded()) << "the log says why";
            return Configs::RuntimeConfigCollection::Configs();
        }());
        return configs;
    }

    Contexts& Server() { return *GameRunner::ServerContexts; }
    Contexts& Relay() { return *GameRunner::RelayContexts; }
    Contexts& Client() { return *GameRunner::ClientContexts; }

    void RunTicks(int p_ticks = 1) {
        for (int tick = 0; tick < p_ticks; ++tick) {
            m_seconds += m_pacer.TickDurationSeconds;
            Engine::RunFrame(m_pacer.TickDurationSeconds);
            for (Role& role : m_roles) role.Systems->Execute();
            for (Role& role : m_roles) role.State->OnPostRenderExecution.Invoke();
        }
    }

    Engine::LogCapture Log;

private:
    struct Role {
        std::unique_ptr<Contexts> State;
        std::unique_ptr<MainFeature> Systems;
    };

    static Contexts*& SlotOf(ETarget p_role) {
        return p_role == ETarget::Server  ? GameRunner::ServerContexts
               : p_role == ETarget::Relay ? GameRunner::RelayContexts
                                          : GameRunner::ClientContexts;
    }

    double m_seconds = 0;
    GameUpdate m_pacer{30, 150, {[this] { return m_seconds; }, [](double) {}}};
    std::vector<Role> m_roles;
};

}
