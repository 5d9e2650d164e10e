// The scene objects that a role shows, in a scene of their own. So roles that share a process don't touch each other's
// objects.
#pragma once
#include <map>
#include <string>

#include "core/systems/Contexts.h"
#include "ecs/Listeners.h"
#include "engine/JAction.h"
#include "engine/Object.h"
#include "engine/Scene.h"

namespace Drovix::Views {

class IPhysicsListener;
class IPostPhysicsListener;

/// Each role has one. Its scene is made for the first object. Main thread only.
class ViewsManager {
public:
    explicit ViewsManager(Contexts& p_role) : m_role(p_role) {}
    ~ViewsManager();
    ViewsManager(const ViewsManager&) = delete;
    ViewsManager& operator=(const ViewsManager&) = delete;

    /// The world with the role's colliders. It is empty before the role has shown anything.
    Engine::PhysicsWorld& PhysicsScene() const;

    /// A copy of the template, under its parent and without a pose of its own. A pooled one comes from SimplePool.
    Engine::Object& Instantiate(const Engine::Object& p_template, std::string p_name, bool p_pooled = false);
    /// The object that holds all copies of templates with that name.
    Engine::Object& GetPrefabParent(const Engine::Object& p_template);

    /// Takes over the objects of a scene that was loaded for the role. In a process with several roles the objects
    /// leave their scene. The result is their new parent, which the caller destroys with the scene. In other processes
    /// they stay in the scene, and the result is null.
    Engine::Object* RegisterSceneObjects(const Engine::Scene& p_scene);

    JAction<Engine::Object*> OnViewPrefabInstantiated;
    JAction<Engine::Object*> OnViewSceneInstantiated;  ///< for each object without a parent

    // The linked views that want these calls.
    Listeners<IPhysicsListener> PhysicsListeners;
    Listeners<IPostPhysicsListener> PostPhysicsListeners;

private:
    void Init();

    Contexts& m_role;
    bool m_hybridMode = false;  ///< the process plays several roles
    Engine::Ref<Engine::Scene> m_scene;
    Engine::Ref<Engine::Object> m_prefabsRoot;
    Engine::Ref<Engine::Object> m_scenesRoot;
    std::map<std::string, Engine::Ref<Engine::Object>> m_prefabParents;
};

}
