// A component needs parts of its own object and of those below it. It says so once, as a member:
//
//     Part<Label> m_title{*this, "Title"};               // the Label of the object "Title"
//     Part<Image> m_icon{*this, &ButtonSettings::Icon};  // the Image of the object that its settings name
//     Part<CanvasGroup> m_group{*this};                  // the CanvasGroup of its own object
//     OptionalPart<Image> m_badge{*this, "Badge"};       // reads as none in content that has no such object
//     Linked<Object> m_page{*this, &TabSettings::Page};  // may stand outside: the nearest one of that name
//
// Parts are found before the first OnAwake of their tree, or right after the last one, and again when the settings name
// others. A part that is still missing is an error in the log then, unless it is optional or its name is empty. A part
// that was destroyed reads as none. Main thread only.
#pragma once
#include <concepts>
#include <functional>
#include <stdexcept>
#include <string>
#include <string_view>

#include "engine/Object.h"
#include "engine/TypeName.h"

namespace Drovix::Engine {

/// The object of that name, active or not: p_from or one below it. "Row/Price" is the Price of the first Row that has
/// one, and "." is p_from. Null when there is none, and for an empty name. It searches all objects below p_from, so
/// call it once and not in each frame. A member `Part` does that for you.
Object* FindPart(Object& p_from, std::string_view p_name);

/// The component of that type on the object of that name, or null. T may also be Object.
template <class T>
T* FindPart(Object& p_from, std::string_view p_name) {
    Object* object = FindPart(p_from, p_name);
    if constexpr (std::same_as<T, Object>)
        return object;
    else
        return object ? object->Find<T>() : nullptr;
}

/// Searches like FindPart, then below p_from's parent, and so on upwards. Links in content use this.
Object* FindNearest(Object& p_from, std::string_view p_name);

/// Throws when there is none, and names it.
template <class T = Object>
T& PartOf(Object& p_from, std::string_view p_name) {
    if (T* found = FindPart<T>(p_from, p_name)) return *found;
    throw std::runtime_error("\"" + p_from.Name() + "\" needs a part \"" + std::string(p_name) + "\" with a " +
                             std::string(SimpleTypeName<T>()));
}

enum class EPart : uint8_t { Needed, Optional, Linked };

/// The base of parts of all types.
class APart {
public:
    APart(const APart&) = delete;
    APart& operator=(const APart&) = delete;
    explicit operator bool() const { return static_cast<bool>(m_object); }

protected:
    using Name = std::function<std::string()>;
    struct Kind {
        void* (*FindIn)(Object& p_object);
        std::string_view Type;
        EPart Which;
    };
    APart(Component& p_user, std::string p_name, const Kind& p_kind);
    APart(Component& p_user, Name p_name, const Kind& p_kind);
    ~APart() = default;

    void* Get() const { return m_object ? m_found : nullptr; }
    /// Throws when there is none.
    void* Need() const;

private:
    friend class Component;
    /// Before its user is awake, a missing part is no error yet: other components may still add it to their object.
    void Find(bool p_isAwake);
    std::string TextOfMissing() const;

    Component& m_user;
    APart* const m_next;  // of the same component
    const Kind& m_kind;
    std::string m_name;
    Name m_nameInSettings;
    bool m_isMissing = false;
    Ref<Object> m_object;
    void* m_found = nullptr;
};

template <class T, EPart WHICH = EPart::Needed>
class Part : public APart {
public:
    Part(Component& p_user, std::string p_name = ".") : APart(p_user, std::move(p_name), KIND) {}
    Part(Component& p_user, Name p_name) : APart(p_user, std::move(p_name), KIND) {}
    /// The setting is a PartName, or a plain text for a part that may be missing.
    template <class TUser, std::convertible_to<std::string> TName, class TSettings>
    Part(TUser& p_user, TName TSettings::*p_name)
        : APart(
              p_user, [&p_user, p_name] { return p_user.Get().*p_name; }, KIND) {}

    /// Null when there is none.
    T* Get() const { return static_cast<T*>(APart::Get()); }
    /// Both throw when there is none.
    T* operator->() const { return static_cast<T*>(Need()); }
    T& operator*() const { return *static_cast<T*>(Need()); }

private:
    static void* FindIn(Object& p_object) {
        if constexpr (std::same_as<T, Object>)
            return &p_object;
        else
            return p_object.Find<T>();
    }
    static constexpr Kind KIND{&FindIn, SimpleTypeName<T>(), WHICH};
};

template <class T>
using OptionalPart = Part<T, EPart::Optional>;
template <class T>
using Linked = Part<T, EPart::Linked>;

}

namespace Drovix {

using Engine::FindPart;
using Engine::Linked;
using Engine::OptionalPart;
using Engine::Part;
using Engine::PartOf;

}
