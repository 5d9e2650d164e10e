// Draws many things that don't move, without an object for each: woods, grass, pebbles.
#pragma once
#include "engine/render/MeshRenderers.h"

namespace Drovix::Engine {

/// Equal things in many places.
struct MeshGroup {
    MeshRendererSettings Look;            ///< each instance has a tint of its own
    std::vector<MeshInstance> Instances;  ///< places in the renderer's object

    /// Puts neighbours beside each other, so that most of them are left out together. Any thread.
    void Sort();
};

struct InstancesSettings {
    std::shared_ptr<const std::vector<MeshGroup>> Groups;
};
FIELDS(InstancesSettings, Groups)

/// Each instance is culled by itself.
class InstancesRenderer final : public RendererWith<InstancesSettings> {
public:
    using RendererWith::RendererWith;
    void AddTo(DrawList& p_list) override;

private:
    /// Equal things that are neighbours: they are first culled together.
    struct Cluster {
        Sphere Reach;
        size_t First = 0, Count = 0;
        size_t Cell = 0;
    };
    /// A square with clusters of all kinds, which are first culled together.
    struct Cell {
        Sphere Reach;
        bool IsSeen = false;  ///< in the present list
    };
    struct Kind {
        const MeshGroup* Group = nullptr;
        LazyModel Model;
        std::vector<const Material*> Looks;     // of the sub-meshes. They are content, which stays
        std::vector<MeshInstance> Moved;        // only when the object isn't at the origin of the world
        std::span<const MeshInstance> InWorld;  // empty until the model is loaded
        std::vector<Sphere> Reaches;            // one for each of them
        std::vector<Cluster> Clusters;
    };

    void OnAwake() override { OnSet(); }
    void OnSet() override;
    void Place();
    void Place(Kind& p_kind, const RenderMesh& p_mesh) const;
    void MakeCells();

    std::vector<Kind> m_kinds;
    std::vector<Cell> m_cells;
    bool m_isPlaced = false;  // all kinds are placed
    Matrix m_placedAt;
    Sphere m_reach;  // of all that is placed
};

}
