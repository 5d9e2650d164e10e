/*
 * Copies pictures into one another and writes them as PNG, first wholly in memory and then to a
 * file, with failures of either step thrown as runtime_error.
 */
#include "engine/render/Pixels.h"

#include <png.h>

#include <algorithm>
#include <fstream>
#include <stdexcept>

namespace Drovix::Engine {

void Pixels::Paste(const Pixels& p_other, int32_t p_x, int32_t p_row) {
    // The bounds clip in coordinates of p_other: at p_row -2 its first two rows are skipped, and
    // at p_x 7 in a width of 10 only three columns are copied.
    for (int32_t row = std::max(0, -p_row); row < std::min(p_other.Height, Height - p_row); ++row)
        for (int32_t x = std::max(0, -p_x); x < std::min(p_other.Width, Width - p_x); ++x)
            At(p_x + x, p_row + row) = p_other.At(x, row);
}

std::vector<uint8_t> EncodePng(const Pixels& p_pixels) {
    png_image image{.version = PNG_IMAGE_VERSION,
                    .width = static_cast<png_uint_32>(p_pixels.Width),
                    .height = static_cast<png_uint_32>(p_pixels.Height),
                    .format = PNG_FORMAT_RGBA};
    // This is an upper bound for the buffer. The write puts the true length into size, to which
    // the bytes are then cut.
    png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(image);
    std::vector<uint8_t> bytes(size);
    if (!png_image_write_to_memory(&image, bytes.data(), &size, 0, p_pixels.Values.data(), 0, nullptr))
        throw std::runtime_error(std::string("The picture can't be made a PNG: ") + image.message);
    bytes.resize(size);
    return bytes;
}

void SavePng(const Pixels& p_pixels, const std::filesystem::path& p_file) {
    const std::vector<uint8_t> bytes = EncodePng(p_pixels);
    if (p_file.has_parent_path()) std::filesystem::create_directories(p_file.parent_path());
    std::ofstream file(p_file, std::ios::binary);
    file.write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
    // Closing flushes the buffer, so a full disk may show only now; the check has to come after
    // it.
    file.close();
    if (!file) throw std::runtime_error(p_file.string() + ": can't be written");
}

}
