// The interface's data about clothes that players can choose.
#pragma once
#include <memory>
#include <vector>

#include "data/avatars/Avatars.h"
#include "data/backend/Records.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Set.h"

namespace Drovix::UI {

/// The backend's catalogue of clothes, in its order.
struct CustoItemList {
    std::vector<Backend::AvatarAPI::Asset> Items;
};
FIELDS(CustoItemList, Items)
COMPONENT(CustoItemList, .UI = {154}, .IsUnique = true)

/// Items that level-ups have unlocked, and that the player has not tried on yet.
struct NewUnlockedItems {
    Set<std::shared_ptr<const Drovix::Avatars::Item>> Items;
    Text UserId;
    int32_t Level = 0;  ///< the last level whose items were added
};
FIELDS(NewUnlockedItems, Items, UserId, Level)
COMPONENT(NewUnlockedItems, .UI = {184}, .IsUnique = true)

}
