// Functions of the customization mode that both client and server need.
#pragma once
#include <optional>

#include "core/systems/Contexts.h"
#include "data/avatars/Items.h"
#include "data/backend/Records.h"
#include "engine/Set.h"

namespace Drovix::Avatars::Custo {

/// The horizontal direction from the avatar to the mode's light and camera. None in a role that has no such light.
std::optional<Vector3> StageFront(GameContext& p_game);

/// The level of the player's user; none until the backend has sent it.
std::optional<int32_t> LevelOf(GameContext& p_game, const GameEntity& p_player);

/// The items that a user may wear.
struct Entitlement {
    std::span<const Backend::AvatarAPI::Asset> Catalogue;
    Set<Text> Owned;
    int32_t Level = 0;

    /// Items of level 1 are free from the start, although a new user has not reached the first step of the pass yet.
    bool HasUnlocked(const Item& p_item) const { return std::max(Level, 1) >= p_item.Asset.Tier.MinLevelToUnlock; }
    /// The reason why the user may not wear an item, such as "top_tunic is locked."; empty when the user may.
    std::string Refusal(const Item& p_item) const;
};

}
