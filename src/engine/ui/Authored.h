// What components of the interface share: settings that code changes one at a time, and parts found by name.
#pragma once
#include <stdexcept>
#include <string_view>

#include "engine/Object.h"
#include "engine/TypeName.h"
#include "engine/Values.h"

namespace Drovix::Engine {

template <class TSettings, class TBase = Component>
class Authored : public ComponentWith<TSettings, TBase> {
public:
    using ComponentWith<TSettings, TBase>::ComponentWith;

    /// image.Put(&ImageSettings::PreserveAspect, true). Nothing happens when it has that value.
    template <class T, class TOwner>
    void Put(T TOwner::*p_field, const std::type_identity_t<T>& p_value) {
        if (this->Get().*p_field == p_value) return;
        TSettings settings = this->Get();
        settings.*p_field = p_value;
        this->Set(std::move(settings));
    }
};

/// Adds settings to a component that has some. TSettings derives from those of TBase, and lists their fields too.
template <class TSettings, class TBase>
class Extending : public TBase {
public:
    using Settings = TSettings;
    TSettings Get() const {
        TSettings all = m_own;
        static_cast<typename TBase::Settings&>(all) = TBase::Get();
        return all;
    }
    void Set(TSettings p_settings) {
        m_own = p_settings;
        TBase::Set(std::move(p_settings));
    }

protected:
    /// For the added fields only.
    TSettings& Own() { return m_own; }
    const TSettings& Own() const { return m_own; }

private:
    TSettings m_own;
};

/// The nearest object of that name, active or not: p_from or one below it, else below its parent, and so on upwards.
/// "Row/Price" is the Price of the nearest Row; "." is p_from. Null for an empty name.
Object* FindNamed(Object& p_from, std::string_view p_name);

template <class T>
T* FindNamed(Object& p_from, std::string_view p_name) {
    Object* object = FindNamed(p_from, p_name);
    return object ? object->Find<T>() : nullptr;
}

/// The same, but never outside of p_from: for a part that may be missing, which a neighbour's must not stand in for.
Object* FindPart(Object& p_from, std::string_view p_name);

template <class T>
T* FindPart(Object& p_from, std::string_view p_name) {
    Object* object = FindPart(p_from, p_name);
    return object ? object->Find<T>() : nullptr;
}

/// For a part that the content must have: throws, and names it.
template <class T>
T& Named(Object& p_from, std::string_view p_name) {
    if (T* found = FindNamed<T>(p_from, p_name)) return *found;
    throw std::runtime_error("\"" + p_from.Name() + "\" needs an object named \"" + std::string(p_name) + "\" with a " +
                             std::string(SimpleTypeName<T>()));
}

/// The object's component of that type; added when it has none.
template <class T>
T& Ensure(Object& p_object) {
    T* found = p_object.Find<T>();
    return found ? *found : p_object.Add<T>();
}

}
