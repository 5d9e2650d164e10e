/*
 * Lets restored entities follow templates that have changed since the backup. NoteTemplates
 * collects the values of the templates in use while a world runs. After a restart, FollowTemplates
 * reads the same templates from today's catalogues, compares both sets of values, and applies the
 * differences to the entities made from them. Both sets pass through SavedOf, so they hold the
 * same kinds of components and can be compared by number.
 */
#include "gameplay/world/RestoredTemplates.h"

#include <set>

#include "core/assets/AssetContent.h"
#include "core/assets/ComponentNumbers.h"
#include "core/assets/EntityTemplate.h"
#include "core/base/JDebug.h"
#include "core/components/AssetComponents.h"
#include "core/types/TypeTable.h"
#include "gameplay/modifiers/ModifierHelpers.h"

namespace Drovix::Backup {

namespace Json = Serialization::Json;
using Templates::EntityTemplateInstance;

static std::map<ComponentNumber, AnyComponent> SavedOf(std::span<const AnyComponent> p_components) {
    std::map<ComponentNumber, AnyComponent> saved;
    for (const AnyComponent& component : p_components) {
        const ComponentNumber number = Assets::NumberIn("Game", component);
        if (number != NO_NUMBER && AllTypes().Of("Game").IsBackup(number)) saved.emplace(number, component);
    }
    return saved;
}

void NoteTemplates(GameContext& p_game, TemplateValues& p_known) {
    for (const GameEntity& entity : p_game.GetGroup(AllOf<EntityTemplateInstance, Templates::EntityTemplatePrefab>())) {
        const std::string key(View(entity.Get<EntityTemplateInstance>().Id));
        const auto prefab = entity.Get<Templates::EntityTemplatePrefab>().Prefab;
        // Values that are known already stay. A template whose prefab is still null is left out,
        // so a later call can add it.
        if (prefab && !p_known.contains(key)) p_known[key] = SavedOf(prefab->Components());
    }
}

namespace {

struct Change {
    ComponentNumber Number;
    AnyComponent Before, Now;  ///< Now is empty when the template has lost the component
};

/// The changes that the content has made to one template.
using Changes = std::vector<Change>;

}

/// Throws a ContentError. Entities that load the template later log the same error.
static std::map<ComponentNumber, AnyComponent> ReadTemplate(const Assets::CatalogueEntry& p_entry) {
    const Assets::AssetContent content = Assets::ReadAsset(p_entry);
    const auto* read = std::get_if<Assets::EntityTemplateContent>(&content);
    return read ? SavedOf(read->Components) : std::map<ComponentNumber, AnyComponent>();
}

static Changes ChangesBetween(const std::map<ComponentNumber, AnyComponent>& p_before,
                              const std::map<ComponentNumber, AnyComponent>& p_now) {
    const ContextTypes& types = AllTypes().Of("Game");
    Changes changes;
    // Only the former components are walked, so one that is new in today's template yields no
    // change. For example, {1: A, 2: B} against {1: C, 3: D} gives A to C for number 1 and a loss
    // for 2, but nothing for 3.
    for (const auto& [number, before] : p_before) {
        const auto now = p_now.find(number);
        if (now == p_now.end())
            changes.push_back({number, before, {}});
        else if (!types[number]->Equal(before, now->second))
            changes.push_back({number, before, now->second});
    }
    return changes;
}

static void Apply(Contexts& p_server, GameEntity& p_entity, const Changes& p_changes) {
    const ContextTypes& types = AllTypes().Of("Game");
    for (const auto& [number, before, now] : p_changes) {
        // A component that the entity has lost in play doesn't come back.
        if (!p_entity.Entity::Has(number)) continue;
        const TypeRecord& type = *types[number];
        // Template values are without modifiers, so the entity's own value must be too, or a
        // modifier would look like a change made in play.
        const AnyComponent own = Modifiers::ModifierHelpers::GetUnmodified(p_server, p_entity, number);
        // With its maximum, a full health or magazine changes too.
        if (now)
            Modifiers::ModifierHelpers::SetUnmodified(p_server, p_entity, number,
                                                      Json::FollowTemplate(type, own, before, now));
        else if (type.Equal(own, before))
            p_entity.Entity::Remove(number);
    }
}

void FollowTemplates(Contexts& p_server, const TemplateValues& p_former) {
    TemplateValues& today = p_server.State<TemplateValues>();
    std::map<std::string, Changes> changes;
    for (const auto& [key, before] : p_former) {
        const Assets::CatalogueEntry* entry = Assets::AllCatalogues().Find(key);
        // Entities whose template is gone from the catalogues are not touched here, and its values
        // aren't carried into today's.
        if (!entry) continue;
        try {
            today[key] = ReadTemplate(*entry);
            if (auto found = ChangesBetween(before, today[key]); !found.empty()) changes[key] = std::move(found);
        } catch (const Assets::ContentError&) {
            // The former values stay the known ones, so a later restart can still find the
            // difference once the template can be read.
            today[key] = before;
        }
    }
    // Collects each key once, so that a template with many entities is logged in a single line,
    // and one without entities not at all.
    std::set<std::string> followed;
    for (GameEntity& entity : p_server.game.GetGroup(AllOf<EntityTemplateInstance>())) {
        const auto changed = changes.find(std::string(View(entity.Get<EntityTemplateInstance>().Id)));
        if (changed == changes.end()) continue;
        Apply(p_server, entity, changed->second);
        followed.insert(changed->first);
    }
    for (const std::string& key : followed)
        JDebug::Log("The template " + key + " has changed since the backup, so the restored world follows it");
}

}
