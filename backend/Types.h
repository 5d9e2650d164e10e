// backend/: accounts, worlds, cards and shop, which live in services outside. May include backend/protocol and world.
#pragma once

namespace Drovix {

class TypeTable;

void AddBackendTypes(TypeTable& p_types);

}
