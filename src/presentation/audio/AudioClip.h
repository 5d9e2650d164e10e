#pragma once
#include "core/math/Ranges.h"
#include "engine/Object.h"

namespace Drovix::Engine {
class AudioSource;
}

namespace Drovix::Audio {

struct EngineSoundAsset;
struct Sound;

/// One instance of a sound, on a scene object of its own. When that object is destroyed, for example with the object to
/// which it is attached, the clip does nothing any more. Get clips from AudioManager.
class AudioClip {
public:
    explicit AudioClip(const Sound& p_sound);

    const EngineSoundAsset& Asset() const;
    const std::string& Key() const;
    /// When true, the clip returns to the manager in the first frame in which it neither plays nor is paused. To keep
    /// it, hold it as a `KeptSound`.
    bool ReleaseOnStop = true;

    void Play();  ///< does nothing in a test bot
    void Pause();
    void Stop();
    bool IsPlaying() const;
    bool IsPaused() const { return m_isPaused; }
    bool IsReadyToPlay() const;
    bool IsDestroyed() const { return !m_source; }
    void Destroy();

    // Volume and pitch are relative to those of the asset.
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
    /// Without a parent, the clip moves to the object for all unattached sounds.
    void AttachToTransform(Engine::Object* p_parent, Vector3 p_localPosition = {});

    /// A value from the game. The asset can use it to change the volume or pitch, or to start and stop.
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
