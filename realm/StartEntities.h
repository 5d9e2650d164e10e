// What stands in a match from its first tick on. Stands in for the making of realms, and goes when that is there: with
// its row in app/Program.cpp and its asset.
#pragma once
#include <vector>

#include "core/Contexts.h"
#include "engine/Fields.h"
#include "engine/Math.h"
#include "engine/Values.h"

namespace Drovix::Realms {

struct StartObject {
    AssetReference Template;  ///< of an entity
    Vector3 Position;
    Vector3 Rotation;  ///< degrees around each axis
};
FIELDS(StartObject, Template, Position, Rotation)

struct StartEntities {
    std::vector<AssetReference> Tiles;  ///< entity templates, shown from the start
    std::vector<StartObject> Objects;
};
FIELDS(StartEntities, Tiles, Objects)

/// The asset of that name. Throws a ContentError when it is broken; nothing when the content has none.
StartEntities ReadStartEntities();

void CreateStartEntities(Contexts& p_role, const StartEntities& p_entities);

/// In the server and the client of this process, each for itself. The log says what they show when all is loaded.
void CreateStartEntities();

}
