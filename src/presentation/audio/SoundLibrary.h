// The sounds of the content. They stay for the life of the process: a shot must not wait for its sound.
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
    std::shared_ptr<Engine::SoundSlot> Slot = std::make_shared<Engine::SoundSlot>();
};

/// Main thread only.
namespace SoundLibrary {

/// For a collection any of its sounds. Its samples come from a worker, in a later frame. One that is missing or broken
/// is an error in the log, once, and silent.
const Sound& Find(const std::string& p_key);
/// Asks for all of them.
void Preload();
/// Hands out what the workers have made.
void Update();

/// The samples of a sound, now. Throws a ContentError. Any thread.
Engine::SoundData MakeSamples(const Assets::CatalogueEntry& p_sound);
bool IsSound(const Assets::CatalogueEntry& p_entry);

}

}
