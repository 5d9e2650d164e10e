// Makes a voice sound like a radio. It is a biquad filter from the Audio EQ Cookbook. Each speaker needs one.
#pragma once
#include <span>

#include "data/audio/Voice.h"

namespace Drovix::Audio::Voice {

class VoiceRadioFilter {
public:
    VoiceRadioFilter(EFilterType p_type, float p_hertz);
    /// Filters the samples in place, at the rate of the mix. Each block continues the last one.
    void RadioFilter(std::span<int16_t> p_samples);

private:
    double m_b0 = 1, m_b1 = 0, m_b2 = 0, m_a1 = 0, m_a2 = 0;
    float m_x1 = 0, m_x2 = 0, m_y1 = 0, m_y2 = 0;
};

}
