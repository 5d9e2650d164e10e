// What lies in a physics world: colliders and rigid bodies. The engine's own; the game uses what derives from it.
#pragma once
#include <cstddef>

#include "engine/Component.h"

namespace Drovix::Engine {

class PhysicsWorld;
class RigidBody;

/// Hears of every change of its object's place. Changes only note it in its world, which brings it up to date before
/// its next query or step: moving an object several times a tick costs one update.
class APhysical : public Component {
public:
    ~APhysical() override;

protected:
    void OnAwake() override;
    void OnEnable() override;
    void OnDisable() override;

    /// Enabled, and its object not destroyed.
    bool TakesPart() const { return m_takesPart; }
    /// Leaves the world at once and comes back, built anew, before the next query.
    void Replace();
    PhysicsWorld& World() const { return *m_world; }  ///< from OnEnable to OnDisable
    /// The enabled one of that object or the nearest above it, or null.
    static RigidBody* BodyOf(const Object& p_object);

private:
    friend class CharacterController;
    friend class ContactList;
    friend class Object;
    friend class ObjectTable;
    friend class PhysicsWorld;
    friend class RigidBody;
    static constexpr size_t UNLISTED = -1;

    void Move() {
        if (m_takesPart && m_listedAt == UNLISTED) Enlist();
    }
    void Withdraw();
    void Enlist();
    void Unlist();

    /// Enters the world, or follows its object.
    virtual void Update() = 0;
    /// Nothing when it is not in the world.
    virtual void Leave() = 0;
    /// It is disabled, or its object went to a scene with another world.
    virtual void LeaveWorld() {}

    PhysicsWorld* m_world = nullptr;
    size_t m_listedAt = UNLISTED;  // among the changed ones of its world
    bool m_takesPart = false;
};

}
