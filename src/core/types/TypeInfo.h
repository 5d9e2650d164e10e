// Descriptions of types at run time. Slow operations use them, so that they are written once for all types.
#pragma once
#include <array>
#include <atomic>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/Math.h"
#include "engine/Set.h"
#include "engine/Values.h"

namespace Drovix {

struct TypeMembers;

/// The description of one type. Every type that a described one holds has one too.
struct TypeInfo {
    enum class EKind : uint8_t {
        Bool,
        Integer,
        Float,  ///< or double
        String,
        Enumeration,
        Struct,
        List,   ///< vector, array, set: Visit shows the elements
        Map,    ///< with a key for each
        Maybe,  ///< a value that can be absent, also a reference to an asset: a list of one or none
        Opaque  ///< only this process knows it: a handle, a callback
    };
    /// Gets each element that Visit shows. The key is null, except for a map.
    struct Visitor {
        void* Context;
        void (*Visit)(void* p_context, const void* p_key, const void* p_value);
    };
    /// Fills a new element before it is inserted.
    struct Filler {
        void* Context;
        void (*Fill)(void* p_context, void* p_key, void* p_value);
    };

    EKind Kind = EKind::Opaque;
    bool IsSigned = false;
    uint32_t Size = 0;
    const char* Signature = nullptr;    ///< of a struct or an enumeration: a function's text that has its name in it
    const TypeInfo* Element = nullptr;  ///< what a list, a map or a Maybe holds
    const TypeInfo* Key = nullptr;      ///< of a map
    void (*List)(TypeMembers& p_members) = nullptr;
    void (*Visit)(const void* p_container, const Visitor& p_visitor) = nullptr;
    void (*Clear)(void* p_container) = nullptr;
    void (*Insert)(void* p_container, size_t p_index, const Filler& p_filler) = nullptr;

    /// The fields of a struct, the values of an enumeration. Any thread.
    const TypeMembers& Members() const;
    /// True when the value makes no sense outside of this process.
    bool IsOpaque() const;

    // For integers and enumerations; a uint64 has its bits in the int64.
    int64_t Load(const void* p_value) const;
    /// False when the number doesn't fit.
    bool Store(void* p_value, int64_t p_number) const;

    /// The name of an enumeration's value; "Head, Back" for a sum of flags, else the number.
    std::string NameOf(int64_t p_number) const;
    std::optional<int64_t> FindValue(std::string_view p_name) const;

    mutable std::atomic<const TypeMembers*> Listed = nullptr;
};

struct TypeMembers {
    struct Field {
        std::string_view Name;
        size_t Offset;
        const TypeInfo* Type;
    };
    struct Value {
        std::string_view Name;
        int64_t Number;
    };

