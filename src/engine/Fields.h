// One line that lists the fields of a struct; encoding, comparing, resetting and JSON follow from it.
//
//     enum class EPose : uint8_t { Standing, Crouched };
//     VALUES(EPose, Standing, Crouched)
//
//     struct CurrentHealth { float Value = 0; };
//     FIELDS(CurrentHealth, Value)
//
//     struct FadingStep : Step { float FadeDuration = 0.5f; };
//     DERIVED_FIELDS(FadingStep, Step, FadeDuration)    // after the fields of its base
//
// The line stands in the namespace of the type. Up to 85 names.
#pragma once
#include <string_view>
#include <type_traits>

#define FIELDS(TYPE, ...)                                                                       \
    constexpr void VisitFields([[maybe_unused]] const TYPE*, [[maybe_unused]] auto&& p_visit) { \
        __VA_OPT__(DROVIX_EXPAND(DROVIX_FIELD(TYPE, __VA_ARGS__)))                              \
    }

/// Lists the fields of the base first, and then those that the type adds. The base has a FIELDS line of its own.
#define DERIVED_FIELDS(TYPE, BASE, ...)                                                         \
    constexpr void VisitFields([[maybe_unused]] const TYPE*, [[maybe_unused]] auto&& p_visit) { \
        VisitFields(static_cast<const BASE*>(nullptr), p_visit);                                \
        __VA_OPT__(DROVIX_EXPAND(DROVIX_FIELD(TYPE, __VA_ARGS__)))                              \
    }

/// The named values of an enumeration. Backups, content and connection keys use the names.
#define VALUES(ENUM, ...)                                                                       \
    constexpr void VisitValues([[maybe_unused]] const ENUM*, [[maybe_unused]] auto&& p_visit) { \
        __VA_OPT__(DROVIX_EXPAND(DROVIX_VALUE(ENUM, __VA_ARGS__)))                              \
    }

/// The fields that are sent, for a type that doesn't send those in FIELDS.
#define WIRE_FIELDS(TYPE, ...)                                                                      \
    constexpr void VisitWireFields([[maybe_unused]] const TYPE*, [[maybe_unused]] auto&& p_visit) { \
        __VA_OPT__(DROVIX_EXPAND(DROVIX_FIELD(TYPE, __VA_ARGS__)))                                  \
    }
/// Types that are sent only as members of others. A peer may send nil for a class, but never for a struct.
#define WIRE_STRUCT(...) DROVIX_EXPAND(DROVIX_MARK(IsWireStruct, __VA_ARGS__))
#define WIRE_CLASS(...) DROVIX_EXPAND(DROVIX_MARK(IsWireClass, __VA_ARGS__))

#define DROVIX_FIELD(TYPE, FIELD, ...) \
    p_visit(#FIELD, &TYPE::FIELD);     \
    __VA_OPT__(DROVIX_FIELD_AGAIN DROVIX_PARENTHESES(TYPE, __VA_ARGS__))
#define DROVIX_FIELD_AGAIN() DROVIX_FIELD
#define DROVIX_VALUE(ENUM, NAME, ...) \
    p_visit(#NAME, ENUM::NAME);       \
    __VA_OPT__(DROVIX_VALUE_AGAIN DROVIX_PARENTHESES(ENUM, __VA_ARGS__))
#define DROVIX_VALUE_AGAIN() DROVIX_VALUE
#define DROVIX_MARK(MARK, TYPE, ...)                  \
    constexpr bool MARK(const TYPE*) { return true; } \
    __VA_OPT__(DROVIX_MARK_AGAIN DROVIX_PARENTHESES(MARK, __VA_ARGS__))
#define DROVIX_MARK_AGAIN() DROVIX_MARK
#define DROVIX_PARENTHESES ()
#define DROVIX_EXPAND(...) DROVIX_EXPAND3(DROVIX_EXPAND3(DROVIX_EXPAND3(DROVIX_EXPAND3(__VA_ARGS__))))
#define DROVIX_EXPAND3(...) DROVIX_EXPAND2(DROVIX_EXPAND2(DROVIX_EXPAND2(DROVIX_EXPAND2(__VA_ARGS__))))
#define DROVIX_EXPAND2(...) DROVIX_EXPAND1(DROVIX_EXPAND1(DROVIX_EXPAND1(DROVIX_EXPAND1(__VA_ARGS__))))
#define DROVIX_EXPAND1(...) __VA_ARGS__

namespace Drovix {

namespace Detail {
struct IgnoreFields {
    constexpr void operator()(const char*, auto) const {}
};
}

/// Any type whose fields are listed.
template <class T>
concept Described = requires {
    VisitFields(static_cast<const T*>(nullptr), Detail::IgnoreFields());
};

/// Calls p_visit(name, field) for each field of the value in order.
template <Described T>
constexpr void ForEachField(T& p_value, auto&& p_visit) {
    VisitFields(static_cast<const T*>(nullptr),
                [&](const char* p_name, auto p_member) { p_visit(p_name, p_value.*p_member); });
}

/// Empty for a value without a name.
template <class TEnum>
constexpr std::string_view NameOf(TEnum p_value) {
    std::string_view result;
    VisitValues(static_cast<const TEnum*>(nullptr), [&](const char* p_name, TEnum p_named) {
        if (p_named == p_value && result.empty()) result = p_name;
    });
    return result;
}

/// False when no value has that name.
template <class TEnum>
constexpr bool FindValue(std::string_view p_name, TEnum& p_value) {
    bool isFound = false;
    VisitValues(static_cast<const TEnum*>(nullptr), [&](const char* p_named, TEnum p_candidate) {
        if (isFound || p_name != p_named) return;
        p_value = p_candidate;
        isFound = true;
    });
    return isFound;
}

}
