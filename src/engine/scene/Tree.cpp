// Changes the place of objects in the tree.
#include <algorithm>
#include <stdexcept>

#include "engine/Log.h"
#include "engine/MainThread.h"
#include "engine/Object.h"
#include "engine/ObjectTable.h"
#include "engine/physics/APhysical.h"
#include "engine/ui/Stamps.h"

namespace Drovix::Engine {

// The answer depends on m_parent and m_scene, so an object has to leave its siblings before either
// changes.
std::vector<Object*>& Object::Siblings() const { return m_parent ? m_parent->m_children : m_scene->m_roots; }

void Object::LeaveSiblings() {
    // The search starts at the end, because new objects are often destroyed first.
    std::vector<Object*>& siblings = Siblings();
    const auto found = std::find(siblings.rbegin(), siblings.rend(), this);
    // A reverse iterator's base is one element further on: for B in A, B, C it is C, hence the
    // step. The object may be absent, because MarkAllDestroyed empties the roots first.
    if (found != siblings.rend()) siblings.erase(std::next(found).base());
    ForgetStamps(m_parent);
}

size_t Object::SiblingIndex() const {
    const std::vector<Object*>& siblings = Siblings();
    return std::ranges::find(siblings, this) - siblings.begin();
}

void Object::SetSiblingIndex(size_t p_index) {
    if (m_destroyed) return;
    std::vector<Object*>& siblings = Siblings();
    const auto from = siblings.begin() + SiblingIndex();
    // An index that is too large means the last place. In A, B, C, D, moving A to 2 gives B, C, A,
    // D, and moving D to 1 gives A, D, B, C.
    const auto to = siblings.begin() + std::min(p_index, siblings.size() - 1);
    if (from < to)
        std::rotate(from, from + 1, to + 1);
    else
        std::rotate(to, from, from + 1);
    ForgetStamps(m_parent);
}

// An object counts as below itself, so SetParent refuses it as its own parent too.
bool Object::IsBelow(const Object& p_other) const {
    for (const Object* object = this; object; object = object->m_parent)
        if (object == &p_other) return true;
    return false;
}

void Object::SetParent(Object* p_parent, EParentingMode p_mode) {
    AssertMainThread();
    // Without a parent, the object becomes a root of the scene it is in.
    PlaceAndKeep(p_parent, p_parent ? *p_parent->m_scene : *m_scene, p_mode);
}

void Object::MoveTo(Engine::Scene& p_scene) {
    AssertMainThread();
    PlaceAndKeep(nullptr, p_scene, EParentingMode::KeepWorldValues);
}

void Object::PlaceAndKeep(Object* p_parent, Engine::Scene& p_scene, EParentingMode p_mode) {
    if (m_destroyed) return;
    if (p_parent && p_parent->IsBelow(*this)) {
        WriteLog(ELogLevel::Error, "SetParent: \"" + p_parent->m_name + "\" is this object or below it", this);
        return;
    }
    if (m_scene->m_isAwake && !p_scene.m_isAwake)
        throw std::logic_error("\"" + m_name + "\" can't become a template: its hooks run already");

    // Keeps RemoveDestroyed from freeing this object while hooks run and the code below still uses
    // it.
    const DestroyLater later;
    // Must be computed before Place, which changes m_scene.
    const bool isAwaking = !m_scene->m_isAwake && p_scene.m_isAwake;
    if (p_parent != m_parent || &p_scene != m_scene) {
        // Read while the old parent still applies.
        const Vector3 position = WorldPosition(), scale = WorldScale();
        const Quaternion rotation = WorldRotation();
        Place(p_parent, p_scene);
        if (p_mode == EParentingMode::KeepWorldValues) {
            SetWorldPosition(position);
            SetWorldRotation(rotation);
            // Comes after the rotation, because SetWorldScale measures the scale above along the
            // object's new axes. Under a parent of scale 2, a world scale of 3 becomes a local
            // 1.5.
            SetWorldScale(scale);
        }
    }
    // Applies even if the parent stays the same.
    if (p_mode == EParentingMode::Reset) {
        SetLocalPosition({});
        SetLocalRotation(Quaternion::IDENTITY);
        SetLocalScale(ONE);
    }
    // The pose is final by now, so an OnAwake sees the object in its new place.
    if (isAwaking) WakeUp();
    UpdateActivity();
}

void Object::Place(Object* p_parent, Engine::Scene& p_scene) {
    LeaveSiblings();
    m_parent = p_parent;
    // The scene is set before Siblings is asked again, since a root is listed by its scene.
    ForEachBelow([&](Object& p_object) { p_object.m_scene = &p_scene; });
    Siblings().push_back(this);
    ForgetStamps(p_parent);
    // When colliders leave their world, hooks of other objects run, and may change anything.
    ForEachBelow([](Object& p_object) {
        for (size_t i = 0; i < p_object.m_physicals.size(); ++i) p_object.m_physicals[i]->Replace();
    });
    MarkMoved();
    // The new parent or scene may have been destroyed, also by the hooks above. Nothing may live
    // on in it.
    if (p_parent ? p_parent->m_destroyed : !p_scene.m_anchor.IsAlive()) ObjectTable::Instance().MarkDestroyed(*this);
}

void Object::WakeUp() {
    // Collected first, because an OnAwake may change the tree during the walk.
    std::vector<Object*> objects;
    ForEachBelow([&](Object& p_object) { objects.push_back(&p_object); });
    const auto renewParts = [&objects] {
        for (const Object* object : objects)
            for (const auto& component : object->m_components) component->RenewParts();
    };
    renewParts();  // an OnAwake may call other components, which need their parts for it
    for (Object* object : objects)
        for (size_t i = 0; i < object->m_components.size(); ++i)
            if (object->m_components[i]->m_phase == Component::EPhase::New) object->m_components[i]->Awake();
    // Once more, for what the OnAwake hooks have changed.
    renewParts();
}

}
