// One line that lists the fields of a struct; encoding, comparing, resetting and JSON follow from it.
//
//     struct CurrentHealth { float Value = 0; };
//     FIELDS(CurrentHealth, Value)
//
// It stands in the namespace of the struct. Up to 85 fields.
#pragma once

#define FIELDS(TYPE, ...)                                                                       \
    constexpr void VisitFields([[maybe_unused]] const TYPE*, [[maybe_unused]] auto&& p_visit) { \
        __VA_OPT__(DROVIX_EXPAND(DROVIX_FIELD(TYPE, __VA_ARGS__)))                              \
    }

#define DROVIX_FIELD(TYPE, FIELD, ...) \
    p_visit(#FIELD, &TYPE::FIELD);     \
    __VA_OPT__(DROVIX_FIELD_AGAIN DROVIX_PARENTHESES(TYPE, __VA_ARGS__))
#define DROVIX_FIELD_AGAIN() DROVIX_FIELD
#define DROVIX_PARENTHESES ()
#define DROVIX_EXPAND(...) DROVIX_EXPAND3(DROVIX_EXPAND3(DROVIX_EXPAND3(DROVIX_EXPAND3(__VA_ARGS__))))
#define DROVIX_EXPAND3(...) DROVIX_EXPAND2(DROVIX_EXPAND2(DROVIX_EXPAND2(DROVIX_EXPAND2(__VA_ARGS__))))
#define DROVIX_EXPAND2(...) DROVIX_EXPAND1(DROVIX_EXPAND1(DROVIX_EXPAND1(DROVIX_EXPAND1(__VA_ARGS__))))
#define DROVIX_EXPAND1(...) __VA_ARGS__

namespace Drovix {

/// Anything whose fields are listed.
template <class T>
concept Described = requires {
    VisitFields(static_cast<const T*>(nullptr), [](const char*, auto) {});
};

/// Calls p_visit(name, field) for each field of the value in order.
template <Described T>
constexpr void ForEachField(T& p_value, auto&& p_visit) {
    VisitFields(static_cast<const T*>(nullptr),
                [&](const char* p_name, auto p_member) { p_visit(p_name, p_value.*p_member); });
}

}
