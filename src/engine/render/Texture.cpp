/*
 * Holds pixels until the device takes them, and queues the parts to upload. SetPixels queues a
 * whole picture, Write a piece of one, and TakeChangedParts hands over the queue and empties it. A
 * named texture has a key until GetPixels has settled its picture.
 */
#include "engine/render/Texture.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <utility>

namespace Drovix::Engine {

Texture::Texture(std::shared_ptr<const Pixels> p_pixels, Sampling p_sampling) : m_sampling(p_sampling) {
    SetPixels(std::move(p_pixels));
}

Texture::Texture(Pixels p_pixels, Sampling p_sampling)
    : Texture(std::make_shared<const Pixels>(std::move(p_pixels)), p_sampling) {}

std::shared_ptr<Texture> Texture::Named(const std::string& p_key) {
    static std::mutex mutex;
    static std::map<std::string, std::weak_ptr<Texture>> known;
    const std::lock_guard lock(mutex);
    // The map holds weak pointers: once the last user is gone, the next call makes a new texture
    // and loads again.
    if (auto texture = known[p_key].lock()) return texture;
    auto texture = std::make_shared<Texture>(nullptr);
    texture->m_awaitedKey = p_key;
    known[p_key] = texture;
    return texture;
}

std::shared_ptr<Texture> Texture::Target(int32_t p_width, int32_t p_height) {
    auto texture = Blank(p_width, p_height, {.HasMipmaps = false});
    texture->m_isTarget = true;
    return texture;
}

std::shared_ptr<Texture> Texture::Blank(int32_t p_width, int32_t p_height, Sampling p_sampling) {
    auto texture = std::make_shared<Texture>(nullptr, p_sampling);
    texture->m_size = {std::max(p_width, 1), std::max(p_height, 1)};
    return texture;
}

const std::shared_ptr<const Pixels>& Texture::GetPixels() {
    if (!m_awaitedKey) return m_pixels;
    if (!m_load && ArtSource::Instance().Load) m_load = ArtSource::Instance().Load(*m_awaitedKey);
    if (m_load && !m_load->IsDone()) return m_pixels;
    std::shared_ptr<const Pixels> picture = m_load ? m_load->Picture() : nullptr;
    // SetPixels also clears the key, so a failed picture becomes a plain one for good and isn't
    // tried again.
    SetPixels(picture ? picture : std::make_shared<Pixels>(64, 64, Color32{255, 0, 255, 255}));
    return m_pixels;
}

Vector2Int Texture::Size() {
    GetPixels();
    return m_size;
}

void Texture::SetPixels(std::shared_ptr<const Pixels> p_pixels) {
    m_pixels = std::move(p_pixels);
    m_size = m_pixels ? Vector2Int{m_pixels->Width, m_pixels->Height} : Vector2Int();
    m_awaitedKey.reset();
    // Parts that still wait belong to the old picture, perhaps of another size.
    m_changed.clear();
    if (m_pixels) m_changed.push_back({m_pixels});
}

void Texture::Write(Pixels p_part, int32_t p_x, int32_t p_row) {
    m_changed.push_back({std::make_shared<const Pixels>(std::move(p_part)), p_x, p_row});
}

std::vector<Texture::Part> Texture::TakeChangedParts() {
    // From now on the device has its copy. Nobody reads a large picture again, but simple figures read masks.
    constexpr int32_t LARGEST_MASK = 512 * 512;
    // A picture of 512 x 512 stays, one of 1024 x 512 goes. The queue still holds it for the
    // upload, and m_size stays for Size.
    if (m_size.X * m_size.Y > LARGEST_MASK) {
        m_pixels.reset();
        m_load.reset();
    }
    return std::exchange(m_changed, {});
}

}
