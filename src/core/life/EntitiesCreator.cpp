/*
 * Creates the entities that another entity asks for, in that entity's own context. A new entity is
 * filled from its template first and then linked to its creator by Id.
 */
#include "core/assets/AssetsExtensions.h"
#include "core/components/Components.h"
#include "core/systems/Scheduled.h"

namespace Drovix {

/// Carries out requests for child entities, each once.
template <class TEntity>
struct EntitiesCreator : DrovSystem {
    static constexpr auto Whom = AllOf<CreateEntities>().template NoneOf<EntitiesCreated>();

    void Update(TEntity& p_entity) {
        // Whom doesn't demand an Id, so whoever adds CreateEntities must make sure that the entity
        // has one.
        const uint32_t owner = p_entity.template Get<Id>().Value;
        // The share keeps the request alive through the loop, whatever happens to the component
        // meanwhile.
        const Shared<CreateEntities> request = p_entity.template Share<CreateEntities>();
        for (const AssetReference& reference : request->Templates) {
            TEntity& entity = Role().Of<typename TEntity::Context>().CreateEntity();
            AddEntityTemplateInstance(entity, reference);
            entity.template Add<CreatorRef>({owner});
            if (request->SetAsParent) entity.template Add<Parent>({owner});
            if (request->CascadeDestroy) entity.template Add<CascadeDestroyed>({owner});
        }
        // Takes the entity out of Whom; otherwise the next run would create the same entities
        // again.
        p_entity.template Set<EntitiesCreated>(true);
    }
};

}

SCHEDULED_FOR(EntitiesCreator, GameEntity, UIEntity)
