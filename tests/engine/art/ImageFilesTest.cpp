/*
 * Encodes small pictures in memory, decodes them again and checks pixels, then draws an SVG and
 * probes the edges of its shape. JpegOf goes straight to libjpeg, so PNG and JPEG pass the same
 * checks.
 */
#include "engine/art/ImageFiles.h"

#include <gtest/gtest.h>

#include <cstdio>
// jpeglib.h uses FILE, but doesn't include <cstdio>.
#include <jpeglib.h>

namespace Drovix::Engine {
namespace {

std::string JpegOf(Pixels p_pixels) {
    jpeg_compress_struct jpeg{};
    jpeg_error_mgr errors{};
    jpeg.err = jpeg_std_error(&errors);
    jpeg_create_compress(&jpeg);
    uint8_t* bytes = nullptr;
    unsigned long size = 0;
    jpeg_mem_dest(&jpeg, &bytes, &size);
    jpeg.image_width = p_pixels.Width;
    jpeg.image_height = p_pixels.Height;
    jpeg.input_components = 4;
    jpeg.in_color_space = JCS_EXT_RGBA;
    // Picks its defaults by in_color_space, so it has to come after that field is set.
    jpeg_set_defaults(&jpeg);
    jpeg_start_compress(&jpeg, TRUE);
    for (int32_t row = 0; row < p_pixels.Height; ++row) {
        uint8_t* first = &p_pixels.At(0, row).R;
        jpeg_write_scanlines(&jpeg, &first, 1);
    }
    jpeg_finish_compress(&jpeg);
    jpeg_destroy_compress(&jpeg);
    // The buffer that jpeg_mem_dest allocates is left to the caller, even after
    // jpeg_destroy_compress.
    std::string file(bytes, bytes + size);
    std::free(bytes);
    return file;
}

TEST(DecodeImage, ReadsPngAndJpegAndRefusesThemCutShort) {
    Pixels original(48, 32, {0, 0, 255, 255});
    original.Paste(Pixels(16, 16, {255, 0, 0, 255}), 0, 0);
    const std::vector<uint8_t> png = EncodePng(original);
    for (const std::string& file : {std::string(png.begin(), png.end()), JpegOf(original)}) {
        const Pixels read = DecodeImage(file);
        ASSERT_EQ(read.Width, 48);
        ASSERT_EQ(read.Height, 32);
        EXPECT_GT(read.At(4, 4).R, 240);
        EXPECT_GT(read.At(4, 28).B, 240);
        // The last 20 bytes are spared: a PNG without its closing 12-byte chunk still holds all
        // its pixels.
        for (size_t length = 0; length < file.size() - 20; length += 7)
            EXPECT_THROW(DecodeImage(file.substr(0, length)), ArtError) << length;
    }
    EXPECT_THROW(DecodeImage(JpegOf(Pixels(MAX_IMAGE_SIDE + 1, 1))), ArtError);
}

TEST(Svg, IsSharpAtTheSizeAskedForWithColoursThatAreNotPremultiplied) {
    const Svg svg(
        "<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 4 4'>"
        "<rect width='2' height='1' fill='#ff8000' opacity='0.5'/></svg>");
    EXPECT_EQ(svg.Size(), (Vector2{4, 4}));
    const Pixels pixels = svg.Rasterize(200, 100);
    // One unit of the view box becomes 50 pixels across and 25 down, so the rectangle ends at x =
    // 100 and y = 25. Premultiplied, red would be about 128 and green about 64.
    EXPECT_EQ(pixels.At(99, 24).R, 255);
    EXPECT_NEAR(pixels.At(99, 24).G, 128, 2);
    EXPECT_NEAR(pixels.At(99, 24).A, 128, 1);
    EXPECT_EQ(pixels.At(100, 24).A + pixels.At(99, 25).A, 0);
}

}
}
