// The measurements of build/latency in the process of a real client.
#pragma once
#include <functional>
#include <memory>
#include <string>

#include "core/systems/Contexts.h"
#include "engine/Routine.h"

namespace Drovix::Crowd {

class AMeasurement {
public:
    /// The last line of a run that went well.
    static constexpr std::string_view END = "All is measured";

    explicit AMeasurement(Contexts& p_client) : m_client(p_client) {}
    virtual ~AMeasurement() = default;

    /// Called after each picture.
    virtual void Look() = 0;
    /// Plays, and ends the program. It prints a failure, so that nobody waits in vain.
    Engine::Routine PlayOnce();

protected:
    virtual Engine::Routine Play() = 0;
    /// Signs in, and waits until the player is ready. Throws the text when that takes too long.
    Engine::Routine Arrive(std::function<bool()> p_isReady, std::string p_otherwise);

    Contexts& m_client;
};

/// The time for which the calling thread had a processor. Unlike the clock, it says the same on a busy machine.
double CpuMilliseconds();
/// Takes time that isn't the game's own, such as the driver's, out of what CpuMilliseconds counts from now on. Main
/// thread only.
void LeaveOut(double p_milliseconds);

/// p_steps: a file for the places of the camera, or nothing.
std::unique_ptr<AMeasurement> MeasureHandToEye(Contexts& p_client, int p_times, std::string p_steps);
/// The main thread of a client who looks at many others. p_film: a folder for pictures, or nothing.
std::unique_ptr<AMeasurement> MeasureCrowd(Contexts& p_client, bool p_isMatch, bool p_comesFromMatch, int p_seconds,
                                           const std::string& p_film);

}
