/*
 * Turns the component lists and the list of network keys into constant arrays at compile time, and
 * into tables for look-ups at run time. A static check first compares each component's number with
 * its place in its list. The first call of an accessor then builds one constant object, which
 * splits the components by context and makes the full class names. The accessors hand out views
 * and pointers into that object, so callers own nothing.
 */
#include "ecs/catalogue/Catalogue.h"

#include <deque>
#include <stdexcept>
#include <string>
#include <unordered_map>
#include <vector>

namespace Drovix {

namespace {

struct Line {
    std::string_view Context;
    std::string_view Namespace;
    std::string_view Name;
    EComponentKind Kind;
    bool IsUnique;
    int Number;
};

// Two steps are needed because # doesn't expand its argument: TEXT_OF(CONTEXT_NAME) alone would
// give "CONTEXT_NAME" instead of "Game".
#define TEXT_OF(NAME) #NAME
#define TEXT(NAME) TEXT_OF(NAME)
// __LINE__ counts in the list that is being read, so its first line gives 0 and its third gives 2.
#define LINE(NAMESPACE, NAME, KIND, UNIQUE) \
    {TEXT(CONTEXT_NAME), NAMESPACE, NAME, EComponentKind::KIND, UNIQUE, __LINE__ - 1},
#define DATA(NAMESPACE, NAME) LINE(#NAMESPACE, #NAME, Data, false)
#define FLAG(NAMESPACE, NAME) LINE(#NAMESPACE, #NAME, Flag, false)
#define UNIQUE_DATA(NAMESPACE, NAME) LINE(#NAMESPACE, #NAME, Data, true)
#define UNIQUE_FLAG(NAMESPACE, NAME) LINE(#NAMESPACE, #NAME, Flag, true)
#define LISTENERS(NAMESPACE, NAME, EVENT) LINE("", #EVENT "ListenerComponent", Listeners, false)
#define REMOVED_LISTENERS LISTENERS
constexpr Line LINES[] = {
#include "ecs/catalogue/AllLists.h"
};

// The count starts again at each new context. With a blank second line, the next component would
// have number 2 where 1 is expected, and a row's place would no longer be its number.
constexpr bool HaveNoGaps() {
    int expected = 0;
    for (size_t i = 0; i < std::size(LINES); ++i, ++expected) {
        if (i > 0 && LINES[i].Context != LINES[i - 1].Context) expected = 0;
        if (LINES[i].Number != expected) return false;
    }
    return true;
}
static_assert(HaveNoGaps(), "a list holds one component a line: no blank lines, no comments");

struct KeyLine {
    uint16_t Key;
    std::string_view Namespace;
    std::string_view Name;
    ESync Sync;
    uint8_t SentBy = Senders::Nobody;
};
constexpr uint8_t Client = Senders::Client, Relay = Senders::Relay, Server = Senders::Server;
#define INPUT(KEY, NAMESPACE, NAME, SENDERS) {KEY, #NAMESPACE, #NAME, ESync::Public, SENDERS},
#define PUBLIC(KEY, NAMESPACE, NAME) {KEY, #NAMESPACE, #NAME, ESync::Public},
#define PRIVATE(KEY, NAMESPACE, NAME) {KEY, #NAMESPACE, #NAME, ESync::Private},
constexpr KeyLine KEY_LINES[] = {
#include "ecs/catalogue/lists/DataKeys.inc"
};

// Names as the whole system writes them: "Drovix.Transforms.Position".
std::string FullName(std::string_view p_namespace, std::string_view p_name) {
    std::string name(p_namespace);
    for (size_t colons; (colons = name.find("::")) != std::string::npos;) name.replace(colons, 2, ".");
    return name.empty() ? std::string(p_name) : name + "." + std::string(p_name);
}

struct Catalogue {
    std::deque<std::string> Texts;  // a deque: the rows refer to them
    std::vector<ComponentRow> Rows;
    std::vector<std::string_view> Names, Classes;
    std::vector<ContextTable> Tables;
    std::vector<DataKey> Keys;
    std::unordered_map<std::string_view, const DataKey*> KeyByClass;

    Catalogue() {
        for (const Line& line : LINES) {
            constexpr std::string_view SUFFIX = "Component";
            const std::string_view name =
                line.Name.ends_with(SUFFIX) ? line.Name.substr(0, line.Name.size() - SUFFIX.size()) : line.Name;
            const std::string& type = Texts.emplace_back(FullName(line.Namespace, line.Name));
            Rows.push_back({name, type, line.Kind, line.IsUnique});
            Names.push_back(name);
            Classes.push_back(type);
        }
        // Rows and LINES run in parallel, so one index serves both. The views are taken after the
        // last push_back, which could otherwise move the memory under them. The lines of a context
        // must stand together, or it would get two tables.
        for (size_t first = 0, end = 0; first < Rows.size(); first = end) {
            while (end < Rows.size() && LINES[end].Context == LINES[first].Context) ++end;
            const size_t count = end - first;
            const std::string_view context = LINES[first].Context;
            Tables.push_back(
                {context, {&Rows[first], count}, {context, {&Names[first], count}, {&Classes[first], count}}});
        }
        for (const KeyLine& line : KEY_LINES)
            Keys.push_back({line.Key, Texts.emplace_back(FullName(line.Namespace, line.Name)), line.Sync, line.SentBy});
        // The map points into Keys, so it is filled once Keys has stopped growing. If a class
        // occurs twice, the first key stays.
        for (const DataKey& key : Keys) KeyByClass.emplace(key.Class, &key);
    }
};

const Catalogue& TheCatalogue() {
    static const Catalogue CATALOGUE;
    return CATALOGUE;
}

}

std::span<const ContextTable> AllTables() { return TheCatalogue().Tables; }

const ContextTable& TableNamed(std::string_view p_context) {
    for (const ContextTable& table : AllTables())
        if (table.Info.Name == p_context) return table;
    throw std::logic_error("No component table is named " + std::string(p_context));
}

std::span<const DataKey> AllDataKeys() { return TheCatalogue().Keys; }

const DataKey* FindDataKey(std::string_view p_class) {
    const auto& keys = TheCatalogue().KeyByClass;
    const auto found = keys.find(p_class);
    return found == keys.end() ? nullptr : found->second;
}

}
