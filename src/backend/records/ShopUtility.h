#pragma once
#include "core/base/AsyncOperation.h"
#include "core/systems/Contexts.h"

namespace Drovix::Shop::ShopUtility {

struct Shelves {
    bool DailyOffers = true;
    bool BoosterPacks = true;
};

/// Reads those shelves of the user who is signed in into ShopContent: all of them, or none. Ends the operation.
Engine::Routine RefreshShopContent(Contexts& p_client, Shelves p_shelves, AsyncOperation<> p_operation);

}
