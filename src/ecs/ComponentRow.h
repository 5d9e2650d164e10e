// COMPONENT makes a struct a component. The row stands behind the struct's fields:
//
//     struct CurrentHealth { float Value = 0; };
//     FIELDS(CurrentHealth, Value)
//     COMPONENT(CurrentHealth, .Game = {.Number = 232, .Changed = 685}, .Key = 226, .InBackup = true)
//
// A number is the component's place in its context. Numbers are written into backups, and keys are sent to other
// machines. So a number or key never changes, and is never given to another component. `build/inspect catalogue --free`
// prints the next free ones. When two components have the same number, the program doesn't start.
#pragma once
#include <cstdint>
#include <type_traits>

#include "ecs/Fwd.h"
#include "engine/Fields.h"

namespace Drovix {

inline constexpr uint16_t NO_DATA_KEY = 0xffff;

/// The numbers of a component in one context.
struct ComponentNumbers {
    ComponentNumber Number = NO_NUMBER;
    ComponentNumber Changed = NO_NUMBER;  ///< number of the list of listeners to its adding and replacing
    ComponentNumber Removed = NO_NUMBER;  ///< number of the list of listeners to its removal
};

struct ComponentRow {
    // The contexts of the component: most components have only one.
    ComponentNumbers Analytics, Cards, Commands, Config, DB, DBIO, Game, Modifiers, Network, UI, World;
    uint16_t Key = NO_DATA_KEY;  ///< a component with a key is part of snapshots
    bool ForRelays = false;      ///< only relays get the component
    bool ForPredictor = false;   ///< besides relays, only the client that predicts the entity gets it
    bool IsUnique = false;       ///< only one entity of a context has the component
    bool InBackup = false;       ///< part of the world's backup
    bool IsShared = false;       ///< shared between the servers of a world
    // The names for the analytics service. It groups reports by these names and by the names of the fields. So not even
    // a blank at the end or a wrong spelling may be corrected.
    const char* Event = nullptr;
    const char* Trait = nullptr;  ///< a property of a user, whose value is the field Value
};

#define COMPONENT(TYPE, ...) \
    constexpr ::Drovix::ComponentRow DescribeComponent(::Drovix::Detail::RowFor<TYPE>) { return {__VA_ARGS__}; }

/// Stands on an entity and lists the listeners that are called when TComponent is added or replaced there.
template <class TContext, class TComponent>
struct ChangeListeners;
/// Stands on an entity and lists the listeners that are called when TComponent is removed there.
template <class TContext, class TComponent>
struct RemovalListeners;

namespace Detail {
/// Rows are found through the namespace of T. This extra type prevents a derived struct from taking the row of its
/// base.
template <class T>
struct RowFor {};

template <class T>
consteval ComponentRow ReadRow() {
    static_assert(sizeof(T) > 0, "include the header of this component");
    if constexpr (requires { DescribeComponent(RowFor<T>()); })
        return DescribeComponent(RowFor<T>());
    else
        return {};
}

/// The member of ComponentRow that has the numbers for a context.
template <class TContext>
inline constexpr ComponentNumbers ComponentRow::*NUMBERS_IN = nullptr;
#define DROVIX_CONTEXT(NAME) \
    template <>              \
    inline constexpr ComponentNumbers ComponentRow::*NUMBERS_IN<In::NAME> = &ComponentRow::NAME;
DROVIX_CONTEXT(Analytics)
DROVIX_CONTEXT(Cards)
DROVIX_CONTEXT(Commands)
DROVIX_CONTEXT(Config)
DROVIX_CONTEXT(DB)
DROVIX_CONTEXT(DBIO)
DROVIX_CONTEXT(Game)
DROVIX_CONTEXT(Modifiers)
DROVIX_CONTEXT(Network)
DROVIX_CONTEXT(UI)
DROVIX_CONTEXT(World)
#undef DROVIX_CONTEXT
}

/// The row of a type; empty for a type that is no component.
template <class T>
inline constexpr ComponentRow ROW = Detail::ReadRow<T>();

/// Stands for a type in inputs and snapshots.
template <class T>
inline constexpr uint16_t DATA_KEY = ROW<T>.Key;

/// The number of a component type in a context.
template <class TContext, class T>
inline constexpr ComponentNumber NUMBER = (ROW<T>.*Detail::NUMBERS_IN<TContext>).Number;
template <class TContext, class T>
inline constexpr ComponentNumber NUMBER<TContext, ChangeListeners<TContext, T>> =
    (ROW<T>.*Detail::NUMBERS_IN<TContext>).Changed;
template <class TContext, class T>
inline constexpr ComponentNumber NUMBER<TContext, RemovalListeners<TContext, T>> =
    (ROW<T>.*Detail::NUMBERS_IN<TContext>).Removed;

template <class TComponent, class TContext>
concept ComponentIn = (NUMBER<TContext, TComponent> != NO_NUMBER);

template <class TContext, class... TComponents>
constexpr bool IsAnyOf(ComponentNumber p_number) {
    return ((p_number == NUMBER<TContext, TComponents>) || ...);
}

}
