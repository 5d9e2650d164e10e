/*
 * Makes small white textures, and sets or gets the texture that a material holds under "_BaseMap";
 * setter and getter must keep to the same name.
 */
#pragma once
#include <memory>

#include "engine/render/Material.h"

namespace Drovix::TextureExtention {

inline constexpr int32_t TEXTURE_SIZE = 32;

/// Makes a new texture at each call.
inline std::shared_ptr<Engine::Texture> GenerateWhite() {
    // All pixels are the same, so mipmaps would add nothing to the picture.
    return std::make_shared<Engine::Texture>(Engine::Pixels(TEXTURE_SIZE, TEXTURE_SIZE, {255, 255, 255, 255}),
                                             Engine::Sampling{.HasMipmaps = false});
}

}

namespace Drovix::MaterialExtension {

inline void SetBaseTexture(Engine::Material& p_material, std::shared_ptr<Engine::Texture> p_texture) {
    p_material.SetTexture("_BaseMap", std::move(p_texture));
}
inline std::shared_ptr<Engine::Texture> GetBaseTexture(const Engine::Material& p_material) {
    return p_material.GetTexture("_BaseMap");
}

}
