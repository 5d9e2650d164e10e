/*
 * Turns the contact points that Bullet holds after a step into Enter, Stay and Exit calls on the
 * components of both colliders. Collect gathers one Touch for each pair, sorted by key, and Update
 * walks that list alongside the sorted pairs of the step before. End cuts the contacts of one
 * collider short. Both bring the stored pairs and the touch counts up to date before they tell
 * anyone, because hooks may come back into this list.
 */
#include "engine/physics/Contacts.h"

#include <algorithm>
#include <tuple>

#include "engine/ObjectTable.h"
#include "engine/physics/WorldState.h"

namespace Drovix::Engine {

// The trigger flag is part of the key, so a pair that changes its kind counts as another pair.
auto ContactList::Pair::Key() const { return std::tuple(First->Number(), Second->Number(), IsTrigger); }

// With several colliders p_part picks one of them, and -1 falls back to the first. With a single
// collider the index is ignored.
static Collider& ColliderAt(const btCollisionObject& p_object, int p_part) {
    const auto colliders = PhysicsWorld::State::CollidersOf(p_object);
    return *colliders[colliders.size() > 1 ? std::max(p_part, 0) : 0];
}

PooledVector<ContactList::Touch> ContactList::Collect(btDispatcher& p_dispatcher) {
    PooledVector<Touch> touches;
    for (int i = 0; i < p_dispatcher.getNumManifolds(); ++i) {
        const btPersistentManifold& manifold = *p_dispatcher.getManifoldByIndexInternal(i);
        for (int j = 0; j < manifold.getNumContacts(); ++j) {
            const btManifoldPoint& point = manifold.getContactPoint(j);
            // Looked up for each point, since points of one manifold may name different parts of a
            // body.
            Collider& first = ColliderAt(*manifold.getBody0(), point.m_index0);
            Collider& second = ColliderAt(*manifold.getBody1(), point.m_index1);
            const bool isTrigger = first.IsTrigger() || second.IsTrigger();
            // Solid colliders rest with a tiny gap between them, which must not end their contact.
            if (isTrigger && point.getDistance() > 0) continue;
            // Bullet's normal points from the second body towards the first, so it is turned round
            // below when the pair is stored the other way.
            const Vector3 normal = FromBullet(point.m_normalWorldOnB);
            const Vector3 place = FromBullet(point.getPositionWorldOnB());
            const Pair pair =
                first.Number() < second.Number() ? Pair{&first, &second, isTrigger} : Pair{&second, &first, isTrigger};
            auto touch = std::ranges::lower_bound(touches, pair.Key(), {}, &Touch::Key);
            if (touch == touches.end() || touch->Key() != pair.Key()) touch = touches.insert(touch, {pair, {}});
            if (!isTrigger) touch->Points.push_back({place, pair.First == &first ? normal : -normal});
        }
    }
    return touches;
}

void ContactList::Count(std::span<const Pair> p_pairs, int p_change) {
    for (const Pair& pair : p_pairs) {
        pair.First->m_touches += p_change;
        pair.Second->m_touches += p_change;
    }
}

void ContactList::Update(btDispatcher& p_dispatcher) {
    const PooledVector<Touch> now = Collect(p_dispatcher);
    // A hook may call End, which edits m_pairs, so the walk below uses its own copies.
    const PooledVector<Pair> before = std::exchange(m_pairs, {now.begin(), now.end()});
    Count(m_pairs, 1);
    Count(before, -1);

    const DestroyLater later;
    auto old = before.begin();
    for (const Touch& touch : now) {
        // Pairs (1,2), (1,4) before and (1,3), (1,4) now give Exit for (1,2), Enter for (1,3) and
        // Stay for (1,4).
        for (; old != before.end() && old->Key() < touch.Key(); ++old) Tell(*old, EContactStatus::Exit);
        const bool isOld = old != before.end() && old->Key() == touch.Key();
        if (isOld) ++old;
        // A hook may have taken one of the two colliders out of the world meanwhile.
        if (touch.First->TakesPart() && touch.Second->TakesPart())
            Tell(touch, isOld ? EContactStatus::Stay : EContactStatus::Enter, touch.Points);
    }
    for (; old != before.end(); ++old) Tell(*old, EContactStatus::Exit);
}

void ContactList::End(Collider& p_collider) {
    if (p_collider.m_touches == 0) return;
    const auto isOther = [&](const Pair& p_pair) {
        return p_pair.First != &p_collider && p_pair.Second != &p_collider;
    };
    // Stable, because the rest must stay sorted for the walk in Update.
    const auto ended = std::ranges::stable_partition(m_pairs, isOther);
    const PooledVector<Pair> pairs(ended.begin(), ended.end());
    m_pairs.erase(ended.begin(), ended.end());
    Count(pairs, -1);
    const DestroyLater later;
    for (const Pair& pair : pairs) Tell(pair, EContactStatus::Exit);
}

void ContactList::Tell(const Pair& p_pair, EContactStatus p_status, PooledVector<ContactPoint> p_points) {
    ObjectTable::RunContact({*p_pair.First, *p_pair.Second, p_status, p_pair.IsTrigger, p_points});
    // The points are this call's own copy, so they can be turned towards Second for the other
    // side.
    for (ContactPoint& point : p_points) point.Normal = -point.Normal;
    ObjectTable::RunContact({*p_pair.Second, *p_pair.First, p_status, p_pair.IsTrigger, p_points});
}

}
