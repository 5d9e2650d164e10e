#include "presentation/audio/recording/AudioInput.h"

#include <cmath>

namespace Drovix::Recording {

static constexpr double DELAY = 0.06;  // seconds
static constexpr size_t RESERVE = 2 * static_cast<size_t>(DELAY * Engine::SAMPLE_RATE);
static constexpr size_t MOST_LEFT_OVER = 4 * RESERVE;

AudioInput::AudioInput(const AudioInputSettings& p_settings) : m_settings(p_settings) {
    constexpr float FULL_SCALE = 32767;
    m_voices.emplace(
        [this](std::span<const int16_t> p_stereo) {
            if (m_settings.CaptureReceivedAudio)
                Gather(m_received, p_stereo, m_settings.ReceivedAttenuation / FULL_SCALE, 1);
        },
        [this](std::span<const int16_t> p_mono) {
            if (m_settings.CaptureSentAudio) Gather(m_sent, p_mono, m_settings.SentAttenuation / FULL_SCALE, 2);
        });
    if (m_mix && m_settings.CaptureEngineAudio)
        m_mix->SetFilter(this, [this](std::span<const float> p_stereo, int32_t) {
            Gather(m_game, p_stereo, m_settings.EngineAudioAttenuation, 1);
        });
}

AudioInput::~AudioInput() {
    if (m_mix) m_mix->SetFilter(this, {});
}

template <class T>
void AudioInput::Gather(Source& p_source, std::span<const T> p_samples, float p_gain, int p_copies) {
    const std::lock_guard lock(m_mutex);
    for (const T sample : p_samples)
        for (int copy = 0; copy < p_copies; ++copy) p_source.Samples.push_back(static_cast<float>(sample) * p_gain);
}

/// It begins so late that a reserve is left: blocks come in bursts, and the time between two calls may be long.
void AudioInput::Prepare(Source& p_source, size_t p_needed) {
    std::deque<float>& samples = p_source.Samples;
    const size_t wanted = p_needed + RESERVE;
    if (!p_source.IsFlowing && samples.size() >= RESERVE) {
        p_source.IsFlowing = true;
        p_source.Silence = wanted - std::min(wanted, samples.size());
    }
    if (samples.size() > p_needed + MOST_LEFT_OVER)
        samples.erase(samples.begin(), samples.end() - static_cast<ptrdiff_t>(wanted));
}

Vector2 AudioInput::NextOfSources() {
    Vector2 sum;
    for (Source* source : {&m_game, &m_received, &m_sent}) {
        if (source->Silence > 0) {
            source->Silence -= 2;
            continue;
        }
        if (source->Samples.empty()) source->IsFlowing = false;
        if (!source->IsFlowing) continue;
        sum = sum + Vector2{source->Samples[0], source->Samples[1]};
        source->Samples.pop_front();
        source->Samples.pop_front();
    }
    return sum;
}

std::vector<float> AudioInput::MixUntil(double p_seconds) {
    std::vector<float> mixed;
    const std::lock_guard lock(m_mutex);
    const int64_t end = std::llround((p_seconds - DELAY) * m_settings.OutputRate);
    const int64_t needed = end * Engine::SAMPLE_RATE / m_settings.OutputRate - m_read;
    for (Source* source : {&m_game, &m_received, &m_sent})
        Prepare(*source, 2 * static_cast<size_t>(std::max<int64_t>(needed, 0)));
    for (; m_written < end; ++m_written) {
        const double place = static_cast<double>(m_written) * Engine::SAMPLE_RATE / m_settings.OutputRate;
        for (; static_cast<double>(m_read) <= place; ++m_read) m_before = std::exchange(m_after, NextOfSources());
        const Vector2 sample = m_after + (m_before - m_after) * static_cast<float>(static_cast<double>(m_read) - place);
        mixed.insert(mixed.end(), {Clamp(sample.X, -1, 1), Clamp(sample.Y, -1, 1)});
    }
    return mixed;
}

}
