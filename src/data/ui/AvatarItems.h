// What the interface knows of clothes that players can choose.
#pragma once
#include <memory>
#include <vector>

#include "data/avatars/Avatars.h"
#include "data/backend/Records.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Set.h"

namespace Drovix::UI {

/// The catalogue of the backend, in its order.
struct CustoItemList {
    std::vector<Backend::AvatarAPI::Asset> Items;
};
FIELDS(CustoItemList, Items)
COMPONENT(CustoItemList, .UI = {154}, .IsUnique = true)

/// Unlocked by the last level-up, and not yet tried on.
struct NewUnlockedItems {
    Set<std::shared_ptr<const Drovix::Avatars::Item>> Items;
};
FIELDS(NewUnlockedItems, Items)
COMPONENT(NewUnlockedItems, .UI = {184}, .IsUnique = true)

}
