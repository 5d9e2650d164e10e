/*
 * Decodes Ogg Vorbis into float samples, packs them into 16 bits for storage, and writes them as
 * WAV. Samples of several channels are interleaved.
 */
#include "engine/sound/SoundData.h"

#define OV_EXCLUDE_STATIC_CALLBACKS
#include <vorbis/vorbisfile.h>

#include <algorithm>
#include <cmath>
#include <memory>

namespace Drovix::Engine {

float SoundData::Peak() const {
    float peak = 0;
    for (const float sample : Samples) peak = std::max(peak, std::abs(sample));
    return peak;
}

StoredSound::StoredSound(const SoundData& p_sound) : Rate(p_sound.Rate), Channels(p_sound.Channels) {
    Samples.reserve(p_sound.Samples.size());
    // Clamped first, because a louder sample wouldn't fit into 16 bits. 1 becomes 32767 and -1
    // becomes -32767.
    for (const float sample : p_sound.Samples)
        Samples.push_back(static_cast<int16_t>(std::lround(std::clamp(sample, -1.0f, 1.0f) * 32767)));
}

// Takes the bytes it has read off the front of the view, so the view itself is the position. At
// the end it returns 0.
static size_t ReadBytes(void* p_to, size_t, size_t p_count, void* p_bytes) {
    auto& bytes = *static_cast<std::string_view*>(p_bytes);
    const size_t read = bytes.copy(static_cast<char*>(p_to), p_count);
    bytes.remove_prefix(read);
    return read;
}

SoundData DecodeOgg(std::string_view p_bytes) {
    OggVorbis_File file;
    if (ov_open_callbacks(&p_bytes, &file, nullptr, 0, {ReadBytes}) != 0) throw SoundError("is no Ogg Vorbis file");
    // Made only after the file was opened; from here on, each exception closes it too.
    const std::unique_ptr<OggVorbis_File, int (*)(OggVorbis_File*)> closer(&file, ov_clear);
    SoundData sound{static_cast<int32_t>(ov_info(&file, -1)->rate), ov_info(&file, -1)->channels};
    if (sound.Channels > 2) throw SoundError("has more than two channels");
    float** channels = nullptr;
    int stream = 0;
    // 0 is the end, and a negative count an error. The channels are checked each time because a
    // file can chain streams of different formats.
    while (const long count = ov_read_float(&file, &channels, 4096, &stream)) {
        if (count < 0 || ov_info(&file, -1)->channels != sound.Channels)
            throw SoundError("is damaged after " + std::to_string(sound.Length()) + " seconds");
        for (long i = 0; i < count; ++i)
            for (int32_t channel = 0; channel < sound.Channels; ++channel)
                sound.Samples.push_back(channels[channel][i]);
    }
    return sound;
}

std::string EncodeWav(const SoundData& p_sound) {
    std::string bytes;
    const auto put = [&](int64_t p_value, int p_size) {
        // The lowest byte goes first, as WAV demands: 300 in two bytes is 44, 1.
        for (int i = 0; i < p_size; ++i) bytes += static_cast<char>(p_value >> 8 * i);
    };
    const auto size = static_cast<int64_t>(2 * p_sound.Samples.size());
    bytes += "RIFF";
    // The size of all that follows this field: 4 bytes for "WAVE", 24 for the format, 8 for the
    // head of the data, and the samples.
    put(36 + size, 4);
    bytes += "WAVEfmt ";
    put(16, 4);
    put(1, 2);  // plain integers
    put(p_sound.Channels, 2);
    put(p_sound.Rate, 4);
    // Bytes per second: 48000 in stereo gives 192000.
    put(p_sound.Rate * p_sound.Channels * 2, 4);
    put(p_sound.Channels * 2, 2);
    put(16, 2);
    bytes += "data";
    put(size, 4);
    for (const int16_t sample : StoredSound(p_sound).Samples) put(sample, 2);
    return bytes;
}

}
