#pragma once
#include <string>

#include "engine/Part.h"
#include "engine/Values.h"

namespace Drovix::UI {

struct CustomParentSettings {
    PartName Parent;  ///< the name of an object below
};
FIELDS(CustomParentSettings, Parent)

/// On the object of a UI entity: names the object below which children with a UICustomParentView are put.
class CustomParent final : public Engine::ComponentWith<CustomParentSettings> {
public:
    /// Returns its own object when no object has that name.
    Engine::Object& ParentTransform() const;

private:
    OptionalPart<Engine::Object> m_parent{*this, &Settings::Parent};
};

}
