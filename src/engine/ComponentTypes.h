// Components by name: how content builds them and how clones copy them.
#pragma once
#include <string_view>
#include <type_traits>
#include <typeindex>
#include <vector>

#include "engine/Object.h"
#include "engine/TypeName.h"

namespace Drovix::Engine {

/// Leads handles inside a cloned tree to the copies.
class CloneMap {
public:
    /// The copy of an object, or the original when it isn't part of the tree.
    Object* CopyOf(Object* p_original) const { return Find(Objects, p_original); }
    Component* CopyOf(Component* p_original) const { return Find(Components, p_original); }

    template <class T>
    using Pairs = std::vector<std::pair<const T*, T*>>;
    Pairs<Object> Objects;
    Pairs<Component> Components;

private:
    template <class T>
    static T* Find(const Pairs<T>& p_pairs, T* p_original) {
        for (const auto& [original, copy] : p_pairs)
            if (original == p_original) return copy;
        return p_original;
    }
};

struct NoSettings {};
FIELDS(NoSettings)

/// The functions for a type of components, for code that knows only its name.
struct ComponentType {
    std::string_view Name;     ///< without namespaces
    std::type_index Type;      ///< of the component
    std::type_index Settings;  ///< the described struct that Set takes; NoSettings when it has none
    Component& (*Add)(Object& p_object);
    void (*Set)(Component& p_component, const void* p_settings);
    /// Gives a copy the settings of its original.
    void (*Copy)(const Component& p_original, Component& p_copy, const CloneMap& p_clones);
};

/// The list has the engine's own types, and each folder adds its own at the start of the program. A type must be
/// default-constructible. If it has authored values, they are the settings of ComponentWith.
class ComponentTypes {
public:
    template <std::derived_from<Component>... T>
    static void Add() {
        (Add(Describe<T>()), ...);
    }
    /// Null for an unknown name.
    static const ComponentType* Find(std::string_view p_name);
    static const ComponentType* Find(const Component& p_component);

private:
    struct Table;
    static void Add(const ComponentType& p_type);

    template <class T>
    static ComponentType Describe();
};

// --- Handles inside of settings

template <class T>
void Redirect(Ref<T>& p_handle, const CloneMap& p_clones) {
    if constexpr (std::is_same_v<T, Object>)
        p_handle = p_clones.CopyOf(p_handle.Get());
    else
        p_handle = static_cast<T*>(p_clones.CopyOf(p_handle.Get()));
}
template <class T>
void Redirect(std::vector<T>& p_values, const CloneMap& p_clones) {
    if constexpr (std::is_class_v<T>)
        for (T& value : p_values) Redirect(value, p_clones);
}
template <class T>
void Redirect(T& p_value, const CloneMap& p_clones) {
    if constexpr (Described<T>) ForEachField(p_value, [&](const char*, auto& p_field) { Redirect(p_field, p_clones); });
}

/// If several types have the same name, a type can say how content calls it: CONTENT_NAME = "UI3D.Canvas".
template <class T>
constexpr std::string_view ContentNameOf() {
    if constexpr (requires { T::CONTENT_NAME; })
        return T::CONTENT_NAME;
    else
        return SimpleTypeName<T>();
}

template <class T>
ComponentType ComponentTypes::Describe() {
    const auto add = [](Object& p_object) -> Component& { return p_object.Add<T>(); };
    if constexpr (requires { typename T::Settings; }) {
        using Settings = typename T::Settings;
        return {ContentNameOf<T>(),
                typeid(T),
                typeid(Settings),
                add,
                [](Component& p_component, const void* p_settings) {
                    static_cast<T&>(p_component).Set(*static_cast<const Settings*>(p_settings));
                },
                [](const Component& p_original, Component& p_copy, const CloneMap& p_clones) {
                    Settings settings = static_cast<const T&>(p_original).Get();
                    Redirect(settings, p_clones);
                    static_cast<T&>(p_copy).Set(std::move(settings));
                }};
    } else {
        return {ContentNameOf<T>(),
                typeid(T),
                typeid(NoSettings),
                add,
                [](Component&, const void*) {},
                [](const Component&, Component&, const CloneMap&) {}};
    }
}

}
