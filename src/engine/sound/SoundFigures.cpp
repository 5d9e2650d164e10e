/*
 * Measures sounds in figures and as a picture. One Fourier transform does the work on pitches:
 * SpectrumOf adds up energy block by block for Measure, LoudestGhost and Spectrogram, while
 * LikenessOf uses the transform to try all shifts of two sounds at once. Loudness, sides and seam
 * are taken from the samples directly. Decibels turns the energies into figures, and its floor
 * keeps silent and empty sounds from dividing by zero. Channels must be 1 or 2.
 */
#include "engine/sound/SoundFigures.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <numbers>
#include <numeric>

namespace Drovix::Engine {
namespace {

using Complex = std::complex<double>;
constexpr double SILENCE = 1e-12;

// A quarter of the whole gives 10 * log10(0.25), about -6 dB. Silence gives -120, also when the
// whole is zero too.
float Decibels(double p_energy, double p_whole = 1) {
    return static_cast<float>(10 * std::log10(std::max(p_energy / std::max(p_whole, SILENCE), SILENCE)));
}

/// The fast Fourier transform, in place. The size is a power of two.
void Transform(std::vector<Complex>& p_values) {
    const size_t size = p_values.size();
    // Brings the values into the order of their mirrored bits, which the steps below need.
    // mirrored counts along with i but carries from the top bit down: for size 8 it runs 4, 2, 6,
    // 1. The comparison swaps each pair once, as a second swap would undo the first.
    for (size_t i = 1, mirrored = 0; i < size; ++i) {
        size_t bit = size / 2;
        for (; mirrored & bit; bit /= 2) mirrored ^= bit;
        mirrored ^= bit;
        if (i < mirrored) std::swap(p_values[i], p_values[mirrored]);
    }
    for (size_t length = 2; length <= size; length *= 2) {
        const Complex turn = std::polar(1.0, -2 * std::numbers::pi / static_cast<double>(length));
        for (size_t start = 0; start < size; start += length) {
            Complex factor = 1;
            for (size_t i = start; i < start + length / 2; ++i, factor *= turn) {
                const Complex odd = p_values[i + length / 2] * factor;
                p_values[i + length / 2] = p_values[i] - odd;
                p_values[i] += odd;
            }
        }
    }
}

size_t FramesOf(const SoundData& p_sound) { return p_sound.Samples.size() / p_sound.Channels; }

/// Both channels as one number, because one transform can then do them together.
Complex FrameAt(const SoundData& p_sound, size_t p_frame) {
    const float* frame = &p_sound.Samples[p_frame * p_sound.Channels];
    return {frame[0], p_sound.Channels == 2 ? frame[1] : 0};
}

/// The energy of each pitch, in steps of Rate / p_size Hz.
std::vector<double> SpectrumOf(const SoundData& p_sound, size_t p_size, size_t p_from, size_t p_to) {
    std::vector<double> energy(p_size / 2 + 1);
    for (size_t start = p_from; start < p_to; start += p_size) {
        std::vector<Complex> block(p_size);
        for (size_t i = 0; i < std::min(p_to - start, p_size); ++i) block[i] = FrameAt(p_sound, start + i);
        Transform(block);
        // The channels share the block as real and imaginary parts, so a pitch and its mirror
        // p_size - i each hold a mix of both. In their sum the mixed terms cancel, which leaves
        // twice the energy of left plus right.
        for (size_t i = 0; i < p_size; ++i) energy[std::min(i, p_size - i)] += std::norm(block[i]);
    }
    return energy;
}

/// Hears as people do: deep tones are softer, and high ones louder. The two filters are those of ITU-R BS.1770.
class Ear {
public:
    // The first filter leaves the deepest tones as they are and lifts the highest ones by top,
    // about 1.585 or 4 dB. The second weighs its inputs with 1, -2 and 1, which add up to 0, so a
    // constant offset vanishes.
    explicit Ear(int32_t p_rate) {
        const double shelf = std::tan(std::numbers::pi * 1681.974 / p_rate), top = std::pow(10, 4.0 / 20),
                     middle = std::pow(top, 0.4997), width = shelf / 0.70718, square = shelf * shelf;
        m_filters[0] = {(top + middle * width + square) / (1 + width + square),
                        2 * (square - top) / (1 + width + square),
                        (top - middle * width + square) / (1 + width + square), 2 * (square - 1) / (1 + width + square),
                        (1 - width + square) / (1 + width + square)};
        const double low = std::tan(std::numbers::pi * 38.135 / p_rate), lowWidth = low / 0.50033,
                     lowSquare = low * low;
        m_filters[1] = {1, -2, 1, 2 * (lowSquare - 1) / (1 + lowWidth + lowSquare),
                        (1 - lowWidth + lowSquare) / (1 + lowWidth + lowSquare)};
    }
    // The filters remember earlier samples, so an Ear must hear one channel alone, in order.
    double Hear(double p_sample) {
        for (Filter& filter : m_filters) p_sample = filter.Pass(p_sample);
        return p_sample;
    }

private:
    struct Filter {
        double In0 = 0, In1 = 0, In2 = 0, Out1 = 0, Out2 = 0, First = 0, Second = 0;
        double Pass(double p_in) {
            const double out = In0 * p_in + First;
            First = In1 * p_in - Out1 * out + Second;
            Second = In2 * p_in - Out2 * out;
            return out;
        }
    };
    Filter m_filters[2];
};

/// Compares the fifth of a second around the start of a loop with what is usual in the seconds before and after it.
float SeamOf(const SoundData& p_sound) {
    constexpr int32_t BESIDE = 5;
    // Slice 0 is centred on the first frame. In a long loop at 48000 Hz a slice has 9600 frames,
    // so slice 0 holds the last 4800 and the first 4800. With no frames count is 0, and the modulo
    // below isn't reached.
    const auto frames = static_cast<int64_t>(FramesOf(p_sound)),
               count = std::min<int64_t>(p_sound.Rate / 5, frames / 4);
    std::vector<double> energies;
    for (int32_t slice = -BESIDE; slice <= BESIDE; ++slice) {
        double& energy = energies.emplace_back();
        for (int64_t i = slice * count - count / 2; i < slice * count + count / 2; ++i)
            energy += std::norm(FrameAt(p_sound, (i % frames + frames) % frames));
    }
    // Must be read before nth_element reorders the slices. The sixth of eleven is their median,
    // which one loud event beside the seam hardly moves.
    const double seam = energies[BESIDE];
    std::ranges::nth_element(energies, energies.begin() + BESIDE);
    return Decibels(seam, energies[BESIDE]);
}

// Equal channels give -120. One channel alone gives 0, because sum and difference are then equally
// strong. Mono skips the loop and gives -120.
float SidesOf(const SoundData& p_sound) {
    double middle = 0, sides = 0;
    for (size_t i = 0; p_sound.Channels == 2 && i < p_sound.Samples.size(); i += 2) {
        const double left = p_sound.Samples[i], right = p_sound.Samples[i + 1];
        middle += (left + right) * (left + right);
        sides += (left - right) * (left - right);
    }
    return Decibels(sides, middle);
}

// Finds the shift with the largest sum of products and divides it by what equal sounds would
// reach. The first channel of each sound counts, and an inverted copy counts as equal.
float LikenessOf(const SoundData& p_first, const SoundData& p_second) {
    // With room for both lengths, the end of one sound can't wrap round and meet the start of the
    // other.
    size_t size = 1;
    while (size < FramesOf(p_first) + FramesOf(p_second)) size *= 2;
    std::vector<Complex> transforms[2];
    double energies[2] = {};
    for (int i = 0; i < 2; ++i) {
        const SoundData& sound = i == 0 ? p_first : p_second;
        transforms[i].resize(size);
        for (size_t frame = 0; frame < FramesOf(sound); ++frame) {
            transforms[i][frame] = sound.Samples[frame * sound.Channels];
            energies[i] += std::norm(transforms[i][frame]);
        }
        Transform(transforms[i]);
    }
    // The product of the transforms is the transform of all sums that the shifts give.
    for (size_t i = 0; i < size; ++i) transforms[0][i] *= std::conj(transforms[1][i]);
    // A forward transform serves as the inverse: the sums come out in mirrored order, which a
    // maximum ignores, and size times too large, which the division below takes back.
    Transform(transforms[0]);
    double most = 0;
    for (const Complex& sum : transforms[0]) most = std::max(most, std::abs(sum));
    return static_cast<float>(most / static_cast<double>(size) / std::sqrt(energies[0] * energies[1] + SILENCE));
}

}

float LoudnessOf(const SoundData& p_sound, float p_seconds) {
    const size_t slice = p_sound.Rate / 10;
    const auto count = static_cast<std::ptrdiff_t>(std::lround(p_seconds * 10));
    // The extra slices hold the rest after the last whole tenth, and a sound shorter than the
    // window counts as followed by silence. p_seconds must round to at least one tenth.
    std::vector<double> energy(FramesOf(p_sound) / slice + count);
    for (int32_t channel = 0; channel < p_sound.Channels; ++channel) {
        Ear ear(p_sound.Rate);
        for (size_t i = 0; i < FramesOf(p_sound); ++i) {
            const double heard = ear.Hear(p_sound.Samples[i * p_sound.Channels + channel]);
            energy[i / slice] += heard * heard;
        }
    }
    double loudest = 0;
    for (auto first = energy.begin(); energy.end() - first >= count; ++first)
        loudest = std::max(loudest, std::accumulate(first, first + count, 0.0));
    return Decibels(loudest / static_cast<double>(count * slice)) - 0.691f;
}

// A step of the spectrum is 1.46 Hz at a Rate of 48000. Pitches end at half the Rate, so at 8000
// Hz Air stays at -120.
SoundFigures Measure(const SoundData& p_sound) {
    constexpr size_t SIZE = 32768;
    double bands[4] = {}, whole = 0;
    const std::vector<double> spectrum = SpectrumOf(p_sound, SIZE, 0, FramesOf(p_sound));
    for (size_t i = 0; i < spectrum.size(); ++i) {
        const double hertz = static_cast<double>(i) * p_sound.Rate / SIZE;
        bands[hertz < 250 ? 0 : hertz < 2000 ? 1 : hertz < 5000 ? 2 : 3] += spectrum[i];
        whole += spectrum[i];
    }
    return {.Loudness = LoudnessOf(p_sound),
            .Bass = Decibels(bands[0], whole),
            .Body = Decibels(bands[1], whole),
            .Presence = Decibels(bands[2], whole),
            .Air = Decibels(bands[3], whole),
            .OnSmallSpeakers = Decibels(whole - bands[0], whole),
            .Sides = SidesOf(p_sound),
            .Seam = SeamOf(p_sound)};
}

float LargestLikeness(const std::vector<SoundData>& p_variants) {
    float largest = 0;
    for (size_t i = 0; i < p_variants.size(); ++i)
        for (size_t other = 0; other < i; ++other)
            largest = std::max(largest, LikenessOf(p_variants[i], p_variants[other]));
    return largest;
}

float LoudestGhost(const SoundRecipe& p_recipe) {
    constexpr size_t SIZE = 16384, HIGH_NOTE = 1047;  // C6
    double loudest = SILENCE;
    const auto listen = [&](const SoundLayer& p_layer, float p_pitch) {
        if (p_layer.Wave == EWave::Noise) return;
        // With whole turns in the transform, each overtone is one of its pitches, and all others are ghosts.
        const auto turns = static_cast<size_t>(p_pitch * SIZE / static_cast<float>(p_recipe.Rate)) | 1;
        // An odd number of turns has no factor in common with SIZE, so an overtone folded back at
        // the sample rate lands beside the true ones. 1047 Hz at 48000 gives 357 turns, and the
        // tone is tuned to them, at about 1046 Hz.
        const SoundLayer tone{.Wave = p_layer.Wave,
                              .From = static_cast<float>(turns) * static_cast<float>(p_recipe.Rate) / SIZE,
                              .LowPass = p_layer.LowPass};
        const SoundData note = Synthesize(
            {.Length = 2.5f * SIZE / static_cast<float>(p_recipe.Rate), .Rate = p_recipe.Rate, .Layers = {tone}});
        // Leaves out the first block and the last half block, which hold the start of the tone and
        // its end fade. Places up to 4 beside an overtone count as part of it.
        const std::vector<double> spectrum = SpectrumOf(note, SIZE, SIZE, 2 * SIZE);
        for (size_t i = 0; i < spectrum.size(); ++i)
            if (const size_t beside = i % turns; std::min(beside, turns - beside) > 4)
                loudest = std::max(loudest, spectrum[i] / spectrum[turns]);
    };
    // A glide is tested at its higher end, where fewer overtones fit. In a track, From multiplies
    // the pitch of the note.
    for (const SoundLayer& layer : p_recipe.Layers) listen(layer, std::max(layer.From, layer.To));
    for (const SoundTrack& track : p_recipe.Tracks)
        for (const SoundLayer& layer : track.Layers) listen(layer, HIGH_NOTE * layer.From);
    return Decibels(loudest);
}

// Needs two passes, because the light of a pixel depends on the loudest pitch of all columns.
Pixels Spectrogram(const SoundData& p_sound) {
    constexpr size_t SIZE = 4096;
    constexpr int32_t WIDTH = 1600, HEIGHT = 480;
    constexpr double LOWEST = 40, HIGHEST = 16000, RANGE = 80;
    Pixels picture(WIDTH, HEIGHT, {0, 0, 0, 255});
    const size_t frames = FramesOf(p_sound);
    std::vector<std::vector<double>> columns;
    double loudest = SILENCE;
    for (size_t x = 0; x < WIDTH; ++x) {
        const size_t from = frames * x / WIDTH;
        columns.push_back(SpectrumOf(p_sound, SIZE, from, std::min(frames, from + SIZE)));
        loudest = std::max(loudest, std::ranges::max(columns.back()));
    }
    for (int32_t x = 0; x < WIDTH; ++x) {
        for (int32_t row = 0; row < HEIGHT; ++row) {
            // Equal heights are equal ratios: row 0 is 16000 Hz, and row 240 is 40 * sqrt(400) =
            // 800 Hz.
            const double hertz = LOWEST * std::pow(HIGHEST / LOWEST, 1 - static_cast<double>(row) / HEIGHT);
            const auto pitch = static_cast<size_t>(hertz * SIZE / p_sound.Rate);
            if (pitch >= columns[x].size()) continue;
            // -80 dB and less are black. -40 dB gives 0.5, so red is 0.5, green 0.25 and blue 0.3.
            const auto light =
                static_cast<float>(std::clamp(1 + Decibels(columns[x][pitch], loudest) / RANGE, 0.0, 1.0));
            picture.At(x, row) = Color32::From({light, light * light, 0.3f * (1 - light) * light * 4, 1});
        }
    }
    return picture;
}

}
