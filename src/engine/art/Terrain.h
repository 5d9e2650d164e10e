// A piece of a landscape in a scene: its ground, what stands on it, and colliders of the same shape.
#pragma once
#include <memory>

#include "engine/Component.h"
#include "engine/art/Landscape.h"
#include "engine/art/Model.h"
#include "engine/render/MeshRenderers.h"

namespace Drovix::Engine {

enum class ETerrainUse : uint8_t {
    Near,   ///< seen and solid
    Solid,  ///< for those who draw nothing
    Far     ///< seen only: coarse models, and no small things
};

/// In the places of the world.
struct TerrainPiece {
    struct Group {
        ModelReference Model;
        float Range = 0;
        std::vector<MeshInstance> Instances;
        bool IsEyecandy = false;  ///< nobody bumps into it, and it can't be seen from afar
    };
    std::shared_ptr<const RenderMesh> Ground;
    std::vector<Group> Groups;
    std::shared_ptr<const Mesh> Walkable, Obstacles;  ///< null when there is none
    std::vector<Bounds> ObstacleBounds;               ///< one for each thing that stands there
};

/// One tile, or without one all of it. Throws an ArtError. Any thread.
TerrainPiece BuildTerrain(const Landscape& p_land, const ArtLibrary& p_library, ETerrainUse p_use,
                          std::optional<Vector2Int> p_tile = {});

struct TerrainSettings {
    std::shared_ptr<const TerrainPiece> Piece;
};
FIELDS(TerrainSettings, Piece)

/// Makes the objects of its piece below its own, on the layers "Walkable" and "Obstacles", and "Eyecandy" for what a
/// slow machine may leave out.
class Terrain final : public ComponentWith<TerrainSettings> {
public:
    using ComponentWith::ComponentWith;

private:
    void OnAwake() override;
};

}
