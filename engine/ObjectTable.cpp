/*
 * Keeps the objects it owns in sibling order, and plain pointers to their components in order of
 * creation, by which the frame hooks run. Destruction takes two steps: MarkDestroyed flags and
 * queues an object, and RemoveDestroyed runs its last hooks, drops it from both lists and frees
 * it. Run holds a DestroyLater, so no hook can shrink the lists that a loop is walking.
 */
#include "engine/ObjectTable.h"

#include <cxxabi.h>

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <typeinfo>

#include "engine/Log.h"

namespace Drovix::Engine {

// Hooks may add components and objects at any time: the loops below count by index, and look at the size each time.

static std::string TypeName(const Component& p_component) {
    const char* mangled = typeid(p_component).name();
    // The demangled name comes from malloc, hence free as the deleter; it is null on failure, and
    // the mangled name serves instead.
    const std::unique_ptr<char, decltype(&std::free)> name(abi::__cxa_demangle(mangled, nullptr, nullptr, nullptr),
                                                           &std::free);
    return name ? name.get() : mangled;
}

ObjectTable& ObjectTable::Instance() {
    static ObjectTable& instance = *new ObjectTable;
    return instance;
}

Object& ObjectTable::Add(std::unique_ptr<Object> p_object) { return *m_objects.emplace_back(std::move(p_object)); }

size_t ObjectTable::SiblingIndex(const Object& p_object) const {
    return std::ranges::find(m_objects, &p_object, &std::unique_ptr<Object>::get) - m_objects.begin();
}

void ObjectTable::SetSiblingIndex(const Object& p_object, size_t p_index) {
    // Expects an object of this table. With A B C D, moving A to 2 rotates the first three into B
    // C A D; moving D to 1 gives A D B C.
    const auto from = m_objects.begin() + SiblingIndex(p_object);
    const auto to = m_objects.begin() + std::min(p_index, m_objects.size() - 1);
    if (from < to)
        std::rotate(from, from + 1, to + 1);
    else
        std::rotate(to, from, from + 1);
}

void ObjectTable::Run(Component& p_component, void (Component::*p_hook)(), const char* p_name) {
    const DestroyLater later;
    try {
        (p_component.*p_hook)();
    } catch (...) {
        WriteLog(ELogLevel::Error, TypeName(p_component) + "::" + p_name + ": " + TextOf(std::current_exception()),
                 p_component.m_owner);
    }
}

void ObjectTable::StartAndUpdate() {
    // Taken before any OnStart: if there are 5 components and one adds a sixth, that one stays
    // Awake, and UpdateStarted skips it too.
    const size_t olderThanThisFrame = m_components.size();
    for (size_t i = 0; i < olderThanThisFrame; ++i) {
        Component& component = *m_components[i];
        if (!component.m_running || component.m_phase != Component::EPhase::Awake) continue;
        // Set before the call, so that OnStart is not repeated after an exception, and a Destroyed
        // set inside it is kept.
        component.m_phase = Component::EPhase::Started;
        Run(component, &Component::OnStart, "OnStart");
    }
    UpdateStarted(&Component::OnUpdate, "OnUpdate");
}

void ObjectTable::LateUpdate() { UpdateStarted(&Component::OnLateUpdate, "OnLateUpdate"); }

void ObjectTable::UpdateStarted(void (Component::*p_hook)(), const char* p_name) {
    for (size_t i = 0; i < m_components.size(); ++i) {
        Component& component = *m_components[i];
        if (component.m_running && component.m_phase == Component::EPhase::Started) Run(component, p_hook, p_name);
    }
}

void ObjectTable::MarkDestroyed(Object& p_object) {
    // A second entry in the queue would run the last hooks twice.
    if (p_object.m_destroyed) return;
    p_object.m_destroyed = true;
    p_object.m_anchor.Clear();
    for (const auto& component : p_object.m_components) component->MarkDestroyed();
    m_destroyed.push_back(&p_object);
}

void ObjectTable::MarkAllDestroyed(bool p_keptToo) {
    for (const auto& object : m_objects)
        if (p_keptToo || !object->m_kept) MarkDestroyed(*object);
}

void ObjectTable::RemoveDestroyed() {
    if (DestroyLater::IsAsked()) return;
    // Makes a Destroy from a hook or destructor below only mark and queue; the loops here pick it
    // up.
    const DestroyLater later;
    while (!m_destroyed.empty()) {
        for (size_t i = 0; i < m_destroyed.size(); ++i) m_destroyed[i]->RunLastHooks();
        m_destroyed.clear();
        // Must come before the objects are freed, since it reads the flag through each owner.
        std::erase_if(m_components, [](const Component* p_component) { return p_component->m_owner->m_destroyed; });
        const auto gone =
            std::ranges::stable_partition(m_objects, [](const auto& p_object) { return !p_object->m_destroyed; });
        // Freed last: a destructor may destroy further objects, which makes another round.
        const std::vector<std::unique_ptr<Object>> freed(std::move_iterator(gone.begin()),
                                                         std::move_iterator(gone.end()));
        m_objects.erase(gone.begin(), gone.end());
    }
}

}
