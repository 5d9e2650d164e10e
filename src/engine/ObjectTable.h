// Owns the scenes and their objects, and runs the hooks. For the sources of engine/ only.
#pragma once
#include <cstddef>
#include <memory>
#include <typeinfo>
#include <unordered_set>
#include <vector>

#include "engine/Object.h"
#include "engine/Scene.h"

namespace Drovix::Engine {

/// While one lives, destroyed objects stay in memory, because their code may be running.
class DestroyLater {
public:
    DestroyLater() { ++s_living; }
    ~DestroyLater() { --s_living; }
    DestroyLater(const DestroyLater&) = delete;
    DestroyLater& operator=(const DestroyLater&) = delete;
    static bool IsAsked() { return s_living > 0; }

private:
    static inline int s_living = 0;
};

/// Objects that are made together lie side by side in the memory, as the joints of an avatar do. So when it moves, the
/// processor has fetched the next one before it is needed.
struct ObjectMemory {
    static void* Take();
    void operator()(Object* p_object) const;  ///< for std::unique_ptr
};
using OwnedObject = std::unique_ptr<Object, ObjectMemory>;

class ObjectTable {
public:
    /// The table is never destroyed, because other static objects may still hold scene objects when the process ends.
    static ObjectTable& Instance();

    Object& Add(OwnedObject p_object);
    void Add(Component& p_component);
    bool HasObjects() const { return !m_objects.empty(); }

    Scene& Add(std::unique_ptr<Scene> p_scene) { return *m_scenes.emplace_back(std::move(p_scene)); }
    /// First the default scene, then the scene of the templates, then scenes that were made at run time.
    const std::vector<std::unique_ptr<Scene>>& Scenes() const { return m_scenes; }
    /// Frees the scene after its objects.
    void EndScene(Scene& p_scene);

    /// Call it when a component is enabled that has not started yet.
    void StartSoon() { m_canSomeStart = true; }
    void StartAndUpdate();
    void LateUpdate() { Update(m_lateUpdate); }

    /// Marks the object and all objects below it.
    void MarkDestroyed(Object& p_object);
    /// Marks the objects of all scenes.
    void MarkAllDestroyed();
    /// Runs the last hooks of the marked objects and frees them, unless a DestroyLater lives.
    void RemoveDestroyed();

    /// Calls a hook; its exception goes to the log.
    template <class... T>
    static void Run(Component& p_component, const char* p_name, void (Component::*p_hook)(T...), T... p_arguments) {
        const DestroyLater later;
        try {
            (p_component.*p_hook)(p_arguments...);
        } catch (...) {
            LogException(p_component, p_name);
        }
    }
    /// Calls OnContact on the object of p_contact.Own, and on the object of its rigid body.
    static void RunContact(const Contact& p_contact);

private:
    ObjectTable();
    static void RunContact(const Object& p_object, const Contact& p_contact);
    static void LogException(const Component& p_component, const char* p_hook);

    /// A component in the list of a frame hook.
    struct Hooked {
        Component* One;
        double PausesUntil = 0;  // here, so that nobody fetches the memory of a component that pauses
        operator Component*() const { return One; }
    };
    struct FrameHook {
        const char* Name;
        void (Component::*Call)();
        bool Component::*IsThere;
        std::vector<Hooked> Components = {};                     // those that may have it, in order of creation
        std::unordered_set<const std::type_info*> Without = {};  // classes that turned out to have only the empty one
    };
    void Start();
    void Update(FrameHook& p_hook);
    void ForgetDestroyedComponents();

    std::vector<std::unique_ptr<Scene>> m_scenes;
    std::vector<std::unique_ptr<Scene>> m_endedScenes;
    std::vector<OwnedObject> m_objects;   // each knows its slot
    PooledVector<Object*> m_destroyed;    // marked, not yet freed
    std::vector<Component*> m_unstarted;  // in order of creation
    bool m_canSomeStart = false;          // most frames have nothing to start
    FrameHook m_update{"OnUpdate", &Component::OnUpdate, &Component::m_hasUpdate};
    FrameHook m_lateUpdate{"OnLateUpdate", &Component::OnLateUpdate, &Component::m_hasLateUpdate};
};

}
