/*
 * Finds a component's number through its type's name in the given context, then confirms that the
 * number leads back to that very type.
 */
#include "core/assets/ComponentNumbers.h"

#include "core/types/TypeTable.h"

namespace Drovix::Assets {

ComponentNumber NumberIn(std::string_view p_context, const AnyComponent& p_component) {
    const TypeRecord* type = AllTypes().TypeOf(p_component);
    if (!type) return NO_NUMBER;
    const ContextTypes& types = AllTypes().Of(p_context);
    const ComponentNumber number = types.NumberOf(type->Name);
    // Another type may have the same name there.
    return number != NO_NUMBER && types[number] == type ? number : NO_NUMBER;
}

}
