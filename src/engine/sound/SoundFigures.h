// The figures that a sound director measures. docs/sounds.md says which figures a sound should have. Any thread.
#pragma once
#include "engine/render/Pixels.h"
#include "engine/sound/SoundRecipe.h"

namespace Drovix::Engine {

/// All figures are in decibels. The figures of a part compare it with the whole sound, so they are below 0.
struct SoundFigures {
    float Loudness = 0;         ///< of the loudest 0.4 seconds, in LUFS
    float Bass = 0;             ///< below 250 Hz, which small speakers don't play
    float Body = 0;             ///< up to 2000 Hz
    float Presence = 0;         ///< up to 5000 Hz
    float Air = 0;              ///< above
    float OnSmallSpeakers = 0;  ///< all but the bass
    float Sides = 0;            ///< the difference of two channels, compared with what they share
    float Seam = 0;             ///< the loudness where a loop starts again, compared with the seconds beside it
};

SoundFigures Measure(const SoundData& p_sound);

/// The loudness of the loudest moment of that length, in LUFS.
float LoudnessOf(const SoundData& p_sound, float p_seconds = 0.4f);

/// How much the two most similar sounds have in common, when one of them is shifted to where they fit best: 1 for equal
/// ones, 0 for different noise.
float LargestLikeness(const std::vector<SoundData>& p_variants);

/// The loudest wrong tone in high notes of the recipe's waves, compared with the note, in decibels.
float LoudestGhost(const SoundRecipe& p_recipe);

/// Time from left to right, and pitch upwards: each third of the height is about three octaves.
Pixels Spectrogram(const SoundData& p_sound);

}
