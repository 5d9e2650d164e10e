// Pieces of a body that use the colour and the texture of a body part. Main thread only.
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "data/avatars/BodyParts.h"
#include "engine/Object.h"
#include "engine/Values.h"

namespace Drovix::Engine {
class Material;
class Texture;
}

namespace Drovix::Avatars {

struct ColorableSettings {
    EBodyPart BodyPart = EBodyPart::Skin;
    std::vector<PartName> Renderers;  ///< names of objects; without any, the first renderer below its own
    std::vector<int32_t> MaterialId;  ///< without any, the first material
    std::string ColorPropertyName = "_BaseColor";
    std::string TexturePropertyName = "_MainTex";
};
FIELDS(ColorableSettings, BodyPart, Renderers, MaterialId, ColorPropertyName, TexturePropertyName)

/// Changes copies of the materials, never the shared ones.
class Colorable final : public Engine::ComponentWith<ColorableSettings> {
public:
    using ComponentWith::ComponentWith;
    void SetColor(Color p_color);
    void SetTexture(const std::shared_ptr<Engine::Texture>& p_texture);

private:
    std::vector<Engine::Material*> Materials();
};

/// All pieces of one body part.
class ColorableCollection {
public:
    /// The piece gets the colour, but not the texture.
    void Add(Colorable& p_colorable);
    Color GetColor() const { return m_color; }
    void SetColor(Color p_color);
    const std::shared_ptr<Engine::Texture>& GetTexture() const { return m_texture; }
    void SetTexture(std::shared_ptr<Engine::Texture> p_texture);

private:
    std::vector<Engine::Ref<Colorable>> m_colorables;
    Color m_color;
    std::shared_ptr<Engine::Texture> m_texture;
};

}
