// The parts that scene objects are made of.
#pragma once
#include <cstdint>
#include <utility>

#include "engine/Ref.h"

namespace Drovix::Engine {

class APart;
class Object;
struct Contact;

/// A part of a scene object. Hooks run in the order written here; an exception that leaves one is logged as an error
/// and ends only that call. A component added during a frame has its first frame in the next one.
/// The empty frame hooks are called once and then no more, so that thousands of components cost no frame time: an
/// override must not call them.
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
    virtual void OnAwake() {}                         ///< when its object is complete: inside Object::Add or Clone
    virtual void OnEnable() {}                        ///< after OnAwake, and each time it or its object is enabled
    virtual void OnStart() {}                         ///< once, in its first enabled frame, before any OnUpdate
    virtual void OnUpdate() { m_hasUpdate = false; }  ///< each frame
    virtual void OnLateUpdate() { m_hasLateUpdate = false; }  ///< each frame, after every OnUpdate
    /// Called after a step of the physics world, while it is enabled, when a collider of its object, or of the rigid
    /// body there, touches another collider.
    virtual void OnContact(const Contact&) {}
    virtual void OnDisable() {}  ///< also before OnDestroy
    virtual void OnDestroy() {}

    /// Finds the parts that are still missing, and those that new settings name.
    void RenewParts() {
        if (m_parts) FindParts();
    }

private:
    friend class APart;
    friend class Object;
    friend class ObjectTable;
    enum class EPhase : uint8_t { New, Awake, Started, Destroyed };
    void FindParts();
    void Awake();
    void ApplyEnabled();
    void MarkDestroyed();

    Object* m_owner = nullptr;
    APart* m_parts = nullptr;  // the last one; each knows the one before (engine/Part.h)
    EPhase m_phase = EPhase::New;
    bool m_enabled = true;
    bool m_running = false;   // between OnEnable and OnDisable
    bool m_wasAwake = false;  // its OnAwake was called
    bool m_hasUpdate = true;  // false once the empty hook was called
    bool m_hasLateUpdate = true;
    RefAnchor m_anchor;
};

/// A component whose authored values are one described struct, its Settings: content describes it, and clones copy it,
/// through them.
template <class TSettings, class TBase = Component>
class ComponentWith : public TBase {
public:
    using Settings = TSettings;
    ComponentWith() = default;
    explicit ComponentWith(TSettings p_settings) : m_settings(std::move(p_settings)) {}
    const TSettings& Get() const { return m_settings; }
    void Set(TSettings p_settings) {
        m_settings = std::move(p_settings);
        this->RenewParts();
        OnSet();
    }

protected:
    /// Called when the settings have changed. The first call may come before OnAwake.
    virtual void OnSet() {}

private:
    TSettings m_settings;
};

}
