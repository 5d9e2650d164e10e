// Who owns the scene objects and runs their hooks. For the sources of engine/ only.
#pragma once
#include <cstddef>
#include <memory>
#include <vector>

#include "engine/Object.h"

namespace Drovix::Engine {

/// While one lives, destroyed objects stay in memory: code of theirs may be running.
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

class ObjectTable {
public:
    /// Never destroyed: static objects of others may still hold scene objects when the process ends.
    static ObjectTable& Instance();

    Object& Add(std::unique_ptr<Object> p_object);
    void Add(Component& p_component) { m_components.push_back(&p_component); }
    bool IsEmpty() const { return m_objects.empty(); }

    size_t SiblingIndex(const Object& p_object) const;
    void SetSiblingIndex(const Object& p_object, size_t p_index);

    void StartAndUpdate();
    void LateUpdate();

    void MarkDestroyed(Object& p_object);
    void MarkAllDestroyed(bool p_keptToo);
    /// Runs the last hooks of what was marked and frees it, unless a DestroyLater lives.
    void RemoveDestroyed();

    /// Calls a hook; its exception goes to the log.
    static void Run(Component& p_component, void (Component::*p_hook)(), const char* p_name);

private:
    void UpdateStarted(void (Component::*p_hook)(), const char* p_name);

    std::vector<std::unique_ptr<Object>> m_objects;  // in sibling order
    std::vector<Component*> m_components;            // in order of creation
    std::vector<Object*> m_destroyed;                // marked, not yet freed
};

}
