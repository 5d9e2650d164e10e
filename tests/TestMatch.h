// The roles of one match in one process, with all their systems: no sockets, no sleep, time by hand.
//
//     TestMatch match;
//     match.Server().game.CreateEntity();
//     match.RunTicks(10);
#pragma once
#include <gtest/gtest.h>

#include <optional>
#include <vector>

#include "app/Program.h"
#include "core/assets/Config.h"
#include "core/loop/GameUpdate.h"
#include "core/threads/IOThreadPool.h"
#include "engine/Log.h"
#include "engine/Loop.h"

namespace Drovix {

class TestMatch {
public:
    /// With the configurations of the game, or with others: {} for none.
    explicit TestMatch(std::vector<ETarget> p_roles = {ETarget::Server, ETarget::Client},
                       const std::vector<AnyComponent>& p_configs = ConfigsOfGame()) {
        Configs::RuntimeConfigCollection::Set(p_configs);
        int32_t roles = 0;
        for (const ETarget role : p_roles) roles |= static_cast<int32_t>(role);
        m_roles.emplace(PartsOfProgram(), static_cast<ETarget>(roles));
        m_roles->AddMainFeatures();
    }
    ~TestMatch() {
        m_roles->TearDown();
        EXPECT_FALSE(Log.Contains("did not end cleanly"));
        m_roles.reset();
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
            m_roles->Execute();
            m_roles->PostExecute();
        }
    }

    Engine::LogCapture Log;

private:
    /// What is asked for comes in the same tick of each run.
    struct WithoutThreads {
        WithoutThreads() { AIOThreadPool::ThreadingDisabled = true; }
        ~WithoutThreads() { AIOThreadPool::ThreadingDisabled = false; }
    } m_withoutThreads;
    double m_seconds = 0;
    GameUpdate m_pacer{30, 150, {[this] { return m_seconds; }, [](double) {}}};
    std::optional<GameRoles> m_roles;
};

}
