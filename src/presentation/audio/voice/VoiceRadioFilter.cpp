/*
 * Turns a filter type and a frequency into five biquad coefficients, once in the constructor, and
 * then runs each sample through them. The last two inputs and outputs are kept between calls, so
 * blocks must come in order and from one voice. With the type None the initial coefficients stay,
 * and they pass the sound on.
 */
#include "presentation/audio/voice/VoiceRadioFilter.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/voice/VoiceCodec.h"

namespace Drovix::Audio::Voice {

VoiceRadioFilter::VoiceRadioFilter(EFilterType p_type, float p_hertz) {
    using enum EFilterType;
    constexpr double Q = 1, SHELF_SLOPE = 1, SHELF_DECIBELS = -6;
    // The limits keep the sine above zero; at 0 or at half the rate the filter would not settle.
    const double turn = 2 * std::numbers::pi * std::clamp(p_hertz / double{Engine::SAMPLE_RATE}, 0.0002, 0.49);
    // A high filter is a low filter that is mirrored around a quarter of the rate.
    const double side = p_type == HighPass || p_type == HighShelf ? -1 : 1, cosine = side * std::cos(turn);
    // Dividing by a0 saves a division per sample. The sign flip of b1 and a1 completes the
    // mirroring.
    const auto set = [&](double p_b0, double p_b1, double p_b2, double p_a0, double p_a1, double p_a2) {
        m_b0 = p_b0 / p_a0, m_b1 = side * p_b1 / p_a0, m_b2 = p_b2 / p_a0;
        m_a1 = side * p_a1 / p_a0, m_a2 = p_a2 / p_a0;
    };
    if (p_type == LowPass || p_type == HighPass) {
        const double alpha = std::sin(turn) / (2 * Q);
        set((1 - cosine) / 2, 1 - cosine, (1 - cosine) / 2, 1 + alpha, -2 * cosine, 1 - alpha);
    } else if (p_type != None) {
        // This is about 0.708. The shelf's gain is its square, about 0.5, which is -6 decibels.
        const double a = std::pow(10, SHELF_DECIBELS / 40);
        const double width = std::sqrt(a) * std::sin(turn) * std::sqrt((a + 1 / a) * (1 / SHELF_SLOPE - 1) + 2);
        const double b = a + 1 - (a - 1) * cosine, c = a + 1 + (a - 1) * cosine;
        set(a * (b + width), 2 * a * (a - 1 - (a + 1) * cosine), a * (b - width), c + width,
            -2 * (a - 1 + (a + 1) * cosine), c - width);
    }
}

void VoiceRadioFilter::RadioFilter(std::span<int16_t> p_samples) {
    for (int16_t& sample : p_samples) {
        const float x = Voip::FromSample(sample);
        const auto y = static_cast<float>(m_b0 * x + m_b1 * m_x1 + m_b2 * m_x2 - m_a1 * m_y1 - m_a2 * m_y2);
        // The older values must move first, or both would become the newest. The output is kept
        // unrounded.
        m_x2 = m_x1, m_x1 = x, m_y2 = m_y1, m_y1 = y;
        sample = Voip::ToSample(y);
    }
}

}
