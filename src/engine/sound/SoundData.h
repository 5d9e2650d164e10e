// Sound as samples, and the files that hold them. Any thread.
#pragma once
#include <cstdint>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace Drovix::Engine {

/// The rate of the mix, of the microphone and of synthesised sounds.
inline constexpr int32_t SAMPLE_RATE = 48000;

struct SoundError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

struct SoundData {
    int32_t Rate = SAMPLE_RATE;
    int32_t Channels = 1;        ///< 1 or 2
    std::vector<float> Samples;  ///< interleaved, from -1 to 1

    float Length() const { return static_cast<float>(Samples.size() / Channels) / static_cast<float>(Rate); }
    float Peak() const;
};

/// A sound that waits to be played. It needs half the memory.
struct StoredSound {
    StoredSound() = default;
    explicit StoredSound(const SoundData& p_sound);

    int32_t Rate = SAMPLE_RATE;
    int32_t Channels = 1;
    std::vector<int16_t> Samples;

    float Length() const { return static_cast<float>(Samples.size() / Channels) / static_cast<float>(Rate); }
};

/// Decodes Ogg Vorbis. Throws a SoundError.
SoundData DecodeOgg(std::string_view p_bytes);
/// Makes a WAV file with 16 bits a sample.
std::string EncodeWav(const SoundData& p_sound);

}
