/*
 * Packs small pictures into one open page, on shelves of equal height, and returns where each one
 * landed. AtlasRegion::Of frames a picture, asks ShelfFor for a place and begins a new page when
 * there is none. The open page is static and only fills up; its space isn't reused. Regions share
 * ownership of their page, so a full one lives as long as they do.
 */
#include "engine/ui/drawing/Atlas.h"

#include <algorithm>

namespace Drovix::Engine {
namespace {

constexpr int32_t PAGE_WIDTH = 2048, PAGE_HEIGHT = 1024, LARGEST_SHARED = 512;

struct Shelf {
    int32_t Row, Height, Used = 0;
};
struct OpenPage {
    std::shared_ptr<Texture> Map;
    std::vector<Shelf> Shelves;
};

Shelf* ShelfFor(OpenPage& p_page, int32_t p_width, int32_t p_height) {
    // Rounding up to 16 lets pictures of similar height share a shelf: 22 and 30 both go on one of
    // 32.
    const int32_t height = (p_height + 15) / 16 * 16;
    for (Shelf& shelf : p_page.Shelves)
        if (shelf.Height == height && shelf.Used + p_width <= PAGE_WIDTH) return &shelf;
    const int32_t row = p_page.Shelves.empty() ? 0 : p_page.Shelves.back().Row + p_page.Shelves.back().Height;
    return row + height <= PAGE_HEIGHT ? &p_page.Shelves.emplace_back(Shelf{row, height}) : nullptr;
}

/// Repeats the outermost pixels around the picture: filtering must not reach the neighbours in the atlas.
Pixels Framed(const Pixels& p_pixels) {
    Pixels framed(p_pixels.Width + 2, p_pixels.Height + 2);
    for (int32_t row = 0; row < framed.Height; ++row)
        for (int32_t x = 0; x < framed.Width; ++x)
            framed.At(x, row) =
                p_pixels.At(std::clamp(x - 1, 0, p_pixels.Width - 1), std::clamp(row - 1, 0, p_pixels.Height - 1));
    return framed;
}

}

AtlasRegion AtlasRegion::Of(const Pixels& p_pixels) {
    constexpr Sampling SAMPLING{.HasMipmaps = false};
    if (std::max(p_pixels.Width, p_pixels.Height) > LARGEST_SHARED)
        return {std::make_shared<Texture>(p_pixels, SAMPLING), {0, 0, 1, 1}};

    static auto& page = *new OpenPage;
    Pixels framed = Framed(p_pixels);
    Shelf* shelf = page.Map ? ShelfFor(page, framed.Width, framed.Height) : nullptr;
    // A side of 512 is 514 with its frame and needs a shelf of 528 at most, so a fresh page has
    // room.
    if (!shelf) {
        page = {Texture::Blank(PAGE_WIDTH, PAGE_HEIGHT, SAMPLING)};
        shelf = ShelfFor(page, framed.Width, framed.Height);
    }
    const int32_t x = std::exchange(shelf->Used, shelf->Used + framed.Width);
    page.Map->Write(std::move(framed), x, shelf->Row);
    const auto across = [](int32_t p_count) { return static_cast<float>(p_count) / PAGE_WIDTH; };
    const auto down = [](int32_t p_count) { return static_cast<float>(p_count) / PAGE_HEIGHT; };
    // The frame is left out, and v counts from the bottom: a picture 20 high on row 0 begins at 1
    // - 21 / 1024.
    return {page.Map,
            {across(x + 1), 1 - down(shelf->Row + 1 + p_pixels.Height), across(p_pixels.Width), down(p_pixels.Height)}};
}

}
