#pragma once
#include "core/systems/Contexts.h"
#include "ecs/Entity.h"
#include "engine/Math.h"
#include "engine/MemoryPool.h"

namespace Drovix::Transforms {

/// On a server, while this lives, the others stand where the screen of that attacker showed them. Only those near the
/// line of the attack move, and only their objects hear of it: there are no events, and nothing is sent.
///
/// The server itself plays NPCs and bots, so they attack in the present, and a client attacks what it shows.
class SeenByAttacker {
public:
    SeenByAttacker(Contexts& p_role, const GameEntity& p_attacker, Vector3 p_from, Vector3 p_to);
    ~SeenByAttacker();
    SeenByAttacker(const SeenByAttacker&) = delete;
    SeenByAttacker& operator=(const SeenByAttacker&) = delete;

private:
    struct Moved {
        EntityHandle<GameEntity> Entity;
        AnyComponent Present;
    };

    Contexts& m_role;
    Engine::PooledVector<Moved> m_moved;
};

}
