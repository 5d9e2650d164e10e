/*
 * Declares the function that adds the meta types to a TypeTable.
 */
#pragma once

namespace Drovix {

class TypeTable;

void AddMetaTypes(TypeTable& p_types);

}
