/*
 * Exchanges the shared components of a World entity as one JSON object. Reading is a merge in
 * three steps: read the whole text, put what it lists, then remove the shared components that it
 * doesn't. The mask p_components narrows both the puts and the removals.
 */
#include "replication/json/SharedStateJson.h"

#include "core/base/JDebug.h"
#include "ecs/Entity.h"
#include "replication/json/ComponentJson.h"

namespace Drovix::Serialization::Json {

std::string WorldEntityFormatter::Serialize(const WorldEntity& p_entity) {
    const ContextTypes& types = AllTypes().Of("World");
    std::string text = "{";
    for (const ComponentNumber number : types.SharedStateComps)
        if (p_entity.Has(number)) WriteComponent(*types[number], p_entity.Get(number), text, {});
    return text + "}";
}

void WorldEntityFormatter::Deserialize(std::string_view p_json, WorldEntity& p_target, uint64_t p_components) {
    const ContextTypes& types = AllTypes().Of("World");
    const Document document = Parse(p_json);
    if (!document.is_object()) throw JsonError("a world entity must be an object");

    std::vector<std::pair<ComponentNumber, AnyComponent>> listed;
    for (const auto& [name, value] : document.items()) {
        if (const TypeRecord* type = types.Find(name))
            listed.emplace_back(types.NumberOf(name), ReadComponent(*type, value));
        else
            JDebug::LogError("Unkown component with name: " + name);
    }
    // Bit n stands for number n: with p_components 5, numbers 0 and 2 are applied and 1 stays as
    // it is.
    const auto isLeftOut = [&](ComponentNumber p_number) { return !(p_components >> p_number & 1); };
    std::erase_if(listed, [&](const auto& p_component) { return isLeftOut(p_component.first); });
    // Starts with the shared components and shrinks to those that the target has, the mask allows
    // and the text doesn't list.
    std::vector<ComponentNumber> removed = types.SharedStateComps;
    std::erase_if(removed, [&](ComponentNumber p_number) { return !p_target.Has(p_number) || isLeftOut(p_number); });
    for (auto& [number, component] : listed) {
        p_target.Put(number, std::move(component));
        std::erase(removed, number);
    }
    // Has is asked again in case an earlier Put or Remove has already taken this one away.
    for (const ComponentNumber number : removed)
        if (p_target.Has(number)) p_target.Remove(number);
}

}
