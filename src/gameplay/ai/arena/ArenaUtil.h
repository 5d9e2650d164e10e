/*
 * Gives the arena code its lane count and a lookup of the two faction ids, which callers repeat on
 * later ticks until both faction entities exist.
 */
#pragma once
#include <array>
#include <optional>
#include <string_view>

#include "core/components/Components.h"
#include "core/systems/Contexts.h"
#include "data/ai/Arena.h"
#include "data/world/Factions.h"
#include "gameplay/common/EpisodeUtil.h"

namespace Drovix::Arena {

inline constexpr uint8_t LANES_COUNT = 3;

/// The ids of both factions, in that order; none until both exist.
inline std::optional<std::array<uint32_t, 2>> FindFactions(GameContext& p_game) {
    const GameEntity* first = p_game.Find<Indices::Faction>(FACTION_A);
    const GameEntity* second = p_game.Find<Indices::Faction>(FACTION_B);
    if (!first || !second) return std::nullopt;
    // Slot 0 is FACTION_A and slot 1 is FACTION_B; the minion waves rely on this order.
    return std::array{first->Get<Id>().Value, second->Get<Id>().Value};
}

}
