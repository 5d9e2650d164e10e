/*
 * Turns the one list in Schedule.inc into code twice: first into forward declarations of the
 * systems, then into a table of rows. Each pass gives the same three macros another meaning, so a
 * system is added in the list and not here. A row carries the function that makes its system, or
 * null for a MISSING one.
 */
#include "app/Program.h"

// Every system, declared.
#define SYSTEM(PHASE, ORDER, ROLES, NAMESPACE, NAME) \
    namespace NAMESPACE {                            \
    struct NAME;                                     \
    }
#define SYSTEM_OF(PHASE, ORDER, ROLES, NAMESPACE, NAME, ENTITY) \
    namespace NAMESPACE {                                       \
    template <class>                                            \
    struct NAME;                                                \
    }
#define MISSING(PHASE, ORDER, ROLES, NAME, ENTITY)
#include "app/Schedule.inc"
#undef SYSTEM
#undef SYSTEM_OF
#undef MISSING

namespace Drovix {

std::span<const SystemRow> Schedule() {
    using enum ESimulationOrder;
    using enum ETarget;
#define SYSTEM(PHASE, ORDER, ROLES, NAMESPACE, NAME) {PHASE, ORDER, ROLES, #NAME, "", &Make<NAMESPACE::NAME>},
#define SYSTEM_OF(PHASE, ORDER, ROLES, NAMESPACE, NAME, ENTITY) \
    {PHASE, ORDER, ROLES, #NAME, #ENTITY, &Make<NAMESPACE::NAME<ENTITY>>},
#define MISSING(PHASE, ORDER, ROLES, NAME, ENTITY) {PHASE, ORDER, ROLES, #NAME, #ENTITY, nullptr},
    // Static, because the returned span only points at the rows.
    static const SystemRow ROWS[] = {
#include "app/Schedule.inc"
    };
    return ROWS;
}

}
