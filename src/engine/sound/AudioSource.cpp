#include "engine/sound/AudioSource.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/Loop.h"
#include "engine/Object.h"
#include "engine/render/Enlisted.h"
#include "engine/sound/AudioListener.h"

namespace Drovix::Engine {

void AudioSource::Play() {
    if (m_isPlaying) Stop();
    m_isPlaying = Clip && IsEnabled() && Owner().IsActiveInScene() && !IsHidden(Owner().Scene());
    m_lastUpdate = GameTime();
    m_lastDistance.reset();
    // The sound begins at once: a new source has its first OnLateUpdate only in the next frame, and players hear that a
    // shot is late.
    OnLateUpdate();
}

void AudioSource::Pause() {
    m_time = Time();
    m_voice.reset();
    m_isPlaying = false;
}

void AudioSource::Stop() {
    Pause();
    m_time = 0;
}

void AudioSource::SetTime(float p_seconds) {
    m_voice.reset();
    m_time = std::max(p_seconds, 0.0f);
}

void AudioSource::OnLateUpdate() {
    if (!m_isPlaying) return;
    const auto elapsed = static_cast<float>(GameTime() - std::exchange(m_lastUpdate, GameTime()));
    if (!IsLoaded()) return;
    if (m_voice && m_voice->HasEnded()) {
        if (!Loop) return Stop();
        // A loop ends only when the sounds of a crowd have taken all voices. It tries again until one is free: a
        // fountain must not be silent for the rest of the match.
        SetTime(Time());
    }
    const Voice::Values values = AsHeard(elapsed);
    // OpenAL has 256 voices. A fight far away would take them all, and then nobody would hear a shot nearby.
    std::shared_ptr<SoundMix> mix = values.Gain > 0 ? SoundMix::Current() : nullptr;
    if (m_voice && mix) return m_voice->Set(values);
    m_time = Time();
    m_voice.reset();
    CountTime(mix ? 0 : elapsed);
    if (mix && m_isPlaying) m_voice.emplace(std::move(mix), Clip->Data, m_time, values);
}

void AudioSource::CountTime(float p_elapsed) {
    m_time += p_elapsed * Pitch;
    if (m_time < Length()) return;
    if (Loop && Length() > 0)
        m_time = std::fmod(m_time, Length());
    else
        Stop();
}

Voice::Values AudioSource::AsHeard(float p_elapsed) {
    constexpr float SPEED_OF_SOUND = 343;
    Voice::Values values{std::max(0.0f, Volume * AudioListener::Volume * (Output ? Output->Gain() : 1)), Pitch, Loop};
    const AudioListener* listener = AudioListener::Current();
    if (!listener) {
        values.Gain *= 1 - SpatialBlend;
        return values;
    }
    const Object& ears = listener->Owner();
    const Vector3 offset = ears.WorldRotation().Inverse() * (Owner().WorldPosition() - ears.WorldPosition());
    const float distance = offset.Length(), capped = std::min(distance, MaxDistance);
    const float rolloff = Rolloff ? Rolloff->Evaluate(capped) : MinDistance / std::max({capped, MinDistance, 1e-3f});
    values.Gain *= Lerp(1, Clamp(rolloff, 0, 1), SpatialBlend);
    // A sound in the listener's hands must not jump from ear to ear.
    values.Direction = offset * (SpatialBlend / std::max(distance, 1.0f));
    if (const auto last = std::exchange(m_lastDistance, distance); last && p_elapsed > 0)
        values.Pitch /= Clamp(1 + DopplerLevel * (distance - *last) / p_elapsed / SPEED_OF_SOUND, 0.5f, 2);
    return values;
}

}
