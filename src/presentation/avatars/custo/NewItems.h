// Items that their owner has not tried on yet.
#pragma once
#include "backend/users/UserDBUtil.h"
#include "core/systems/Contexts.h"
#include "data/ui/AvatarItems.h"

namespace Drovix::Avatars::Custo {

/// The new items of the user who is signed in here.
inline Set<std::shared_ptr<const Item>> NewItems(Contexts& p_client) {
    const auto* unlocked = p_client.uI.TryUnique<Drovix::UI::NewUnlockedItems>();
    const auto* user = DB::UserDBUtil::Local(p_client.dB);
    return unlocked && user && unlocked->UserId == user->Id ? unlocked->Items : Set<std::shared_ptr<const Item>>();
}

}
