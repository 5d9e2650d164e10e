#pragma once
#include "core/math/Ranges.h"
#include "engine/Object.h"

namespace Drovix::Engine {
class AudioSource;
}

namespace Drovix::Audio {

struct EngineSoundAsset;
struct Sound;

/// One instance of a sound, on a scene object of its own. When that is destroyed, as with what it is attached to, the
/// clip does nothing any more. AudioManager hands them out.
class AudioClip {
public:
    explicit AudioClip(const Sound& p_sound);

    const EngineSoundAsset& Asset() const;
    const std::string& Key() const;
    /// It goes back to the manager in the first frame in which it neither plays nor is paused. Who wants to keep it
    /// says false, and gives it back with AudioManager::ReleaseAudioClip.
    bool ReleaseOnStop = true;

    void Play();  ///< nothing in a test bot
    void Pause();
    void Stop();
    bool IsPlaying() const;
    bool IsPaused() const { return m_isPaused; }
    bool IsReadyToPlay() const;
    bool IsDestroyed() const { return !m_source; }
    void Destroy();

    // Both relative to the asset's own.
    float Volume() const { return m_volume; }
    void SetVolume(float p_volume);
    float Pitch() const { return m_pitch; }
    void SetPitch(float p_pitch);

    bool Loop() const;
    void SetLoop(bool p_loop);
    float Length() const;
    float Time() const;
    void SetTime(float p_seconds);
    FloatRange Distances() const;
    void SetDistances(FloatRange p_distances);
    Vector3 WorldPosition() const;
    void SetWorldPosition(Vector3 p_position);
    /// Without a parent it goes to where all unattached sounds are.
    void AttachToTransform(Engine::Object* p_parent, Vector3 p_localPosition = {});

    /// A value of the game, which the asset may turn into volume, pitch, start and stop.
    float UserData() const { return m_userData; }
    void SetUserData(float p_value);

private:
    friend class AudioManager;
    void PoolActivate();
    void PoolDispose();

    const Sound& m_sound;
    Engine::Ref<Engine::AudioSource> m_source;
    float m_assetVolume = 1, m_assetPitch = 1;
    float m_volume = 1, m_pitch = 1, m_userData = 0;
    bool m_isPaused = false;
};

}
