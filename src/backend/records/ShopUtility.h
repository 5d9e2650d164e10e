#pragma once
#include "core/base/AsyncOperation.h"
#include "core/systems/Contexts.h"

namespace Drovix::Shop::ShopUtility {

struct Shelves {
    bool DailyOffers = true;
    bool BoosterPacks = true;
};

/// Reads these shelves of the signed-in user into ShopContent. If one of them fails, nothing changes. Ends the
/// operation.
Engine::Routine RefreshShopContent(Contexts& p_client, Shelves p_shelves, AsyncOperation<> p_operation);

/// Reads the clothes of the signed-in user. Without it, new ones would stay locked until the next start.
void ReadOwnedItems(Contexts& p_client);

}
