#pragma once
#include "engine/Fields.h"
#include "engine/Text.h"

namespace Drovix::GD {

/// Names an entity that the designers placed in a realm, by its GdId.
struct GameDesignComponentRef {
    Text Id;
};
FIELDS(GameDesignComponentRef, Id)

}
