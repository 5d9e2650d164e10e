// The quads of a screen or of a canvas in the world, joined into as few draw calls as their order allows. Needs no
// device.
#pragma once
#include "engine/ui/Graphic.h"
#include "engine/ui/Shown.h"

namespace Drovix::Engine {

class UiBatches {
public:
    struct Batch {
        std::shared_ptr<Texture> Map;
        std::shared_ptr<Material> Look;
        Rect Uv;  ///< only with a material: the part of the texture that the graphic shows
        int32_t Clip = -1;
        size_t First = 0, Count = 0;  ///< vertices
    };

    /// Both functions return false when nothing has changed since the last call.
    bool UpdateScreen();
    bool Update(const Canvas& p_root);

    std::vector<UiVertex> Vertices;  ///< in the world
    std::vector<Batch> Batches;
    std::vector<Clip> Clips;

private:
    struct Item {
        AGraphic* Graphic;
        const UiMesh* Mesh;
        uint64_t Serial;
        Matrix Frame;
        float Alpha;
        int32_t Clip;
        bool operator==(const Item&) const = default;
    };
    bool Update(const std::optional<Rect>& p_screen);
    void Add(const Item& p_item);

    Shown m_shown;
    std::vector<Item> m_items, m_itemsBefore;
    std::vector<Rect> m_clipBounds;
};

}
