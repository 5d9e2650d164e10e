#pragma once
#include "core/components/ViewComponents.h"
#include "core/systems/Contexts.h"

namespace Drovix::Views {

/// The instance has left its entity: takes the object away and gives back the template that was loaded for it.
void ReleaseView(const ViewPrefabInstance& p_view, Contexts& p_role, Entity& p_entity);

}
