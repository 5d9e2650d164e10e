// The form in which the servers of one world send each other a World entity: {"Player":{},"PlayerName":{"Value":"Ada"}}
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "ecs/Fwd.h"

namespace Drovix::Serialization::Json {

/// Main thread only. Both throw a JsonError (core/types/Json.h).
struct WorldEntityFormatter {
    /// Writes the entity's components whose row says IsShared, by ascending number.
    static std::string Serialize(const WorldEntity& p_entity);
    /// Puts every listed component on the target and removes the shared ones that aren't listed. An unknown name is
    /// logged and skipped. When the text can't be read, nothing is changed. Components whose bits aren't set stay as
    /// they are.
    static void Deserialize(std::string_view p_json, WorldEntity& p_target, uint64_t p_components = ~uint64_t{0});
};

}
