// data/avatars/: how characters look and move.
#pragma once

namespace Drovix {

class TypeTable;

void AddAvatarTypes(TypeTable& p_types);

}
