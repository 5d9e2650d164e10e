/*
 * Declares the function that adds the realm types to a TypeTable.
 */
#pragma once

namespace Drovix {

class TypeTable;

void AddRealmTypes(TypeTable& p_types);

}
