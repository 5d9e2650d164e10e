/*
 * Creates, finds and unloads scenes, which the ObjectTable owns. Unloading marks the roots of a
 * scene as destroyed, saves the kept ones into the default scene, and lets the table free the
 * rest.
 */
#include "engine/Scene.h"

#include <algorithm>
#include <stdexcept>

#include "engine/MainThread.h"
#include "engine/ObjectTable.h"
#include "engine/physics/PhysicsWorld.h"

namespace Drovix::Engine {

Scene::Scene(std::string p_name, EPhysics p_physics, bool p_isAwake)
    : m_name(std::move(p_name)), m_physics(p_physics), m_isAwake(p_isAwake) {}

// Stands here because m_world can only be deleted where PhysicsWorld is a complete type.
Scene::~Scene() = default;

// Unload ends neither of these two scenes, so their indices hold.
Scene& Scene::Default() { return *ObjectTable::Instance().Scenes()[0]; }
Scene& Scene::Templates() { return *ObjectTable::Instance().Scenes()[1]; }

Scene& Scene::Create(std::string p_name, EPhysics p_physics) {
    AssertMainThread();
    return ObjectTable::Instance().Add(std::unique_ptr<Scene>(new Scene(std::move(p_name), p_physics, true)));
}

std::span<const std::unique_ptr<Scene>> Scene::All() { return ObjectTable::Instance().Scenes(); }

Scene* Scene::Find(std::string_view p_name) {
    const auto found = std::ranges::find(All(), p_name, [](const auto& p_scene) { return p_scene->Name(); });
    return found == All().end() ? nullptr : found->get();
}

// Searches each object and everything below it before the next sibling, so a match deep below the
// first root wins over a later root.
static Object* FindIn(std::span<Object* const> p_objects, std::string_view p_name) {
    for (Object* object : p_objects) {
        if (object->Name() == p_name) return object;
        if (Object* found = FindIn(object->Children(), p_name)) return found;
    }
    return nullptr;
}

Object* Scene::FindObject(std::string_view p_name) const { return FindIn(m_roots, p_name); }

PhysicsWorld& Scene::Physics() const {
    // Ends after one step, because the default scene has its own physics.
    if (m_physics == EPhysics::Shared) return Default().Physics();
    if (!m_world) m_world = std::make_unique<PhysicsWorld>();
    return *m_world;
}

void Scene::Unload() {
    AssertMainThread();
    if (!m_isAwake) throw std::logic_error("Scene::Unload: the scene of the templates can't be unloaded");
    ObjectTable& objects = ObjectTable::Instance();
    const bool isDefault = this == &Default();
    // A copy, because MarkDestroyed and MoveTo both change m_roots.
    for (Object* root : std::vector<Object*>(m_roots)) {
        if (!root->IsKept())
            objects.MarkDestroyed(*root);
        else if (!isDefault)
            root->MoveTo(Default());
    }
    // The anchor tells whether the scene has ended already: a hook may call Unload again before
    // the scene is freed.
    if (!isDefault && m_anchor.IsAlive()) {
        m_anchor.Clear();
        objects.EndScene(*this);
    }
    // May free this scene, so no member may be used afterwards.
    objects.RemoveDestroyed();
}

}
