// Scene objects: a name, a place in the tree of their scene, a pose, components with life hooks, and handles that read
// as none after destruction. Main thread only. Hooks and routines may create and destroy objects, their own included,
// at any time.
#pragma once
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <type_traits>
#include <typeinfo>
#include <utility>
#include <vector>

#include "engine/Component.h"
#include "engine/Matrix.h"
#include "engine/MemoryPool.h"
#include "engine/Ref.h"

namespace Drovix {

/// The values that an object keeps when it gets another parent.
enum class EParentingMode : int32_t { KeepWorldValues = 0, KeepLocalValues = 1, Reset = 2 };
VALUES(EParentingMode, KeepWorldValues, KeepLocalValues, Reset)

}

namespace Drovix::Engine {

class APhysical;
class Scene;

/// The objects that a search visits.
enum class ESearch : uint8_t {
    Active,  ///< skips inactive objects, and all objects below them
    All
};

class Object {
public:
    /// Creates an object at the origin of that scene, without a parent.
    static Object& Create(std::string p_name, Scene& p_scene);
    static Object& Create(std::string p_name);  ///< in the default scene
    /// A copy of this object and all below it, with copies of their components; handles between them lead to the
    /// copies. It is active if the original is. Its hooks run when it is complete and in its place. Without a parent it
    /// goes to the default scene, without a name it takes the original's.
    Object& Clone(Object* p_parent = nullptr, std::string p_name = {},
                  EParentingMode p_mode = EParentingMode::KeepLocalValues) const;
    Object(const Object&) = delete;
    Object& operator=(const Object&) = delete;

    const std::string& Name() const { return m_name; }
    void SetName(std::string p_name) { m_name = std::move(p_name); }
    const std::string& Tag() const { return m_tag; }
    void SetTag(std::string p_tag) { m_tag = std::move(p_tag); }
    /// The layer, from 0 to 31. Physics queries choose objects by it.
    int32_t Layer() const { return m_layer; }
    void SetLayer(int32_t p_layer) { m_layer = p_layer; }

    bool IsActive() const { return m_active; }  ///< only of this object
    void SetActive(bool p_active);
    bool IsActiveInScene() const { return m_activeInScene; }  ///< of this object and all objects above it

    // --- The tree

    Engine::Scene& Scene() const { return *m_scene; }
    Object* Parent() const { return m_parent; }
    /// In sibling order. Valid until the next change of the tree.
    std::span<Object* const> Children() const { return m_children; }
    /// Also true when both are the same object.
    bool IsBelow(const Object& p_other) const;
    /// Makes the object the last child of p_parent, or without one a root of its scene. If it is there already, only
    /// its values change. An object can't be put below itself: that is an error in the log.
    void SetParent(Object* p_parent, EParentingMode p_mode = EParentingMode::KeepWorldValues);
    /// Makes the object the last root of that scene. It keeps its place in the world.
    void MoveTo(Engine::Scene& p_scene);
    /// Moves the object among its siblings: the children of its parent, or the roots of its scene. A number that is too
    /// large means the last place. Hooks keep running in order of creation.
    void SetSiblingIndex(size_t p_index);
    size_t SiblingIndex() const;

    /// The object stays when its scene is unloaded. It must not have a parent.
    void KeepAcrossScenes() { m_kept = true; }
    bool IsKept() const { return m_kept; }

    // --- The pose

    Vector3 LocalPosition() const { return m_localPosition; }
    Quaternion LocalRotation() const { return m_localRotation; }
    Vector3 LocalScale() const { return m_localScale; }
    void SetLocalPosition(Vector3 p_position);
    void SetLocalRotation(Quaternion p_rotation);
    void SetLocalScale(Vector3 p_scale);

    Vector3 WorldPosition() const { return WorldMatrix().Position; }
    Quaternion WorldRotation() const {
        WorldMatrix();
        return m_worldRotation;
    }
    /// The value is exact, unless an object above is both turned and unevenly scaled.
    Vector3 WorldScale() const;
    void SetWorldPosition(Vector3 p_position);
    void SetWorldRotation(Quaternion p_rotation);

    /// Converts from this object's frame to the world.
    const Matrix& WorldMatrix() const {
        if (m_isPoseOld) UpdatePose();
        return m_world;
    }

    // --- The end

    /// Destroys this object and all below it. Handles read as none, per-frame hooks end, and colliders are gone at
    /// once. OnDisable and OnDestroy run at the end of the frame, when its memory is freed too; or at once when no
    /// frame, hook or routine is running.
    void Destroy();
    /// Does the same, but OnDisable and OnDestroy run at once.
    void DestroyNow();

    // --- Components

