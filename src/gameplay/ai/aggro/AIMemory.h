#pragma once
#include <vector>

#include "core/systems/DrovSystem.h"
#include "data/ai/Aggro.h"
#include "data/combat/Health.h"
#include "data/replication/Snapshots.h"

namespace Drovix::AI::Aggro {

/// State of a role: what the AI of a server carries from one tick into the next. Entities that last for one tick can't
/// carry it, because trees and triggers run before most of the things that they react to.
struct AIMemory {
    struct Hit {
        uint32_t Victim = 0, Attacker = 0;
    };
    std::vector<Hit> Hits;
    std::vector<AggroScoreAlteratorComponent> Alterations;
    std::vector<VisibleBy> Sightings;
};

/// Creates an entity for an event or a score. Clients don't get it.
template <class T>
GameEntity& CreateRecord(GameContext& p_game, T p_value) {
    GameEntity& entity = p_game.CreateEntity();
    entity.Add<T>(p_value);
    entity.Set<Networking::Snapshots::PrivateToServer>(true);
    return entity;
}

/// True when the entity exists, is alive and is not knocked out.
inline bool CanFight(const GameEntity* p_entity) {
    return p_entity && p_entity->Is<Combat::Damages::Alive>() && !p_entity->Has<Combat::Damages::KnockedOut>();
}

}
