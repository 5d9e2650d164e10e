// The speakers and the microphone. A machine without them gets a warning, and nothing stops. A device that is lost, or
// missing at the start, is there again soon after the machine has one: a sound server was restarted, or a headset
// plugged in. Main thread only.
#pragma once
#include <cstdint>
#include <memory>
#include <vector>

#include "engine/sound/SoundMix.h"

namespace Drovix::Engine {

class SoundDevices;
class SoundLine;

/// Plays the mix for as long as this object lives.
class Speakers {
public:
    Speakers();
    ~Speakers();
    Speakers(const Speakers&) = delete;
    Speakers& operator=(const Speakers&) = delete;

    bool IsOpen() const;  ///< at present

private:
    const std::shared_ptr<SoundDevices> m_devices;
    std::shared_ptr<SoundMix> m_mix;
    std::unique_ptr<SoundLine> m_line;
};

/// Records for as long as this object lives: one channel, at SAMPLE_RATE. Another thread opens and closes the device,
/// because that takes several milliseconds, and seconds when the sound server is busy.
class Microphone {
public:
    Microphone();
    ~Microphone();
    Microphone(const Microphone&) = delete;
    Microphone& operator=(const Microphone&) = delete;

    /// Missing: the machine has no microphone at present. As soon as it has one again, that opens by itself.
    enum class EState : uint8_t { Opening, Open, Missing };
    EState State() const;
    /// Appends what was recorded since the last call. Never waits. One thread at a time, any.
    void Read(std::vector<float>& p_samples);

private:
    struct Recording;
    const std::shared_ptr<SoundDevices> m_devices;
    const std::shared_ptr<Recording> m_recording;
};

}
