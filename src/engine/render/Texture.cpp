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
    if (auto texture = known[p_key].lock()) return texture;
    auto texture = std::make_shared<Texture>(nullptr);
    texture->m_awaitedKey = p_key;
    known[p_key] = texture;
    return texture;
}

std::shared_ptr<Texture> Texture::Target(int32_t p_width, int32_t p_height) {
    auto texture = std::make_shared<Texture>(nullptr, Sampling{.HasMipmaps = false});
    texture->m_targetSize = {std::max(p_width, 1), std::max(p_height, 1)};
    return texture;
}

const std::shared_ptr<const Pixels>& Texture::GetPixels() {
    if (!m_awaitedKey) return m_pixels;
    if (!m_load && ArtSource::Instance().Load) m_load = ArtSource::Instance().Load(*m_awaitedKey);
    if (m_load && !m_load->IsDone()) return m_pixels;
    std::shared_ptr<const Pixels> picture = m_load ? m_load->Picture() : nullptr;
    SetPixels(picture ? picture : std::make_shared<Pixels>(64, 64, Color32{255, 0, 255, 255}));
    return m_pixels;
}

Vector2Int Texture::Size() { return GetPixels() ? Vector2Int{m_pixels->Width, m_pixels->Height} : m_targetSize; }

void Texture::SetPixels(std::shared_ptr<const Pixels> p_pixels) {
    m_pixels = std::move(p_pixels);
    m_written.reset();
    m_awaitedKey.reset();
    m_changed.clear();
    if (m_pixels) m_changed.push_back({0, 0, m_pixels->Width, m_pixels->Height});
}

void Texture::Write(const Pixels& p_part, int32_t p_x, int32_t p_row) {
    if (!m_pixels) return;
    if (!m_written) m_pixels = m_written = std::make_shared<Pixels>(*m_pixels);
    m_written->Paste(p_part, p_x, p_row);
    const int32_t x = std::max(p_x, 0), row = std::max(p_row, 0);
    const Part part{x, row, std::min(p_x + p_part.Width, m_pixels->Width) - x,
                    std::min(p_row + p_part.Height, m_pixels->Height) - row};
    if (part.Width > 0 && part.Height > 0) m_changed.push_back(part);
}

std::vector<Texture::Part> Texture::TakeChangedParts() { return std::exchange(m_changed, {}); }

}
