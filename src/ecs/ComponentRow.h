// What makes a struct a component: one row behind its fields.
//
//     struct CurrentHealth { float Value = 0; };
//     FIELDS(CurrentHealth, Value)
//     COMPONENT(CurrentHealth, .Game = {.Number = 232, .Changed = 685}, .Key = 226, .InBackup = true)
//
// A number is a component's place in its context. Numbers stand in backups, keys travel: neither ever changes, and no
// other component gets one that has been in use. `build/inspect catalogue --free` tells the next free ones; a number
// that is given twice keeps the program from starting.
#pragma once
#include <cstdint>
#include <type_traits>

#include "ecs/Fwd.h"
#include "engine/Fields.h"

namespace Drovix {

inline constexpr uint16_t NO_DATA_KEY = 0xffff;

/// A component in one context.
struct ComponentNumbers {
    ComponentNumber Number = NO_NUMBER;
    ComponentNumber Changed = NO_NUMBER;  ///< of the list of those who hear when it is added or replaced
    ComponentNumber Removed = NO_NUMBER;  ///< of the list of those who hear when it is removed
};

struct ComponentRow {
    // The contexts that it belongs to: most have one.
    ComponentNumbers Analytics, Cards, Commands, Config, DB, DBIO, Game, Modifiers, Network, UI, World;
    uint16_t Key = NO_DATA_KEY;  ///< with one it is part of snapshots
    bool ForRelays = false;      ///< only relays get it
    bool ForPredictor = false;   ///< besides relays, only the client that predicts the entity gets it
    bool IsUnique = false;       ///< one entity of a context has it
    bool InBackup = false;       ///< part of the world's backup
    bool IsShared = false;       ///< the servers of one world share it
    // How the collection service of analytics knows it. It groups reports by these names and those of their fields, so
    // neither a blank at the end nor a wrong spelling may be mended.
    const char* Event = nullptr;
    const char* Trait = nullptr;  ///< of a user: the field Value
};

#define COMPONENT(TYPE, ...) \
    constexpr ::Drovix::ComponentRow DescribeComponent(::Drovix::Detail::RowFor<TYPE>) { return {__VA_ARGS__}; }

/// On an entity: who wants to hear when a component of it is added or replaced.
template <class TContext, class TComponent>
struct ChangeListeners;
/// On an entity: who wants to hear when a component of it is removed.
template <class TContext, class TComponent>
struct RemovalListeners;

namespace Detail {
/// Found by the type's namespace. A type of its own, so that no row serves for what derives from its component.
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

/// Where a row says the numbers for a context.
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

/// What a type says of itself; empty for one that is no component.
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
concept ComponentIn = NUMBER<TContext, TComponent>
!= NO_NUMBER;

template <class TContext, class... TComponents>
constexpr bool IsAnyOf(ComponentNumber p_number) {
    return ((p_number == NUMBER<TContext, TComponents>) || ...);
}

}