    std::string Class;      ///< "Drovix.Combat.Damages.Alive"
    std::string_view Name;  ///< "Alive"
    std::vector<Field> Fields;
    std::vector<Field> WireFields;  ///< those that travel
    std::vector<Value> Values;
};

namespace Detail {

template <class T>
constexpr const char* SignatureOf() {
    return __PRETTY_FUNCTION__;
}

template <class T>
constexpr TypeInfo MakeInfo();
template <class T>
inline constinit TypeInfo INFO = MakeInfo<T>();

template <class TOwner>
struct ListField {
    std::vector<TypeMembers::Field>& Fields;
    template <class TBase, class T>
    void operator()(const char* p_name, T TBase::*p_field) const {
        // There is no real object: any address works, because only the distance between members counts.
        constexpr uintptr_t SOMEWHERE = 4096;
        const auto* owner = reinterpret_cast<const TOwner*>(SOMEWHERE);
        Fields.push_back({p_name, reinterpret_cast<uintptr_t>(&(owner->*p_field)) - SOMEWHERE, &INFO<T>});
    }
};
template <class T>
void ListFields(TypeMembers& p_members) {
    constexpr const T* TYPE = nullptr;
    VisitFields(TYPE, ListField<T>{p_members.Fields});
    if constexpr (requires { VisitWireFields(TYPE, IgnoreFields()); }) {
        VisitWireFields(TYPE, ListField<T>{p_members.WireFields});
    } else {
        p_members.WireFields = p_members.Fields;
    }
}

struct ListValue {
    std::vector<TypeMembers::Value>& Values;
    void operator()(const char* p_name, auto p_value) const {
        Values.push_back({p_name, static_cast<int64_t>(p_value)});
    }
};
template <class T>
void ListValues(TypeMembers& p_members) {
    if constexpr (requires { VisitValues(static_cast<const T*>(nullptr), IgnoreFields()); })
        VisitValues(static_cast<const T*>(nullptr), ListValue{p_members.Values});
}

/// A container of one kind of element, or a value that may be absent.
template <class TContainer>
struct Contents {
    static void Visit(const void* p_container, const TypeInfo::Visitor& p_visitor) {
        const auto& container = *static_cast<const TContainer*>(p_container);
        if constexpr (requires { typename TContainer::mapped_type; }) {
            for (const auto& [key, value] : container) p_visitor.Visit(p_visitor.Context, &key, &value);
        } else if constexpr (requires { container.begin(); }) {
            for (const auto& value : container) p_visitor.Visit(p_visitor.Context, nullptr, &value);
        } else {
            if (container) p_visitor.Visit(p_visitor.Context, nullptr, &*container);
        }
    }
    static void Clear(void* p_container) {
        auto& container = *static_cast<TContainer*>(p_container);
        if constexpr (requires { container.clear(); })
            container.clear();
        else
            container = {};
    }
    static void Insert(void* p_container, size_t p_index, const TypeInfo::Filler& p_filler) {
        auto& container = *static_cast<TContainer*>(p_container);
        if constexpr (requires { typename TContainer::mapped_type; }) {
            typename TContainer::key_type key{};
            typename TContainer::mapped_type value{};
            p_filler.Fill(p_filler.Context, &key, &value);
            container.insert_or_assign(std::move(key), std::move(value));
        } else if constexpr (requires { container.fill({}); }) {
            if (p_index < container.size()) p_filler.Fill(p_filler.Context, nullptr, &container[p_index]);
        } else if constexpr (requires { typename TContainer::element_type; }) {
            auto value = std::make_shared<std::remove_const_t<typename TContainer::element_type>>();
            p_filler.Fill(p_filler.Context, nullptr, value.get());
            container = std::move(value);
        } else {
            typename TContainer::value_type value{};
            p_filler.Fill(p_filler.Context, nullptr, &value);
            if constexpr (requires { container.emplace(std::move(value)); })
                container.emplace(std::move(value));
            else if constexpr (requires { container.Add(std::move(value)); })
                container.Add(std::move(value));
            else
                container.push_back(std::move(value));
        }
    }
};
template <class TContainer, class T>
constexpr TypeInfo MakeContainerInfo(TypeInfo::EKind p_kind, const TypeInfo* p_key = nullptr) {
    return {.Kind = p_kind,
            .Size = sizeof(TContainer),
            .Element = &INFO<T>,
            .Key = p_key,
            .Visit = Contents<TContainer>::Visit,
            .Clear = Contents<TContainer>::Clear,
            .Insert = Contents<TContainer>::Insert};
}

/// Everything that isn't known here is opaque.
template <class T>
struct InfoOf {
    static constexpr TypeInfo Make() {
        using enum TypeInfo::EKind;
        if constexpr (std::is_same_v<T, bool>)
            return {.Kind = Bool, .Size = 1};
        else if constexpr (std::is_integral_v<T>)
            return {.Kind = Integer, .IsSigned = std::is_signed_v<T>, .Size = sizeof(T)};
        else if constexpr (std::is_floating_point_v<T>)
            return {.Kind = Float, .Size = sizeof(T)};
        else if constexpr (std::is_enum_v<T>)
            return {.Kind = Enumeration,
                    .IsSigned = std::is_signed_v<std::underlying_type_t<T>>,
                    .Size = sizeof(T),
                    .Signature = SignatureOf<T>(),
                    .List = ListValues<T>};
        else if constexpr (Described<T>)
            return {.Kind = Struct, .Size = sizeof(T), .Signature = SignatureOf<T>(), .List = ListFields<T>};
        else
            return {};
    }
};
template <std::derived_from<std::string> T>
struct InfoOf<T> {
    static constexpr TypeInfo Make() { return {.Kind = TypeInfo::EKind::String, .Size = sizeof(std::string)}; }
};
/// An asset as the text by which it is loaded.
template <class TKind>
struct Contents<AssetReferenceTo<TKind>> {
    using Reference = AssetReferenceTo<TKind>;
    static void Visit(const void* p_reference, const TypeInfo::Visitor& p_visitor) {
        const Text key = static_cast<const Reference*>(p_reference)->RuntimeKey();
        if (key) p_visitor.Visit(p_visitor.Context, nullptr, &*key);
    }
    static void Clear(void* p_reference) { *static_cast<Reference*>(p_reference) = {}; }
    static void Insert(void* p_reference, size_t, const TypeInfo::Filler& p_filler) {
        auto& reference = *static_cast<Reference*>(p_reference);
        reference = {.Guid = std::string()};
        p_filler.Fill(p_filler.Context, nullptr, &*reference.Guid);
    }
};
template <class TKind>
struct InfoOf<AssetReferenceTo<TKind>> {
    static constexpr TypeInfo Make() {
        return MakeContainerInfo<AssetReferenceTo<TKind>, std::string>(TypeInfo::EKind::Maybe);
    }
};
template <class T>
struct InfoOf<std::optional<T>> {
    static constexpr TypeInfo Make() { return MakeContainerInfo<std::optional<T>, T>(TypeInfo::EKind::Maybe); }
};
template <class T>
struct InfoOf<std::shared_ptr<T>> {
    static constexpr TypeInfo Make() {
        if constexpr (Described<T> && requires { T(); })
            return MakeContainerInfo<std::shared_ptr<T>, std::remove_const_t<T>>(TypeInfo::EKind::Maybe);
        else
            return {};
    }
};
template <class T, class TAllocator>
struct InfoOf<std::vector<T, TAllocator>> {
    static constexpr TypeInfo Make() { return MakeContainerInfo<std::vector<T, TAllocator>, T>(TypeInfo::EKind::List); }
};
template <class T>
struct InfoOf<Set<T>> {
    static constexpr TypeInfo Make() { return MakeContainerInfo<Set<T>, T>(TypeInfo::EKind::List); }
};
template <class T, size_t COUNT>
struct InfoOf<std::array<T, COUNT>> {
    static constexpr TypeInfo Make() { return MakeContainerInfo<std::array<T, COUNT>, T>(TypeInfo::EKind::List); }
};
template <class TKey, class T>
struct InfoOf<std::map<TKey, T>> {
    static constexpr TypeInfo Make() {
        return MakeContainerInfo<std::map<TKey, T>, T>(TypeInfo::EKind::Map, &INFO<TKey>);
    }
};
template <class T>
constexpr TypeInfo MakeInfo() {
    return InfoOf<T>::Make();
}

}

/// The description of a type.
template <class T>
constexpr const TypeInfo& InfoOf() {
    return Detail::INFO<T>;
}

}
