/*
 * Gives tasks their view of the agent: LinkTo stores its entity and role when a task is
 * initialised, and the other methods read weapon, target and revive state through these two
 * pointers, so LinkTo must come first.
 */
#include "gameplay/ai/tasks/TaskBases.h"

#include "data/ai/Aggro.h"
#include "data/combat/Revive.h"
#include "gameplay/ai/trees/TreeContent.h"
#include "gameplay/combat/CombatUtility.h"

namespace Drovix::AI::Tasks {

using namespace Combat::Weapon;

void Agent::LinkTo(Engine::Object& p_object) {
    const auto* host = p_object.Find<ITreeHost>();
    if (!host) throw std::logic_error("the tree of \"" + p_object.Name() + "\" has no BehaviourTreeView");
    m_entity = &host->AgentEntity();
    m_role = &host->AgentRole();
}

GameEntity* Agent::HeldWeapon() const { return Combat::WeaponUtil::GetCurrentWeapon(Game(), Entity()); }

float Agent::ReachOf(const GameEntity& p_weapon) const {
    // Without a weapon range the melee reach counts, or the default of WeaponMelee when the weapon
    // lacks that too.
    if (const WeaponRange* range = Combat::WeaponUtil::GetWeaponRange(p_weapon, Game())) return range->Range;
    return p_weapon.GetOrDefault<WeaponMelee>().Range;
}

bool Agent::Holds(EWeaponType p_type) const {
    if (p_type == EWeaponType::Any) return Entity().Has<CurrentWeapon>();
    const GameEntity* weapon = HeldWeapon();
    if (!weapon) return false;
    // WeaponRange decides first, so a weapon with both components counts as ranged only.
    return weapon->Has<WeaponRange>() ? p_type == EWeaponType::Range
                                      : p_type == EWeaponType::Melee && weapon->Has<WeaponMelee>();
}

GameEntity* Agent::AggroTarget() const {
    return Game().Find<Indices::Id>(Entity().GetOrDefault<Aggro::AITarget>().EntityRef);
}

bool Agent::MayRevive(const GameEntity& p_ally) const {
    const auto* revived = p_ally.TryGet<Combat::Revive::BeingRevived>();
    const auto* reviving = Entity().TryGet<Combat::Revive::Reviving>();
    // Equal timer ids mean that this agent is the one who revives the ally.
    return !revived || (reviving && reviving->TimerId == revived->TimerId);
}

}
