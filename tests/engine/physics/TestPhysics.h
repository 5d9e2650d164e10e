// A physics world with a few shapes.
#pragma once
#include "engine/Scene.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Contact.h"
#include "engine/physics/PhysicsWorld.h"
#include "engine/physics/RigidBody.h"
#include "tests/engine/TestScene.h"

namespace Drovix::Engine {

// Base of the physics tests. Its helpers put things into the default scene, whose world is World,
// and turn search results into names that are easy to compare.
class TestPhysics : public TestScene {
protected:
    static constexpr float TICK = 1 / 30.f;

    static Object& Place(std::string p_name, Vector3 p_position) {
        Object& object = Object::Create(std::move(p_name));
        object.SetLocalPosition(p_position);
        return object;
    }
    static BoxCollider& Box(std::string p_name, Vector3 p_position, Vector3 p_size = ONE) {
        return Place(std::move(p_name), p_position).Add<BoxCollider>(BoxColliderSettings{.Size = p_size});
    }

    // Keeps the order of the hits, so a test can check that as well.
    static Texts Names(std::span<const Hit> p_hits) {
        Texts names;
        for (const Hit& hit : p_hits) names.push_back(hit.Collider->Owner().Name());
        return names;
    }
    static Texts Names(std::span<Collider* const> p_colliders) {
        Texts names;
        for (const Collider* collider : p_colliders) names.push_back(collider->Owner().Name());
        return names;
    }

    /// Two triangles in the xz plane that face up, 2 by 2 around the origin.
    static std::shared_ptr<const Mesh> Square() {
        // The first two edges, (0, 0, 2) and (2, 0, 2), have the cross product (0, 4, 0), which
        // points up. Swapping two indices of a triangle would turn it over.
        return std::make_shared<Mesh>(Mesh{{{-1, 0, -1}, {-1, 0, 1}, {1, 0, 1}, {1, 0, -1}}, {0, 1, 2, 0, 2, 3}});
    }

    PhysicsWorld& World = Scene::Default().Physics();
};

inline testing::AssertionResult AreNear(Vector3 p_left, Vector3 p_right, float p_tolerance = 1e-3f) {
    // A distance equal to the tolerance fails, and so does one that is not a number, as it
    // compares false.
    if (Distance(p_left, p_right) < p_tolerance) return testing::AssertionSuccess();
    return testing::AssertionFailure() << "(" << p_left.X << ", " << p_left.Y << ", " << p_left.Z << ") is not ("
                                       << p_right.X << ", " << p_right.Y << ", " << p_right.Z << ")";
}

}
