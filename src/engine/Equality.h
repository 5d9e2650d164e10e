// Says whether two values are equal, and so whether a change is worth sending or reporting. They are compared field by
// field. Positions and rotations may differ a little.
#pragma once
#include <string>
#include <type_traits>
#include <utility>
#include <variant>

#include "engine/Fields.h"
#include "engine/Math.h"

namespace Drovix {

inline bool AreEqual(Vector2 p_left, Vector2 p_right) { return (p_left - p_right).SqrLength() < 1e-10f; }
inline bool AreEqual(Vector3 p_left, Vector3 p_right) { return (p_left - p_right).SqrLength() < 1e-10f; }
/// The negative of a rotation turns things in the same way, but it counts as different.
inline bool AreEqual(Quaternion p_left, Quaternion p_right) { return Dot(p_left, p_right) > 0.999999f; }

template <class T>
bool AreEqual(const T& p_left, const T& p_right);

namespace Detail {

template <class TOwner>
struct CompareField {
    const TOwner& Left;
    const TOwner& Right;
    bool IsEqual = true;
    template <class TBase, class T>
    void operator()(const char*, T TBase::*p_field) {
        if (IsEqual) IsEqual = AreEqual(Left.*p_field, Right.*p_field);
    }
};

template <class T>
inline constexpr bool IS_PAIR = false;
template <class TFirst, class TSecond>
inline constexpr bool IS_PAIR<std::pair<TFirst, TSecond>> = true;
template <class T>
inline constexpr bool IS_VARIANT = false;
template <class... T>
inline constexpr bool IS_VARIANT<std::variant<T...>> = true;

}

/// A type that compares itself in another way has a member FieldsEquals. Callbacks and the like are never equal.
template <class T>
bool AreEqual(const T& p_left, const T& p_right) {
    if constexpr (std::is_arithmetic_v<T> || std::is_enum_v<T> || std::is_same_v<T, std::string>) {
        return p_left == p_right;
    } else if constexpr (requires { p_left.FieldsEquals(p_right); }) {
        return p_left.FieldsEquals(p_right);
    } else if constexpr (Described<T>) {
        Detail::CompareField<T> fields{p_left, p_right};
        VisitFields(&p_left, fields);
        return fields.IsEqual;
    } else if constexpr (Detail::IS_PAIR<T>) {
        return AreEqual(p_left.first, p_right.first) && AreEqual(p_left.second, p_right.second);
    } else if constexpr (Detail::IS_VARIANT<T>) {
        return std::visit(
            [&]<class TLeft>(const TLeft& p_value) {
                const auto* other = std::get_if<TLeft>(&p_right);
                return other && AreEqual(p_value, *other);
            },
            p_left);
    } else if constexpr (requires { p_left.has_value(), *p_left; }) {
        return p_left && p_right ? AreEqual(*p_left, *p_right) : p_left.has_value() == p_right.has_value();
    } else if constexpr (requires { p_left.begin() != p_left.end(), p_left.size(); }) {
        if (p_left.size() != p_right.size()) return false;
        auto other = p_right.begin();
        for (const auto& value : p_left)
            if (!AreEqual(value, *other++)) return false;
        return true;
    } else if constexpr (requires { p_left == p_right; }) {
        return p_left == p_right;
    } else {
        return false;
    }
}

}
