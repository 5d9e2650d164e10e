#pragma once
#include "core/components/AssetComponents.h"
#include "core/components/Components.h"
#include "ecs/ContextOf.h"
#include "engine/Values.h"

namespace Drovix {

/// The entity gets the components of that template, two or more ticks from now.
template <class TEntity, class TKind>
TEntity& AddEntityTemplateInstance(TEntity& p_entity, const AssetReferenceTo<TKind>& p_template) {
    p_entity.template Add<Templates::EntityTemplateInstance>({p_template.RuntimeKey()});
    return p_entity;
}

/// Creates an entity that loads a prefab for another one, and ends with it. Returns its id.
template <class TEntity>
uint32_t CreatePrefabLoader(TEntity& p_entity, const Text& p_key) {
    auto& loader = static_cast<TEntity&>(p_entity.Owner().CreateEntity());
    loader.template Add<Assets::PrefabAssetId>({p_key});
    loader.template Add<CascadeDestroyed>({p_entity.template Get<Id>().Value});
    if constexpr (ComponentIn<ExcludeFromBackup, typename TEntity::Context>)
        loader.template Set<ExcludeFromBackup>(true);
    return loader.template Get<Id>().Value;
}

}
