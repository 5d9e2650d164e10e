/*
 * Leads objects and components from creation to their last hooks. ApplyEnabled compares what
 * should run with m_running, and is the one place that calls OnEnable and OnDisable, so other
 * methods change a flag and then call it. Destroying first marks, then runs the last hooks, then
 * removes.
 */
#include "engine/Object.h"

#include <algorithm>

#include "engine/MainThread.h"
#include "engine/ObjectTable.h"
#include "engine/ui/Stamps.h"

namespace Drovix::Engine {

void Component::SetEnabled(bool p_enabled) {
    AssertMainThread();
    m_enabled = p_enabled;
    if (m_wasAwake) ApplyEnabled();
}

void Component::Awake() {
    m_wasAwake = true;
    RenewParts();
    ObjectTable::Instance().Add(*this);
    ObjectTable::Run(*this, "OnAwake", &Component::OnAwake);
    // OnAwake may have destroyed the component, and that phase must not be overwritten.
    if (m_phase == EPhase::New) m_phase = EPhase::Awake;
}

void Component::ApplyEnabled() {
    const bool isAwake = m_phase == EPhase::Awake || m_phase == EPhase::Started;
    const bool shouldRun = isAwake && m_enabled && m_owner->m_activeInScene;
    if (shouldRun == m_running) return;
    // Set before the hook, so that a hook which calls SetEnabled compares with the new state.
    m_running = shouldRun;
    if (shouldRun && m_phase == EPhase::Awake) ObjectTable::Instance().StartSoon();
    if (shouldRun)
        ObjectTable::Run(*this, "OnEnable", &Component::OnEnable);
    else
        ObjectTable::Run(*this, "OnDisable", &Component::OnDisable);
}

void Component::MarkDestroyed() {
    m_phase = EPhase::Destroyed;
    m_anchor.Clear();
}

Object& Object::Create(std::string p_name) { return Create(std::move(p_name), Engine::Scene::Default()); }

Object& Object::Create(std::string p_name, Engine::Scene& p_scene) {
    AssertMainThread();
    void* const memory = ObjectMemory::Take();
    Object& object = ObjectTable::Instance().Add(OwnedObject(new (memory) Object(std::move(p_name), p_scene)));
    p_scene.m_roots.push_back(&object);
    object.m_activeInScene = p_scene.m_isAwake;
    // In a scene that is gone, the caller still gets an object, but one that is already marked.
    if (!p_scene.m_anchor.IsAlive()) ObjectTable::Instance().MarkDestroyed(object);
    return object;
}

void Object::SetActive(bool p_active) {
    AssertMainThread();
    if (std::exchange(m_active, p_active) != p_active) ForgetStamps(m_parent);
    UpdateActivity();
}

void Object::UpdateActivity() {
    const bool isActive = m_active && (m_parent ? m_parent->m_activeInScene : m_scene->m_isAwake);
    if (isActive == m_activeInScene) return;
    // All flags change before the first hook runs, so each hook sees the whole tree in its new
    // state.
    std::vector<Object*> changed;
    SetActiveInScene(isActive, changed);
    const DestroyLater later;
    for (Object* object : changed)
        for (size_t i = 0; i < object->m_components.size(); ++i)  // an index, because hooks may add components
            object->m_components[i]->ApplyEnabled();
}

void Object::SetActiveInScene(bool p_active, std::vector<Object*>& p_changed) {
    m_activeInScene = p_active;
    p_changed.push_back(this);
    // A child that is switched off itself is inactive already, with all below it.
    for (Object* child : m_children)
        if (child->m_active) child->SetActiveInScene(p_active, p_changed);
}

void Object::Destroy() {
    AssertMainThread();
    ObjectTable::Instance().MarkDestroyed(*this);
    ObjectTable::Instance().RemoveDestroyed();
}

void Object::DestroyNow() {
    AssertMainThread();
    ObjectTable& objects = ObjectTable::Instance();
    objects.MarkDestroyed(*this);
    {
        const DestroyLater later;
        // The last hooks run before this call returns, even if a DestroyLater further up delays
        // the removal.
        ForEachBelow([](Object& p_object) { p_object.RunLastHooks(); });
    }
    objects.RemoveDestroyed();
}

void Object::Attach(std::unique_ptr<Component> p_component) {
    AssertMainThread();
    Component& component = *m_components.emplace_back(std::move(p_component));
    component.m_owner = this;
    if (m_destroyed) component.MarkDestroyed();
    // In a sleeping scene, such as the templates during Clone, the component just waits without
    // any hook.
    if (!m_scene->m_isAwake) return;
    component.Awake();
    component.RenewParts();
    component.ApplyEnabled();
}

void Object::RunLastHooks() {
    if (std::exchange(m_hadLastHooks, true)) return;
    // A destroyed component should no longer run, so this calls OnDisable where needed, for all
    // components before the first OnDestroy.
    for (size_t i = 0; i < m_components.size(); ++i) m_components[i]->ApplyEnabled();
    for (size_t i = 0; i < m_components.size(); ++i)
        if (m_components[i]->m_wasAwake) ObjectTable::Run(*m_components[i], "OnDestroy", &Component::OnDestroy);
}

}
