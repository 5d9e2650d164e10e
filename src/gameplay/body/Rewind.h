#pragma once
#include "core/systems/Contexts.h"
#include "ecs/Entity.h"
#include "engine/Math.h"
#include "engine/MemoryPool.h"

namespace Drovix::Transforms {

/// A player aims at a picture, and the click counts in the tick after it. So attacks are tested against the places that
/// the others had a tick earlier, on the client and on the server. A projectile in flight is in the same picture as
/// those whom it hits, so it has no such tick.
enum class EAim : int32_t { InFlight = 0, AtPicture = 1 };

/// Returns how many ticks ago the others stood where that attacker sees them. 0 is the present. The server itself plays
/// NPCs and bots, so they attack in the present.
int32_t AgeSeenBy(Contexts& p_role, const GameEntity& p_attacker, EAim p_aim);

/// While this lives, all others near the way of an attack, from p_from to p_to, stand as the attacker sees them, p_age
/// ticks late: their place, their rotation and their pose. Only their objects hear of it: there are no events, and
/// nothing is sent.
class SeenByAttacker {
public:
    SeenByAttacker(Contexts& p_role, const GameEntity& p_attacker, int32_t p_age, Vector3 p_from, Vector3 p_to);
    ~SeenByAttacker();
    SeenByAttacker(const SeenByAttacker&) = delete;
    SeenByAttacker& operator=(const SeenByAttacker&) = delete;

private:
    struct Moved {
        EntityHandle<GameEntity> Entity;
        ComponentNumber Number;
        AnyComponent Present;
    };
    void MoveBack(GameEntity& p_entity, ComponentNumber p_number, const AnyComponent& p_past);

    Contexts& m_role;
    Engine::PooledVector<Moved> m_moved;
};

}
