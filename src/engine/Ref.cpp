/*
 * Raises the std::logic_error that a Ref without a living target throws when dereferenced.
 */
#include "engine/Ref.h"

#include <stdexcept>
#include <string>

namespace Drovix::Engine {

void RaiseNoTarget(std::string_view p_type) {
    throw std::logic_error("A handle to a " + std::string(p_type) + " is used, but it is destroyed or was never set");
}

}
