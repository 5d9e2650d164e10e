// The physics of one scene, or of several that share it. Main thread only.
#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "engine/Math.h"
#include "engine/MemoryPool.h"
#include "engine/Values.h"

namespace Drovix::Engine {

class APhysical;
class Collider;

enum class EQueryTriggers : int32_t {
    UseGlobal = 0,  ///< the same as Collide
    Ignore = 1,
    Collide = 2
};

/// Says which colliders a query looks at.
struct QueryFilter {
    LayerMask Layers{-1};
    EQueryTriggers Triggers = EQueryTriggers::UseGlobal;
};

struct Hit {
    Engine::Collider* Collider = nullptr;  ///< like any component, it may be destroyed later
    Vector3 Point;
    Vector3 Normal;  ///< of the collider's surface at that point
    float Distance = 0;
};

/// Nothing moves by itself: call Step. Queries and steps see every change that objects made before. Directions need no
/// unit length; a direction or distance of zero hits nothing. When two hits have the same distance, the collider that
/// was created first comes first.
class PhysicsWorld {
public:
    static constexpr size_t MAX_HITS = 100;  ///< for queries that find several

    PhysicsWorld();
    ~PhysicsWorld();
    PhysicsWorld(const PhysicsWorld&) = delete;
    PhysicsWorld& operator=(const PhysicsWorld&) = delete;

    /// Moves the dynamic bodies in one step of that time, then tells the components what touched.
    void Step(float p_seconds);

    /// The nearest hit. A collider that contains the origin is not hit, nor is a mesh from behind.
    std::optional<Hit> Raycast(Vector3 p_origin, Vector3 p_direction, float p_distance, QueryFilter p_filter = {});
    /// The nearest hits, at most MAX_HITS, sorted by distance.
    PooledVector<Hit> RaycastAll(Vector3 p_origin, Vector3 p_direction, float p_distance, QueryFilter p_filter = {});

    /// The nearest hit of a box that moves. Colliders that overlap the box at the start are hit at distance 0, in their
    /// point nearest to the centre of the box.
    std::optional<Hit> BoxCast(Vector3 p_center, Vector3 p_halfExtents, Vector3 p_direction, Quaternion p_orientation,
                               float p_distance, QueryFilter p_filter = {});
    PooledVector<Hit> BoxCastAll(Vector3 p_center, Vector3 p_halfExtents, Vector3 p_direction, Quaternion p_orientation,
                                 float p_distance, QueryFilter p_filter = {});
    /// The same as BoxCast, with a sphere.
    std::optional<Hit> SphereCast(Vector3 p_center, float p_radius, Vector3 p_direction, float p_distance,
                                  QueryFilter p_filter = {});
    PooledVector<Hit> SphereCastAll(Vector3 p_center, float p_radius, Vector3 p_direction, float p_distance,
                                    QueryFilter p_filter = {});

    bool OverlapsBox(Vector3 p_center, Vector3 p_halfExtents, Quaternion p_orientation, QueryFilter p_filter = {});
    /// The colliders that overlap the box, in the order of their creation, at most MAX_HITS.
    PooledVector<Collider*> OverlapBox(Vector3 p_center, Vector3 p_halfExtents, Quaternion p_orientation,
                                       QueryFilter p_filter = {});

    struct State;  ///< for the sources of engine/physics/

private:
    friend class APhysical;
    friend class CharacterController;
    friend class Collider;
    friend class RigidBody;
    /// The state, after it has taken in all changes since the last query or step.
    State& UpToDate();
    std::unique_ptr<State> m_state;
};

}
