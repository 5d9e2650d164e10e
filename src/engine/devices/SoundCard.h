// The speakers and the microphone. A machine without them gets a warning, and nothing stops. Main thread only.
#pragma once
#include <cstdint>
#include <memory>
#include <vector>

#include "engine/sound/SoundMix.h"

namespace Drovix::Engine {

/// While it lives, the mix is heard.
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

/// Records while it lives: mono, at SAMPLE_RATE.
class Microphone {
public:
    Microphone();
    ~Microphone();
    Microphone(const Microphone&) = delete;
    Microphone& operator=(const Microphone&) = delete;

    bool IsOpen() const { return m_device != 0; }
    /// Appends what it has heard since the last call. Never waits. Any one thread.
    void Read(std::vector<float>& p_samples);

private:
    uint32_t m_device = 0;
};

}
