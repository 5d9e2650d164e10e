// Whom bots, minions and turrets may fight. The answers are those of the start of the tick.
#pragma once
#include <optional>
#include <vector>

#include "core/systems/Contexts.h"
#include "data/combat/CombatConfig.h"
#include "engine/Math.h"
#include "engine/Values.h"

namespace Drovix::AI::PlayerBotUtility {

inline constexpr float ARENA_ELEMENTS_DISTANCE = 20;

/// The ids of the players and robots there who are not of that faction.
std::vector<uint32_t> GetThreatsInRange(Contexts& p_role, Vector3 p_place, uint32_t p_faction, float p_range);

/// The nearest who is not of its faction, of the kind that it prefers or else of the next. A range of 0 has no limit.
GameEntity* GetClosestEntityInRange(Contexts& p_role, const GameEntity& p_searcher,
                                    Combat::ETargetSearchPriority p_priority, float p_range);

bool IsClear(Contexts& p_role, Vector3 p_from, Vector3 p_to, LayerMask p_obstacles);
/// From eyes to eyes.
bool IsTargetVisible(Contexts& p_role, const GameEntity& p_entity, const GameEntity& p_target, LayerMask p_obstacles);

}
