// The processor time of a client's main thread for each tick with its frame. The server runs in the same thread, and
// isn't counted.
#pragma once
#include <benchmark/benchmark.h>
#include <sys/prctl.h>

#include <algorithm>
#include <functional>
#include <vector>

#include "bench/CpuTime.h"
#include "core/components/TimeComponents.h"
#include "core/systems/Contexts.h"

namespace Drovix {

class ClientTicks {
public:
    ClientTicks(Contexts& p_server, Contexts& p_client) : m_server(p_server, "server"), m_client(p_client, "client") {}

    /// Runs one tick of both roles. Returns the client's seconds: its frame comes before the server's tick, and its own
    /// tick after it.
    double Measure(const std::function<void()>& p_runTick) {
        const double start = CpuSeconds(CLOCK_THREAD_CPUTIME_ID);
        prctl(PR_SET_NAME, "client");
        p_runTick();
        const double end = CpuSeconds(CLOCK_THREAD_CPUTIME_ID);
        prctl(PR_SET_NAME, "server");
        return m_ticks.emplace_back(end - m_client.Seconds + m_server.Seconds - start);
    }
    void CountInto(benchmark::State& p_state) {
        std::ranges::sort(m_ticks);
        p_state.counters["p10_ms"] = m_ticks[m_ticks.size() / 10] * 1e3;
        p_state.counters["p99_ms"] = m_ticks[m_ticks.size() * 99 / 100] * 1e3;
    }

private:
    /// Notes the moments at which a role begins its tick.
    class BeginOfTick final : IGroupListener {
    public:
        BeginOfTick(Contexts& p_role, const char* p_thread)
            : m_group(p_role.game.GetGroup(AllOf<Times::LocalTick>()).Untyped()), m_thread(p_thread) {
            m_group.AddListener(*this);
        }
        ~BeginOfTick() { m_group.RemoveListener(*this); }
        double Seconds = 0;

    private:
        void OnEntered(Entity&, ComponentNumber, const AnyComponent&) override {
            Seconds = CpuSeconds(CLOCK_THREAD_CPUTIME_ID);
            prctl(PR_SET_NAME, m_thread);  // for profilers
        }
        void OnLeft(Entity&, ComponentNumber, const AnyComponent&) override {}

        Group& m_group;
        const char* const m_thread;
    };

    BeginOfTick m_server, m_client;
    std::vector<double> m_ticks;
};

}