    template <std::derived_from<Component> T, class... TArguments>
    T& Add(TArguments&&... p_arguments) {
        auto component = std::make_unique<T>(std::forward<TArguments>(p_arguments)...);
        T& result = *component;
        Attach(std::move(component));
        return result;
    }

    /// The first component of that type, or null. T may also be an interface that components implement.
    template <class T>
    T* Find() const {
        for (const auto& component : m_components)
            if (T* found = As<T>(*component)) return found;
        return nullptr;
    }
    /// Searches this object, then those above it, the nearest first.
    template <class T>
    T* FindAbove() const {
        for (const Object* object = this; object; object = object->m_parent)
            if (T* found = object->Find<T>()) return found;
        return nullptr;
    }
    /// Searches this object, then those below it, depth first.
    template <class T>
    T* FindBelow(ESearch p_search = ESearch::Active) const {
        if (!m_active && p_search == ESearch::Active) return nullptr;
        if (T* found = Find<T>()) return found;
        for (const Object* child : m_children)
            if (T* found = child->FindBelow<T>(p_search)) return found;
        return nullptr;
    }
    /// All components of that type, of this object only.
    template <class T>
    PooledVector<T*> FindAll() const {
        PooledVector<T*> result;
        AddAllTo(result);
        return result;
    }
    /// All components of that type, of this object and all objects below it, depth first.
    template <class T>
    PooledVector<T*> FindAllBelow(ESearch p_search = ESearch::Active) const {
        PooledVector<T*> result;
        AddAllBelowTo(result, p_search);
        return result;
    }

    const RefAnchor& Anchor() const { return m_anchor; }

private:
    friend class APhysical;
    friend class Component;
    friend class ObjectTable;
    explicit Object(std::string p_name, Engine::Scene& p_scene) : m_name(std::move(p_name)), m_scene(&p_scene) {}

    void Attach(std::unique_ptr<Component> p_component);
    void RunLastHooks();

    /// The list that contains this object: the children of its parent, or the roots of its scene.
    std::vector<Object*>& Siblings() const;
    void LeaveSiblings();
    void Place(Object* p_parent, Engine::Scene& p_scene);
    void PlaceAndKeep(Object* p_parent, Engine::Scene& p_scene, EParentingMode p_mode);
    void WakeUp();
    void ForEachBelow(auto&& p_call) {
        p_call(*this);
        for (size_t i = 0; i < m_children.size(); ++i) m_children[i]->ForEachBelow(p_call);
    }

    void UpdateActivity();
    void SetActiveInScene(bool p_active, std::vector<Object*>& p_changed);

    void UpdatePose() const;
    void MarkMoved();
    void SetWorldScale(Vector3 p_scale);

    /// Null when it is none. Most classes that are searched for are final: comparing types is several times faster.
    template <class T>
    static T* As(Component& p_component) {
        if constexpr (std::is_final_v<T> && std::derived_from<T, Component>)
            return typeid(p_component) == typeid(T) ? static_cast<T*>(&p_component) : nullptr;
        else
            return dynamic_cast<T*>(&p_component);
    }
    template <class T>
    void AddAllTo(PooledVector<T*>& p_result) const {
        for (const auto& component : m_components)
            if (T* found = As<T>(*component)) p_result.push_back(found);
    }
    template <class T>
    void AddAllBelowTo(PooledVector<T*>& p_result, ESearch p_search) const {
        if (!m_active && p_search == ESearch::Active) return;
        AddAllTo(p_result);
        for (const Object* child : m_children) child->AddAllBelowTo(p_result, p_search);
    }

    // These members stand together, because moving thousands of objects uses only them.
    Vector3 m_localPosition;
    Quaternion m_localRotation = Quaternion::IDENTITY;
    Vector3 m_localScale = ONE;
    mutable bool m_isPoseOld = true;    // then the poses of all objects below it are old too
    mutable bool m_isNewBelow = false;  // an object right below it may have a new pose
    mutable bool m_isScaled = false;
    bool m_active = true;
    bool m_activeInScene = false;
    bool m_kept = false;
    bool m_destroyed = false;
    bool m_hadLastHooks = false;
    mutable Matrix m_world;
    mutable Quaternion m_worldRotation = Quaternion::IDENTITY;
    std::vector<Object*> m_children;
    std::vector<APhysical*> m_physicals;  // the physical ones among its components
    Object* m_parent = nullptr;

    std::string m_name;
    std::string m_tag;
    int32_t m_layer = 0;
    Engine::Scene* m_scene;
    size_t m_slot = 0;  // in the table of objects
    std::vector<std::unique_ptr<Component>> m_components;
    RefAnchor m_anchor;
};

}
