#pragma once
#include <span>
#include <string_view>

#include "ecs/Context.h"
#include "ecs/catalogue/Numbers.h"

namespace Drovix {

enum class EComponentKind : uint8_t { Data, Flag, Listeners };
/// Who gets a synchronized component: everybody, or relays only.
enum class ESync : uint8_t { Public, Private };

/// The roles from which an input is taken, as a sum.
struct Senders {
    enum : uint8_t { Nobody = 0, Client = 1, Relay = 2, Server = 4 };
};

struct DataKey {
    uint16_t Key;
    std::string_view Class;
    ESync Sync;
    uint8_t SentBy;  ///< Senders
};

/// A line of a component table; its place is the component's number.
struct ComponentRow {
    std::string_view Name;   ///< "AggroScoreAlterator"
    std::string_view Class;  ///< "Drovix.AI.Aggro.AggroScoreAlteratorComponent"
    EComponentKind Kind;
    bool IsUnique;
};

struct ContextTable {
    std::string_view Name;
    std::span<const ComponentRow> Rows;
    ContextInfo Info;  ///< what a context is constructed with
};

/// The eleven tables in the order of their names.
std::span<const ContextTable> AllTables();

/// "Game", "UI" ...
const ContextTable& TableNamed(std::string_view p_context);

/// Networked types with their keys, ascending.
std::span<const DataKey> AllDataKeys();
/// Null for a type that doesn't travel.
const DataKey* FindDataKey(std::string_view p_class);

}
