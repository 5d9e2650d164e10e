// The base of components of the interface: settings that code changes one at a time.
#pragma once
#include "engine/Part.h"
#include "engine/Values.h"

namespace Drovix::Engine {

template <class TSettings, class TBase = Component>
class Authored : public ComponentWith<TSettings, TBase> {
public:
    using ComponentWith<TSettings, TBase>::ComponentWith;

    /// image.Put(&ImageSettings::PreserveAspect, true). Does nothing when the setting has that value already.
    template <class T, class TOwner>
    void Put(T TOwner::*p_field, const std::type_identity_t<T>& p_value) {
        if (this->Get().*p_field == p_value) return;
        TSettings settings = this->Get();
        settings.*p_field = p_value;
        this->Set(std::move(settings));
    }
};

/// Adds settings to a component that has some already. TSettings derives from the settings of TBase, and lists their
/// fields too.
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
    /// Use this for the added fields only.
    TSettings& Own() { return m_own; }
    const TSettings& Own() const { return m_own; }

private:
    TSettings m_own;
};

/// The object's component of that type. Adds one when there is none.
template <class T>
T& Ensure(Object& p_object) {
    T* found = p_object.Find<T>();
    return found ? *found : p_object.Add<T>();
}

}
