/*
 * Keeps the known component types, found by name or by runtime type, and clones objects with them.
 * Clone needs two passes: CloneTree makes all objects and fresh components and notes each pair,
 * then the Copy of each type fills them in. Copy thus gets a complete map, even for references to
 * objects that come later in the tree.
 */
#include "engine/ComponentTypes.h"

#include <stdexcept>
#include <string>
#include <unordered_map>

#include "engine/Log.h"
#include "engine/MainThread.h"
#include "engine/Scene.h"
#include "engine/physics/CharacterController.h"
#include "engine/physics/Collider.h"
#include "engine/physics/RigidBody.h"

namespace Drovix::Engine {

struct ComponentTypes::Table {
    Table() {
        for (const ComponentType& type :
             {Describe<BoxCollider>(), Describe<CapsuleCollider>(), Describe<CharacterController>(),
              Describe<MeshCollider>(), Describe<RigidBody>(), Describe<SphereCollider>()})
            Put(type);
    }
    static Table& Instance() {
        // Never deleted, so the pointers that Find returns stay valid to the end of the program.
        static Table& instance = *new Table;
        return instance;
    }
    void Put(const ComponentType& p_type) {
        // The key is a view, so the characters of the name must live as long as the table. Adding
        // the same type again changes nothing.
        const auto [known, isNew] = ByName.emplace(p_type.Name, p_type);
        if (!isNew && known->second.Type != p_type.Type)
            throw std::logic_error("ComponentTypes: two types are named " + std::string(p_type.Name));
        // The elements of an unordered_map stay in place when it grows, so this pointer lasts.
        ByType.emplace(p_type.Type, &known->second);
    }

    std::unordered_map<std::string_view, ComponentType> ByName;
    std::unordered_map<std::type_index, const ComponentType*> ByType;
};

void ComponentTypes::Add(const ComponentType& p_type) { Table::Instance().Put(p_type); }

const ComponentType* ComponentTypes::Find(std::string_view p_name) {
    const auto& types = Table::Instance().ByName;
    const auto found = types.find(p_name);
    return found == types.end() ? nullptr : &found->second;
}

const ComponentType* ComponentTypes::Find(const Component& p_component) {
    const auto& types = Table::Instance().ByType;
    // This is the type of the object itself, not of the reference. A class derived from a known
    // type must be added, too.
    const auto found = types.find(typeid(p_component));
    return found == types.end() ? nullptr : found->second;
}

static Object& CloneTree(const Object& p_original, CloneMap& p_clones) {
    Object& copy = Object::Create(p_original.Name(), Scene::Templates());
    p_clones.Objects.emplace_back(&p_original, &copy);
    copy.SetTag(p_original.Tag());
    copy.SetLayer(p_original.Layer());
    copy.SetActive(p_original.IsActive());
    copy.SetLocalPosition(p_original.LocalPosition());
    copy.SetLocalRotation(p_original.LocalRotation());
    copy.SetLocalScale(p_original.LocalScale());
    for (const Component* component : p_original.FindAll<Component>()) {
        if (const ComponentType* type = ComponentTypes::Find(*component))
            p_clones.Components.emplace_back(component, &type->Add(copy));
        else
            WriteLog(ELogLevel::Error, "Clone: left out a component whose type is not in ComponentTypes", &p_original);
    }
    // The child has its local values already, and they must not be recalculated for the new
    // parent.
    for (const Object* child : p_original.Children())
        CloneTree(*child, p_clones).SetParent(&copy, EParentingMode::KeepLocalValues);
    return copy;
}

Object& Object::Clone(Object* p_parent, std::string p_name, EParentingMode p_mode) const {
    AssertMainThread();
    CloneMap clones;
    // The copy is built among the templates, so that no hook runs before it is complete.
    Object& copy = CloneTree(*this, clones);
    for (const auto& [original, component] : clones.Components) {
        // Find can't give null here, as CloneTree notes a component only if its type is known.
        ComponentTypes::Find(*original)->Copy(*original, *component, clones);
        component->SetEnabled(original->IsEnabled());
    }
    if (!p_name.empty()) copy.SetName(std::move(p_name));
    copy.PlaceAndKeep(p_parent, p_parent ? p_parent->Scene() : Scene::Default(), p_mode);
    return copy;
}

}
