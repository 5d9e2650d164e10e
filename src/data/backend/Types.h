// data/backend/: accounts, worlds, cards and shop, which live in services outside.
#pragma once

namespace Drovix {

class TypeTable;

void AddBackendTypes(TypeTable& p_types);

}
