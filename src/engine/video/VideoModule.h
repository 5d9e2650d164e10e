// The interface between the program and its FFmpeg module. The module is loaded when it is first used: if it were
// linked, its libraries would add 55 ms to every start.
#pragma once
#include <cstdint>
#include <memory>
#include <span>

namespace Drovix::Engine {

/// Reads the pictures of a file, one after the other. Errors are std::runtime_error. One thread at a time.
class IVideoReader {
public:
    virtual ~IVideoReader() = default;
    /// Writes the next picture as RGBA, top row first, and tells when it is due. False at the end.
    virtual bool Next(uint8_t* p_pixels, double& p_seconds) = 0;

    int32_t Width = 0, Height = 0;
    double Length = 0;  ///< seconds
};

struct VideoFormat {
    int32_t Width = 0, Height = 0;  ///< even numbers
    float FrameRate = 30;
    int32_t SampleRate = 0;  ///< the sound has two channels; 0: no sound
    int64_t BitRate = 0;
    int32_t KeyframeSeconds = 3;
};

/// Writes an MP4 file with H.264 and AAC. Errors are std::runtime_error. One thread at a time.
class IVideoWriter {
public:
    virtual ~IVideoWriter() = default;
    /// Takes RGBA, top row first. The picture is left out when it isn't later than the last one.
    virtual void AddFrame(const uint8_t* p_pixels, double p_seconds) = 0;
    /// The samples are interleaved, and follow the samples before without a gap.
    virtual void AddSamples(std::span<const float> p_samples) = 0;
    /// Without this call the file can't be played.
    virtual void Finish() = 0;
};

struct VideoModule {
    std::unique_ptr<IVideoReader> (*Open)(const char* p_file);
    std::unique_ptr<IVideoWriter> (*Create)(const char* p_file, const VideoFormat& p_format);

    /// Throws when the module is not beside the program. Any thread.
    static const VideoModule& Load();
};

}
