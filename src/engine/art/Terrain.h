// A piece of a landscape in a scene: its ground, the things on it, and colliders with the same shapes.
#pragma once
#include <memory>

#include "engine/Component.h"
#include "engine/art/Landscape.h"
#include "engine/art/Model.h"
#include "engine/render/Instances.h"

namespace Drovix::Engine {

enum class ETerrainUse : uint8_t {
    Near,   ///< visible and solid
    Solid,  ///< only colliders, for processes that draw nothing
    Far     ///< only visible: coarse models, and no small things
};

/// All places are those of the world.
struct TerrainPiece {
    std::shared_ptr<const RenderMesh> Ground;
    std::vector<MeshGroup> Things;
    std::vector<MeshGroup> Eyecandy;                  ///< it has no colliders, and isn't visible from afar
    std::shared_ptr<const Mesh> Walkable, Obstacles;  ///< null when there is none
    std::vector<Bounds> ObstacleBounds;               ///< one for each thing that stands there
};

/// Builds one tile, or everything when no tile is given. Throws an ArtError. Any thread.
TerrainPiece BuildTerrain(const Landscape& p_land, const ArtLibrary& p_library, ETerrainUse p_use,
                          std::optional<Vector2Int> p_tile = {});

struct TerrainSettings {
    std::shared_ptr<const TerrainPiece> Piece;
};
FIELDS(TerrainSettings, Piece)

/// Creates the objects of its piece below its own object, on the layers "Walkable" and "Obstacles". Things that a slow
/// machine may leave out are on the layer "Eyecandy".
class Terrain final : public ComponentWith<TerrainSettings> {
public:
    using ComponentWith::ComponentWith;

private:
    void OnAwake() override;
};

}
