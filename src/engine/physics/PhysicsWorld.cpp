#include "engine/physics/PhysicsWorld.h"

#include <cstring>
#include <utility>

#include "engine/MainThread.h"
#include "engine/physics/WorldState.h"

namespace Drovix::Engine {

/// Bullet's memory comes from our pools: Bullet makes and drops something in most steps. This must run before it first
/// asks for memory.
static const bool IS_BULLET_POOLED = [] {
    // Bullet doesn't tell the size when it returns memory, so the size stands in front of each piece.
    constexpr size_t SIZE_PLACE = 16;
    btAlignedAllocSetCustomAligned(
        [](size_t p_size, int) -> void* {
            auto* const memory = static_cast<std::byte*>(TakeMemory(p_size + SIZE_PLACE));
            std::memcpy(memory, &p_size, sizeof p_size);
            return memory + SIZE_PLACE;
        },
        [](void* p_memory) {
            std::byte* const memory = static_cast<std::byte*>(p_memory) - SIZE_PLACE;
            size_t size = 0;
            std::memcpy(&size, memory, sizeof size);
            ReturnMemory(memory, size + SIZE_PLACE);
        });
    return true;
}();

static int GroupsFor(EGroup p_group) {
    switch (p_group) {
        case STILL:
            return DYNAMIC | MOVING_TRIGGER;
        case MOVING:
            return DYNAMIC | STILL_TRIGGER | MOVING_TRIGGER;
        case STILL_TRIGGER:
            return MOVING | DYNAMIC | MOVING_TRIGGER;
        default:
            return STILL | MOVING | DYNAMIC | STILL_TRIGGER | MOVING_TRIGGER;
    }
}

void PairFinder::calculateOverlappingPairs(btDispatcher* p_dispatcher) {
    struct Pairing : btDbvt::ICollide {
        explicit Pairing(PairFinder& p_finder) : Finder(p_finder) {}
        void Process(const btDbvtNode* p_other) override {
            auto* const other = static_cast<btDbvtProxy*>(p_other->data);
            if (other != Feeler) Finder.m_paircache->addOverlappingPair(Feeler, other);
        }
        PairFinder& Finder;
        btDbvtProxy* Feeler = nullptr;
    } pairing(*this);
    for (const btCollisionObject* feeler : m_feelers) {
        pairing.Feeler = static_cast<btDbvtProxy*>(const_cast<btBroadphaseProxy*>(feeler->getBroadphaseHandle()));
        const btDbvtVolume& box = pairing.Feeler->leaf->volume;
        m_sets[DYNAMIC_SET].collideTV(m_sets[DYNAMIC_SET].m_root, box, pairing);
        // Two objects that have both been at rest for some steps were compared before.
        if (pairing.Feeler->stage != STAGECOUNT) m_sets[FIXED_SET].collideTV(m_sets[FIXED_SET].m_root, box, pairing);
    }
    // From here on, Bullet only tidies up. Each time, it puts bodies that rest into another tree, and a client that
    // replays ticks makes several steps before other players move on. So without pairs, it is enough to do this in some
    // of the steps.
    constexpr uint32_t PERIOD = 16;
    if (++m_steps % PERIOD != 0 && m_paircache->getNumOverlappingPairs() == 0) return;
    // Bullet must look at all pairs: an old contact can live on in a pair that has come apart.
    m_cid = 0;
    m_newpairs = m_paircache->getNumOverlappingPairs();
    m_deferedcollide = false;
    collide(p_dispatcher);
    m_deferedcollide = true;
}

void BulletWorld::StepWithoutBodies() {
    releasePredictiveContacts();  // the contacts of the last body, which is gone
    performDiscreteCollisionDetection();
}

void BulletWorld::updateAabbs() {
    for (int i = 0; i < m_nonStaticRigidBodies.size(); ++i) updateSingleAabb(m_nonStaticRigidBodies[i]);
}

PhysicsWorld::State::State() { World.setGravity({0, -9.81f, 0}); }

static bool IsFeeler(int p_group) { return p_group & (DYNAMIC | STILL_TRIGGER | MOVING_TRIGGER); }

void PhysicsWorld::State::Add(btCollisionObject& p_object, EGroup p_group) {
    if (btRigidBody* body = btRigidBody::upcast(&p_object))
        World.addRigidBody(body, p_group, GroupsFor(p_group));
    else
        World.addCollisionObject(&p_object, p_group, GroupsFor(p_group));
    if (IsFeeler(p_group)) Broadphase.Add(p_object);
}

void PhysicsWorld::State::Remove(btCollisionObject& p_object) {
    if (IsFeeler(p_object.getBroadphaseHandle()->m_collisionFilterGroup)) Broadphase.Remove(p_object);
    World.removeCollisionObject(&p_object);
}

std::span<Collider* const> PhysicsWorld::State::CollidersOf(const btCollisionObject& p_object) {
    if (btRigidBody::upcast(&p_object)) return static_cast<RigidBody*>(p_object.getUserPointer())->m_place->Colliders;
    return {static_cast<Collider*>(p_object.getUserPointer())->m_place->Self.data(), 1};
}

PhysicsWorld::PhysicsWorld() : m_state(std::make_unique<State>()) {}
PhysicsWorld::~PhysicsWorld() = default;

PhysicsWorld::State& PhysicsWorld::UpToDate() {
    AssertMainThread();
    std::vector<APhysical*>& changed = m_state->Changed;
    for (size_t i = 0; i < changed.size(); ++i) {  // by index: Update may make the list longer
        if (!changed[i]) continue;
        changed[i]->m_listedAt = APhysical::UNLISTED;
        changed[i]->Update();
    }
    changed.clear();
    for (RigidBody* body : std::exchange(m_state->Disassembled, {})) body->Assemble();
    return *m_state;
}

void PhysicsWorld::Step(float p_seconds) {
    UpToDate();
    if (!(p_seconds > 0)) return;
    if (m_state->Bodies.empty())
        m_state->World.StepWithoutBodies();
    else
        m_state->World.stepSimulation(p_seconds, 0);
    for (RigidBody* body : m_state->Bodies) body->MoveObject();
    m_state->Contacts.Update(m_state->Dispatcher);
}

}
