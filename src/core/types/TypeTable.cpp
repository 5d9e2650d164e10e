/*
 * Builds the run-time index of declared types and answers lookups in it. AddOne stores a record,
 * indexes it by class, instance and data key, then passes it to each context in which its row has
 * a number. There, Take claims the number, and AddListeners claims further ones for the listener
 * lists and enters their events. Contexts and indexes share pointers to the same records. All
 * adding must come before the first Info call on a context, because Take throws afterwards.
 */
#include "core/types/TypeTable.h"

#include <algorithm>
#include <cctype>
#include <stdexcept>

#include "core/types/Json.h"

namespace Drovix {

namespace Detail {
// WriteComponent calls this before it reads the value as T, so a mismatch ends in an exception and
// nothing is written.
void RaiseOtherType(const TypeInfo& p_expected) {
    throw std::logic_error("A component of another type was given where a " + p_expected.Members().Class +
                           " is written");
}

// Stands in the codec of a type that can't be sent. Travels recognises such a type by this
// function's address.
void RefuseToWrite(MessagePackWriter&, const AnyComponent&) {
    throw std::logic_error("A component was to be written whose type doesn't travel; ask Travels first");
}

// Consumes the one value at the reader's position, so that whatever follows it can still be read.
AnyComponent SkipComponent(MessagePackReader& p_reader) {
    p_reader.Skip();
    return {};
}
}

// Reads from the parameter throughout, since m_actions is declared last and so is initialised
// last. Row, Input and Info stay references into the actions, which must therefore outlive the
// record; ACTIONS has static storage.
TypeRecord::TypeRecord(const TypeActions& p_actions)
    : Class(p_actions.Info.Members().Class),
      Name(p_actions.Info.Members().Name),
      Key(p_actions.Row.Key),
      WireKind(p_actions.WireKind),
      Row(p_actions.Row),
      Input(p_actions.Input),
      Place(p_actions.Place),
      IsFlag(p_actions.IsFlag),
      Info(p_actions.Info),
      m_actions(p_actions) {}

// Checking the input form is enough: MakeCodec refuses a type either in both forms or in neither.
bool TypeRecord::Travels() const { return m_actions.InInput.Write != Detail::RefuseToWrite; }

std::string TypeRecord::ToJson(const AnyComponent& p_component) const {
    if (!p_component) return "null";
    std::string text;
    WriteJson(Info, m_actions.ValueOf(p_component), text);
    return text;
}

AnyComponent TypeRecord::FromJson(std::string_view p_json) const {
    AnyComponent made = New();
    // Writing through the const pointer is possible because nobody else holds the new value yet.
    // If the text doesn't fit, the exception discards the half-filled value.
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

// The table is constructed on the first call, so start-up code may call this from anywhere without
// depending on the order of static initialisation.
TypeTable& AllTypes() {
    static TypeTable TABLE;
    return TABLE;
}

ContextInfo ContextTypes::Info() const {
    // The flag is mutable because handing out the information closes the context even though this
    // method is const.
    m_isInUse = true;
    return {m_context, m_names, m_classes, m_events};
}

// Claims a number for a component or a list of listeners. It leaves the record null; only Add sets
// that, which is why operator[] gives null for listeners.
void ContextTypes::Take(ComponentNumber p_number, std::string_view p_name, std::string_view p_class) {
    if (m_isInUse) throw std::logic_error(std::string(p_class) + " comes too late: its context exists already");
    // Numbers may come in any order and leave gaps: 5 as the first one makes six entries, of which
    // 0 to 4 stay unnamed and without a record.
    if (p_number >= Count()) {
        m_records.resize(p_number + 1);
        m_names.resize(p_number + 1);
        m_classes.resize(p_number + 1);
    }
    // An empty name marks a free number.
    if (!m_names[p_number].empty())
        throw std::logic_error(std::string(p_class) + " and " + std::string(m_classes[p_number]) +
                               " both have number " + std::to_string(p_number) + " in " + std::string(m_context) +
                               ": `inspect catalogue --free` tells the next free one");
    m_names[p_number] = p_name;
    m_classes[p_number] = p_class;
}

/// "AudioSettings" for the class AudioSettingsComponent.
static std::string_view WithoutSuffix(std::string_view p_name) {
    constexpr std::string_view SUFFIX = "Component";
    if (p_name.ends_with(SUFFIX)) p_name.remove_suffix(SUFFIX.size());
    return p_name;
}

void ContextTypes::Add(const TypeRecord& p_type, const ComponentNumbers& p_numbers, bool p_isInSeveral) {
    const ComponentNumber number = p_numbers.Number;
    Take(number, WithoutSuffix(p_type.Name), p_type.Class);
    m_records[number] = &p_type;
    // Lookups use the full name, with its suffix, while m_names holds the shortened one. This
    // entry must exist before AddListeners, which looks the number up again.
    m_numbers.emplace(p_type.Name, number);
    const auto mark = [number](std::vector<ComponentNumber>& p_marked) {
        // Inserting at the upper bound keeps the list ascending, as the binary searches in IsSync
        // and its siblings require.
        p_marked.insert(std::ranges::upper_bound(p_marked, number), number);
    };
    if (p_type.Key != NO_DATA_KEY && IsReplicated()) {
        mark(SyncComps);
        mark(p_type.Row.ForRelays ? PrivateComps : PublicComps);
    }
    if (p_type.Row.InBackup && m_context == "Game") mark(BackupComps);
    if (p_type.Row.IsShared && m_context == "World") mark(SharedStateComps);
    if (p_numbers.Changed != NO_NUMBER) AddListeners(p_type, p_numbers.Changed, false, p_isInSeveral);
    if (p_numbers.Removed != NO_NUMBER) AddListeners(p_type, p_numbers.Removed, true, p_isInSeveral);
}

void ContextTypes::AddListeners(const TypeRecord& p_type, ComponentNumber p_listeners, bool p_isRemoval,
                                bool p_isInSeveral) {
    // Alive gives "AliveListener" and "AliveRemovedListener". If the type is in several contexts,
    // the context leads, as in "GameAliveListener", so the names differ between them.
    const std::string event = (p_isInSeveral ? std::string(m_context) : std::string()) +
                              std::string(WithoutSuffix(p_type.Name)) + (p_isRemoval ? "Removed" : "");
    const std::string& name = m_texts.emplace_back(event + "Listener");
    // Take keeps only views of both texts. They stay valid because growing a deque at its end
    // moves no element.
    Take(p_listeners, name, m_texts.emplace_back(name + "Component"));

    // Delivered in the order of the components' names; of one component the removal comes last.
    const auto key = [this](const EventRow& p_event) {
        std::string text(m_names[p_event.Component]);
        std::ranges::transform(text, text.begin(), [](unsigned char p_letter) { return std::tolower(p_letter); });
        // False sorts before true, which puts the removal after the change when the names are
        // equal.
        return std::pair(text, p_event.IsRemoval);
    };
    const EventRow row{m_numbers.at(p_type.Name), p_listeners, p_isRemoval};
    m_events.insert(std::ranges::upper_bound(m_events, key(row), {}, key), row);
}

static constexpr std::pair<std::string_view, ComponentNumbers ComponentRow::*> CONTEXTS[] = {
    {"Analytics", &ComponentRow::Analytics},
    {"Cards", &ComponentRow::Cards},
    {"Commands", &ComponentRow::Commands},
    {"Config", &ComponentRow::Config},
    {"DB", &ComponentRow::DB},
    {"DBIO", &ComponentRow::DBIO},
    {"Game", &ComponentRow::Game},
    {"Modifiers", &ComponentRow::Modifiers},
    {"Network", &ComponentRow::Network},
    {"UI", &ComponentRow::UI},
    {"World", &ComponentRow::World},
};

TypeTable::TypeTable() {
    // The same order as CONTEXTS, so AddOne can use one index for both.
    for (const auto& [name, numbers] : CONTEXTS) m_contexts.emplace_back(name);
}

void TypeTable::AddOne(const TypeActions& p_actions) {
    TypeRecord& record = m_records.emplace_back(p_actions);
    if (!m_byClass.emplace(record.Class, &record).second)
        throw std::logic_error("The type " + std::string(record.Class) + " was added twice");
    m_byType.emplace(&p_actions.Instance, &record);
    if (record.Key != NO_DATA_KEY) {
        // A first key of 162 makes 163 slots; those without a type hold null, which FindKey
        // returns.
        if (record.Key >= KeyCount()) m_byKey.resize(record.Key + 1);
        if (const TypeRecord* other = std::exchange(m_byKey[record.Key], &record))
            throw std::logic_error(std::string(record.Class) + " and " + std::string(other->Class) +
                                   " both have the key " + std::to_string(record.Key) +
                                   ": `inspect catalogue --free` tells the next free one");
    }

    const auto isIn = [&](const auto& p_context) { return (record.Row.*p_context.second).Number != NO_NUMBER; };
    // Counted before any context takes the type, because the listener names depend on it.
    const bool isInSeveral = std::ranges::count_if(CONTEXTS, isIn) > 1;
    for (size_t i = 0; i < std::size(CONTEXTS); ++i)
        if (isIn(CONTEXTS[i])) m_contexts[i].Add(record, record.Row.*CONTEXTS[i].second, isInSeveral);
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

// An unknown context throws, even if another context has the name. Among all types, the one added
// first wins. Former names come last, so a current name takes precedence over them.
const TypeRecord* TypeTable::FindNamed(std::string_view p_name, std::string_view p_context) const {
    if (const TypeRecord* own = Of(p_context).Find(p_name)) return own;
    const auto found = std::ranges::find(m_records, p_name, &TypeRecord::Name);
    if (found != m_records.end()) return &*found;
    const auto former = m_formerNames.find(p_name);
    return former == m_formerNames.end() ? nullptr : former->second;
}

const TypeRecord& TypeTable::Known(const ComponentType& p_type) const {
    const auto found = m_byType.find(&p_type);
    if (found == m_byType.end()) throw std::logic_error("A type was asked for that no folder has added to the table");
    return *found->second;
}

}
