// The component tables of the eleven contexts. lists/<Context>.inc holds one component a line: the first line is number
// 0. The numbers travel on the wire and stand in backups: add at the end, never sort.
// Forward declarations only: including this costs nothing.
#pragma once
#include "ecs/Fwd.h"

// Every component type, declared.
#define DATA(NAMESPACE, NAME) \
    namespace NAMESPACE {     \
    struct NAME;              \
    }
#include "ecs/catalogue/AllLists.h"

namespace Drovix {

/// On an entity: who wants to hear when a component of it is added or replaced.
template <class TContext, class TComponent>
struct ChangeListeners;
/// On an entity: who wants to hear when a component of it is removed.
template <class TContext, class TComponent>
struct RemovalListeners;

// Every number.
#define CONTEXT In::CONTEXT_NAME
#define DATA(NAMESPACE, NAME) \
    template <>               \
    inline constexpr ComponentNumber NUMBER<CONTEXT, NAMESPACE::NAME> = __LINE__ - 1;
#define LISTENERS(NAMESPACE, NAME, EVENT) \
    template <>                           \
    inline constexpr ComponentNumber NUMBER<CONTEXT, ChangeListeners<CONTEXT, NAMESPACE::NAME>> = __LINE__ - 1;
#define REMOVED_LISTENERS(NAMESPACE, NAME, EVENT) \
    template <>                                   \
    inline constexpr ComponentNumber NUMBER<CONTEXT, RemovalListeners<CONTEXT, NAMESPACE::NAME>> = __LINE__ - 1;
#include "ecs/catalogue/AllLists.h"
#undef CONTEXT

template <class TContext, class... TComponents>
constexpr bool IsAnyOf(ComponentNumber p_number) {
    return ((p_number == NUMBER<TContext, TComponents>) || ...);
}

}
