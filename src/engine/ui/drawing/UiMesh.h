// The meshes of the interface: quads that one shader paints as shapes, pictures or letters.
#pragma once
#include <memory>
#include <span>
#include <vector>

#include "engine/render/Texture.h"

namespace Drovix::Engine {

enum class EPaint : uint8_t {
    Shape,       ///< a rounded rectangle
    Sprite,      ///< the texture, cut to the shape
    Silhouette,  ///< only the alpha of the texture
    Letter       ///< the texture holds distances: Border is their range, Radius how far the letter is fattened
};

struct UiVertex {
    Vector3 Position;
    Vector2 Uv;
    Color32 Fill;
    Color32 Edge{0, 0, 0, 0};
    Vector2 FromCenter;            ///< from the centre of the shape, in units of the element
    Vector2 HalfSize{1e4f, 1e4f};  ///< of the shape
    float Radius = 0;
    float Softness = 0;  ///< width in which the rim fades; at least a pixel
    float Border = 0;    ///< below 0: only a ring of this width is filled
    float Lip = 0;       ///< how much thicker the border is at the bottom
    EPaint Paint = EPaint::Shape;
};

struct UiMesh {
    /// Quads that share a texture, up to the vertex End. Map is null when any texture will do.
    struct Run {
        std::shared_ptr<Texture> Map;
        size_t End = 0;
    };

    /// Adds the corners bottom left, top left, top right and bottom right. Everything else is copied from p_like. Valid
    /// until the next quad is added.
    std::span<UiVertex, 4> AddQuad(const Rect& p_area, const Rect& p_uv, const UiVertex& p_like,
                                   const std::shared_ptr<Texture>& p_map = nullptr);
    void Append(const UiMesh& p_other);

    std::vector<UiVertex> Vertices;
    std::vector<Run> Runs;
};

}
