// An entity that names a template gets the template's components. A second entity loads the template, and is destroyed
// with the first one.
#include "core/assets/AssetsExtensions.h"
#include "core/assets/ComponentNumbers.h"
#include "core/assets/EntityTemplate.h"
#include "core/base/JDebug.h"
#include "core/components/AssetComponents.h"
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/systems/Scheduled.h"
#include "core/types/TypeTable.h"
#include "engine/Log.h"

namespace Drovix::Templates {

using Assets::PrefabAsset;

// The first of three steps. Adding EntityTemplateLoading takes the entity out of Whom, so it gets
// one loader and not another at each update.
template <class TEntity>
struct EntityTemplateLoader : DrovSystem {
    static constexpr auto Whom =
        AllOf<Id, EntityTemplateInstance>().template NoneOf<EntityTemplateLoading, EntityTemplatePrefab>();

    void Update(TEntity& p_entity) {
        const Text key = p_entity.template Get<EntityTemplateInstance>().Id;
        if (IsEmpty(key)) {
            JDebug::LogError("Template is null for entity: " + p_entity.ToText());
            // Without this the entity would still match, and the error would be logged again at
            // each update.
            p_entity.template Remove<EntityTemplateInstance>();
            return;
        }
        p_entity.template Add<EntityTemplateLoading>({CreatePrefabLoader(p_entity, key)});
    }
};

// The second step: waits for the loader entity and takes the template from the prefab that it has
// loaded.
template <class TEntity>
struct EntityTemplateLoadingCompletion : DrovSystem {
    static constexpr auto Whom = AllOf<EntityTemplateLoading>();

    void Update(TEntity& p_entity) {
        // An id and not a pointer, so a loader that has been destroyed in the meantime is simply
        // not found.
        const uint32_t loaderId = p_entity.template Get<EntityTemplateLoading>().LoaderEntity;
        TEntity* loader = Role().Of<typename TEntity::Context>().template Find<Indices::Id>(loaderId);
        // After a failure the loader is gone, and the entity stays as it is.
        if (!loader || !loader->template Has<PrefabAsset>()) return;
        const Engine::Object* prefab = loader->template Get<PrefabAsset>().Prefab.Get();
        if (auto* found = prefab ? prefab->Find<EntityTemplate>() : nullptr) {
            // Added before the other is removed, so that the entity has at each moment one of the
            // two components that keep EntityTemplateLoader away.
            p_entity.template Add<EntityTemplatePrefab>({found});
            p_entity.template Remove<EntityTemplateLoading>();
        } else {
            // EntityTemplateLoading stays on the entity here, so the load isn't tried again. The
            // instance may have been removed while the loader worked, hence TryGet.
            const auto* instance = p_entity.template TryGet<EntityTemplateInstance>();
            JDebug::LogError(std::string(prefab ? "Prefab doesn't have an EntityTemplate component"
                                                : "Null entity template prefab") +
                             " (key=" + std::string(instance ? View(instance->Id) : "NULL") + ") on entity " +
                             p_entity.ToText());
        }
        // With or without a template, the loader has done its work.
        loader->template Set<Destroyed>(true);
    }
};

/// True for a component that the entity has lost, although its template has it.
static bool IsLost(const GameEntity& p_entity, ComponentNumber p_number, bool p_isClient) {
    // The number must be one of the Game context, since its type is dereferenced below. Add has
    // sorted out NO_NUMBER before it asks.
    const ContextTypes& types = AllTypes().Of("Game");
    const TypeRecord& type = *types[p_number];
    // The server sends this one, so it would be here if the entity still had it.
    if (p_isClient && !p_entity.Is<Networking::Snapshots::Authority>() && types.IsPublicSync(p_number) &&
        type.Travels() && !type.Row.ForPredictor)
        return true;
    // A backup may have the name that the component had in an earlier version.
    return std::ranges::any_of(p_entity.GetOrDefault<LostTemplateComponents>().Names,
                               [&](const Text& p_name) { return AllTypes().FindNamed(View(p_name), "Game") == &type; });
}
// Taken for entities of the other contexts, which keep no list of lost components; for a
// GameEntity the overload above fits better.
static bool IsLost(const Entity&, ComponentNumber, bool) { return false; }

void NoteRemovedComponents(GameContext& p_game) {
    const ContextTypes& types = AllTypes().Of("Game");
    // Only entities whose setup is done: before that, components that are still to be added would
    // look lost.
    for (GameEntity& entity : p_game.GetGroup(AllOf<EntityTemplatePrefab, EntityTemplateInstanceSetup>())) {
        // Starts empty for each entity, so a component that has come back drops out. With a
        // template of A, B and C and an entity that has A and C, the list is B.
        LostTemplateComponents lost;
        if (const auto prefab = entity.Get<EntityTemplatePrefab>().Prefab)
            for (const AnyComponent& component : prefab->Components())
                if (const ComponentNumber number = Assets::NumberIn("Game", component);
                    number != NO_NUMBER && !entity.Entity::Has(number))
                    lost.Names.emplace_back(types[number]->Name);
        // An empty list is written only over an existing one, to clear it.
        if (!lost.Names.empty() || entity.Has<LostTemplateComponents>()) entity.ReplaceIfDifferent(std::move(lost));
    }
}

/// Components that the entity has already stay: they may come from a snapshot or a backup.
template <class TEntity>
struct EntityTemplateComponentsSetup : DrovSystem {
    // The third step, done once for each entity: the component set at its end takes the entity out
    // of this group.
    static constexpr auto Whom =
        AllOf<EntityTemplateInstance, EntityTemplatePrefab>().template NoneOf<EntityTemplateInstanceSetup>();

    void Update(TEntity& p_entity) {
        if (const auto prefab = p_entity.template Get<EntityTemplatePrefab>().Prefab)
            for (const AnyComponent& component : prefab->Components()) Add(p_entity, component);
        // Set last, and also when there is no prefab, so the entity isn't visited again and
        // NoteRemovedComponents can rely on a finished setup.
        p_entity.template Set<EntityTemplateInstanceSetup>(true);
    }

private:
    void Add(TEntity& p_entity, const AnyComponent& p_component) {
        // The number depends on the context of the entity. A component that this context doesn't
        // have is left out without a message.
        const ComponentNumber number = Assets::NumberIn(p_entity.Owner().Info().Name, p_component);
        // NO_NUMBER must be tested first, as the other two tests need a valid number. IsLost keeps
        // a component that was removed during play from coming back with the template.
        if (number == NO_NUMBER || p_entity.Entity::Has(number) || IsLost(p_entity, number, IsClient())) return;
        try {
            // A failure is caught for each component by itself, so the rest of the template is
            // still added.
            p_entity.Entity::Put(number, p_component);
        } catch (...) {
            const std::string_view type = p_entity.Owner().Info().ComponentTypes[number];
            JDebug::LogError("Error on entity: " + p_entity.ToText() + ", comp: " + std::string(type) + ", " +
                             Engine::TextOf(std::current_exception()));
        }
    }
};

}

// An entity moves through the three systems by its components: EntityTemplateInstance, then
// EntityTemplateLoading, EntityTemplatePrefab and at last EntityTemplateInstanceSetup.
SCHEDULED_FOR(Templates::EntityTemplateLoader, GameEntity, UIEntity, CardsEntity, NetworkEntity)
SCHEDULED_FOR(Templates::EntityTemplateLoadingCompletion, GameEntity, UIEntity, CardsEntity, NetworkEntity)
SCHEDULED_FOR(Templates::EntityTemplateComponentsSetup, GameEntity, UIEntity, CardsEntity, NetworkEntity)
