// Remembers from step to step which colliders touch. For the sources of engine/physics/.
#pragma once
#include <cstddef>
#include <span>

#include "engine/MemoryPool.h"
#include "engine/physics/Contact.h"

class btDispatcher;

namespace Drovix::Engine {

class Collider;

class ContactList {
public:
    /// Compares what touches after a step with what touched before, and tells the components.
    void Update(btDispatcher& p_dispatcher);
    /// Ends all contacts of a collider that is about to leave the world.
    void End(Collider& p_collider);

private:
    struct Pair {
        Collider* First;  // created before Second
        Collider* Second;
        bool IsTrigger;
        auto Key() const;
    };
    struct Touch : Pair {
        PooledVector<ContactPoint> Points;  // normals point towards First
    };
    static PooledVector<Touch> Collect(btDispatcher& p_dispatcher);
    static void Tell(const Pair& p_pair, EContactStatus p_status, PooledVector<ContactPoint> p_points = {});
    static void Count(std::span<const Pair> p_pairs, int p_change);

    PooledVector<Pair> m_pairs;  // sorted by key
};

}
