/*
 * Mixes the game's audio, the received voices and the player's own voice into one stereo stream at
 * the output rate. Callbacks append blocks to one queue per source, and MixUntil takes from all
 * three under the same mutex. Each source is resampled with its own speed, which follows the fill
 * of its queue.
 */
#include "presentation/audio/recording/AudioInput.h"

#include <cmath>

namespace Drovix::Recording {

static constexpr double DELAY = 0.06;  // seconds
// Counts floats, two for each stereo frame: at 48000 frames a second, 0.06 seconds are 2880 frames
// or 5760 floats.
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
            // The voice is mono, so each sample is stored twice. All queues thus hold left and
            // right in turn, as Take expects.
            if (m_settings.CaptureSentAudio) Gather(m_sent, p_mono, m_settings.SentAttenuation / FULL_SCALE, 2);
        });
    if (auto mix = Engine::SoundMix::Current(); mix && m_settings.CaptureEngineAudio)
        m_engineAudio.emplace(std::move(mix), [this](std::span<const float> p_stereo) {
            Gather(m_game, p_stereo, m_settings.EngineAudioAttenuation, 1);
        });
}

template <class T>
void AudioInput::Gather(Source& p_source, std::span<const T> p_samples, float p_gain, int p_copies) {
    const std::lock_guard lock(m_mutex);
    for (const T sample : p_samples)
        for (int copy = 0; copy < p_copies; ++copy) p_source.Samples.push_back(static_cast<float>(sample) * p_gain);
}

/// A source begins with a delay, so that there always is a reserve: blocks come in bursts, and the time between two
/// calls may be long.
void AudioInput::Prepare(Source& p_source, size_t p_needed) {
    std::deque<float>& samples = p_source.Samples;
    const size_t wanted = p_needed + RESERVE;
    // Silence fills what is missing in front of the samples. With 1600 needed, a reserve of 5760
    // and 6000 samples, it is 7360 - 6000 = 1360.
    if (!p_source.IsFlowing && samples.size() >= RESERVE) {
        p_source.IsFlowing = true;
        p_source.Silence = wanted - std::min(wanted, samples.size());
        p_source.Speed = 1;
    }
    // After a long pause between calls the oldest samples are dropped. The number kept is even, so
    // left and right don't swap.
    if (samples.size() > p_needed + MOST_LEFT_OVER)
        samples.erase(samples.begin(), samples.end() - static_cast<ptrdiff_t>(wanted));

    // The clock of a sound card is never exact, so the source is played a little faster or slower. Nobody hears that in
    // the pitch, but everybody would hear a gap.
    constexpr double MOST_OFF = 0.05, CALLS = 20;
    // Measured in reserves: 2880 floats too many of 5760 give 0.5, hence a target speed of 1.025.
    // Each call goes a twentieth of the way, from 1 to 1.00125.
    const double excess = (static_cast<double>(samples.size() + p_source.Silence) - static_cast<double>(wanted)) /
                          static_cast<double>(RESERVE);
    p_source.Speed += (1 + MOST_OFF * Clamp(excess, -1.0, 1.0) - p_source.Speed) / CALLS;
}

Vector2 AudioInput::Take(Source& p_source) {
    if (p_source.Silence > 0) {
        p_source.Silence -= 2;
        return {};
    }
    // A source that runs dry stops, and starts again only when Prepare finds a full reserve.
    if (p_source.Samples.empty()) p_source.IsFlowing = false;
    if (!p_source.IsFlowing) return {};
    const Vector2 sample{p_source.Samples[0], p_source.Samples[1]};
    p_source.Samples.pop_front();
    p_source.Samples.pop_front();
    return sample;
}

// Place is the position between two input frames. With a step of 1.5 and a speed of 1, the first
// result is Before itself, then one frame is taken and the next result lies halfway.
Vector2 AudioInput::Next(Source& p_source, double p_step) {
    for (; p_source.Place >= 1; --p_source.Place) p_source.Before = std::exchange(p_source.After, Take(p_source));
    const Vector2 sample = p_source.Before + (p_source.After - p_source.Before) * static_cast<float>(p_source.Place);
    p_source.Place += p_step * p_source.Speed;
    return sample;
}

std::vector<float> AudioInput::MixUntil(double p_seconds) {
    std::vector<float> mixed;
    const std::lock_guard lock(m_mutex);
    // The mix ends DELAY before the given time, so that late blocks can still arrive. A time that
    // isn't later than the last one gives an empty result.
    const int64_t end = std::llround((p_seconds - DELAY) * m_settings.OutputRate);
    const double step = static_cast<double>(Engine::SAMPLE_RATE) / m_settings.OutputRate;
    const auto needed = static_cast<size_t>(static_cast<double>(std::max<int64_t>(end - m_written, 0)) * step);
    for (Source* source : {&m_game, &m_received, &m_sent}) Prepare(*source, 2 * needed);
    for (; m_written < end; ++m_written) {
        Vector2 sum;
        for (Source* source : {&m_game, &m_received, &m_sent}) sum = sum + Next(*source, step);
        // Three sources together can exceed full scale.
        mixed.insert(mixed.end(), {Clamp(sum.X, -1, 1), Clamp(sum.Y, -1, 1)});
    }
    return mixed;
}

}
