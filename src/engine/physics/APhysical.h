// The base of all that lies in a physics world: colliders and rigid bodies. For the engine only; the game uses the
// derived classes.
#pragma once
#include <cstddef>

#include "engine/Component.h"

namespace Drovix::Engine {

class PhysicsWorld;
class RigidBody;

/// The component hears whenever its object moves. A move only puts the component on a list of its world, which updates
/// it before the next query or step: moving an object several times a tick costs one update.
class APhysical : public Component {
public:
    ~APhysical() override;

protected:
    void OnAwake() override;
    void OnEnable() override;
    void OnDisable() override;

    /// True while the component is enabled and its object is not destroyed.
    bool TakesPart() const { return m_takesPart; }
    /// Takes the component out of the world at once. It comes back, built anew, before the next query.
    void Replace();
    PhysicsWorld& World() const { return *m_world; }  ///< valid from OnEnable to OnDisable
    /// The enabled rigid body on the object or nearest above it, or null.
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

    /// Enters the world, or follows the object that has moved.
    virtual void Update() = 0;
    /// Leaves the world. Does nothing when the component isn't in it.
    virtual void Leave() = 0;
    /// Called when the component is disabled, or when its object went to a scene with another world.
    virtual void LeaveWorld() {}

    PhysicsWorld* m_world = nullptr;
    size_t m_listedAt = UNLISTED;  // place in the world's list of changed components
    bool m_takesPart = false;
};

}
