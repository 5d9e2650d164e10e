// The speakers and the microphone. A machine without them gets a warning, and nothing stops. Main thread only.
#pragma once
#include <cstdint>
#include <memory>
#include <vector>

#include "engine/sound/SoundMix.h"

namespace Drovix::Engine {

/// Plays the mix for as long as this object lives.
class Speakers {
public:
    Speakers();
    ~Speakers();
    Speakers(const Speakers&) = delete;
    Speakers& operator=(const Speakers&) = delete;

    bool IsOpen() const { return m_device != 0; }

private:
    std::shared_ptr<SoundMix> m_mix;
    uint32_t m_device = 0;
};

/// Records for as long as this object lives: one channel, at SAMPLE_RATE.
class Microphone {
public:
    Microphone();
    ~Microphone();
    Microphone(const Microphone&) = delete;
    Microphone& operator=(const Microphone&) = delete;

    bool IsOpen() const { return m_device != 0; }
    /// Appends what was recorded since the last call. Never waits. One thread at a time, any.
    void Read(std::vector<float>& p_samples);

private:
    uint32_t m_device = 0;
};

}
