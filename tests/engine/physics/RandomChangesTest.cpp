/*
 * Puts a long run of seeded random changes through objects in three scenes and checks the physics
 * worlds against the object tree after every 20 of them. ChangeSomething draws an object and a
 * change. Check then recomputes the pose of each surviving object from local values and probes the
 * world of each scene for its colliders. All draws come from m_random, so one more or one fewer
 * draw shifts everything that follows.
 */
#include <algorithm>
#include <random>

#include "engine/physics/CharacterController.h"
#include "tests/engine/physics/TestPhysics.h"

namespace Drovix::Engine {
namespace {

/// The place of an object, computed from the local values of all objects above it.
Matrix PoseOf(const Object& p_object) {
    // The parent's pose stands on the left, so an object's own scale, rotation and position apply
    // first.
    const Matrix own = Matrix::From(p_object.LocalPosition(), p_object.LocalRotation(), p_object.LocalScale());
    return p_object.Parent() ? PoseOf(*p_object.Parent()) * own : own;
}

/// The worlds must know where their colliders are, whatever happens to the objects.
class RandomChanges : public TestPhysics {
protected:
    int Below(int p_end) { return std::uniform_int_distribution(0, p_end - 1)(m_random); }
    // Null when the list is empty, or when the drawn object was destroyed since the last Check.
    Object* Any() { return m_objects.empty() ? nullptr : m_objects[Below(static_cast<int>(m_objects.size()))].Get(); }
    Vector3 Somewhere() { return Vector3(Below(40), Below(40), Below(40)) * 0.5f; }

    void Make() {
        Object& object = Object::Create("thing", *m_scenes[Below(3)]);
        object.SetLocalPosition(Somewhere());
        if (Below(3) > 0) object.Add<BoxCollider>(BoxColliderSettings{.Size = ONE * 0.2f, .IsTrigger = Below(4) == 0});
        if (Below(3) == 0) object.Add<SphereCollider>(SphereColliderSettings{.Radius = 0.1f});
        if (Below(6) == 0) object.Add<RigidBody>(RigidBodySettings{.IsKinematic = Below(2) == 0, .UseGravity = false});
        if (Below(9) == 0) object.Add<CharacterController>();
        m_objects.push_back(object);
    }

    void ChangeSomething() {
        Object* object = Any();
        // The null test comes first, so Below(5) is not drawn without an object.
        if (!object || Below(5) == 0) return Make();
        switch (Below(9)) {
            case 0:
                return object->SetActive(!object->IsActive());
            case 1:
                return object->SetParent(Any(), static_cast<EParentingMode>(Below(3)));
            case 2:
                return object->MoveTo(*m_scenes[Below(3)]);
            case 3:
                return Below(3) == 0 ? object->Destroy() : object->SetLocalPosition(Somewhere());
            case 4:
                return object->SetLocalScale(ONE * (Below(2) + 1.f));
            case 5:
                if (auto* body = object->Find<RigidBody>()) body->SetEnabled(!body->IsEnabled());
                return;
            case 6:
                if (auto* collider = object->Find<Collider>()) collider->SetTrigger(!collider->IsTrigger());
                return;
            case 7:
                return m_scenes[Below(3)]->Physics().Step(TICK);
            default:
                return object->SetLocalPosition(Somewhere());
        }
    }

    /// Every object knows its place, and every collider is found there, in its world only.
    void Check() {
        // A Ref to a destroyed object is false and must go before the loops below dereference it.
        std::erase_if(m_objects, [](const Ref<Object>& p_object) { return !p_object; });
        for (const Ref<Object>& object : m_objects) ASSERT_EQ(object->WorldMatrix(), PoseOf(*object));
        for (const Ref<Object>& object : m_objects)
            for (Collider* collider : object->FindAll<Collider>())
                for (const Scene* scene : m_scenes) {
                    const auto found =
                        scene->Physics().OverlapBox(object->WorldPosition(), ONE * 0.01f, Quaternion::IDENTITY);
                    // Worlds are compared, not scenes: scenes that share a world must both find
                    // the collider.
                    const bool isThere = object->IsActiveInScene() && &scene->Physics() == &object->Scene().Physics();
                    // The bool counts as 0 or 1, so a collider that is found twice fails as well.
                    ASSERT_EQ(std::ranges::count(found, collider), isThere) << object->Name();
                }
    }

private:
    Scene* m_scenes[3] = {&Scene::Default(), &Scene::Create("shared"), &Scene::Create("own", Scene::EPhysics::Own)};
    std::mt19937 m_random{7};
    std::vector<Ref<Object>> m_objects;
};

TEST_F(RandomChanges, LeaveEachColliderWhereItsObjectIs) {
    // An ASSERT in Check leaves only Check, so the loop has to ask for the failure itself.
    for (int round = 0; round < 200 && !HasFatalFailure(); ++round) {
        for (int i = 0; i < 20; ++i) ChangeSomething();
        Check();
    }
    // Any can draw the object itself or one of its descendants as the new parent. Log lines with
    // these words pass, others fail the test.
    for (const LogLine& line : Log.Lines()) EXPECT_NE(line.Text.find("or below it"), std::string::npos) << line.Text;
}

}
}
