// Sounds as content describes them.
#pragma once
#include <optional>
#include <vector>

#include "data/audio/Sounds.h"
#include "engine/sound/SoundRecipe.h"

namespace Drovix::Audio {

struct EngineSoundAsset {
    float Volume = 1;
    std::optional<FloatRange> RandomVolumeRange;  ///< drawn for each play, in place of Volume
    float Pitch = 1;
    std::optional<FloatRange> RandomPitchRange;
    EAudioGroupName Group = EAudioGroupName::Default;
    // The game can give a clip a value. The next three members say how it changes the sound; an absent one changes
    // nothing.
    std::optional<std::vector<UserDataCondition>> UserDataPlayStopCondition;
    std::optional<Curve> UserDataVolumeCurve;
    std::optional<Curve> UserDataPitchCurve;
    FloatRange Distances{1, 100};  ///< full volume up to the first distance, silent from the second on
    float DopplerLevel = 0;
    float SpatialBlend = 1;
    AssetReference Clip;  ///< an Ogg file, in place of the recipe
    Engine::SoundRecipe Recipe;
};
FIELDS(EngineSoundAsset, Volume, RandomVolumeRange, Pitch, RandomPitchRange, Group, UserDataPlayStopCondition,
       UserDataVolumeCurve, UserDataPitchCurve, Distances, DopplerLevel, SpatialBlend, Clip, Recipe)

/// Variants of one sound. Playing the collection plays any of them.
struct EngineSoundAssetCollection {
    std::vector<AssetReference> SoundAssets;
};
FIELDS(EngineSoundAssetCollection, SoundAssets)

/// A recording and how loud it is meant to be. Data only: what the game plays is an EngineSoundAsset.
struct SFX {
    AssetReference Clip;
    float Volume = 1;
};
FIELDS(SFX, Clip, Volume)

}
