/*
 * Answers the ray, box, sphere and overlap queries of PhysicsWorld in two stages: Bullet's broad
 * phase offers colliders whose boxes are near, then a filter and an exact test decide. Casts are
 * packed into one Cast and go through Find, which gathers hits in Nearest and returns a view of
 * memory that the next cast overwrites, so the public methods copy hits out before they return.
 * OverlapBox takes its own path, without that memory. Both paths call UpToDate before they search,
 * so pending changes of objects count.
 */
#include "engine/physics/Queries.h"

#include <algorithm>

#include "engine/Object.h"
#include "engine/physics/Geometry.h"

namespace Drovix::Engine {

// Keeps the ray's end finite: an infinite distance times a direction part of 0 would give NaN.
static constexpr float FURTHEST = 100'000;

// UseGlobal and Collide both let triggers through; just Ignore keeps them out.
static bool Matches(const Collider& p_collider, QueryFilter p_filter) {
    if (!p_filter.Layers.Contains(p_collider.Owner().Layer())) return false;
    return p_filter.Triggers != EQueryTriggers::Ignore || !p_collider.IsTrigger();
}

// Equal distances fall back to the collider's number, so the result doesn't depend on the order in
// which the broad phase finds colliders.
static bool IsBefore(const Hit& p_left, const Hit& p_right) {
    if (p_left.Distance != p_right.Distance) return p_left.Distance < p_right.Distance;
    return p_left.Collider->Number() < p_right.Collider->Number();
}

namespace {

/// The nearest hits, at most p_most: a heap with the furthest hit first. All queries share its memory.
class Nearest {
public:
    Nearest(size_t p_most, float p_distance) : Reach(p_distance), m_most(p_most) { s_hits.clear(); }

    // Needs room for at least one hit, since a full heap is read at its front. With room for one,
    // a hit at 5 sets Reach to 5, a hit at 3 replaces it and sets Reach to 3, and a later one at 4
    // is dropped.
    void Add(const Hit& p_hit) {
        if (s_hits.size() == m_most) {
            if (!IsBefore(p_hit, s_hits.front())) return;
            std::ranges::pop_heap(s_hits, IsBefore);
            s_hits.pop_back();
        }
        s_hits.push_back(p_hit);
        std::ranges::push_heap(s_hits, IsBefore);
        if (s_hits.size() == m_most) Reach = s_hits.front().Distance;
    }

    // Sorting ends the heap order, so nothing may be added afterwards. The view holds until the
    // next Nearest clears the list.
    std::span<const Hit> Sorted() const {
        std::ranges::sort_heap(s_hits, IsBefore);
        return s_hits;
    }

