#include "engine/physics/APhysical.h"

#include "engine/Object.h"
#include "engine/Scene.h"
#include "engine/physics/RigidBody.h"
#include "engine/physics/WorldState.h"

namespace Drovix::Engine {

APhysical::~APhysical() = default;

void APhysical::OnAwake() { Owner().m_physicals.push_back(this); }

void APhysical::OnEnable() {
    m_takesPart = true;
    Enlist();
}

void APhysical::OnDisable() {
    Withdraw();
    LeaveWorld();
    m_world = nullptr;  // the world may end before this component is enabled again
}

void APhysical::Withdraw() {
    if (!m_takesPart) return;
    m_takesPart = false;
    Unlist();
    Leave();
}

void APhysical::Replace() {
    if (!m_takesPart) return;
    Unlist();
    Leave();
    Enlist();
}

void APhysical::Enlist() {
    PhysicsWorld& world = Owner().Scene().Physics();
    if (m_world && m_world != &world) {
        Leave();
        LeaveWorld();
        if (!m_takesPart || m_listedAt != UNLISTED) return;  // a hook has changed the component meanwhile
    }
    m_world = &world;
    std::vector<APhysical*>& changed = world.m_state->Changed;
    m_listedAt = changed.size();
    changed.push_back(this);
}

void APhysical::Unlist() {
    if (m_listedAt == UNLISTED) return;
    std::vector<APhysical*>& changed = m_world->m_state->Changed;
    changed[m_listedAt] = nullptr;
    m_listedAt = UNLISTED;
    // Without this, empty places would pile up in a world that has no steps and no queries.
    while (!changed.empty() && !changed.back()) changed.pop_back();
}

RigidBody* APhysical::BodyOf(const Object& p_object) {
    for (const Object* object = &p_object; object; object = object->m_parent)
        for (APhysical* physical : object->m_physicals)
            if (auto* body = dynamic_cast<RigidBody*>(physical); body && body->m_takesPart) return body;
    return nullptr;
}

}
