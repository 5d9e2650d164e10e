// What the program and its FFmpeg module know of each other. The module is loaded on first use: linked, its libraries
// would add 55 ms to every start.
#pragma once
#include <cstdint>
#include <memory>
#include <span>

namespace Drovix::Engine {

/// The pictures of a file, one after the other. Errors are std::runtime_error. One thread at a time.
class IVideoReader {
public:
    virtual ~IVideoReader() = default;
    /// Writes the next picture as RGBA, top row first, and tells when it is due. False at the end.
    virtual bool Next(uint8_t* p_pixels, double& p_seconds) = 0;

    int32_t Width = 0, Height = 0;
    double Length = 0;  ///< seconds
};

struct VideoFormat {
    int32_t Width = 0, Height = 0;  ///< even
    float FrameRate = 30;
    int32_t SampleRate = 0;  ///< of two channels; 0: no sound
    int64_t BitRate = 0;
    int32_t KeyframeSeconds = 3;
};

/// An MP4 file of H.264 and AAC. Errors are std::runtime_error. One thread at a time.
class IVideoWriter {
public:
    virtual ~IVideoWriter() = default;
    /// RGBA, top row first. Left out when it isn't later than the last one.
    virtual void AddFrame(const uint8_t* p_pixels, double p_seconds) = 0;
    /// Interleaved. They follow those before without a gap.
    virtual void AddSamples(std::span<const float> p_samples) = 0;
    /// Without it the file cannot be played.
    virtual void Finish() = 0;
};

struct VideoModule {
    std::unique_ptr<IVideoReader> (*Open)(const char* p_file);
    std::unique_ptr<IVideoWriter> (*Create)(const char* p_file, const VideoFormat& p_format);

    /// Throws when it is not beside the program. Any thread.
    static const VideoModule& Load();
};

}
