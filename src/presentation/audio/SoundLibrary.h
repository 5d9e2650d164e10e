// The sounds of the content. Short ones stay loaded until the process ends, because a shot must not wait for its sound.
// Music and ambience take megabytes. They are made when they are played, in less than half a second, and freed
// afterwards.
#pragma once
#include <memory>
#include <string>

#include "core/assets/Catalogues.h"
#include "data/audio/SoundAssets.h"
#include "engine/sound/AudioSource.h"

namespace Drovix::Audio {

struct Sound {
    std::string Key;
    EngineSoundAsset Asset;
    std::vector<std::shared_ptr<Engine::SoundSlot>> Variants;
    mutable size_t LastVariant = 0;

    /// Another variant each time; null when the sound has none.
    std::shared_ptr<const Engine::SoundSlot> NextVariant() const;
};

/// Main thread only.
namespace SoundLibrary {

/// Finds a sound; for a collection, any of its sounds. A worker loads the samples, so they come in a later frame. A
/// missing or broken sound is logged once as an error, and is silent.
const Sound& Find(const std::string& p_key);
/// Starts to load all short sounds.
void Preload();
/// Gives the loaded samples to their sounds, and frees those of long sounds that nobody plays any more.
void Update();

/// Makes the samples of a sound at once. Throws a ContentError. Any thread.
Engine::SoundData MakeSamples(const Assets::CatalogueEntry& p_sound, int32_t p_variant = 0);
bool IsSound(const Assets::CatalogueEntry& p_entry);

/// How loud a sound with these distances is, by metres.
Curve Rolloff(FloatRange p_distances);

}

}
