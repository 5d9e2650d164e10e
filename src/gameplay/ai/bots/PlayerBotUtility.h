// Finds the entities that bots, minions and turrets may fight. The answers describe the start of the tick.
#pragma once
#include <optional>
#include <vector>

#include "core/systems/Contexts.h"
#include "data/combat/CombatConfig.h"
#include "engine/Math.h"
#include "engine/Values.h"

namespace Drovix::AI::PlayerBotUtility {

inline constexpr float ARENA_ELEMENTS_DISTANCE = 20;

/// The ids of the players and robots near that place that don't belong to the faction.
std::vector<uint32_t> GetThreatsInRange(Contexts& p_role, Vector3 p_place, uint32_t p_faction, float p_range);

/// The nearest entity of another faction. It prefers one kind of entity, and takes the next kind if there is none. A
/// range of 0 means no limit.
GameEntity* GetClosestEntityInRange(Contexts& p_role, const GameEntity& p_searcher,
                                    Combat::ETargetSearchPriority p_priority, float p_range);

bool IsClear(Contexts& p_role, Vector3 p_from, Vector3 p_to, LayerMask p_obstacles);
/// Tests the line between the eyes of both.
bool IsTargetVisible(Contexts& p_role, const GameEntity& p_entity, const GameEntity& p_target, LayerMask p_obstacles);

}
