// Whole contexts as JSON that a person can read: dumps, the game design of a realm, and the restore of a backup.
//
//     {"Entities": [{"Id": 12, "Player": {}, "Position": {"x": 1.5, "y": 0, "z": -3}, "Rotation": {"y": 90}}]}
//
// Main thread only.
#pragma once
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "data/replication/SnapshotMessage.h"
#include "ecs/Fwd.h"

namespace Drovix::Serialization::ContextUtils {

/// Writes indented JSON. A full dump has every component of every entity, others have what a backup keeps.
std::string Serialize(const Context& p_context, bool p_fullDump);
std::string Serialize(const Entity& p_entity, bool p_fullDump);

/// Creates the entities of the text, which may also be a backup. Members that name no component are skipped. When the
/// text can't be read, it throws a JsonError (core/types/Json.h) and creates nothing.
void Deserialize(Context& p_context, std::string_view p_json);

/// Parts of a text that the program can't take over: a message, and the ids of the entities that it is about.
using Misfits = std::map<std::string, std::vector<std::string>>;
/// The same for a text of another version of the program. It throws only when the text is no list of entities. Else it
/// leaves out what doesn't fit, and returns it.
[[nodiscard]] Misfits DeserializeWhatFits(Context& p_context, std::string_view p_json);

/// Creates the entities of the copy, with their ids.
void ApplySerializableContext(GameContext& p_game, const SerializableContext& p_copy);

}
