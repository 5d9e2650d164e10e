/*
 * Downloads a picture that belongs to the current world and puts it on one material of the
 * object's renderer. OnEnable builds the address and starts LoadImage, which waits for the
 * download, then for a pool that decodes and resizes the picture, and at the end swaps the
 * texture. The swap records the material and its former texture in m_shownOn and
 * m_placeholderTexture, from which OnDisable restores the old look. A failed download or decoding
 * is logged and leaves the material as it was.
 */
#include "presentation/account/OnlinePicture.h"

#include "core/assets/Config.h"
#include "core/base/JDebug.h"
#include "core/device/Http.h"
#include "core/threads/IOThreadPool.h"
#include "core/views/Listed.h"
#include "data/backend/Channels.h"
#include "data/net/NetworkConfig.h"
#include "engine/art/ImageFiles.h"

namespace Drovix::DB {

using Engine::Pixels;

namespace {

constexpr const char* MAIN_TEXTURE = "_BaseMap";

/// The picture's address; empty when the world has no pictures.
std::string GetUrl(const OnlinePictureSettings& p_picture) {
    using Configs::RuntimeConfigCollection;
    const auto* backend = RuntimeConfigCollection::Get<BackendConfigComponent>();
    const auto* network = RuntimeConfigCollection::Get<Networking::NetworkConfigComponent>();
    if (!backend || !network || IsEmpty(backend->PicturesAddress)) return {};
    const char* folder = p_picture.Faction == EFaction::Fixers   ? "fixers"
                         : p_picture.Faction == EFaction::Occult ? "occult"
                                                                 : "admin";
    return *backend->PicturesAddress + "/" + Http::PercentEncode(View(network->World)) + "/" + folder + "/" +
           Http::PercentEncode(p_picture.PictureName) + ".png";
}

/// Each new pixel is the mean of the old pixels that it covers.
Pixels Resized(const Pixels& p_source, int32_t p_side) {
    // Gives the old pixels from first up to, but not including, second. With 1000 old and 256 new
    // pixels, place 0 covers 0 to 3 and place 1 covers 3 to 7. A source of 100 would give place 1
    // an empty range, so the max widens it to one pixel.
    const auto covered = [p_side](int32_t p_place, int32_t p_length) {
        const int32_t first = p_place * p_length / p_side;
        return std::pair(first, std::max(first + 1, (p_place + 1) * p_length / p_side));
    };
    Pixels result(p_side, p_side);
    for (int32_t row = 0; row < p_side; ++row) {
        for (int32_t x = 0; x < p_side; ++x) {
            const auto [top, bottom] = covered(row, p_source.Height);
            const auto [left, right] = covered(x, p_source.Width);
            Color mean{};
            float count = 0;
            // A running mean: the weights are 1, 1/2, 1/3 and so on, so the first pixel replaces
            // the empty colour and all of them count alike.
            for (int32_t y = top; y < bottom; ++y)
                for (int32_t column = left; column < right; ++column)
                    mean = Engine::Mix(mean, p_source.At(column, y).ToColor(), 1 / ++count);
            result.At(x, row) = Engine::Color32::From(mean);
        }
    }
    return result;
}

struct Decoded {
    Pixels Picture;
    std::string Error;
};

Decoded Decode(const std::string& p_bytes) {
    constexpr int32_t SIDE = OnlinePicture::MAX_TEXTURE_WIDTH;
    try {
        Pixels picture = Engine::DecodeImage(p_bytes);
        // One side of 256 is enough to keep a picture as it is. Any other size, smaller ones too,
        // becomes a square of 256 by 256.
        return {picture.Width == SIDE || picture.Height == SIDE ? std::move(picture) : Resized(picture, SIDE)};
    } catch (const Engine::ArtError& error) {
        return {.Error = std::string("Error loading texture: ") + error.what()};
    }
}

}

void OnlinePicture::OnEnable() {
    const std::string address = GetUrl(Get());
    if (!address.empty() && !Engine::IsHidden(Owner().Scene())) m_loading.Start(LoadImage(address));
}

void OnlinePicture::OnDisable() {
    m_loading.Stop();
    // m_shownOn is set only at the end of LoadImage, so there is nothing to restore when the
    // object is disabled during a download.
    if (m_shownOn) m_shownOn->SetTexture(MAIN_TEXTURE, m_placeholderTexture);
    m_shownOn = {};
}

Engine::Routine OnlinePicture::LoadImage(std::string p_address) {
    const auto fail = [&](int32_t p_code, const std::string& p_error) {
        JDebug::LogError("Failed to download " + p_address + " " + std::to_string(p_code) + ": " + p_error, &Owner());
    };
    const auto download = Http::HttpClient::SendAsync({p_address});
    co_await download;
    if (download.HasFailed()) co_return fail(download.ErrorCode(), download.ErrorMessage());

    IOThreadPool<std::string, Decoded> decoder(Decode, "online picture", 1);
    decoder.AddInput(download.Result());
    Decoded* decoded = nullptr;
    co_await Engine::Until([&] {
        for (const auto& done : decoder.GetOuputs()) decoded = &done->Output;
        return decoded != nullptr;
    });
    if (!decoded->Error.empty()) co_return fail(0, decoded->Error);

    if (!m_renderer || Get().MaterialIndex < 0) co_return;
    m_shownOn = m_renderer->OwnMaterial(Get().MaterialIndex);
    // The old texture must be read before the next line replaces it, or OnDisable would have
    // nothing to go back to.
    m_placeholderTexture = m_shownOn->GetTexture(MAIN_TEXTURE);
    m_shownOn->SetTexture(MAIN_TEXTURE, std::make_shared<Engine::Texture>(std::move(decoded->Picture)));
}

}

LISTED(DB::OnlinePicture)
