// A picture for the interface. Main thread only.
#pragma once
#include <map>

#include "engine/ui/drawing/Atlas.h"

namespace Drovix::Engine {

/// The content of a sprite's file. Never changes, so any thread may read it.
struct SpritePicture {
    Vector2 Size;
    bool IsDrawing = false;  ///< a drawing is made in any size, a picture only in its own
    std::function<Pixels(int32_t p_width, int32_t p_height)> Rasterize;
};

class Sprite {
public:
    /// A sprite of the content, which all users share. The first call of IsReady starts to load it.
    static std::shared_ptr<Sprite> Named(const std::string& p_key);
    explicit Sprite(std::shared_ptr<const SpritePicture> p_picture) : m_picture(std::move(p_picture)) {}

    /// Stays false when loading failed: the log has the error.
    bool IsReady();
    bool IsAwaited() const { return m_awaitedKey.has_value(); }

    // The following functions are for sprites that are ready.

    Vector2 Size() const;  ///< in pixels of the picture
    /// The region to draw from when the sprite is shown at that size in pixels. A drawing is rasterised for that size.
    AtlasRegion RegionFor(Vector2 p_pixels);
    /// The alpha at a point that is given in shares, from the bottom left.
    float AlphaAt(Vector2 p_shares);
    /// Eight corners around all that is not transparent, clockwise and in shares.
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
