// What client and server both know of the customization mode.
#pragma once
#include <optional>

#include "core/systems/Contexts.h"
#include "data/avatars/Items.h"
#include "data/backend/Records.h"
#include "engine/Set.h"

namespace Drovix::Avatars::Custo {

/// Level on the ground, from the avatar to where the light of the mode comes from and its camera stands. None in a role
/// that has no such light.
std::optional<Vector3> StageFront(GameContext& p_game);

/// The level of that player's user; none until it has been read.
std::optional<int32_t> LevelOf(GameContext& p_game, const GameEntity& p_player);

/// What a user may wear.
struct Entitlement {
    std::span<const Backend::AvatarAPI::Asset> Catalogue;
    Set<Text> Owned;
    int32_t Level = 0;

    /// What is there from level 1 is there from the start: a new user has not reached the first step of the pass.
    bool HasUnlocked(const Item& p_item) const { return std::max(Level, 1) >= p_item.Asset.Tier.MinLevelToUnlock; }
    /// "top_tunic is locked."; empty when nothing speaks against it.
    std::string Refusal(const Item& p_item) const;
};

}
