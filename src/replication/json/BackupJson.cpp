/*
 * Turns a saved world into JSON and back. One path works on a detached copy, whose entities hold
 * their id apart from their components; the other writes straight from the living entities. Both
 * append to one string through WriteComponent and look at its last character to decide about
 * commas. Reading gives a detached copy again, which ApplySerializableContext can put into a game.
 */
#include "replication/json/BackupJson.h"

#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "ecs/ContextOf.h"
#include "replication/SyncComponents.h"
#include "replication/json/ComponentJson.h"

namespace Drovix::Serialization::Json {

using Networking::Snapshots::SyncComponents;

static constexpr ComponentNumber ID = NUMBER<In::Game, Id>;

static void WriteEntity(const SerializableEntity& p_entity, std::string& p_to) {
    const SyncComponents& game = SyncComponents::OfGame();
    p_to.append(R"({"Id":)").append(std::to_string(p_entity.Id));
    for (const auto& [number, tick, value] : p_entity.Components) {
        // An empty value stands for a component that was removed. The id is skipped because it
        // already opens the object.
        if (!value || number == ID || !game.Backup[number]) continue;
        // The count starts anew for each component, so that the warning can name the one with the
        // bad number.
        int zeroed = 0;
        WriteComponent(*game.Types[number], value, p_to, {.ZeroedNumbers = &zeroed});
        if (zeroed > 0)
            JDebug::LogWarning(std::string(game.Types[number]->Name) + " of entity " + std::to_string(p_entity.Id) +
                               " holds a number that is infinite or none: it is saved as 0");
    }
    p_to += '}';
}

std::string SerializableContextFormatter::Serialize(const SerializableContext& p_context) {
    std::string text = R"({"Entities":[)";
    for (const auto& entity : p_context.Entities) {
        if (text.back() != '[') text += ',';
        WriteEntity(*entity, text);
    }
    return text + "]}";
}

SerializableContext SerializableContextFormatter::Deserialize(std::string_view p_json) {
    const ContextTypes& types = SyncComponents::OfGame().Types;
    SerializableContext context{.Entities = {}, .IncludePrivateComponents = true};
    for (const Document& members : ParseEntities(p_json)) {
        if (!members.contains("Id")) throw JsonError("an entity has no \"Id\"");
        auto entity = std::make_shared<SerializableEntity>();
        entity->Id = ReadComponent(*types[ID], members["Id"]).As<Id>().Value;
        // The id went into the entity itself, so it is not listed again. Unknown names and null
        // values are passed over without a message.
        for (const auto& [name, value] : members.items())
            if (const TypeRecord* type = types.Find(name); type && name != "Id" && !value.is_null())
                entity->Put(types.NumberOf(name), ReadComponent(*type, value), 0);
        context.Entities.push_back(std::move(entity));
    }
    std::ranges::sort(context.Entities, {}, &SerializableEntity::Id);
    return context;
}

std::string GameContextFormatter::Serialize(const GameContext& p_game) {
    const SyncComponents& game = SyncComponents::OfGame();
    std::string text = R"({"Entities":[)";
    for (const Entity* entity : p_game.Entities()) {
        text += text.back() == '[' ? "{" : ",{";
        // An entity with nothing to back up still appears, as {}.
        for (const ComponentNumber number : entity->Numbers())
            if (game.Backup[number]) WriteComponent(*game.Types[number], entity->Get(number), text, {});
        text += '}';
    }
    return text + "]}";
}

}
