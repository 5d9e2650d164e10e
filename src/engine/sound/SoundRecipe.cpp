/*
 * Turns a recipe into samples. Synthesize checks it, lets a Synthesizer add the layers and then
 * the notes of the tracks into one buffer, adds the room to each channel and fades the end unless
 * the sound is a loop. Layers and notes both go through Add, which makes the wave, filters it and
 * shapes its loudness. In a loop, what rings past the end goes on at the start. Seeds are drawn in
 * a fixed order, so a recipe and a variant give the same samples again, and one more draw changes
 * the parts after it.
 */
#include "engine/sound/SoundRecipe.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <numbers>
#include <sstream>
#include <utility>

namespace Drovix::Engine {
namespace {

constexpr double TURN = 2 * std::numbers::pi;
constexpr float LONGEST = 600;  // seconds
constexpr int32_t MOST_VARIANTS = 16;
constexpr float END_FADE = 0.01f;

int64_t SamplesIn(double p_seconds, int32_t p_rate) { return std::llround(p_seconds * p_rate); }
// How much of the way to its input a filter goes with each sample: 1000 Hz at 48000 gives 1 -
// exp(-0.131) = 0.123. 0 Hz gives 0, so a HighPass of 0 takes nothing away.
double FilterShare(float p_hertz, int32_t p_rate) { return 1 - std::exp(-TURN * p_hertz / p_rate); }

/// Turns neighbouring numbers into numbers that have nothing in common.
uint32_t Scatter(uint32_t p_number) {
    // Each step can be undone, so different numbers stay different. 0 stays 0, which is why the
    // first seed is made from the variant plus 1.
    p_number = (p_number ^ p_number >> 16) * 0x7feb352d;
    p_number = (p_number ^ p_number >> 15) * 0x846ca68b;
    return p_number ^ p_number >> 16;
}

/// From -1 to 1. The same place of the same noise always has the same value, so a loop can lead into its start.
double NoiseAt(uint32_t p_seed, int64_t p_place) {
    return Scatter(p_seed + static_cast<uint32_t>(p_place) * 0x9e3779b9) / 2147483648.0 - 1;
}

/// One turn of each pitched wave, with as many overtones as fit below half the sample rate. A wave with corners has
/// endless ones, and the others would be heard as wrong notes.
class WaveTables {
public:
    WaveTables() {
        std::array<float, SIZE> sine;
        for (size_t i = 0; i < SIZE; ++i) sine[i] = static_cast<float>(std::sin(TURN * static_cast<double>(i) / SIZE));
        for (const EWave wave : {EWave::Sine, EWave::Triangle, EWave::Saw, EWave::Square}) {
            const size_t shift = wave == EWave::Triangle ? SIZE / 4 : 0;
            Table turn{};
            // Octave n holds the overtones 1 to 2^n. Each octave adds to the one before, so turn
            // must not be cleared in between. The quarter turn of the triangle, with its negative
            // strengths, makes it start at its lowest point.
            for (size_t octave = 0, overtone = 1; octave < OCTAVES; ++octave) {
                for (; overtone <= size_t{1} << octave; ++overtone) {
                    const float strength = StrengthOf(wave, static_cast<float>(overtone));
                    for (size_t i = 0; strength != 0 && i <= SIZE; ++i)
                        turn[i] += strength * sine[(overtone * i + shift) % SIZE];
                }
                m_tables[static_cast<size_t>(wave)][octave] = turn;
            }
        }
    }

    static constexpr size_t SIZE = 2048;
    using Table = std::array<float, SIZE + 1>;  // the last value is the first one again

    /// The step to the next sample counts in turns.
    const Table& For(EWave p_wave, double p_step) const {
        // A step from 2^e to below 2^(e+1) gets 2^(-2-e) overtones, so the highest stays below
        // half a turn a sample. 480 Hz at 48000 is a step of 0.01: e is -7, and octave 5 has 32
        // overtones, up to 0.32.
        const int octave = std::clamp(-2 - std::ilogb(p_step), 0, static_cast<int>(OCTAVES) - 1);
        return m_tables[static_cast<size_t>(p_wave) % PITCHED][octave];
    }

private:
    static constexpr size_t PITCHED = 4, OCTAVES = 10;  // all waves but noise

