// The type table's entry for one type. Include core/types/TypeTable.h.
#pragma once
#include <functional>
#include <string>
#include <string_view>

#include "core/types/InputContract.h"
#include "core/types/TypeInfo.h"
#include "core/types/WatchedPlace.h"
#include "core/types/Wire.h"
#include "ecs/Component.h"
#include "ecs/ComponentRow.h"
#include "engine/Equality.h"

namespace Drovix {

class Contexts;
class Entity;

/// How a type is sent: by itself, or as a member of others.
enum class EWireKind : uint8_t { None, Component, Struct, Class };

/// The functions that are compiled for each type.
struct TypeActions {
    struct Codec {
        void (*Write)(MessagePackWriter& p_writer, const AnyComponent& p_value);
        AnyComponent (*Read)(MessagePackReader& p_reader);
    };
    const TypeInfo& Info;
    const ComponentType& Instance;
    AnyComponent (*Make)(bool p_isCleared);
    const void* (*ValueOf)(const AnyComponent& p_component);
    bool (*Equal)(const AnyComponent& p_left, const AnyComponent& p_right);
    Codec InInput, InSnapshot;
    AnyComponent (*ForWatchers)(const AnyComponent& p_value);  ///< null when all clients get the same value
    EWireKind WireKind;
    ComponentRow Row;
    InputContract Input;
    EWatchedPlace Place;
    bool IsFlag;
};

/// A type, for code that knows only its number or its name. Any value of any declared type can be held as an
/// AnyComponent, also one that no context knows as a component.
class TypeRecord {
public:
    TypeRecord(const TypeActions& p_actions);

    std::string_view Class;  ///< "Drovix.Combat.Damages.Alive"
    std::string_view Name;   ///< "Alive"
    uint16_t Key;            ///< NO_DATA_KEY for a type that has none
    EWireKind WireKind;
    const ComponentRow& Row;     ///< the type's COMPONENT row
    const InputContract& Input;  ///< from Nobody: it is no input
    EWatchedPlace Place;         ///< what its WATCHED_PLACE says
    bool IsFlag;                 ///< the type has no fields
    const TypeInfo& Info;

    Engine::MemoryPool& Pool() const { return m_actions.Instance.Pool; }

    /// A value as its initialisers make it.
    AnyComponent New() const { return m_actions.Make(false); }
    /// The value that a decoder starts from; nearly always all zero.
    AnyComponent Cleared() const { return m_actions.Make(true); }

    bool Is(const AnyComponent& p_component) const { return p_component.Type() == &m_actions.Instance; }
    /// The value itself, for code that reads it through Info.
    const void* ValueOf(const AnyComponent& p_component) const { return m_actions.ValueOf(p_component); }
    /// Both are of this type.
    bool Equal(const AnyComponent& p_left, const AnyComponent& p_right) const {
        return m_actions.Equal(p_left, p_right);
    }

    /// The value for clients that only watch the entity. A component decides this with a function ForWatchers behind
    /// its row. For all other components the result is empty.
    AnyComponent ForWatchers(const AnyComponent& p_component) const {
        return m_actions.ForWatchers ? m_actions.ForWatchers(p_component) : AnyComponent();
    }

    std::string ToJson(const AnyComponent& p_component) const;
    /// Members that the text lacks are as in a new value. A text that doesn't fit throws a JsonError.
    AnyComponent FromJson(std::string_view p_json) const;

    /// False also for a type that has a data key but holds something that can't be sent. Each role makes its own value
    /// of it.
    bool Travels() const;
    /// An empty value is written as nil. A type that isn't sent can't be written, and is skipped when it is read.
    template <EForm FORM>
    void Write(MessagePackWriter& p_writer, const AnyComponent& p_component) const {
        CodecOf<FORM>().Write(p_writer, p_component);
    }
    /// Returns an empty value for nil, and when the reader failed.
    template <EForm FORM>
    AnyComponent Read(MessagePackReader& p_reader) const {
        return CodecOf<FORM>().Read(p_reader);
    }

