// The sound of a recording. It mixes the game's sound, the voices of others and the player's own voice into one stereo
// stream.
#pragma once
#include <deque>
#include <mutex>
#include <optional>
#include <vector>

#include "engine/sound/SoundMix.h"
#include "presentation/audio/voice/VoiceRecordingHelper.h"

namespace Drovix::Recording {

struct AudioInputSettings {
    int32_t OutputRate = 44100;
    /// The voices of others are louder than the game, and the player's own voice is quieter. A match is then about as
    /// loud as television.
    float ReceivedAttenuation = 1, SentAttenuation = 0.33f, EngineAudioAttenuation = 0.67f;
    bool CaptureEngineAudio = true, CaptureSentAudio = true, CaptureReceivedAudio = true;
};

/// Collects sound as long as it lives. Main thread only.
class AudioInput {
public:
    explicit AudioInput(const AudioInputSettings& p_settings);

    /// Returns the sound from the end of the last call until shortly before p_seconds after the start; it stays a
    /// little behind, because blocks come in bursts. It is silent where the sources had no sound. It uses the clock of
    /// the recording, not that of the sound card, so that sound and picture stay together.
    std::vector<float> MixUntil(double p_seconds);

private:
    /// The sound of one source, in stereo and at the rate of the mix.
    struct Source {
        std::deque<float> Samples;
        size_t Silence = 0;  ///< so many silent samples come first
        bool IsFlowing = false;
        double Speed = 1;
        double Place = 1;  ///< the position between these two samples
        Vector2 Before, After;
    };
    static void Prepare(Source& p_source, size_t p_needed);
    static Vector2 Take(Source& p_source);
    static Vector2 Next(Source& p_source, double p_step);
    template <class T>
    void Gather(Source& p_source, std::span<const T> p_samples, float p_gain, int p_copies);

    const AudioInputSettings m_settings;
    std::mutex m_mutex;  // guards the sources
    Source m_game, m_received, m_sent;
    int64_t m_written = 0;

    // The last members, because they use the others.
    std::optional<Audio::Voice::VoiceRecordingHelper> m_voices;
    std::optional<Engine::SoundFilter> m_engineAudio;
};

}
