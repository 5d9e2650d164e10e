#include "engine/ui/Authored.h"

namespace Drovix::Engine {

static Object* FindBelow(Object& p_object, std::string_view p_path, const Object* p_searched) {
    const size_t slash = p_path.find('/');
    if (p_object.Name() == p_path.substr(0, slash)) {
        if (slash == p_path.npos) return &p_object;
        if (Object* found = FindBelow(p_object, p_path.substr(slash + 1), nullptr)) return found;
    }
    // An object's own parts come before the parts of things inside: a list has a bar, and so has a dropdown in the
    // list.
    for (Object* child : p_object.Children())
        if (child != p_searched && child->Name() == p_path) return child;
    for (Object* child : p_object.Children())
        if (Object* found = child == p_searched ? nullptr : FindBelow(*child, p_path, nullptr)) return found;
    return nullptr;
}

Object* FindPart(Object& p_from, std::string_view p_name) {
    return p_name.empty() ? nullptr : p_name == "." ? &p_from : FindBelow(p_from, p_name, nullptr);
}

Object* FindNamed(Object& p_from, std::string_view p_name) {
    if (p_name.empty()) return nullptr;
    if (p_name == ".") return &p_from;
    for (Object *object = &p_from, *searched = nullptr; object; searched = std::exchange(object, object->Parent()))
        if (Object* found = FindBelow(*object, p_name, searched)) return found;
    return nullptr;
}

}
