// ai/: robots and minions: whom they see, whom they fight, where they walk. May include meta.
#pragma once

namespace Drovix {

class TypeTable;

void AddAITypes(TypeTable& p_types);

}
