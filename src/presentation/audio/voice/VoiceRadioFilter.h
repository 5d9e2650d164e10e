// What makes a voice sound like a radio: a biquad filter after the Audio EQ Cookbook. One for each speaker.
#pragma once
#include <span>

#include "data/audio/Voice.h"

namespace Drovix::Audio::Voice {

class VoiceRadioFilter {
public:
    VoiceRadioFilter(EFilterType p_type, float p_hertz);
    /// In place, at the rate of the mix. It goes on where the last block ended.
    void RadioFilter(std::span<int16_t> p_samples);

private:
    double m_b0 = 1, m_b1 = 0, m_b2 = 0, m_a1 = 0, m_a2 = 0;
    float m_x1 = 0, m_x2 = 0, m_y1 = 0, m_y2 = 0;
};

}
