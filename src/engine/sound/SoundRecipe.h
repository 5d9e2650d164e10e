// Sounds and music as text. docs/sounds.md has examples.
#pragma once
#include <string>
#include <vector>

#include "engine/Fields.h"
#include "engine/sound/SoundData.h"

namespace Drovix::Engine {

enum class EWave : uint8_t { Sine, Triangle, Saw, Square, Noise };
VALUES(EWave, Sine, Triangle, Saw, Square, Noise)

/// Times are seconds. In a track, pitches are multiples of the note's pitch, and times count from the start of the
/// note. In a loop, a layer that neither decays nor belongs to a track never ends.
struct SoundLayer {
    EWave Wave = EWave::Sine;
    float From = 1;  ///< Hz
    float To = 0;    ///< Hz at the end of the sound; 0: the pitch stays
    float Start = 0;
    float Attack = 0.002f;
    float Decay = 0;  ///< seconds until a third is left; 0: no decay
    float Gain = 0.3f;
    float LowPass = 20000;  ///< Hz; 12 dB an octave
    float HighPass = 0;
    float Swell = 0;  ///< how often in a second the sound swells: wind, a motor
    float Side = 0;   ///< from -1 for the left to 1 for the right, in a sound for two ears
};
FIELDS(SoundLayer, Wave, From, To, Start, Attack, Decay, Gain, LowPass, HighPass, Swell, Side)

/// An instrument and its notes.
struct SoundTrack {
    std::vector<SoundLayer> Layers;
    /// "C4 Eb4:2 - G4+B4:0.5 |": notes of one beat or of the given number of beats, a rest, a chord. Bar lines mean
    /// nothing. "[C4 E4]*2" is played twice.
    std::string Notes;
    float Release = 0.3f;  ///< seconds that a note rings on
};
FIELDS(SoundTrack, Layers, Notes, Release)

struct SoundRecipe {
    float Length = 0;
    bool IsLoop = false;         ///< the end leads into the start
    bool IsStereo = false;       ///< for two ears: noise and echoes come from all sides. Has no place in the world
    int32_t Rate = SAMPLE_RATE;  ///< half is enough for long music, and takes half the memory
    float Room = 0;              ///< how much of the sound echoes back from walls
    int32_t Variants = 1;        ///< a sound that is often repeated needs three or four versions
    std::vector<SoundLayer> Layers;
    float Tempo = 120;  ///< beats a minute
    std::vector<SoundTrack> Tracks;
};
FIELDS(SoundRecipe, Length, IsLoop, IsStereo, Rate, Room, Variants, Layers, Tempo, Tracks)

/// Makes one of the sound's variants, which is the same each time. Throws a SoundError that names the place in the
/// recipe. Any thread.
SoundData Synthesize(const SoundRecipe& p_recipe, int32_t p_variant = 0);

}
