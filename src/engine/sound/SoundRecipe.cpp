#include "engine/sound/SoundRecipe.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <numbers>
#include <random>
#include <sstream>
#include <utility>

namespace Drovix::Engine {
namespace {

constexpr double TURN = 2 * std::numbers::pi;
constexpr float LONGEST = 600;  // seconds
constexpr float END_FADE = 0.01f, LOOP_OVERLAP = 0.1f;

size_t SamplesIn(double p_seconds, int32_t p_rate) { return static_cast<size_t>(std::lround(p_seconds * p_rate)); }
double FilterShare(float p_hertz, int32_t p_rate) { return 1 - std::exp(-TURN * p_hertz / p_rate); }

/// When a layer sounds and how it begins and ends.
struct Voicing {
    double Start = 0, Length = 0;
    float Pitch = 1;
    double FadeIn = 0, FadeOut = END_FADE;
};

class Synthesizer {
public:
    explicit Synthesizer(const SoundRecipe& p_recipe) : Sound{.Rate = p_recipe.Rate}, m_recipe(p_recipe) {
        Sound.Samples.resize(SamplesIn(p_recipe.Length, Sound.Rate));
    }

    void Add(const SoundLayer& p_layer, const Voicing& p_voicing) {
        if (p_layer.From <= 0 || p_layer.To < 0 || p_layer.Start < 0 || p_layer.Decay < 0 || p_layer.LowPass <= 0 ||
            p_layer.HighPass < 0)
            throw SoundError("a layer has a pitch, a time or a filter below zero");
        const double length = p_voicing.Length - p_layer.Start;
        if (length <= 0) return;
        const size_t first = SamplesIn(p_voicing.Start + p_layer.Start, Sound.Rate),
                     count = SamplesIn(length, Sound.Rate);
        const double glide = p_layer.To > 0 ? std::pow(p_layer.To / p_layer.From, 1 / (length * Sound.Rate)) : 1;
        const double decay = p_layer.Decay > 0 ? std::exp(-1 / (p_layer.Decay * double(Sound.Rate))) : 1;
        const double lowPass = FilterShare(p_layer.LowPass, Sound.Rate),
                     highPass = FilterShare(p_layer.HighPass, Sound.Rate);
        const double attack = std::max<double>({p_layer.Attack, p_voicing.FadeIn, 1e-4});
        double step = p_layer.From * p_voicing.Pitch / Sound.Rate, phase = 0, gain = p_layer.Gain;
        double smooth = 0, smoother = 0, low = 0;
        for (size_t i = 0; i < count && gain > 1e-5; ++i, step *= glide, gain *= decay) {
            if (first + i >= Sound.Samples.size() && !m_recipe.IsLoop) break;
            const double time = static_cast<double>(i) / Sound.Rate;
            phase += step;
            phase -= std::floor(phase);
            smooth += (WaveAt(p_layer.Wave, phase) - smooth) * lowPass;
            smoother += (smooth - smoother) * lowPass;
            low += (smoother - low) * highPass;
            double loudness = gain * std::min({1.0, time / attack, (length - time) / p_voicing.FadeOut});
            if (p_layer.Swell > 0) loudness *= 0.6 - 0.4 * std::cos(TURN * p_layer.Swell * time);
            Sound.Samples[(first + i) % Sound.Samples.size()] += static_cast<float>((smoother - low) * loudness);
        }
    }

    void Add(const SoundTrack& p_track) {
        std::istringstream words(Unfold(p_track.Notes));
        double time = 0;
        for (std::string word; words >> word;) {
            if (word == "|") continue;
            const size_t colon = word.find(':');
            const double length = (colon == word.npos ? 1 : BeatsOf(word, colon + 1)) * 60 / m_recipe.Tempo;
            const double release = std::clamp(p_track.Release, END_FADE, 10.0f);
            std::istringstream notes(word.substr(0, colon));
            for (std::string note; std::getline(notes, note, '+') && note != "-";)
                for (const SoundLayer& layer : p_track.Layers)
                    Add(layer, {time, length + release, PitchOf(note), 0, release});
            time += length;
        }
        if (time > m_recipe.Length + 0.001)
            throw SoundError("its notes last " + std::to_string(time) + " seconds, longer than the sound");
    }

    SoundData Sound;

private:
    double WaveAt(EWave p_wave, double p_phase) {
        switch (p_wave) {
            case EWave::Sine:
                return std::sin(TURN * p_phase);
            case EWave::Triangle:
                return 1 - 4 * std::abs(p_phase - 0.5);
            case EWave::Saw:
                return 2 * p_phase - 1;
            case EWave::Square:
                return p_phase < 0.5 ? 1 : -1;
            default:
                return 2.0 * m_noise() / m_noise.max() - 1;
        }
    }

    /// Writes repetitions out, the innermost ones first.
    static std::string Unfold(std::string p_notes) {
        for (size_t end = 0; (end = p_notes.find(']')) != p_notes.npos;) {
            const size_t start = p_notes.rfind('[', end);
            int count = 0;
            const char* number = p_notes.data() + std::min(end + 2, p_notes.size());
            const char* after = std::from_chars(number, p_notes.data() + p_notes.size(), count).ptr;
            if (start == p_notes.npos || p_notes[end + 1] != '*' || count < 1 || count > 999)
                throw SoundError("a repetition must be like \"[C4 E4]*2\"");
            std::string repeated;
            for (; count > 0; --count) repeated += p_notes.substr(start + 1, end - start - 1) + " ";
            p_notes.replace(start, static_cast<size_t>(after - p_notes.data()) - start, repeated);
        }
        return p_notes;
    }

