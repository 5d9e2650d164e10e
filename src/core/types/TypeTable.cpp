#include "core/types/TypeTable.h"

#include <algorithm>
#include <stdexcept>

#include "core/types/Json.h"

namespace Drovix {

namespace Detail {
void RaiseOtherType(const TypeInfo& p_expected) {
    throw std::logic_error("A component of another type was given where a " + p_expected.Members().Class +
                           " is written");
}

void RefuseToWrite(MessagePackWriter&, const AnyComponent&) {
    throw std::logic_error("A component was to be written whose type doesn't travel; ask Travels first");
}

AnyComponent SkipComponent(MessagePackReader& p_reader) {
    p_reader.Skip();
    return {};
}
}

TypeRecord::TypeRecord(const TypeActions& p_actions)
    : Class(p_actions.Info.Members().Class),
      Name(p_actions.Info.Members().Name),
      Key(p_actions.Key),
      WireKind(p_actions.WireKind),
      IsInBackup(p_actions.IsInBackup),
      IsInSharedState(p_actions.IsInSharedState),
      Info(p_actions.Info),
      m_actions(p_actions) {}

bool TypeRecord::Travels() const { return m_actions.InInput.Write != Detail::RefuseToWrite; }

std::string TypeRecord::ToJson(const AnyComponent& p_component) const {
    if (!p_component) return "null";
    std::string text;
    WriteJson(Info, m_actions.ValueOf(p_component), text);
    return text;
}

AnyComponent TypeRecord::FromJson(std::string_view p_json) const {
    AnyComponent made = New();
    ReadJson(Info, const_cast<void*>(m_actions.ValueOf(made)), p_json);  // constant once others can see it
    return made;
}

const TypeRecord* ContextTypes::Find(std::string_view p_name) const {
    const ComponentNumber number = NumberOf(p_name);
    return number == NO_NUMBER ? nullptr : m_records[number];
}

ComponentNumber ContextTypes::NumberOf(std::string_view p_name) const {
    const auto found = m_numbers.find(p_name);
    return found == m_numbers.end() ? NO_NUMBER : found->second;
}

TypeTable& AllTypes() {
    static TypeTable TABLE;
    return TABLE;
}

TypeTable::TypeTable() : m_byKey(AllDataKeys().back().Key + 1) {
    for (const ContextTable& table : AllTables()) {
        ContextTypes& types = m_contexts.emplace_back();
        types.m_context = table.Name;
        types.m_records.resize(table.Rows.size());
        types.m_isBackup.resize(table.Rows.size());
        types.m_isInSharedState.resize(table.Rows.size());
        const bool isReplicated = table.Name == "Game" || table.Name == "Network" || table.Name == "Commands";
        for (ComponentNumber number = 0; number < table.Rows.size(); ++number) {
            const std::string_view type = table.Rows[number].Class;
            m_places.emplace(type, Place{m_contexts.size() - 1, number});
            types.m_numbers.emplace(type.substr(type.rfind('.') + 1), number);
            const DataKey* key = isReplicated ? FindDataKey(type) : nullptr;
            types.m_sync.push_back(key ? std::optional(key->Sync) : std::nullopt);
            if (!key) continue;
            types.SyncComps.push_back(number);
            (key->Sync == ESync::Public ? types.PublicComps : types.PrivateComps).push_back(number);
        }
    }
}

void TypeTable::AddOne(const TypeActions& p_actions) {
    TypeRecord& record = m_records.emplace_back(p_actions);
    if (!m_byClass.emplace(record.Class, &record).second)
        throw std::logic_error("The type " + std::string(record.Class) + " was added twice");
    m_byType.emplace(&p_actions.Instance, &record);
    if (record.Key != NO_DATA_KEY) m_byKey[record.Key] = &record;

    const auto [first, last] = m_places.equal_range(record.Class);
    for (auto place = first; place != last; ++place) {
        const auto [context, number] = place->second;
        ContextTypes& types = m_contexts[context];
        types.m_records[number] = &record;
        if (record.IsInBackup && types.m_context == "Game") types.Mark(types.m_isBackup, types.BackupComps, number);
        if (record.IsInSharedState && types.m_context == "World")
            types.Mark(types.m_isInSharedState, types.SharedStateComps, number);
    }
}

void ContextTypes::Mark(std::vector<bool>& p_marks, std::vector<ComponentNumber>& p_numbers, ComponentNumber p_number) {
    p_marks[p_number] = true;
    p_numbers.insert(std::ranges::upper_bound(p_numbers, p_number), p_number);
}

const ContextTypes& TypeTable::Of(std::string_view p_context) const {
    const auto found = std::ranges::find(m_contexts, p_context, &ContextTypes::m_context);
    if (found == m_contexts.end()) throw std::logic_error("No context is named " + std::string(p_context));
    return *found;
}

const TypeRecord* TypeTable::Find(std::string_view p_class) const {
    const auto found = m_byClass.find(p_class);
    return found == m_byClass.end() ? nullptr : found->second;
}

const TypeRecord* TypeTable::TypeOf(const AnyComponent& p_component) const {
    const auto found = m_byType.find(p_component.Type());
    return found == m_byType.end() ? nullptr : found->second;
}

const TypeRecord* TypeTable::FindNamed(std::string_view p_name, std::string_view p_context) const {
    if (const TypeRecord* own = Of(p_context).Find(p_name)) return own;
    const auto found = std::ranges::find(m_records, p_name, &TypeRecord::Name);
    return found == m_records.end() ? nullptr : &*found;
}

const TypeRecord& TypeTable::Known(const ComponentType& p_type) const {
    const auto found = m_byType.find(&p_type);
    if (found == m_byType.end()) throw std::logic_error("A type was asked for that no folder has added to the table");
    return *found->second;
}

}
