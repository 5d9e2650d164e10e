// What stands after an event or a trait in the place of FIELDS: it also says the name that the collection service
// knows. Reports are grouped by these names: neither a space at the end nor a misspelt property may be mended.
#pragma once
#include <string_view>

#include "engine/Fields.h"

/// ANALYTICS_EVENT(UIPingEvent, "UI - Ping", Distance): the fields are the event's properties.
#define ANALYTICS_EVENT(TYPE, NAME, ...) \
    FIELDS(TYPE, __VA_ARGS__)            \
    constexpr std::string_view EventName(const TYPE*) { return NAME; }

/// ANALYTICS_TRAIT(UserClubProperty, "User - Club"): the trait is the field Value.
#define ANALYTICS_TRAIT(TYPE, NAME) \
    FIELDS(TYPE, Value)             \
    constexpr std::string_view TraitName(const TYPE*) { return NAME; }