    static float BeatsOf(const std::string& p_word, size_t p_from) {
        float beats = 0;
        const char* end = p_word.data() + p_word.size();
        if (std::from_chars(p_word.data() + p_from, end, beats).ptr != end || !(beats > 0 && beats < 1000))
            throw SoundError("\"" + p_word + "\" has no length in beats");
        return beats;
    }

    static float PitchOf(const std::string& p_note) {
        const size_t letter = p_note.empty() ? p_note.npos : std::string_view("C D EF G A B").find(p_note[0]);
        const int shift = p_note.size() != 3 ? 0 : p_note[1] == '#' ? 1 : p_note[1] == 'b' ? -1 : 0;
        if (letter == p_note.npos || p_note.size() != (shift ? 3 : 2) || p_note.back() < '0' || p_note.back() > '8')
            throw SoundError("\"" + p_note + "\" is no note, such as C4, F#3 or Bb5");
        const int aboveA4 = static_cast<int>(letter) + shift + 12 * (p_note.back() - '4') - 9;
        return 440 * std::exp2(static_cast<float>(aboveA4) / 12);
    }

    const SoundRecipe& m_recipe;
    std::minstd_rand m_noise;
};

/// Adds the sound of a room: four echoes that feed themselves, and two that blur the first four.
void AddRoom(SoundData& p_sound, float p_share, bool p_isLoop) {
    struct Echo {
        Echo(double p_seconds, int32_t p_rate) : Line(SamplesIn(p_seconds, p_rate)) {}
        float& Next() { return Line[At = (At + 1) % Line.size()]; }
        std::vector<float> Line;
        size_t At = 0;
        float Low = 0;
    };
    constexpr float KEPT = 0.8f, BLUR = 0.5f;
    const auto damping = static_cast<float>(FilterShare(3000, p_sound.Rate));
    std::vector<Echo> echoes, blurs;
    for (const double seconds : {0.0297, 0.0371, 0.0411, 0.0437}) echoes.emplace_back(seconds, p_sound.Rate);
    for (const double seconds : {0.005, 0.0017}) blurs.emplace_back(seconds, p_sound.Rate);
    // The first round of a loop only fills the room with echoes: the start of a loop is heard in the echo of its end.
    for (int round = p_isLoop ? 0 : 1; round < 2; ++round) {
        for (float& sample : p_sound.Samples) {
            float heard = 0;
            for (Echo& echo : echoes) {
                float& place = echo.Next();
                heard += place / 4;
                echo.Low += (place - echo.Low) * damping;
                place = sample + KEPT * echo.Low;
            }
            for (Echo& blur : blurs) {
                float& place = blur.Next();
                const float in = heard + BLUR * place;
                heard = std::exchange(place, in) - BLUR * in;
            }
            if (round == 1) sample += p_share * heard;
        }
    }
}

void AddAll(const char* p_name, const auto& p_parts, const auto& p_add) {
    for (size_t i = 0; i < p_parts.size(); ++i) {
        try {
            p_add(p_parts[i]);
        } catch (const SoundError& error) {
            throw SoundError(p_name + ("[" + std::to_string(i)) + "]: " + error.what());
        }
    }
}

}

SoundData Synthesize(const SoundRecipe& p_recipe) {
    if (!(p_recipe.Length >= END_FADE && p_recipe.Length <= LONGEST))
        throw SoundError("Length: must be between 0.01 and 600 seconds");
    if (p_recipe.Rate < 8000 || p_recipe.Rate > SAMPLE_RATE) throw SoundError("Rate: must be between 8000 and 48000");
    if (!(p_recipe.Tempo >= 10)) throw SoundError("Tempo: must be 10 beats a minute or more");
    Synthesizer synthesizer(p_recipe);
    // In a loop, the end fades out while the start fades in.
    const Voicing whole = p_recipe.IsLoop ? Voicing{0, p_recipe.Length + LOOP_OVERLAP, 1, LOOP_OVERLAP, LOOP_OVERLAP}
                                          : Voicing{0, p_recipe.Length};
    AddAll("Layers", p_recipe.Layers, [&](const SoundLayer& p_layer) {
        synthesizer.Add(p_layer, p_layer.Decay > 0 ? Voicing{0, whole.Length} : whole);
    });
    AddAll("Tracks", p_recipe.Tracks, [&](const SoundTrack& p_track) { synthesizer.Add(p_track); });
    if (p_recipe.Room > 0) AddRoom(synthesizer.Sound, p_recipe.Room, p_recipe.IsLoop);
    std::vector<float>& samples = synthesizer.Sound.Samples;
    // A note may still ring at the end: without this fade it would click.
    for (size_t i = 0, fade = SamplesIn(END_FADE, p_recipe.Rate); !p_recipe.IsLoop && i < fade; ++i)
        samples[samples.size() - 1 - i] *= static_cast<float>(i) / static_cast<float>(fade);
    return std::move(synthesizer.Sound);
}

}
