#pragma once
#include <memory>
#include <optional>

#include "engine/Component.h"
#include "engine/Values.h"
#include "engine/sound/AudioMixer.h"
#include "engine/sound/SoundMix.h"

namespace Drovix::Engine {

/// Sound data that may still be loading. The code that loads it fills it in, on the main thread.
struct SoundSlot {
    std::shared_ptr<const StoredSound> Data;
};

/// Plays a sound where its object is. It begins at once; new values are heard from the end of the frame on.
class AudioSource final : public Component {
public:
    std::shared_ptr<const SoundSlot> Clip;
    float Volume = 1, Pitch = 1;
    bool Loop = false;
    float SpatialBlend = 1;  ///< 0: equally loud everywhere
    float DopplerLevel = 0;
    float MinDistance = 1, MaxDistance = 100;
    std::optional<Curve> Rolloff;  ///< volume by metres; null: halves with each doubling of MinDistance
    const AudioMixerGroup* Output = nullptr;

    /// Plays from the start, or from where the sound was paused, or from the time of SetTime. When the data is still
    /// loading, the sound begins afterwards.
    void Play();
    void Pause();
    void Stop();
    bool IsPlaying() const { return m_isPlaying; }

    bool IsLoaded() const { return Clip && Clip->Data; }
    float Length() const { return IsLoaded() ? Clip->Data->Length() : 0; }
    float Time() const { return m_voice ? m_voice->Time() : m_time; }
    void SetTime(float p_seconds);

private:
    void OnLateUpdate() override;
    void OnDisable() override { Stop(); }
    Voice::Values AsHeard(float p_elapsed);
    void CountTime(float p_elapsed);

    std::optional<Voice> m_voice;
    bool m_isPlaying = false;
    float m_time = 0;
    double m_lastUpdate = 0;
    std::optional<float> m_lastDistance;
};

}
