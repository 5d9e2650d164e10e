// An index finds entities by a key. Its line stands behind the component that has the key:
//
//     namespace Drovix::Indices {
//     struct Team : One<&Drovix::Teams::Team::Name, In::Game> {};      // at most one entity has a name
//     struct TeamRef : Many<&Drovix::Teams::TeamRef::TeamId, In::Game> {};
//     struct PlayersByTeam : ManyByRule<uint32_t, In::Game> {};        // app/Indices.cpp has its rule
//     }
//
// `game.Find<Indices::Team>(name)` gives the entity or null, `game.Find<Indices::TeamRef>(id)` all that have that key.
// MakeIndices in app/Indices.cpp names every index.
#pragma once
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <string>
#include <type_traits>

#include "ecs/Fwd.h"
#include "engine/Text.h"

namespace Drovix::Indices {

template <bool ONE, class TKey, class... TContexts>
struct AnyIndex {
    using Key = std::conditional_t<std::same_as<TKey, Text>, std::string, TKey>;
    static constexpr bool IS_ONE = ONE;
    template <class TContext>
    static constexpr bool IS_IN = (std::same_as<TContext, TContexts> || ...);
};

template <class TKey, class... TContexts>
using OneByRule = AnyIndex<true, TKey, TContexts...>;
template <class TKey, class... TContexts>
using ManyByRule = AnyIndex<false, TKey, TContexts...>;

template <class T, class TOwner>
TOwner OwnerOf(T TOwner::*);
template <class T, class TOwner>
T FieldOf(T TOwner::*);

template <bool ONE, auto MEMBER, class... TContexts>
struct ByField : AnyIndex<ONE, decltype(FieldOf(MEMBER)), TContexts...> {
    using Component = decltype(OwnerOf(MEMBER));
    static constexpr auto FIELD = MEMBER;
};
template <auto MEMBER, class... TContexts>
using One = ByField<true, MEMBER, TContexts...>;
template <auto MEMBER, class... TContexts>
using Many = ByField<false, MEMBER, TContexts...>;

/// The place of an index in its context. It is set when the first context of that type is made.
template <class TContext, class TIndex>
inline size_t PLACE = SIZE_MAX;

}
