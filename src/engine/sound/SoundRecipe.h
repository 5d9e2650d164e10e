// Sounds and music as text. docs/sounds.md has examples.
#pragma once
#include <string>
#include <vector>

#include "engine/Fields.h"
#include "engine/sound/SoundData.h"

namespace Drovix::Engine {

enum class EWave : uint8_t { Sine, Triangle, Saw, Square, Noise };
VALUES(EWave, Sine, Triangle, Saw, Square, Noise)

/// Times are seconds. In a track, pitches are multiples of the note's and times count from its start.
struct SoundLayer {
    EWave Wave = EWave::Sine;
    float From = 1;  ///< Hz
    float To = 0;    ///< at the end of the sound; 0: it stays
    float Start = 0;
    float Attack = 0.002f;
    float Decay = 0;  ///< until a third is left; 0: it holds
    float Gain = 0.3f;
    float LowPass = 20000;  ///< Hz; 12 dB an octave
    float HighPass = 0;
    float Swell = 0;  ///< how often in a second it dies down and comes back: wind, a motor
};
FIELDS(SoundLayer, Wave, From, To, Start, Attack, Decay, Gain, LowPass, HighPass, Swell)

/// An instrument and what it plays.
struct SoundTrack {
    std::vector<SoundLayer> Layers;
    /// "C4 Eb4:2 - G4+B4:0.5 |": notes of one beat or as many as given, a rest, a chord; bar lines mean nothing.
    /// "[C4 E4]*2" is played twice.
    std::string Notes;
    float Release = 0.3f;  ///< seconds that a note rings on
};
FIELDS(SoundTrack, Layers, Notes, Release)

struct SoundRecipe {
    float Length = 0;
    bool IsLoop = false;         ///< its end leads into its start without a click
    int32_t Rate = SAMPLE_RATE;  ///< half is enough for long music, and takes half the memory
    float Room = 0;              ///< how much of it echoes back from walls
    std::vector<SoundLayer> Layers;
    float Tempo = 120;  ///< beats a minute
    std::vector<SoundTrack> Tracks;
};
FIELDS(SoundRecipe, Length, IsLoop, Rate, Room, Layers, Tempo, Tracks)

/// Mono, and the same each time. Throws a SoundError that names the place. Any thread.
SoundData Synthesize(const SoundRecipe& p_recipe);

}
