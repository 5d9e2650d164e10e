// Letters and sprites share large textures, so that a screen is a few draw calls. Main thread only.
#pragma once
#include "engine/render/Texture.h"

namespace Drovix::Engine {

/// A place in an atlas. When a page is full, a new one is begun. A page is freed when nobody draws from it any more.
struct AtlasRegion {
    /// Large pictures get a texture of their own.
    static AtlasRegion Of(const Pixels& p_pixels);

    /// A part of the region, given in shares.
    Rect Part(const Rect& p_shares) const {
        return {Uv.X + Uv.Width * p_shares.X, Uv.Y + Uv.Height * p_shares.Y, Uv.Width * p_shares.Width,
                Uv.Height * p_shares.Height};
    }

    std::shared_ptr<Texture> Page;
    Rect Uv;
};

/// Remembers a region without keeping its page alive.
class CachedRegion {
public:
    AtlasRegion Get(auto&& p_makePixels) {
        if (auto page = m_page.lock()) return {std::move(page), m_uv};
        AtlasRegion region = AtlasRegion::Of(p_makePixels());
        m_page = region.Page;
        m_uv = region.Uv;
        return region;
    }
    bool IsGone() const { return m_page.expired(); }

private:
    std::weak_ptr<Texture> m_page;
    Rect m_uv;
};

}
