// What the program and its FFmpeg module know of each other. The module is loaded on first use: linked, its libraries
// would add 55 ms to every start.
#pragma once
#include <cstdint>
#include <memory>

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

struct VideoModule {
    std::unique_ptr<IVideoReader> (*Open)(const char* p_file);

    /// Throws when it is not beside the program. Any thread.
    static const VideoModule& Load();
};

}
