// Scene objects: a name, components with life hooks, and handles that read as none after destruction.
// Main thread only. Hooks and routines may create and destroy objects, their own included, at any time.
#pragma once
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "engine/Ref.h"

namespace Drovix::Engine {

class Object;

/// A part of a scene object. Hooks run in the order written here; an exception that leaves one is logged as an error
/// and ends only that call. A component added during a frame has its first frame in the next one.
class Component {
public:
    Component() = default;
    virtual ~Component() = default;
    Component(const Component&) = delete;
    Component& operator=(const Component&) = delete;

    Object& Owner() const { return *m_owner; }  ///< from OnAwake on
    bool IsEnabled() const { return m_enabled; }
    void SetEnabled(bool p_enabled);
    const RefAnchor& Anchor() const { return m_anchor; }

protected:
    virtual void OnAwake() {}       ///< inside Object::Add
    virtual void OnEnable() {}      ///< after OnAwake, and each time it or its object is enabled again
    virtual void OnStart() {}       ///< once, in its first enabled frame, before any OnUpdate of that frame
    virtual void OnUpdate() {}      ///< each frame
    virtual void OnLateUpdate() {}  ///< each frame, after every OnUpdate
    virtual void OnDisable() {}     ///< also before OnDestroy
    virtual void OnDestroy() {}

private:
    friend class Object;
    friend class ObjectTable;
    enum class EPhase : uint8_t { New, Awake, Started, Destroyed };
    void ApplyEnabled();
    void MarkDestroyed();

    Object* m_owner = nullptr;
    EPhase m_phase = EPhase::New;
    bool m_enabled = true;
    bool m_running = false;  // between OnEnable and OnDisable
    RefAnchor m_anchor;
};

class Object {
public:
    static Object& Create(std::string p_name);
    Object(const Object&) = delete;
    Object& operator=(const Object&) = delete;

    const std::string& Name() const { return m_name; }
    bool IsActive() const { return m_active; }
    void SetActive(bool p_active);

    /// Unloading a scene leaves the object alone.
    void KeepAcrossScenes() { m_kept = true; }
    bool IsKept() const { return m_kept; }

    /// Its place among the objects without a parent, the last one at most. Hooks keep running in order of creation.
    void SetSiblingIndex(size_t p_index);
    size_t SiblingIndex() const;

    /// Handles read as none and per-frame hooks end now. OnDisable, OnDestroy and the end of its memory follow at the
    /// end of the frame, or at once when no frame, hook or routine is running.
    void Destroy();

    template <std::derived_from<Component> T, class... TArguments>
    T& Add(TArguments&&... p_arguments) {
        auto component = std::make_unique<T>(std::forward<TArguments>(p_arguments)...);
        T& result = *component;
        Attach(std::move(component));
        return result;
    }

    /// The first component of that type, or null.
    template <class T>
    T* Find() const {
        for (const auto& component : m_components)
            if (auto* found = dynamic_cast<T*>(component.get())) return found;
        return nullptr;
    }

    const RefAnchor& Anchor() const { return m_anchor; }

private:
    friend class ObjectTable;
    friend class Component;
    explicit Object(std::string p_name) : m_name(std::move(p_name)) {}
    void Attach(std::unique_ptr<Component> p_component);
    void RunLastHooks();

    std::string m_name;
    bool m_active = true;
    bool m_kept = false;
    bool m_destroyed = false;
    std::vector<std::unique_ptr<Component>> m_components;
    RefAnchor m_anchor;
};

}
