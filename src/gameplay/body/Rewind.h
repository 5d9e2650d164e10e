#pragma once
#include "core/systems/Contexts.h"
#include "ecs/Entity.h"
#include "engine/Math.h"
#include "engine/MemoryPool.h"

namespace Drovix::Transforms {

/// A player aims at a picture, and the click counts in the tick after it. So the others are tested where they were a
/// tick earlier, on the client and on the server. A projectile in flight is in the same picture as those whom it hits.
enum class EAim : int32_t { InFlight = 0, AtPicture = 1 };

/// While this lives, the others stand where the screen of that attacker showed them. Only those near the line of the
/// attack move, and only their objects hear of it: there are no events, and nothing is sent.
///
/// The server itself plays NPCs and bots, so they attack in the present.
class SeenByAttacker {
public:
    SeenByAttacker(Contexts& p_role, const GameEntity& p_attacker, Vector3 p_from, Vector3 p_to, EAim p_aim);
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
