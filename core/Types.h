// core/: what every feature stands on: start-up, the tick, options, time, texts. types/ is what can be done with every
// type. May include ecs.
#pragma once

namespace Drovix {

class TypeTable;

void AddCoreTypes(TypeTable& p_types);

}
