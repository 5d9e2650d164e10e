// Pictures that can be drawn. (0, 0) of a texture is its bottom left corner, (1, 1) the top right one.
#pragma once
#include <memory>
#include <string>

#include "engine/render/Art.h"
#include "engine/render/DeviceCopy.h"
#include "engine/render/Pixels.h"

namespace Drovix::Engine {

struct Sampling {
    bool Repeats = false;
    bool HasMipmaps = true;  ///< for what is seen smaller than it is
    bool IsSmooth = true;
};

/// Needs no device until it is drawn. Made on any thread, then main thread only.
class Texture {
public:
    explicit Texture(std::shared_ptr<const Pixels> p_pixels, Sampling p_sampling = {});
    explicit Texture(Pixels p_pixels, Sampling p_sampling = {});
    /// The picture of the content, shared by all who hold it, loaded when it is first asked for its pixels.
    static std::shared_ptr<Texture> Named(const std::string& p_key);
    /// One that cameras draw into. It has no pixels here: see Graphics::ReadPixels.
    static std::shared_ptr<Texture> Target(int32_t p_width, int32_t p_height);

    /// Null for a target, and while it is on its way. A plain stand-in when it failed.
    const std::shared_ptr<const Pixels>& GetPixels();
    /// Zero while it is on its way.
    Vector2Int Size();
    bool IsTarget() const { return m_targetSize.X > 0; }
    const Sampling& GetSampling() const { return m_sampling; }

    /// Other pixels, also of another size: the next frame of a video.
    void SetPixels(std::shared_ptr<const Pixels> p_pixels);
    /// Changes a part of it: a new letter in an atlas. Only the rows that changed go to the device again.
    void Write(const Pixels& p_part, int32_t p_x, int32_t p_row);

    // For the device.
    struct Rows {
        int32_t First = 0, End = 0;
    };
    Rows TakeChangedRows();
    DeviceCopy OnDevice;

private:
    std::shared_ptr<const Pixels> m_pixels;
    std::shared_ptr<Pixels> m_written;  // the same, once they are its own
    Sampling m_sampling;
    Vector2Int m_targetSize;
    Rows m_changed;
    Text m_awaitedKey;
    std::unique_ptr<IArtLoad> m_load;
};

}
