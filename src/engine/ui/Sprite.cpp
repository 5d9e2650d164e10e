/*
 * Shares sprites by key, loads them on demand and serves their pixels in two ways. Named hands out
 * an empty sprite that holds only its key, and repeated calls of IsReady carry it from there to a
 * finished picture; the functions below IsReady read m_picture unchecked, so they need it to have
 * returned true. RegionFor keeps one atlas region for each size, while AlphaAt and Outline read a
 * separate copy of the pixels that is made once.
 */
#include "engine/ui/Sprite.h"

#include <algorithm>

namespace Drovix::Engine {
namespace {

/// Rounds sizes up in steps, so that an element that grows doesn't fill the atlas with a picture for every size.
int32_t SideFor(float p_pixels) {
    // The result is between 2 and 2048. Steps are an eighth of the power of two below: 100 gives a
    // step of 64 / 8 = 8 and becomes 104. Below 16 the step is 1.
    const auto side = static_cast<uint32_t>(p_pixels > 2 ? std::min(p_pixels + 0.5f, 2048.0f) : 2);
    const uint32_t step = std::max(std::bit_floor(side) / 8, 1u);
    return static_cast<int32_t>((side + step - 1) / step * step);
}

/// Makes a picture half as large. Invisible pixels don't count for the colour.
Pixels Halved(const Pixels& p_pixels) {
    // An odd last row or column is dropped.
    Pixels half(p_pixels.Width / 2, p_pixels.Height / 2);
    for (int32_t row = 0; row < half.Height; ++row)
        for (int32_t x = 0; x < half.Width; ++x) {
            Vector3 sum;
            float weight = 0;
            for (int i = 0; i < 4; ++i) {
                const Color color = p_pixels.At(2 * x + i % 2, 2 * row + i / 2).ToColor();
                // Weighted by alpha: one opaque red pixel among three transparent ones gives pure
                // red with a quarter of the alpha, not a dark red.
                sum += Vector3{color.R, color.G, color.B} * color.A;
                weight += color.A;
            }
            if (weight > 0)
                half.At(x, row) = Color32::From({sum.X / weight, sum.Y / weight, sum.Z / weight, weight / 4});
        }
    return half;
}

}

std::shared_ptr<Sprite> Sprite::Named(const std::string& p_key) {
    // Never destroyed, so no sprite in it is torn down at the end of the program.
    static auto& known = *new std::map<std::string, std::shared_ptr<Sprite>>;
    if (const auto found = known.find(p_key); found != known.end()) return found->second;
    // Drawings are tiny and stay in memory, so that an icon that comes back is there at once. Other sprites are dropped
    // when nobody shows them.
    std::erase_if(known, [](const auto& p_entry) {
        const auto& picture = p_entry.second->m_picture;
        // A count of 1 means that only this map holds the sprite. One that has no picture yet goes
        // too if nobody holds it.
        return p_entry.second.use_count() == 1 && !(picture && picture->IsDrawing);
    });
    auto sprite = std::make_shared<Sprite>(nullptr);
    sprite->m_awaitedKey = p_key;
    return known[p_key] = sprite;
}

bool Sprite::IsReady() {
    // No key means that loading is over or that the sprite was made from a picture.
    if (!m_awaitedKey) return m_picture != nullptr;
    if (!m_load && ArtSource::Instance().Load) m_load = ArtSource::Instance().Load(*m_awaitedKey);
    if (m_load && !m_load->IsDone()) return false;
    if (m_load) m_picture = m_load->Sprite();
    m_load.reset();
    // Without the key, later calls answer from m_picture alone, so a failed load is not tried
    // again.
    m_awaitedKey.reset();
    return m_picture != nullptr;
}

Vector2 Sprite::Size() const { return m_picture->Size; }

AtlasRegion Sprite::RegionFor(Vector2 p_pixels) {
    std::pair size{SideFor(p_pixels.X), SideFor(p_pixels.Y)};
    if (!m_picture->IsDrawing) {
        // A picture keeps its own size, halved as long as both sides still cover the wanted ones.
        // One of 512 x 512 shown at 100 wants 104 and stops at 128, since 64 would be too small.
        const std::pair wanted = std::exchange(size, {static_cast<int32_t>(Size().X), static_cast<int32_t>(Size().Y)});
        while (size.first / 2 >= wanted.first && size.second / 2 >= wanted.second)
            size = {size.first / 2, size.second / 2};
    }
    return m_regions[size].Get([&] {
        // Sizes and pixels are halved with the same integer division, so a picture that comes in
        // its own size ends at exactly the size of the key.
        Pixels pixels = m_picture->Rasterize(size.first, size.second);
        while (pixels.Width > size.first) pixels = Halved(pixels);
        return pixels;
    });
}

const Pixels& Sprite::OwnPixels() {
    if (m_ownPixels.Values.empty()) m_ownPixels = m_picture->Rasterize(SideFor(Size().X), SideFor(Size().Y));
    return m_ownPixels;
}

float Sprite::AlphaAt(Vector2 p_shares) {
    const Pixels& pixels = OwnPixels();
    // Pixel centres lie at halves: with a width of 4, the share 0.5 gives 1.5, an even blend of
    // columns 1 and 2. Row 0 is the top, so y is turned over.
    const float x = Clamp(p_shares.X * pixels.Width - 0.5f, 0, pixels.Width - 1.0f);
    const float y = Clamp((1 - p_shares.Y) * pixels.Height - 0.5f, 0, pixels.Height - 1.0f);
    const auto left = static_cast<int32_t>(x), top = static_cast<int32_t>(y);
    const auto inRow = [&](int32_t p_row) {
        return Lerp(pixels.At(left, p_row).A, pixels.At(std::min(left + 1, pixels.Width - 1), p_row).A, x - left);
    };
    return Lerp(inRow(top), inRow(std::min(top + 1, pixels.Height - 1)), y - top) / 255;
}

// For each of eight directions, finds how far the visible pixels reach, then cuts each pair of
// neighbouring border lines to get a corner. Without a visible pixel, all corners are 0.
std::array<Vector2, 8> Sprite::Outline() {
    constexpr Vector2 SIDES[] = {{-1, 0}, {-1, 1}, {0, 1}, {1, 1}, {1, 0}, {1, -1}, {0, -1}, {-1, -1}};
    const Pixels& pixels = OwnPixels();
    const Vector2 pixel{1.0f / pixels.Width, 1.0f / pixels.Height};
    std::array<float, 8> reach;
    // No corner of a visible pixel reaches as little as -2, so this value marks an empty picture.
    reach.fill(-2);
    for (int32_t row = 0; row < pixels.Height; ++row)
        for (int32_t x = 0; x < pixels.Width; ++x)
            for (size_t i = 0; i < 8 && pixels.At(x, row).A > 0; ++i) {
                // The corner of the pixel that lies farthest in this direction.
                const Vector2 corner{(x + (SIDES[i].X > 0)) * pixel.X, 1 - (row + (SIDES[i].Y < 0)) * pixel.Y};
                reach[i] = std::max(reach[i], Dot(SIDES[i], corner));
            }
    std::array<Vector2, 8> corners{};
    for (size_t i = 0; i < 8 && reach[0] > -2; ++i) {
        const size_t next = (i + 1) % 8;
        const Vector2 first = SIDES[i], second = SIDES[next];
        // Solves Dot(first, corner) = reach[i] and Dot(second, corner) = reach[next]. Neighbours
        // are 45 degrees apart, so the divisor is not 0. For a fully opaque picture, the reaches 0
        // and 1 give (0, 1), the top left.
        corners[i] = Vector2{reach[i] * second.Y - reach[next] * first.Y, first.X * reach[next] - second.X * reach[i]} /
                     (first.X * second.Y - first.Y * second.X);
    }
    return corners;
}

}
