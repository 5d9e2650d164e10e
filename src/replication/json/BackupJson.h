// The form in which a world is saved: {"Entities":[{"Id":12,"Player":{},"Position":{"x":1.5,"y":0,"z":-3}}]} It has
// only the components whose row says InBackup, by ascending number, without white space. ContextUtils.h restores it.
#pragma once
#include <string>
#include <string_view>

#include "data/replication/SnapshotMessage.h"

namespace Drovix::Serialization::Json {

/// Any thread.
struct SerializableContextFormatter {
    /// Infinity and not-a-number are logged and written as 0, because one bad number must not make the whole backup
    /// fail.
    static std::string Serialize(const SerializableContext& p_context);
    /// Throws a JsonError (core/types/Json.h).
    static SerializableContext Deserialize(std::string_view p_json);
};

/// Writes the living entities in the same form. Here the id stands at its number, like any other component. Main
/// thread.
struct GameContextFormatter {
    static std::string Serialize(const GameContext& p_game);
};

}
