// A picture for the interface. Main thread only.
#pragma once
#include <map>

#include "engine/ui/drawing/Atlas.h"

namespace Drovix::Engine {

/// What the file of a sprite shows. Constant: any thread.
struct SpritePicture {
    Vector2 Size;
    bool IsDrawing = false;  ///< then it comes in any size that is asked for, else in its own
    std::function<Pixels(int32_t p_width, int32_t p_height)> Rasterize;
};

class Sprite {
public:
    /// The one of the content, shared by all. It is loaded when it is first asked whether it is ready.
    static std::shared_ptr<Sprite> Named(const std::string& p_key);
    explicit Sprite(std::shared_ptr<const SpritePicture> p_picture) : m_picture(std::move(p_picture)) {}

    /// Never, when it failed: the log tells.
    bool IsReady();
    bool IsAwaited() const { return m_awaitedKey.has_value(); }

    // Of one that is ready.

    Vector2 Size() const;  ///< its own pixels
    /// For being shown that many pixels large: a drawing is rasterised for it.
    AtlasRegion RegionFor(Vector2 p_pixels);
    /// At a point given in shares, from the bottom left.
    float AlphaAt(Vector2 p_shares);
    /// Eight corners, clockwise and in shares, around all that is not transparent.
    std::array<Vector2, 8> Outline();

private:
    const Pixels& OwnPixels();

    Text m_awaitedKey;
    std::unique_ptr<IArtLoad> m_load;
    std::shared_ptr<const SpritePicture> m_picture;
    std::map<std::pair<int32_t, int32_t>, CachedRegion> m_regions;
    Pixels m_ownPixels;
};

}
