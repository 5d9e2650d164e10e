/*
 * Keeps the views of one role in a scene of its own, with one parent for the copies of each
 * template name. Init creates that scene on first need: GetPrefabParent and RegisterSceneObjects
 * call it, and Instantiate does so through GetPrefabParent. In hybrid mode the objects of a view
 * scene move into it too, below a parent that the caller gets back; otherwise they stay where they
 * are.
 */
#include "core/views/ViewsManager.h"

#include "core/views/ObjectView.h"
#include "core/views/SimplePool.h"
#include "engine/physics/PhysicsWorld.h"
#include "engine/render/Enlisted.h"

namespace Drovix::Views {

ViewsManager::~ViewsManager() {
    if (m_scene) m_scene->Unload();
}

void ViewsManager::Init() {
    if (m_scene) return;
    m_hybridMode = Contexts::AreSeveral();
    const char* const role = m_role.IsClient() ? " (client)" : m_role.IsServer() ? " (server)" : " (relay)";
    m_scene = Engine::Scene::Create(std::string("[VIEWS] ") + role,
                                    m_hybridMode ? Engine::Scene::EPhysics::Own : Engine::Scene::EPhysics::Shared);
    if (!m_role.IsClient()) Engine::HideScene(*m_scene);
    m_prefabsRoot = Engine::Object::Create("Prefabs", *m_scene);
    m_scenesRoot = Engine::Object::Create("Scenes", *m_scene);
}

Engine::PhysicsWorld& ViewsManager::PhysicsScene() const {
    if (m_scene) return m_scene->Physics();
    // Never deleted, so the reference stays valid even while statics are destroyed at exit.
    static auto& empty = *new Engine::PhysicsWorld;
    return empty;
}

static Engine::Object& CreateParent(const std::string& p_name, Engine::Object& p_root) {
    Engine::Object& parent = Engine::Object::Create(p_name, p_root.Scene());
    parent.SetParent(&p_root);
    return parent;
}

Engine::Object& ViewsManager::GetPrefabParent(const Engine::Object& p_template) {
    Init();
    // Parents are found by the template's name, because a template that was released and loaded again is another
    // object.
    Engine::Ref<Engine::Object>& parent = m_prefabParents[p_template.Name()];
    // Also true when the parent was destroyed since; then a new one takes its place in the map.
    if (!parent) parent = CreateParent(p_template.Name(), *m_prefabsRoot);
    return *parent;
}

Engine::Object& ViewsManager::Instantiate(const Engine::Object& p_template, std::string p_name, bool p_pooled) {
    Engine::Object& parent = GetPrefabParent(p_template);
    Engine::Object& instance =
        p_pooled ? SimplePool::Spawn(p_template, parent) : p_template.Clone(&parent, p_name, EParentingMode::Reset);
    // A reused copy still has the name of its last use, so the name is set here for both kinds.
    instance.SetName(std::move(p_name));
    OnViewPrefabInstantiated.Invoke(&instance);
    return instance;
}

Engine::Object* ViewsManager::RegisterSceneObjects(const Engine::Scene& p_scene) {
    Init();
    Engine::Object* parent = m_hybridMode ? &CreateParent(p_scene.Name(), *m_scenesRoot) : nullptr;
    // SetParent takes an object out of the scene's roots, so the loop needs a list of its own.
    const std::vector<Engine::Object*> objects(p_scene.Roots().begin(), p_scene.Roots().end());
    for (Engine::Object* object : objects) {
        if (parent) object->SetParent(parent);
        object->Add<EntityView>();
        OnViewSceneInstantiated.Invoke(object);
    }
    return parent;
}

}
