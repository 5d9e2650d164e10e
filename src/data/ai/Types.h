// data/ai/: robots and minions: whom they see, whom they fight, where they walk.
#pragma once

namespace Drovix {

class TypeTable;

void AddAITypes(TypeTable& p_types);

}
