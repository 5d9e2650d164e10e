#pragma once
#include <compare>
#include <initializer_list>
#include <vector>

#include "ecs/ComponentRow.h"

namespace Drovix {

/// Describes a set of entities: they have all components of one list, at least one of a second, and none of a third. It
/// is a plain value: it can be compared, kept in a component, and made from numbers as well as from types.
class Matcher {
public:
    using Numbers = std::vector<ComponentNumber>;

    Matcher() = default;
    Matcher(Numbers p_all, Numbers p_any, Numbers p_none);
    /// Makes the same matcher, but compiles faster, since every system has one.
    static Matcher Of(std::initializer_list<ComponentNumber> p_all, std::initializer_list<ComponentNumber> p_any,
                      std::initializer_list<ComponentNumber> p_none);

    bool Matches(const Entity& p_entity) const;

    const Numbers& All() const { return m_all; }
    const Numbers& Any() const { return m_any; }
    const Numbers& None() const { return m_none; }
    /// All numbers in the three lists, ascending, each once.
    Numbers Mentioned() const;

    friend bool operator==(const Matcher&, const Matcher&) = default;
    friend auto operator<=>(const Matcher&, const Matcher&) = default;

private:
    Numbers m_all, m_any, m_none;
};

/// A matcher as rules write it, not yet bound to a context: `AllOf<Position, Alive>().NoneOf<KnockedOut>()`.
template <class TAll, class TAny, class TNone>
struct MatcherTypes;

template <class... T>
struct Types {};

template <class... TAll, class... TAny, class... TNone>
struct MatcherTypes<Types<TAll...>, Types<TAny...>, Types<TNone...>> {
    template <class... T>
    constexpr MatcherTypes<Types<TAll..., T...>, Types<TAny...>, Types<TNone...>> AllOf() const {
        return {};
    }
    template <class... T>
    constexpr MatcherTypes<Types<TAll...>, Types<TAny..., T...>, Types<TNone...>> AnyOf() const {
        return {};
    }
    template <class... T>
    constexpr MatcherTypes<Types<TAll...>, Types<TAny...>, Types<TNone..., T...>> NoneOf() const {
        return {};
    }

    template <class TContext>
    requires((ComponentIn<TAll, TContext> && ...) && (ComponentIn<TAny, TContext> && ...) &&
             (ComponentIn<TNone, TContext> && ...)) Matcher In()
    const {
        return Matcher::Of({NUMBER<TContext, TAll>...}, {NUMBER<TContext, TAny>...}, {NUMBER<TContext, TNone>...});
    }
};

template <class... T>
constexpr auto AllOf() {
    return MatcherTypes<Types<T...>, Types<>, Types<>>();
}
template <class... T>
constexpr auto AnyOf() {
    return MatcherTypes<Types<>, Types<T...>, Types<>>();
}

/// A matcher of one context. A matcher written as types converts to it; with a component of another context it doesn't
/// compile.
template <class TContext>
class MatcherOf : public Matcher {
public:
    MatcherOf() = default;
    explicit MatcherOf(Matcher p_matcher) : Matcher(std::move(p_matcher)) {}
    template <class TAll, class TAny, class TNone>
    MatcherOf(MatcherTypes<TAll, TAny, TNone> p_types) : Matcher(p_types.template In<TContext>()) {}
};

}
