// What a role of the process shows, in a scene of its own. Roles that share a process don't touch each other's objects.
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

/// One for each role. Its scene is made for the first object. Main thread only.
class ViewsManager {
public:
    explicit ViewsManager(Contexts& p_role) : m_role(p_role) {}
    ~ViewsManager();
    ViewsManager(const ViewsManager&) = delete;
    ViewsManager& operator=(const ViewsManager&) = delete;

    /// Where the role's colliders are. An empty world before it has shown anything.
    Engine::PhysicsWorld& PhysicsScene() const;

    /// A copy of the template, under its parent and without a pose of its own. A pooled one comes from SimplePool.
    Engine::Object& Instantiate(const Engine::Object& p_template, std::string p_name, bool p_pooled = false);
    /// The object that holds what is made from templates of that name.
    Engine::Object& GetPrefabParent(const Engine::Object& p_template);

    /// Takes over the objects of a scene that was loaded for the role. In a process with several roles they leave their
    /// scene: the result is their parent, which the caller destroys with the scene. Else they stay there: null.
    Engine::Object* RegisterSceneObjects(const Engine::Scene& p_scene);

    JAction<Engine::Object*> OnViewPrefabInstantiated;
    JAction<Engine::Object*> OnViewSceneInstantiated;  ///< for each object without a parent

    // The linked views that implement them.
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
