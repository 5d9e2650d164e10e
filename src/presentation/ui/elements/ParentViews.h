#pragma once
#include <string>

#include "engine/Object.h"
#include "engine/Values.h"

namespace Drovix::UI {

struct CustomParentSettings {
    PartName Parent;  ///< the name of an object below
};
FIELDS(CustomParentSettings, Parent)

/// On the object of a UI entity: names where children with a UICustomParentView go.
class CustomParent final : public Engine::ComponentWith<CustomParentSettings> {
public:
    /// Its own object when none has that name.
    Engine::Object& ParentTransform() const;
};

}
