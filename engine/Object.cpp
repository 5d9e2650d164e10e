/*
 * Turns changes to objects and components into hook calls. SetEnabled, SetActive, Attach and
 * RunLastHooks all go through ApplyEnabled, which compares what should run with what does and
 * calls a hook only on a difference. Ownership, order and freeing are left to ObjectTable.
 */
#include "engine/Object.h"

#include "engine/MainThread.h"
#include "engine/ObjectTable.h"

namespace Drovix::Engine {

void Component::SetEnabled(bool p_enabled) {
    AssertMainThread();
    m_enabled = p_enabled;
    ApplyEnabled();
}

void Component::ApplyEnabled() {
    const bool isAwake = m_phase == EPhase::Awake || m_phase == EPhase::Started;
    const bool shouldRun = isAwake && m_enabled && m_owner->m_active;
    if (shouldRun == m_running) return;
    // Stored before the hook runs, so that a hook that calls SetEnabled compares with the new
    // state and does not repeat itself.
    m_running = shouldRun;
    if (shouldRun)
        ObjectTable::Run(*this, &Component::OnEnable, "OnEnable");
    else
        ObjectTable::Run(*this, &Component::OnDisable, "OnDisable");
}

void Component::MarkDestroyed() {
    m_phase = EPhase::Destroyed;
    m_anchor.Clear();
}

Object& Object::Create(std::string p_name) {
    AssertMainThread();
    return ObjectTable::Instance().Add(std::unique_ptr<Object>(new Object(std::move(p_name))));
}

void Object::SetActive(bool p_active) {
    AssertMainThread();
    m_active = p_active;
    for (size_t i = 0; i < m_components.size(); ++i) m_components[i]->ApplyEnabled();  // by index: hooks may add some
}

void Object::SetSiblingIndex(size_t p_index) { ObjectTable::Instance().SetSiblingIndex(*this, p_index); }
size_t Object::SiblingIndex() const { return ObjectTable::Instance().SiblingIndex(*this); }

void Object::Destroy() {
    AssertMainThread();
    ObjectTable::Instance().MarkDestroyed(*this);
    // Returns without freeing while a DestroyLater lives; the object then stays marked until a
    // later call.
    ObjectTable::Instance().RemoveDestroyed();
}

void Object::Attach(std::unique_ptr<Component> p_component) {
    AssertMainThread();
    Component& component = *m_components.emplace_back(std::move(p_component));
    component.m_owner = this;
    ObjectTable::Instance().Add(component);
    if (m_destroyed) component.MarkDestroyed();
    ObjectTable::Run(component, &Component::OnAwake, "OnAwake");
    // OnAwake may have destroyed the owner; the phase is then Destroyed and must not go back to
    // Awake.
    if (component.m_phase == Component::EPhase::New) component.m_phase = Component::EPhase::Awake;
    component.ApplyEnabled();
}

void Object::RunLastHooks() {
    // The phase is Destroyed by now, so this gives OnDisable to those still running, all before
    // the first OnDestroy.
    for (size_t i = 0; i < m_components.size(); ++i) m_components[i]->ApplyEnabled();
    for (size_t i = 0; i < m_components.size(); ++i)
        ObjectTable::Run(*m_components[i], &Component::OnDestroy, "OnDestroy");
}

}
