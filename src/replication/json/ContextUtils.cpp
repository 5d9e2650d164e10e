/*
 * Writes whole contexts as indented JSON, and creates entities from such a text or from a detached
 * copy. Writing builds compact text first and indents it in one go at the end. Reading is split
 * into ReadEntity, which makes components without touching the context, and Create, which puts
 * them on a new entity. Entities already in the context are neither looked up nor removed.
 */
#include "replication/json/ContextUtils.h"

#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "ecs/ContextOf.h"
#include "engine/Log.h"
#include "replication/json/ComponentJson.h"

namespace Drovix::Serialization::ContextUtils {

/// Formats a text without white space: two spaces for each level, one member in a line.
static std::string Indented(std::string_view p_json) {
    std::string text;
    size_t depth = 0;
    bool isInString = false;
    for (size_t i = 0; i < p_json.size(); ++i) {
        const char letter = p_json[i];
        if (isInString || letter == '"') {
            text += letter;
            // An escaped letter is copied along with its backslash, so that the inner quote in
            // "a\"b" doesn't end the string.
            if (letter == '\\') text += p_json[++i];
            if (letter == '"') isInString = !isInString;
            continue;
        }
        const bool opens = letter == '{' || letter == '[';
        // Empty pairs stay on one line: i moves past the opening bracket here and past the closing
        // one in the loop.
        if (opens && (p_json[i + 1] == '}' || p_json[i + 1] == ']')) {
            text.append(p_json.substr(i++, 2));
            continue;
        }
        // The level drops before the indent is written, so a closing bracket lines up with the
        // line that opened it: {"a":1} becomes three lines, with two spaces before "a".
        if (letter == '}' || letter == ']') text.append("\n").append(2 * --depth, ' ');
        text += letter;
        if (opens) ++depth;
        if (opens || letter == ',') text.append("\n").append(2 * depth, ' ');
        if (letter == ':') text += ' ';
    }
    return text;
}

// Picks what Compact writes. An empty result makes the entity "{}", which the Serialize for
// contexts leaves out.
static Engine::PooledVector<ComponentNumber> WrittenOf(const Entity& p_entity, const ContextTypes& p_types,
                                                       bool p_fullDump) {
    auto numbers = p_entity.Numbers();
    // Lists of listeners have no record: they only mean something in this process.
    std::erase_if(numbers, [&](ComponentNumber p_number) {
        return !p_types[p_number] || !(p_fullDump || p_types.IsBackup(p_number));
    });
    if (p_fullDump || numbers.empty()) return numbers;
    // With just an id left there would be nothing to restore, so such an entity counts as empty,
    // like one with ExcludeFromBackup.
    const bool isOnlyId = numbers.size() == 1 && numbers[0] == NUMBER<In::Game, Id>;
    if (isOnlyId || p_entity.Has(NUMBER<In::Game, ExcludeFromBackup>)) numbers.clear();
    return numbers;
}

static std::string Compact(const Entity& p_entity, bool p_fullDump) {
    const ContextTypes& types = AllTypes().Of(p_entity.Owner().Info().Name);
    int zeroed = 0;  // write bad numbers as 0: a dump is needed most when something is wrong
    std::string text = "{";
    for (const ComponentNumber number : WrittenOf(p_entity, types, p_fullDump))
        Json::WriteComponent(*types[number], p_entity.Get(number), text, {.IsLegacy = true, .ZeroedNumbers = &zeroed});
    return text + "}";
}

std::string Serialize(const Entity& p_entity, bool p_fullDump) { return Indented(Compact(p_entity, p_fullDump)); }

std::string Serialize(const Context& p_context, bool p_fullDump) {
    std::string text = R"({"Entities":[)";
    for (const Entity* entity : p_context.Entities())
        if (const std::string one = Compact(*entity, p_fullDump); one != "{}")
            text.append(text.back() == '[' ? "" : ",").append(one);
    return Indented(text + "]}");
}

using Components = std::vector<std::pair<const TypeRecord*, AnyComponent>>;

/// With a list p_misfits, what doesn't fit is no error but goes there.
static Components ReadEntity(const Json::Document& p_entity, std::string_view p_context,
                             std::vector<std::string>* p_misfits = nullptr) {
    Components components;
    for (const auto& [name, value] : p_entity.items()) {
        const TypeRecord* type = AllTypes().FindNamed(name, p_context);
        // Short forms may be numbers or strings, others must be objects. Without p_misfits a wrong
        // member is dropped silently here, while a value that can't be read still throws below.
        if (!type || !(value.is_object() || Json::HasShortForm(*type))) {
            if (p_misfits) p_misfits->push_back(name + (type ? ": is no object" : ": is no component any more"));
            continue;
        }
        try {
            components.emplace_back(type, Json::ReadComponent(*type, value, p_misfits));
        } catch (const JsonError& error) {
            if (!p_misfits) throw;
            p_misfits->emplace_back(error.what());
        }
    }
    return components;
}

static void Create(Context& p_context, const Components& p_components) {
    const ContextTypes& types = AllTypes().Of(p_context.Info().Name);
    Entity& entity = p_context.CreateEntity();
    for (const auto& [type, component] : p_components) {
        // NumberOf goes by name in this context's table, so a record that the table doesn't hold
        // under that name must not reach it.
        if (types.Find(type->Name) != type) {
            JDebug::LogWarning(std::string(type->Name) + " not found in context info");
            continue;
        }
        try {
            // A failing Put costs one component: the entity keeps those before it and still gets
            // those after it.
            entity.Put(types.NumberOf(type->Name), component);
        } catch (...) {
            JDebug::LogError("Error on replacing component " + std::string(type->Class) + " for entity " +
                             entity.ToText() + ": " + Engine::TextOf(std::current_exception()));
        }
    }
}

void Deserialize(Context& p_context, std::string_view p_json) {
    // Filled completely before the first Create, which is what leaves the context unchanged when a
    // later entity can't be read.
    std::vector<Components> entities;
    for (const Json::Document& entity : Json::ParseEntities(p_json))
        if (entity.is_object()) entities.push_back(ReadEntity(entity, p_context.Info().Name));
    for (const Components& components : entities) Create(p_context, components);
}

Misfits DeserializeWhatFits(Context& p_context, std::string_view p_json) {
    Misfits misfits;
    for (const Json::Document& entity : Json::ParseEntities(p_json)) {
        if (!entity.is_object()) continue;
        std::vector<std::string> ofEntity;
        // Each entity can be created as soon as it is read, because ReadEntity collects a
        // JsonError instead of passing it on once it has a list.
        Create(p_context, ReadEntity(entity, p_context.Info().Name, &ofEntity));
        // Equal messages share one key: if entities 12 and 15 both have an unknown Foo, "Foo: is
        // no component any more" leads to 12 and 15.
        for (const std::string& misfit : ofEntity)
            misfits[misfit].push_back(entity.contains("Id") ? entity["Id"].dump() : "?");
    }
    return misfits;
}

void ApplySerializableContext(GameContext& p_game, const SerializableContext& p_copy) {
    for (const auto& copy : p_copy.Entities) {
        GameEntity& entity = p_game.CreateEntity();
        // Copies read from a backup don't list the id among their components, so it is set on its
        // own.
        entity.Replace<Id>({copy->Id});
        for (const SerializableComponent& component : copy->Components)
            if (component.Value) entity.Put(component.Number, component.Value);
    }
}

}
