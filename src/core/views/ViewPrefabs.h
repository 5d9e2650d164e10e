#pragma once
#include "core/components/ViewComponents.h"
#include "core/systems/Contexts.h"

namespace Drovix::Views {

/// Called when a ViewPrefabInstance has left its entity. Removes the object, and releases the template that was loaded
/// for it.
void ReleaseView(const ViewPrefabInstance& p_view, Contexts& p_role, Entity& p_entity);

}
