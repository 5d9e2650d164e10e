/*
 * Looks up objects by name or path and resolves the parts that components declare. Each part joins
 * its user's list when constructed; FindParts walks that list, and Find stores the object as a
 * handle beside the raw pointer, so Get reads none once the object is destroyed.
 */
#include "engine/Part.h"

#include "engine/Failure.h"
#include "engine/Log.h"
#include "engine/Scene.h"

namespace Drovix::Engine {

static Object* FindBelow(Object& p_object, std::string_view p_path, const Object* p_searched = nullptr) {
    const size_t slash = p_path.find('/');
    if (p_object.Name() == p_path.substr(0, slash)) {
        if (slash == p_path.npos) return &p_object;
        // A failure here isn't final: for "Row/Price", a Row without a Price is passed over, and
        // the whole path is tried further down.
        if (Object* found = FindBelow(p_object, p_path.substr(slash + 1))) return found;
    }
    // An object's own parts come before the parts of things inside: a list has a bar, and so has a dropdown in the
    // list.
    for (Object* child : p_object.Children())
        if (child != p_searched && child->Name() == p_path) return child;
    for (Object* child : p_object.Children())
        if (Object* found = child == p_searched ? nullptr : FindBelow(*child, p_path)) return found;
    return nullptr;
}

Object* FindPart(Object& p_from, std::string_view p_name) {
    return p_name.empty() ? nullptr : p_name == "." ? &p_from : FindBelow(p_from, p_name);
}

Object* FindNearest(Object& p_from, std::string_view p_name) {
    if (p_name.empty()) return nullptr;
    if (p_name == ".") return &p_from;
    // Each step up skips the child it came from, whose objects have already been searched.
    for (Object *object = &p_from, *searched = nullptr; object; searched = std::exchange(object, object->Parent()))
        if (Object* found = FindBelow(*object, p_name, searched)) return found;
    return nullptr;
}

// Joins at the head of the list, so the part constructed last is found first.
APart::APart(Component& p_user, std::string p_name, const Kind& p_kind)
    : m_user(p_user), m_next(std::exchange(p_user.m_parts, this)), m_kind(p_kind), m_name(std::move(p_name)) {}

APart::APart(Component& p_user, Name p_name, const Kind& p_kind) : APart(p_user, std::string(), p_kind) {
    m_nameInSettings = std::move(p_name);
}

void APart::Find(bool p_isAwake) {
    std::string name = m_nameInSettings ? m_nameInSettings() : m_name;
    // m_found stays set after its object is destroyed, so the same name is not searched again, and
    // TextOfMissing can tell a destroyed part from one never found. A missing part is logged once
    // until its name changes.
    if (name == m_name && (m_found || m_isMissing)) return;
    m_name = std::move(name);
    Object* object =
        m_kind.Which == EPart::Linked ? FindNearest(m_user.Owner(), m_name) : FindPart(m_user.Owner(), m_name);
    m_found = object ? m_kind.FindIn(*object) : nullptr;
    m_object = m_found ? object : nullptr;
    m_isMissing = !m_found && p_isAwake;
    if (m_isMissing && m_kind.Which != EPart::Optional && !m_name.empty())
        WriteLog(ELogLevel::Error, TextOfMissing(), &m_user.Owner());
}

void* APart::Need() const {
    if (void* found = Get()) return found;
    throw std::runtime_error(TextOfMissing());
}

std::string APart::TextOfMissing() const {
    const std::string user = NameOfType(typeid(m_user));
    return user + " on \"" + m_user.Owner().Name() + "\" needs a part \"" + m_name + "\" with a " +
           std::string(m_kind.Type) + (m_found ? ", which was destroyed" : "");
}

void Component::FindParts() {
    // Components in the template scene are skipped, so nothing is searched or logged for them
    // here.
    if (!m_owner || m_phase == EPhase::Destroyed || &m_owner->Scene() == &Scene::Templates()) return;
    for (APart* part = m_parts; part; part = part->m_next) part->Find(m_phase != EPhase::New);
}

}
