/*
 * Turns a PNG or JPEG held in memory into RGBA pixels. DecodeImage picks the decoder by the first
 * bytes. Both decoders keep the same order: they read the header, let BlankImage check the size
 * before it makes the picture, and then decode straight into that picture. Errors of either
 * library leave as an ArtError.
 */
#include "engine/art/ImageFiles.h"

#include <csetjmp>
#include <cstdio>
// These need the two headers above.
#include <jpeglib.h>
#include <png.h>

namespace Drovix::Engine {
namespace {

Pixels DecodePng(std::string_view p_bytes) {
    struct Reader : png_image {
        // Frees what libpng holds also when BlankImage throws between the two reading steps.
        ~Reader() { png_image_free(this); }
    } png{};
    png.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_memory(&png, p_bytes.data(), p_bytes.size())) throw ArtError(png.message);
    Pixels image = BlankImage(png.width, png.height);
    // Must stand between the two calls: the first one fills in the format of the file, and the
    // second one converts to the format that it finds here.
    png.format = PNG_FORMAT_RGBA;
    if (!png_image_finish_read(&png, nullptr, image.Values.data(), 0, nullptr)) throw ArtError(png.message);
    return image;
}

/// The library reports errors by a jump, which must not skip any destructor. So each step is a function without objects
/// that have one.
class JpegReader {
public:
    // The handlers are set before jpeg_create_decompress, because that call can fail too. m_jpeg
    // starts as zeros, so the destructor also works after such a failure.
    JpegReader() {
        m_jpeg.err = jpeg_std_error(&m_errors);
        m_jpeg.client_data = this;
        m_errors.error_exit = Fail;
        // A file that ends early is only a warning to the library, which fills the rest with grey.
        m_errors.emit_message = [](j_common_ptr p_jpeg, int p_level) {
            if (p_level < 0) Fail(p_jpeg);
        };
    }
    ~JpegReader() { jpeg_destroy_decompress(&m_jpeg); }

    // The picture is made between the two steps, where no jump can skip its destructor. Each step
    // calls setjmp anew, since a jump into a function that has returned is undefined.
    Pixels Read(std::string_view p_bytes) {
        if (!ReadHeader(p_bytes)) throw ArtError(m_message);
        Pixels image = BlankImage(m_jpeg.image_width, m_jpeg.image_height);
        if (!ReadRows(image.Values.data())) throw ArtError(m_message);
        return image;
    }

private:
    [[noreturn]] static void Fail(j_common_ptr p_jpeg) {
        auto& reader = *static_cast<JpegReader*>(p_jpeg->client_data);
        p_jpeg->err->format_message(p_jpeg, reader.m_message);
        std::longjmp(reader.m_failure, 1);
    }

    bool ReadHeader(std::string_view p_bytes) {
        if (setjmp(m_failure)) return false;
        jpeg_create_decompress(&m_jpeg);
        jpeg_mem_src(&m_jpeg, reinterpret_cast<const uint8_t*>(p_bytes.data()), p_bytes.size());
        jpeg_read_header(&m_jpeg, TRUE);
        return true;
    }

    bool ReadRows(Color32* p_pixels) {
        if (setjmp(m_failure)) return false;
        m_jpeg.out_color_space = JCS_EXT_RGBA;
        jpeg_start_decompress(&m_jpeg);
        while (m_jpeg.output_scanline < m_jpeg.output_height) {
            auto* row = reinterpret_cast<uint8_t*>(p_pixels + m_jpeg.output_width * m_jpeg.output_scanline);
            jpeg_read_scanlines(&m_jpeg, &row, 1);
        }
        return true;
    }

    jpeg_decompress_struct m_jpeg{};
    jpeg_error_mgr m_errors{};
    std::jmp_buf m_failure;
    char m_message[JMSG_LENGTH_MAX] = "";
};

}

// The 64-bit parameters keep an unsigned width such as 4294967295 positive, so that it fails the
// upper limit and doesn't turn into -1.
Pixels BlankImage(int64_t p_width, int64_t p_height) {
    if (p_width < 1 || p_height < 1 || p_width > MAX_IMAGE_SIDE || p_height > MAX_IMAGE_SIDE)
        throw ArtError("is " + std::to_string(p_width) + " x " + std::to_string(p_height) +
                       " pixels, each side must be from 1 to " + std::to_string(MAX_IMAGE_SIDE));
    return {static_cast<int32_t>(p_width), static_cast<int32_t>(p_height)};
}

Pixels DecodeImage(std::string_view p_bytes) {
    if (p_bytes.starts_with("\x89PNG")) return DecodePng(p_bytes);
    if (p_bytes.starts_with("\xff\xd8")) return JpegReader().Read(p_bytes);
    throw ArtError("is neither PNG nor JPEG");
}

}
