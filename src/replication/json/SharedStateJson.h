// A World entity as the servers of one world tell it to each other: {"Player":{},"PlayerName":{"Value":"Ada"}}
#pragma once
#include <string>
#include <string_view>

#include "ecs/Fwd.h"

namespace Drovix::Serialization::Json {

/// Main thread only. Both throw a JsonError (core/types/Json.h).
struct WorldEntityFormatter {
    /// Its components that are IN_SHARED_STATE, by ascending number.
    static std::string Serialize(const WorldEntity& p_entity);
    /// Puts every listed component on the target and removes the shared ones that aren't listed. An unknown name is
    /// logged and skipped. A text that can't be read changes nothing.
    static void Deserialize(std::string_view p_json, WorldEntity& p_target);
};

}