    static float StrengthOf(EWave p_wave, float p_overtone) {
        constexpr auto PI = std::numbers::pi_v<float>;
        const bool isOdd = std::fmod(p_overtone, 2.0f) == 1;
        switch (p_wave) {
            case EWave::Sine:
                return p_overtone == 1 ? 1 : 0;
            case EWave::Triangle:
                return isOdd ? -8 / (PI * PI * p_overtone * p_overtone) : 0;
            case EWave::Saw:
                return -2 / (PI * p_overtone);
            default:
                return isOdd ? 4 / (PI * p_overtone) : 0;
        }
    }

    std::array<std::array<Table, OCTAVES>, PITCHED> m_tables;
};

double ValueAt(const WaveTables::Table& p_turn, double p_phase) {
    // The phase must be from 0 to below 1. 0.3 is place 614.4, which lies 0.4 of the way from
    // value 614 to value 615. The extra last value makes before + 1 valid at the end.
    const double place = p_phase * WaveTables::SIZE;
    const auto before = static_cast<size_t>(place);
    return p_turn[before] + (p_turn[before + 1] - p_turn[before]) * (place - static_cast<double>(before));
}

/// When a layer sounds and how it ends.
struct Voicing {
    // Length includes the delay that a layer has of its own, so a layer with a later Start still
    // ends with the others.
    double Start = 0, Length = 0;
    float Pitch = 1;
    double FadeOut = END_FADE;
    bool IsEndless = false;  ///< in a loop: the end leads into the start
};

// Adds one part after the other to Sound. It keeps a reference to the recipe, which must live as
// long.
class Synthesizer {
public:
    Synthesizer(const SoundRecipe& p_recipe, int32_t p_variant)
        : Sound{.Rate = p_recipe.Rate, .Channels = p_recipe.IsStereo ? 2 : 1},
          m_recipe(p_recipe),
          m_frames(SamplesIn(p_recipe.Length, Sound.Rate)),
          m_variant(p_variant),
          m_seed(Scatter(p_variant + 1)) {
        Sound.Samples.resize(m_frames * Sound.Channels);
    }

    void AddLayer(SoundLayer p_layer) {
        // Variant 0 is the recipe as written. Below, a layer with a Decay sounds once even in a
        // loop, and one without it fills the loop.
        if (m_variant > 0) Vary(p_layer);
        Add(p_layer, {.Length = m_recipe.Length, .IsEndless = m_recipe.IsLoop && p_layer.Decay == 0});
    }

    void AddTrack(const SoundTrack& p_track) {
        std::istringstream words(Unfold(p_track.Notes));
        double time = 0;
        for (std::string word; words >> word;) {
            if (word == "|") continue;
            const size_t colon = word.find(':');
            // C4+E4:2 is two notes for 2 beats, which is one second at a Tempo of 120. The release
            // rings on after that and doesn't delay the next word.
            const double length = (colon == word.npos ? 1 : BeatsOf(word, colon + 1)) * 60 / m_recipe.Tempo;
            const double release = std::clamp(p_track.Release, END_FADE, 10.0f);
            std::istringstream notes(word.substr(0, colon));
            for (std::string note; std::getline(notes, note, '+') && note != "-";)
                for (const SoundLayer& layer : p_track.Layers)
                    Add(layer, {time, length + release, PitchOf(note), release});
            time += length;
        }
        // The last release isn't counted here. The tolerance is for rounding.
        if (time > m_recipe.Length + 0.001)
            throw SoundError("its notes last " + std::to_string(time) + " seconds, longer than the sound");
    }

    SoundData Sound;

private:
    uint32_t NextSeed() { return m_seed = Scatter(m_seed + 1); }

