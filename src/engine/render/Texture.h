// Pictures that can be drawn. (0, 0) of a texture is its bottom left corner, (1, 1) the top right one.
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "engine/render/Art.h"
#include "engine/render/DeviceCopy.h"
#include "engine/render/Pixels.h"

namespace Drovix::Engine {

struct Sampling {
    bool Repeats = false;
    bool HasMipmaps = true;  ///< for pictures that are drawn smaller than they are
    bool IsSmooth = true;
};

/// A texture needs no device until it is drawn. It may be made on any thread, but is then for the main thread only.
class Texture {
public:
    explicit Texture(std::shared_ptr<const Pixels> p_pixels, Sampling p_sampling = {});
    explicit Texture(Pixels p_pixels, Sampling p_sampling = {});
    /// A picture of the content. All users share it, and it is loaded when somebody first asks for its pixels.
    static std::shared_ptr<Texture> Named(const std::string& p_key);
    /// A texture that cameras draw into. It has no pixels here: see Graphics::ReadPixels.
    static std::shared_ptr<Texture> Target(int32_t p_width, int32_t p_height);
    /// A texture that only Write fills. A pixel that nobody has written has any colour.
    static std::shared_ptr<Texture> Blank(int32_t p_width, int32_t p_height, Sampling p_sampling);

    /// Null for a target or a blank texture, while the picture is being loaded, and for a large one that only the
    /// device still has. A plain stand-in when loading failed.
    const std::shared_ptr<const Pixels>& GetPixels();
    /// Zero while the picture is being loaded.
    Vector2Int Size();
    bool IsTarget() const { return m_isTarget; }
    const Sampling& GetSampling() const { return m_sampling; }

    /// Sets other pixels, which may have another size: the next frame of a video.
    void SetPixels(std::shared_ptr<const Pixels> p_pixels);
    /// Changes a part of the texture, like a new letter in an atlas. Only this part is uploaded, and GetPixels doesn't
    /// show it. It must lie inside.
    void Write(Pixels p_part, int32_t p_x, int32_t p_row);

    /// A part that the device must upload. The first row is the top one.
    struct Part {
        std::shared_ptr<const Pixels> Picture;
        int32_t X = 0, Row = 0;
    };
    std::vector<Part> TakeChangedParts();
    DeviceCopy OnDevice;

private:
    std::shared_ptr<const Pixels> m_pixels;
    Sampling m_sampling;
    Vector2Int m_size;
    bool m_isTarget = false;
    std::vector<Part> m_changed;
    Text m_awaitedKey;
    std::unique_ptr<IArtLoad> m_load;
};

}
