/*
 * Plays one sound through an audio source on a scene object, and lets AudioManager use that object
 * again for the same sound. A clip is built once, then goes through PoolActivate before each use
 * and PoolDispose after it. The asset supplies the base volume and pitch, which are multiplied by
 * the caller's values. The source can vanish with its scene object, so the public methods check
 * for it first.
 */
#include "presentation/audio/AudioClip.h"

#include <algorithm>

#include "core/base/CLIOptions.h"
#include "presentation/audio/AudioManager.h"
#include "presentation/audio/SoundLibrary.h"

namespace Drovix::Audio {

// The reference is on the heap and is not destroyed at exit. It is tested in each call, so the
// parent is created again if the scene object is gone.
static Engine::Object& DefaultParent() {
    static auto& parent = *new Engine::Ref<Engine::Object>;
    if (!parent) {
        parent = Engine::Object::Create("[Sound Assets]");
        parent->KeepAcrossScenes();
    }
    return *parent;
}

static bool Holds(const UserDataCondition& p_condition, float p_value) {
    switch (p_condition.Condition) {
        case ECondition::Less:
            return p_value < p_condition.Value;
        case ECondition::LessEqual:
            return p_value <= p_condition.Value;
        case ECondition::Greater:
            return p_value > p_condition.Value;
        case ECondition::GreaterEqual:
            return p_value >= p_condition.Value;
    }
    // Reached for a value outside the enum. Such a condition doesn't hold, so it keeps the sound
    // stopped.
    return false;
}

// Sets what stays the same for each use. The source gets its clip, volume, pitch and distances in
// PoolActivate.
AudioClip::AudioClip(const Sound& p_sound)
    : m_sound(p_sound), m_source(Engine::Object::Create("EngineSound - " + p_sound.Key).Add<Engine::AudioSource>()) {
    m_source->DopplerLevel = Asset().DopplerLevel;
    m_source->SpatialBlend = Asset().SpatialBlend;
    m_source->Output = &AudioManager::MixerGroup(Asset().Group);
    AttachToTransform(nullptr);
}

const EngineSoundAsset& AudioClip::Asset() const { return m_sound.Asset; }
const std::string& AudioClip::Key() const { return m_sound.Key; }

void AudioClip::Play() {
    if (!m_source || CLIOptions::IsBot()) return;
    m_isPaused = false;
    m_source->Play();
}

void AudioClip::Pause() {
    if (!m_source || CLIOptions::IsBot()) return;
    // AudioManager doesn't take back a paused clip, although it isn't playing. Play and Stop clear
    // the flag.
    m_isPaused = true;
    m_source->Pause();
}

void AudioClip::Stop() {
    m_isPaused = false;
    if (m_source) m_source->Stop();
}

void AudioClip::Destroy() {
    if (m_source) m_source->Owner().Destroy();
}

bool AudioClip::IsPlaying() const { return m_source && m_source->IsPlaying(); }
bool AudioClip::IsReadyToPlay() const { return m_source && m_source->IsLoaded(); }
bool AudioClip::Loop() const { return m_source && m_source->Loop; }
float AudioClip::Length() const { return m_source ? m_source->Length() : 0; }
float AudioClip::Time() const { return m_source ? m_source->Time() : 0; }
Vector3 AudioClip::WorldPosition() const { return m_source ? m_source->Owner().WorldPosition() : Vector3(); }

FloatRange AudioClip::Distances() const {
    return m_source ? FloatRange{m_source->MinDistance, m_source->MaxDistance} : FloatRange();
}

// Keeps the caller's value apart from the product: 0.8 on an asset volume of 0.5 gives the source
// 0.4, while Volume() still returns 0.8.
void AudioClip::SetVolume(float p_volume) {
    m_volume = p_volume;
    if (m_source) m_source->Volume = m_assetVolume * p_volume;
}

void AudioClip::SetPitch(float p_pitch) {
    m_pitch = p_pitch;
    if (m_source) m_source->Pitch = m_assetPitch * p_pitch;
}

void AudioClip::SetLoop(bool p_loop) {
    if (m_source) m_source->Loop = p_loop;
}

void AudioClip::SetTime(float p_seconds) {
    if (m_source) m_source->SetTime(p_seconds);
}

void AudioClip::SetDistances(FloatRange p_distances) {
    if (!m_source) return;
    m_source->MinDistance = p_distances.Min;
    m_source->MaxDistance = p_distances.Max;
    // The rolloff is derived from both distances, so it has to change along with them.
    m_source->Rolloff = SoundLibrary::Rolloff(p_distances);
}

void AudioClip::SetWorldPosition(Vector3 p_position) {
    if (m_source) m_source->Owner().SetWorldPosition(p_position);
}

void AudioClip::AttachToTransform(Engine::Object* p_parent, Vector3 p_localPosition) {
    if (!m_source) return;
    m_source->Owner().SetParent(p_parent ? p_parent : &DefaultParent());
    // Comes after SetParent, because the position is relative to the new parent.
    m_source->Owner().SetLocalPosition(p_localPosition);
}

void AudioClip::SetUserData(float p_value) {
    m_userData = p_value;
    const EngineSoundAsset& asset = Asset();
    if (asset.UserDataVolumeCurve) SetVolume(asset.UserDataVolumeCurve->Evaluate(p_value));
    if (asset.UserDataPitchCurve) SetPitch(asset.UserDataPitchCurve->Evaluate(p_value));
    if (!asset.UserDataPlayStopCondition) return;
    // All conditions must hold: with Greater 0 and Less 10, a value of 5 plays and 12 stops. An
    // empty list holds for any value.
    const bool shouldPlay = std::ranges::all_of(*asset.UserDataPlayStopCondition,
                                                [&](const auto& p_condition) { return Holds(p_condition, p_value); });
    // Acts on a difference alone, so repeated values don't restart a sound that is still playing.
    if (shouldPlay != IsPlaying()) shouldPlay ? Play() : Stop();
}

// Uses the source unchecked: AudioManager drops destroyed clips from the end of the pool before it
// takes one.
void AudioClip::PoolActivate() {
    const EngineSoundAsset& asset = Asset();
    m_source->Owner().SetActive(true);
    m_source->Clip = m_sound.NextVariant();
    m_assetVolume = asset.RandomVolumeRange ? asset.RandomVolumeRange->Random() : asset.Volume;
    m_assetPitch = asset.RandomPitchRange ? asset.RandomPitchRange->Random() : asset.Pitch;
    // The last user may have set this to false to keep the clip.
    ReleaseOnStop = true;
    // Must follow the new asset volume and pitch, as these setters multiply by them.
    SetVolume(1);
    SetPitch(1);
    SetDistances(asset.Distances);
}

void AudioClip::PoolDispose() {
    Stop();
    SetLoop(false);  // the clip will be used again, and must not loop then
    // Otherwise the waiting clip would be destroyed together with the object it was attached to.
    AttachToTransform(nullptr);
    m_source->Clip.reset();  // the library may free a long sound then
    m_source->Owner().SetActive(false);
}

}
