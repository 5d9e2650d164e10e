#pragma once
#include "core/components/AssetComponents.h"
#include "ecs/ContextOf.h"
#include "engine/Values.h"

namespace Drovix {

/// The entity gets the components of that template, two or more ticks from now.
template <class TEntity, class TKind>
TEntity& AddEntityTemplateInstance(TEntity& p_entity, const AssetReferenceTo<TKind>& p_template) {
    p_entity.template Add<Templates::EntityTemplateInstance>({p_template.RuntimeKey()});
    return p_entity;
}

template <class TEntity, class TKind>
TEntity& AddPrefabAssetId(TEntity& p_entity, const AssetReferenceTo<TKind>& p_prefab) {
    p_entity.template Add<Assets::PrefabAssetId>({p_prefab.RuntimeKey()});
    return p_entity;
}

}
