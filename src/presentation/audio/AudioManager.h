// All sounds of the game are played through this class. Main thread only.
//
//     AudioManager::Play(Get().ClickSound);                         // and forget it
//     m_hum = AudioManager::Instantiate(Get().Hum, Owner());        // a KeptSound, which ends with its owner
#pragma once
#include <memory>

#include "core/base/AsyncOperation.h"
#include "data/audio/Sounds.h"
#include "presentation/audio/AudioClip.h"

namespace Drovix::Engine {
struct AudioMixerGroup;
}

namespace Drovix::Audio {

/// The place of a sound: none, a point in the world, or a point on an object.
struct SoundPlace {
    SoundPlace() = default;
    SoundPlace(Vector3 p_worldPosition) : Position(p_worldPosition) {}
    SoundPlace(Engine::Object& p_parent, Vector3 p_localPosition = {}) : Parent(p_parent), Position(p_localPosition) {}

    Engine::Ref<Engine::Object> Parent;
    Vector3 Position;
};

class AudioManager {
public:
    using Clip = std::shared_ptr<AudioClip>;

    /// Makes a clip that doesn't play yet. It is never null: without an asset the clip is silent.
    static Clip Instantiate(const AssetReference& p_sound, const SoundPlace& p_place = {});
    static Clip Play(const AssetReference& p_sound, const SoundPlace& p_place = {});
    /// Does nothing when the place is out of hearing, as most steps and jumps of a crowd are.
    static void PlayIfHeard(const AssetReference& p_sound, Vector3 p_place);
    /// Plays the sound when the last one of its kind has ended: many robots that call together would be much louder
    /// than one. A sound that is out of hearing, or would have to wait for more than two seconds, is left out.
    static void PlayInTurn(const AssetReference& p_sound, Vector3 p_place);
    static AsyncOperation<Clip> InstantiateDelayed(AssetReference p_sound, SoundPlace p_place, float p_seconds);
    static AsyncOperation<Clip> PlayDelayed(AssetReference p_sound, SoundPlace p_place, float p_seconds);
    /// Returns a clip that was kept. It clears p_clip, because somebody else may soon use the clip.
    static void ReleaseAudioClip(Clip& p_clip);

    static void SetGroupVolume(EAudioGroupName p_group, float p_decibels);
    static float GroupVolume(EAudioGroupName p_group);
    static Engine::AudioMixerGroup& MixerGroup(EAudioGroupName p_group);

private:
    class Clips;
};

/// Hooks for the start and the end of the game. A player's client opens the speakers and loads all sounds.
namespace EngineAudioGroup {
void Init();
void Close();
}

}
