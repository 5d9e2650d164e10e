/*
 * Runs a measurement as a coroutine whose outcome is a last printed line. A derived class's Play()
 * may first wait in Arrive(), and what either throws is caught in PlayOnce(). The CPU clock shares
 * a running total with LeaveOut().
 */
#include "tools/latency/Measurement.h"

#include <csignal>
#include <cstdio>
#include <ctime>
#include <stdexcept>

#include "backend/auth/AuthService.h"
#include "core/base/CLIOptions.h"
#include "engine/Clock.h"

namespace Drovix::Crowd {

static double s_leftOut = 0;

double CpuMilliseconds() {
    timespec used{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &used);
    // Both parts become milliseconds: 2 s and 500'000 ns give 2000.5, less what was left out.
    return static_cast<double>(used.tv_sec) * 1e3 + static_cast<double>(used.tv_nsec) * 1e-6 - s_leftOut;
}

void LeaveOut(double p_milliseconds) { s_leftOut += p_milliseconds; }

Engine::Routine AMeasurement::PlayOnce() {
    try {
        co_await Play();
        std::printf("%s\n", END.data());
    } catch (const std::exception& error) {
        std::printf("%s\n", error.what());
    }
    // Success and a caught failure both end here, so only the printed line tells them apart.
    std::raise(SIGTERM);
}

Engine::Routine AMeasurement::Arrive(std::function<bool()> p_isReady, std::string p_otherwise) {
    while (!DB::Auth::AuthService::IsReady(m_client)) co_await Engine::NextFrame();
    const auto signIn =
        m_client.State<DB::Auth::AuthService>().SignInWithPassword(*CLIOptions::Email(), *CLIOptions::Password());
    constexpr double PATIENCE = 120;
    for (const double latest = Engine::SecondsSinceStart() + PATIENCE; !p_isReady(); co_await Engine::NextFrame()) {
        if (signIn.HasFailed()) throw std::runtime_error("No sign-in: " + signIn.ErrorMessage());
        if (Engine::SecondsSinceStart() > latest) throw std::runtime_error(p_otherwise);
    }
}

}