    /// Makes the layer a little different, like a step on another stone.
    void Vary(SoundLayer& p_layer) {
        // A range of 0.12 gives factors from 0.88 to 1.12. A To or Decay of zero stays zero, so a
        // layer keeps its kind, and one factor for From and To keeps the interval of the glide.
        const auto factor = [this](float p_range) { return 1 + p_range * static_cast<float>(NoiseAt(NextSeed(), 0)); };
        const float pitch = factor(0.12f);
        p_layer.From *= pitch;
        p_layer.To *= pitch;
        p_layer.Decay *= factor(0.2f);
        p_layer.Gain *= factor(0.12f);
        p_layer.LowPass *= factor(0.15f);
    }

    void Add(const SoundLayer& p_layer, const Voicing& p_voicing) {
        if (p_layer.From <= 0 || p_layer.To < 0 || p_layer.Start < 0 || p_layer.Decay < 0 || p_layer.LowPass <= 0 ||
            p_layer.HighPass < 0)
            throw SoundError("a layer has a pitch, a time or a filter below zero");
        if (p_voicing.IsEndless && p_layer.To > 0) throw SoundError("a layer without an end can't have the pitch To");
        // At the seam of a loop, one wind rises while the next one falls.
        m_isRising = !m_isRising;
        // A Side of 0.25 gives the ears 0.75 and 1.25. The second call below draws a seed of its
        // own, and its noise has opposite signs in the two ears.
        Add(p_layer, p_voicing, {1 - p_layer.Side, 1 + p_layer.Side});
        // Wind comes from all sides: some of the noise differs between the ears.
        if (p_layer.Wave == EWave::Noise && Sound.Channels == 2) Add(p_layer, p_voicing, {0.5f, -0.5f});
    }

    void Add(const SoundLayer& p_layer, const Voicing& p_voicing, const std::array<float, 2>& p_ears) {
        static const WaveTables WAVES;
        // An endless layer goes round the whole loop from its Start, so nothing is taken off.
        const double length = p_voicing.Length - (p_voicing.IsEndless ? 0 : p_layer.Start);
        const int64_t first = SamplesIn(p_voicing.Start + p_layer.Start, Sound.Rate),
                      count = SamplesIn(length, Sound.Rate);
        if (count <= 0) return;
        // An endless layer makes whole turns, and its filters have heard its end before it starts.
        const auto stepOf = [&](float p_hertz) {
            const double step = static_cast<double>(p_hertz) / Sound.Rate;
            // In a loop of 10 seconds, 100.04 Hz would make 1000.4 turns. Rounded to 1000 turns it
            // is 100 Hz, and the wave meets its own start at the seam.
            return p_voicing.IsEndless ? std::max(std::round(step * count), 1.0) / count : step;
        };
        const int64_t settling = p_voicing.IsEndless ? std::min(count, SamplesIn(0.1, Sound.Rate)) : 0;
        // A factor for each sample, so a glide from 200 to 800 Hz is at 400 halfway. In the same
        // way the gain falls to 1/e, about 37%, in the time of Decay.
        const double glide = p_layer.To > 0 ? std::pow(p_layer.To / p_layer.From, 1 / (length * Sound.Rate)) : 1;
        const double decay = p_layer.Decay > 0 ? std::exp(-1 / (p_layer.Decay * double(Sound.Rate))) : 1;
        const double lowPass = FilterShare(p_layer.LowPass, Sound.Rate),
                     highPass = FilterShare(p_layer.HighPass, Sound.Rate);
        // The least attack avoids 0 / 0 at the first sample.
        const double attack = std::max<double>(p_layer.Attack, 1e-4), swell = stepOf(p_layer.Swell);
        const uint32_t seed = NextSeed();
        // With 0.25 the swell starts at a loudness of 0.6 and rises, with 0.75 it starts there and
        // falls. Parts with an end start at the quietest, 0.2.
        const double firstSwell = !p_voicing.IsEndless ? 0 : m_isRising ? 0.25 : 0.75;
        double step = stepOf(p_layer.From * p_voicing.Pitch), phase = 0, gain = p_layer.Gain;
        double smooth = 0, smoother = 0, low = 0;
        const WaveTables::Table* turn = &WAVES.For(p_layer.Wave, step);
        int64_t place = first % m_frames;
        for (int64_t i = -settling; i < count && gain > 1e-5; ++i, step *= glide, gain *= decay) {
            if (first + i >= m_frames && !m_recipe.IsLoop) break;
            phase += step;
            phase -= std::floor(phase);
            if (glide != 1) turn = &WAVES.For(p_layer.Wave, step);
            const bool isNoise = p_layer.Wave == EWave::Noise;
            const double wave = isNoise ? NoiseAt(seed, i < 0 ? i + count : i) : ValueAt(*turn, phase);
            // Two equal low passes in a row cut more steeply than one. low follows the deep tones,
            // which are subtracted below as the high pass.
            smooth += (wave - smooth) * lowPass;
            smoother += (smooth - smoother) * lowPass;
            low += (smoother - low) * highPass;
            if (i < 0) continue;
            const double time = static_cast<double>(i) / Sound.Rate;
            double loudness = gain;
            // The lowest of the three counts, so a note too short for both attack and fade peaks
            // below its full loudness instead of jumping.
            if (!p_voicing.IsEndless) loudness *= std::min({1.0, time / attack, (length - time) / p_voicing.FadeOut});
            if (p_layer.Swell > 0)
                loudness *= 0.6 - 0.4 * std::cos(TURN * (swell * static_cast<double>(i) + firstSwell));
            for (int32_t ear = 0; ear < Sound.Channels; ++ear)
                Sound.Samples[place * Sound.Channels + ear] +=
                    static_cast<float>((smoother - low) * loudness) * p_ears[ear];
            if (++place == m_frames) place = 0;
        }
    }