    float Reach;  // hits further away don't count any more

private:
    size_t m_most;
    // Static, so two Nearest objects must not be in use at once: the second would clear the hits
    // of the first.
    static inline std::vector<Hit> s_hits;
};

/// A query sends this through the world: a shape, or a ray when Core is null.
struct Cast {
    btVector3 Origin;
    // May have any length: Find normalizes it.
    Vector3 Direction;
    float Distance;
    QueryFilter Filter;
    const btConvexShape* Core = nullptr;
    btMatrix3x3 Rotation = btMatrix3x3::getIdentity();
    float Radius = 0;
    // Along the axes of the world and with Radius included; it stays zero for a ray.
    btVector3 HalfSize{0, 0, 0};
};

}

static std::span<const Hit> Find(PhysicsWorld::State& p_state, const Cast& p_cast, size_t p_most) {
    const btVector3 direction = ToBullet(p_cast.Direction.Normalized());
    // Written as a negation so that a NaN distance is turned away too.
    if (direction.isZero() || !(p_cast.Distance > 0)) return {};
    Nearest nearest(p_most, std::min(p_cast.Distance, FURTHEST));
    std::optional<Mover> mover;
    if (p_cast.Core)
        mover.emplace(*p_cast.Core, p_cast.Radius, p_cast.HalfSize, btTransform(p_cast.Rotation, p_cast.Origin),
                      direction);

    // Reads Reach anew for each collider, so once the heap is full, the exact tests get shorter
    // with each nearer hit.
    const auto test = [&](Collider& p_collider) {
        if (!Matches(p_collider, p_cast.Filter)) return;
        const ColliderPlace& place = PhysicsWorld::State::PlaceOf(p_collider);
        std::optional<Impact> impact =
            mover ? CastShape(place, *mover, nearest.Reach) : CastRay(place, p_cast.Origin, direction, nearest.Reach);
        if (!impact) return;
        // An overlap comes with a negative distance, its depth. At -0.2 it becomes 0, so
        // overlapping colliders come first, ordered by number alone. Their normal points against
        // the movement, as there is no surface that was struck.
        if (impact->IsOverlap) impact = Impact{0, NearestPoint(place, p_cast.Origin, *mover), -direction};
        nearest.Add({&p_collider, FromBullet(impact->Point), FromBullet(impact->Normal), impact->Distance});
    };
    // Reach is passed by value here: the broad phase searches the whole length, even after Reach
    // has shrunk.
    NearColliders(test).FindAlong(p_state.Broadphase, p_cast.Origin, direction, nearest.Reach, p_cast.HalfSize);
    return nearest.Sorted();
}

/// Half the size of a box along the axes of the world that has room for a turned box.
static btVector3 Around(const btVector3& p_halfSize, const btMatrix3x3& p_rotation) {
    // Each row of the rotation gives one axis of the world. Half sizes (3, 1, 1) turned by 90
    // degrees around Y become (1, 1, 3); without the absolute values, a row such as (-1, 0, 0)
    // would give -3.
    return p_halfSize.dot3(p_rotation[0].absolute(), p_rotation[1].absolute(), p_rotation[2].absolute());
}

static std::span<const Hit> FindWithBox(PhysicsWorld::State& p_state, Vector3 p_center, Vector3 p_halfExtents,
                                        Vector3 p_direction, Quaternion p_orientation, float p_distance,
                                        QueryFilter p_filter, size_t p_most) {
    const btVector3 halfSize = ToBullet(p_halfExtents).absolute();
    btBoxShape box(halfSize);
    // Bullet takes a box's margin off its core. Without one, the core has the full half size,
    // which fits the radius of 0 given to Find.
    box.setMargin(0);
    const btMatrix3x3 rotation(ToBullet(p_orientation.Normalized()));
    return Find(p_state,
                {ToBullet(p_center), p_direction, p_distance, p_filter, &box, rotation, 0, Around(halfSize, rotation)},
                p_most);
}

static std::span<const Hit> FindWithSphere(PhysicsWorld::State& p_state, Vector3 p_center, float p_radius,
                                           Vector3 p_direction, float p_distance, QueryFilter p_filter, size_t p_most) {
    // The core is a mere point, and the whole size of the sphere lies in Radius.
    const btSphereShape point(0);
    const float radius = std::abs(p_radius);
    return Find(p_state,
                {ToBullet(p_center),
                 p_direction,
                 p_distance,
                 p_filter,
                 &point,
                 btMatrix3x3::getIdentity(),
                 radius,
                 {radius, radius, radius}},
                p_most);
}

static PooledVector<Hit> All(std::span<const Hit> p_hits) { return {p_hits.begin(), p_hits.end()}; }
static std::optional<Hit> First(std::span<const Hit> p_hits) {
    return p_hits.empty() ? std::nullopt : std::optional(p_hits.front());
}

std::optional<Hit> PhysicsWorld::Raycast(Vector3 p_origin, Vector3 p_direction, float p_distance,
                                         QueryFilter p_filter) {
    return First(Find(UpToDate(), {ToBullet(p_origin), p_direction, p_distance, p_filter}, 1));
}

PooledVector<Hit> PhysicsWorld::RaycastAll(Vector3 p_origin, Vector3 p_direction, float p_distance,
                                           QueryFilter p_filter) {
    return All(Find(UpToDate(), {ToBullet(p_origin), p_direction, p_distance, p_filter}, MAX_HITS));
}

std::optional<Hit> PhysicsWorld::BoxCast(Vector3 p_center, Vector3 p_halfExtents, Vector3 p_direction,
                                         Quaternion p_orientation, float p_distance, QueryFilter p_filter) {
    return First(FindWithBox(UpToDate(), p_center, p_halfExtents, p_direction, p_orientation, p_distance, p_filter, 1));
}

PooledVector<Hit> PhysicsWorld::BoxCastAll(Vector3 p_center, Vector3 p_halfExtents, Vector3 p_direction,
                                           Quaternion p_orientation, float p_distance, QueryFilter p_filter) {
    return All(
        FindWithBox(UpToDate(), p_center, p_halfExtents, p_direction, p_orientation, p_distance, p_filter, MAX_HITS));
}

std::optional<Hit> PhysicsWorld::SphereCast(Vector3 p_center, float p_radius, Vector3 p_direction, float p_distance,
                                            QueryFilter p_filter) {
    return First(FindWithSphere(UpToDate(), p_center, p_radius, p_direction, p_distance, p_filter, 1));
}

PooledVector<Hit> PhysicsWorld::SphereCastAll(Vector3 p_center, float p_radius, Vector3 p_direction, float p_distance,
                                              QueryFilter p_filter) {
    return All(FindWithSphere(UpToDate(), p_center, p_radius, p_direction, p_distance, p_filter, MAX_HITS));
}

bool PhysicsWorld::OverlapsBox(Vector3 p_center, Vector3 p_halfExtents, Quaternion p_orientation,
                               QueryFilter p_filter) {
    // The cut at MAX_HITS never empties a list, so it can't change this answer.
    return !OverlapBox(p_center, p_halfExtents, p_orientation, p_filter).empty();
}

PooledVector<Collider*> PhysicsWorld::OverlapBox(Vector3 p_center, Vector3 p_halfExtents, Quaternion p_orientation,
                                                 QueryFilter p_filter) {
    const btVector3 halfSize = ToBullet(p_halfExtents).absolute();
    btBoxShape box(halfSize);
    box.setMargin(0);
    const btMatrix3x3 rotation(ToBullet(p_orientation.Normalized()));
    // The direction stays zero, because Overlaps tests the box where it stands.
    const Mover mover{box, 0, Around(halfSize, rotation), btTransform(rotation, ToBullet(p_center))};
    PooledVector<Collider*> found;
    const auto test = [&](Collider& p_collider) {
        if (Matches(p_collider, p_filter) && Overlaps(State::PlaceOf(p_collider), mover)) found.push_back(&p_collider);
    };
    NearColliders(test).FindIn(UpToDate().Broadphase, ToBullet(p_center), mover.HalfSize);
    // Sorted before the cut, so that of 130 colliders the 100 with the lowest numbers stay,
    // whatever order they were found in.
    std::ranges::sort(found, {}, &Collider::Number);
    if (found.size() > MAX_HITS) found.resize(MAX_HITS);
    return found;
}

}
