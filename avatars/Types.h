// avatars/: how characters look and move. May include world.
#pragma once

namespace Drovix {

class TypeTable;

void AddAvatarTypes(TypeTable& p_types);

}