    /// Releases what the value owns. It is called on the main thread when the value has left an entity. Most types have
    /// none.
    std::function<void(const AnyComponent& p_value, Contexts& p_role, Entity& p_entity)> OnLeaving;

private:
    friend class TypeTable;
    template <EForm FORM>
    const TypeActions::Codec& CodecOf() const {
        return FORM == EForm::Input ? m_actions.InInput : m_actions.InSnapshot;
    }

    const TypeActions& m_actions;
};

namespace Detail {

template <class T>
T ClearedValue() {
    if constexpr (requires { T::Cleared(); })
        return T::Cleared();
    else
        return T();
}

[[noreturn]] void RaiseOtherType(const TypeInfo& p_expected);
void RefuseToWrite(MessagePackWriter& p_writer, const AnyComponent& p_component);
AnyComponent SkipComponent(MessagePackReader& p_reader);

template <EForm FORM, class T>
void WriteComponent(MessagePackWriter& p_writer, const AnyComponent& p_component) {
    if (!p_component) return p_writer.Nil();
    if (!p_component.Is<T>()) RaiseOtherType(INFO<T>);
    Write<FORM>(p_writer, p_component.As<T>());
}
template <EForm FORM, class T>
AnyComponent ReadComponent(MessagePackReader& p_reader) {
    if (p_reader.TryNil()) return {};
    Shared<T> made = MakeComponent<T>(ClearedValue<T>());
    if constexpr (std::is_empty_v<T> && !WithOwnForm<FORM, T>)
        p_reader.Skip();
    else
        Read<FORM>(p_reader, const_cast<T&>(*made));  // constant once others can see it
    return p_reader.Failed() ? AnyComponent() : std::move(made);
}

template <class T>
consteval EWireKind WireKindOf() {
    constexpr const T* TYPE = nullptr;
    if (requires { IsWireStruct(TYPE); }) return EWireKind::Struct;
    if (requires { IsWireClass(TYPE); }) return EWireKind::Class;
    return DATA_KEY<T> != NO_DATA_KEY ? EWireKind::Component : EWireKind::None;
}

template <EForm FORM, class T>
constexpr TypeActions::Codec MakeCodec() {
    // Nearly all types look the same in both forms: one pair of functions serves.
    constexpr bool HAS_TWO = WithOwnForm<EForm::Input, T> || WithOwnForm<EForm::Snapshot, T>;
    constexpr EForm CODE = HAS_TWO ? FORM : EForm::Input;
    if constexpr (WireKindOf<T>() != EWireKind::None) {
        if constexpr (HAS_TWO || Wire::CountMembers<T>().Staying == 0)
            return {WriteComponent<CODE, T>, ReadComponent<CODE, T>};
    }
    return {RefuseToWrite, SkipComponent};
}

template <class T>
AnyComponent Make(bool p_isCleared) {
    return MakeComponent<T>(p_isCleared ? ClearedValue<T>() : T());
}
template <class T>
const void* ValueOf(const AnyComponent& p_component) {
    return &p_component.As<T>();
}
template <class T>
bool Equal(const AnyComponent& p_left, const AnyComponent& p_right) {
    return AreEqual(p_left.As<T>(), p_right.As<T>());
}

template <class T>
constexpr auto WatchersGetter() -> AnyComponent (*)(const AnyComponent&) {
    if constexpr (requires(const T& p_value) { ForWatchers(p_value); })
        return
            [](const AnyComponent& p_value) -> AnyComponent { return MakeComponent<T>(ForWatchers(p_value.As<T>())); };
    else
        return nullptr;
}

template <class T>
inline constexpr TypeActions ACTIONS = {
    .Info = INFO<T>,
    .Instance = TYPE<T>,
    .Make = Make<T>,
    .ValueOf = ValueOf<T>,
    .Equal = Equal<T>,
    .InInput = MakeCodec<EForm::Input, T>(),
    .InSnapshot = MakeCodec<EForm::Snapshot, T>(),
    .ForWatchers = WatchersGetter<T>(),
    .WireKind = WireKindOf<T>(),
    .Row = ROW<T>,
    .Input = ReadContract<T>(),
    .Place = ReadPlace<T>(),
    .IsFlag = std::is_empty_v<T>,
};

}

}