    /// Writes repetitions out, the innermost ones first.
    static std::string Unfold(std::string p_notes) {
        // The first ] and the last [ before it are an innermost pair: "[C4 [E4]*2]*2" becomes "[C4
        // E4 E4 ]*2", and then C4 E4 E4 twice.
        for (size_t end = 0; (end = p_notes.find(']')) != p_notes.npos;) {
            const size_t start = p_notes.rfind('[', end);
            int count = 0;
            const char* number = p_notes.data() + std::min(end + 2, p_notes.size());
            // A missing number, or one too large for an int, leaves count at 0, which is refused
            // below.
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
        // The place in this text is the number of half tones above C. F#3 is 5 + 1 - 12 - 9 = -15
        // half tones from A4, so 440 * 2^(-1.25), about 185 Hz.
        const size_t letter = p_note.empty() ? p_note.npos : std::string_view("C D EF G A B").find(p_note[0]);
        const int shift = p_note.size() != 3 ? 0 : p_note[1] == '#' ? 1 : p_note[1] == 'b' ? -1 : 0;
        if (letter == p_note.npos || p_note.size() != (shift ? 3 : 2) || p_note.back() < '0' || p_note.back() > '8')
            throw SoundError("\"" + p_note + "\" is no note, such as C4, F#3 or Bb5");
        const int aboveA4 = static_cast<int>(letter) + shift + 12 * (p_note.back() - '4') - 9;
        return 440 * std::exp2(static_cast<float>(aboveA4) / 12);
    }

    const SoundRecipe& m_recipe;
    const int64_t m_frames;
    const int32_t m_variant;
    uint32_t m_seed;
    bool m_isRising = false;
};

/// Adds the sound of a room to one channel: four echoes that feed themselves, and two that blur the first four.
void AddRoom(SoundData& p_sound, int32_t p_channel, float p_share, bool p_isLoop) {
    struct Echo {
        Echo(double p_seconds, int32_t p_rate) : Line(SamplesIn(p_seconds, p_rate)) {}
        // Moves on to the oldest value, which the caller reads and then overwrites.
        float& Next() {
            if (++At == Line.size()) At = 0;  // a division would take longer than all the rest
            return Line[At];
        }
        std::vector<float> Line;
        size_t At = 0;
        float Low = 0;
    };
    constexpr float KEPT = 0.8f, BLUR = 0.5f;
    // In this time the longest echo of the first ear goes round about 45 times, and 0.8^45 is
    // about 0.00004.
    constexpr double DYING_AWAY = 2;  // seconds
    const auto damping = static_cast<float>(FilterShare(3000, p_sound.Rate));
    // The walls aren't equally far from both ears.
    const double size = 1 + 0.07 * p_channel;
    std::vector<Echo> echoes, blurs;
    for (const double seconds : {0.0297, 0.0371, 0.0411, 0.0437}) echoes.emplace_back(size * seconds, p_sound.Rate);
    for (const double seconds : {0.005, 0.0017}) blurs.emplace_back(size * seconds, p_sound.Rate);
    const auto frames = static_cast<int64_t>(p_sound.Samples.size() / p_sound.Channels);
    // The start of a loop is heard in the echo of its end.
    const int64_t first = p_isLoop ? -std::min(frames, SamplesIn(DYING_AWAY, p_sound.Rate)) : 0;
    for (int64_t i = first; i < frames; ++i) {
        float& sample = p_sound.Samples[(i < 0 ? i + frames : i) * p_sound.Channels + p_channel];
        float heard = 0;
        // Each echo hears its own end again, KEPT times as loud and with its high tones damped.
        // They take the sample before the room is added to it below.
        for (Echo& echo : echoes) {
            float& place = echo.Next();
            heard += place / 4;
            echo.Low += (place - echo.Low) * damping;
            place = sample + KEPT * echo.Low;
        }
        // Spreads a click in time but leaves each pitch as strong as it was. A single 1 comes out
        // as -0.5, then as 0.75 and 0.375, each one length of the line later.
        for (Echo& blur : blurs) {
            float& place = blur.Next();
            const float in = heard + BLUR * place;
            heard = std::exchange(place, in) - BLUR * in;
        }
        if (i >= 0) sample += p_share * heard;
    }
}

void AddAll(const char* p_name, const auto& p_parts, const auto& p_add) {
    for (size_t i = 0; i < p_parts.size(); ++i) {
        try {
            p_add(p_parts[i]);
        } catch (const SoundError& error) {
            // The message names the part, counted from 0, such as Layers[2].
            throw SoundError(p_name + ("[" + std::to_string(i)) + "]: " + error.what());
        }
    }
}

}

SoundData Synthesize(const SoundRecipe& p_recipe, int32_t p_variant) {
    // The negated form refuses not-a-number too. The least Length is that of the end fade, so the
    // fade below fits into the samples.
    if (!(p_recipe.Length >= END_FADE && p_recipe.Length <= LONGEST))
        throw SoundError("Length: must be between 0.01 and 600 seconds");
    if (p_recipe.Rate < 8000 || p_recipe.Rate > SAMPLE_RATE) throw SoundError("Rate: must be between 8000 and 48000");
    if (!(p_recipe.Tempo >= 10)) throw SoundError("Tempo: must be 10 beats a minute or more");
    if (p_recipe.Variants < 1 || p_recipe.Variants > MOST_VARIANTS)
        throw SoundError("Variants: must be between 1 and " + std::to_string(MOST_VARIANTS));
    Synthesizer synthesizer(p_recipe, p_variant);
    AddAll("Layers", p_recipe.Layers, [&](const SoundLayer& p_layer) { synthesizer.AddLayer(p_layer); });
    AddAll("Tracks", p_recipe.Tracks, [&](const SoundTrack& p_track) { synthesizer.AddTrack(p_track); });
    SoundData& sound = synthesizer.Sound;
    // The room comes after all parts, because its echoes hear their sum, and before the fade,
    // which has to end the echoes too.
    for (int32_t channel = 0; p_recipe.Room > 0 && channel < sound.Channels; ++channel)
        AddRoom(sound, channel, p_recipe.Room, p_recipe.IsLoop);
    // A note may still ring at the end: without this fade it would click.
    const auto fade = static_cast<size_t>(SamplesIn(END_FADE, p_recipe.Rate) * sound.Channels);
    // i counts back from the end, so the last sample is multiplied by 0. A loop must not fade, as
    // its end leads into its start.
    for (size_t i = 0; !p_recipe.IsLoop && i < fade; ++i)
        sound.Samples[sound.Samples.size() - 1 - i] *= static_cast<float>(i) / static_cast<float>(fade);
    // sound is a reference, so a plain return would copy the samples.
    return std::move(sound);
}

}
