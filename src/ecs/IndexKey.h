// Types that can be the key of an index: numbers, enumerations, texts, lists of these, and structs with listed fields.
#pragma once
#include <concepts>
#include <functional>
#include <ranges>
#include <string>
#include <string_view>
#include <type_traits>

#include "engine/Fields.h"
#include "engine/Text.h"

namespace Drovix {

/// The type in which a key is passed. A text is not copied.
template <class TKey>
using KeyView = std::conditional_t<std::same_as<TKey, std::string>, std::string_view, TKey>;

struct KeyHash {
    using is_transparent = void;
    template <class TKey>
    size_t operator()(const TKey& p_key) const {
        if constexpr (std::convertible_to<const TKey&, std::string_view>) {
            return std::hash<std::string_view>()(p_key);
        } else if constexpr (Described<TKey>) {
            size_t hash = 0;
            ForEachField(p_key, [&](const char*, const auto& p_field) {
                hash ^= KeyHash()(p_field) + 0x9e3779b97f4a7c15u + (hash << 6) + (hash >> 2);
            });
            return hash;
        } else if constexpr (std::same_as<TKey, Text>) {
            return p_key ? std::hash<std::string>()(*p_key) : 0;
        } else if constexpr (std::ranges::range<TKey>) {
            size_t hash = 0;
            for (const auto& element : p_key) hash = hash * 31 + KeyHash()(element);
            return hash;
        } else {
            return std::hash<TKey>()(p_key);
        }
    }
};

template <class TKey>
std::string KeyText(const TKey& p_key) {
    if constexpr (std::convertible_to<const TKey&, std::string_view>) {
        return std::string(std::string_view(p_key));
    } else if constexpr (std::is_enum_v<TKey>) {
        return std::to_string(static_cast<std::underlying_type_t<TKey>>(p_key));
    } else if constexpr (Described<TKey>) {
        std::string text;
        ForEachField(p_key, [&](const char*, const auto& p_field) {
            text.append(text.empty() ? "(" : ", ").append(KeyText(p_field));
        });
        return text + ")";
    } else if constexpr (std::same_as<TKey, Text>) {
        return p_key.value_or("none");
    } else if constexpr (std::ranges::range<TKey>) {
        std::string text;
        for (const auto& element : p_key) text.append(text.empty() ? "[" : ", ").append(KeyText(element));
        return text + "]";
    } else {
        return std::to_string(p_key);
    }
}

/// A player without an account has an empty user id, and such a key must find nobody.
template <class TKey>
bool IsEmptyText(const TKey& p_key) {
    if constexpr (std::convertible_to<const TKey&, std::string_view>)
        return std::string_view(p_key).empty();
    else
        return false;
}

}
