// Actions for every type that the program declares, by number or by name: compare it, write it to the wire and to JSON,
// make a new instance. All of it follows from the line FIELDS after the type.
//
//     const TypeRecord& type = *AllTypes().Of("Game")[number];
//     type.Write<EForm::Snapshot>(writer, entity.Get(number));
//
// Wire.h has the wire for code that knows its type, Json.h the JSON, Equality.h the comparison.
#pragma once
#include <algorithm>
#include <deque>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "core/types/TypeRecord.h"
#include "ecs/Context.h"

namespace Drovix {

/// The component types of one context, by number, and which of them are sent, saved or shared.
class ContextTypes {
public:
    explicit ContextTypes(std::string_view p_context) : m_context(p_context) {}

    std::string_view Context() const { return m_context; }
    /// The information from which a context is constructed. After this call, no type can be added.
    ContextInfo Info() const;

    /// Null for a list of listeners, and for a number that no component has.
    const TypeRecord* operator[](ComponentNumber p_number) const { return m_records[p_number]; }
    size_t Count() const { return m_records.size(); }
    /// Finds a component by its simple name, like "Alive". Null when the context has no such component.
    const TypeRecord* Find(std::string_view p_name) const;
    /// NO_NUMBER when the context has no such component.
    ComponentNumber NumberOf(std::string_view p_name) const;

    /// Synchronized: sent to relays, and if public to clients too. Only in Game, Network and Commands.
    bool IsSync(ComponentNumber p_number) const { return std::ranges::binary_search(SyncComps, p_number); }
    bool IsPublicSync(ComponentNumber p_number) const { return std::ranges::binary_search(PublicComps, p_number); }
    bool IsPrivateSync(ComponentNumber p_number) const { return std::ranges::binary_search(PrivateComps, p_number); }
    /// The component is part of a world's backup. Only in Game.
    bool IsBackup(ComponentNumber p_number) const { return std::ranges::binary_search(BackupComps, p_number); }
    /// The servers of a world share the component. Only in World.
    bool IsInSharedState(ComponentNumber p_number) const {
        return std::ranges::binary_search(SharedStateComps, p_number);
    }

    // The numbers of these components, ascending.
    std::vector<ComponentNumber> SyncComps, PublicComps, PrivateComps, BackupComps, SharedStateComps;

private:
    friend class TypeTable;
    void Add(const TypeRecord& p_type, const ComponentNumbers& p_numbers, bool p_isInSeveral);
    void AddListeners(const TypeRecord& p_type, ComponentNumber p_listeners, bool p_isRemoval, bool p_isInSeveral);
    /// Throws when another component has the number.
    void Take(ComponentNumber p_number, std::string_view p_name, std::string_view p_class);
    bool IsReplicated() const { return m_context == "Game" || m_context == "Network" || m_context == "Commands"; }

    std::string_view m_context;
    std::vector<const TypeRecord*> m_records;
    std::unordered_map<std::string_view, ComponentNumber> m_numbers;
    std::vector<std::string_view> m_names, m_classes;  ///< empty for a number that no component has
    std::vector<EventRow> m_events;
    std::deque<std::string> m_texts;  ///< a deque: the names refer to them
    mutable bool m_isInUse = false;
};

/// Filled at start-up, before a role or a worker exists; from then on only read, by any thread.
class TypeTable {
public:
    TypeTable();
    TypeTable(const TypeTable&) = delete;
    TypeTable& operator=(const TypeTable&) = delete;

    /// Each folder adds its types in one function, which the wiring calls: nothing registers itself.
    template <class... T>
    void Add() {
        static_assert((Described<T> && ...), "Behind the struct of a component stands its row FIELDS(Type, ...)");
        static constexpr const TypeActions* ALL[] = {&Detail::ACTIONS<T>...};
        for (const TypeActions* actions : ALL) AddOne(*actions);
    }

    /// Stored worlds and content may still call a renamed component by its former name.
    template <class T>
    void AddFormerName(std::string_view p_name) {
        m_formerNames.emplace(p_name, &Known(Detail::TYPE<T>));
    }

    /// p_release releases what a value of this type owns, after the value has left an entity.
    template <class T>
    void OnLeaving(void (*p_release)(const T& p_value, Contexts& p_role, Entity& p_entity)) {
        Known(Detail::TYPE<T>).OnLeaving = [p_release](const AnyComponent& p_component, Contexts& p_role,
                                                       Entity& p_entity) {
            p_release(p_component.As<T>(), p_role, p_entity);
        };
    }

    /// The contexts in the order of their names.
    const std::deque<ContextTypes>& AllContexts() const { return m_contexts; }
    /// The component types of the context with that name.
    const ContextTypes& Of(std::string_view p_context) const;

    /// These two find a type by its class, such as "Drovix.Combat.Damages.Alive", or by its data key. Null when there
    /// is none.
    const TypeRecord* Find(std::string_view p_class) const;
    const TypeRecord* FindKey(uint16_t p_dataKey) const {
        return p_dataKey < KeyCount() ? m_byKey[p_dataKey] : nullptr;
    }
    size_t KeyCount() const { return m_byKey.size(); }  ///< one more than the highest
    const TypeRecord* TypeOf(const AnyComponent& p_component) const;
    /// Finds a type by its simple name: first among the context's components, then among all types, then by a former
    /// name.
    const TypeRecord* FindNamed(std::string_view p_name, std::string_view p_context) const;
    template <class T>
    const TypeRecord& Of() const {
        return Known(Detail::TYPE<T>);
    }

    const std::deque<TypeRecord>& All() const { return m_records; }

private:
    void AddOne(const TypeActions& p_actions);
    const TypeRecord& Known(const ComponentType& p_type) const;
    TypeRecord& Known(const ComponentType& p_type) {
        return const_cast<TypeRecord&>(std::as_const(*this).Known(p_type));
    }

    std::deque<ContextTypes> m_contexts;
    std::deque<TypeRecord> m_records;  ///< a deque: they refer to each other
    std::unordered_map<std::string_view, TypeRecord*> m_byClass;
    std::unordered_map<const ComponentType*, TypeRecord*> m_byType;
    std::unordered_map<std::string_view, const TypeRecord*> m_formerNames;
    std::vector<const TypeRecord*> m_byKey;
};

/// The table of the program, which the wiring fills.
TypeTable& AllTypes();

}
