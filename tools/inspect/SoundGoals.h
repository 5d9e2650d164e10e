// The figures of the content's sounds, and what docs/sounds.md asks of them.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "core/assets/Catalogues.h"
#include "data/audio/SoundAssets.h"
#include "engine/sound/SoundFigures.h"

namespace Drovix::Inspect {

struct MeasuredSound {
    std::string Key;
    Audio::EngineSoundAsset Asset;
    std::vector<Engine::SoundData> Variants;
    Engine::SoundFigures Figures;  ///< of the first variant, with the volume of the asset
    float Peak = 0;
    std::optional<float> Likeness;  ///< of the variants
    float Ghost = 0;
    float MillisecondsToMake = 0;
};

/// Throws a ContentError.
MeasuredSound MeasureSound(const std::string& p_key);

/// One sentence for each goal that the sound misses.
std::vector<std::string> MissedGoals(const MeasuredSound& p_sound);

/// The music of a match, from quiet to loud.
constexpr const char* MATCH_MUSIC[] = {"MatchWalk1", "MatchWalk2", "MatchMusic", "MatchDanger", "MatchFinale"};
/// How much louder the steps of an enemy are at 10 m than this music and the wind together, in decibels.
float StepsAboveMusic(const std::string& p_music);
constexpr float LEAST_STEPS_ABOVE_MUSIC = 2;

}
