// Loot containers, their drops, and the items on the ground.
#pragma once
#include <cstdint>
#include <optional>
#include <vector>

#include "core/math/Ranges.h"
#include "core/math/Times.h"
#include "core/types/InputContract.h"
#include "ecs/Component.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Math.h"
#include "engine/Values.h"

namespace Drovix::Loots {

enum class ELootContainerRarity : uint8_t { Common = 0, Rare = 1, Epic = 2, Legendary = 3 };
VALUES(ELootContainerRarity, Common, Rare, Epic, Legendary)

enum class ELootTier : uint8_t { Mediocre = 0, Common = 1, Rare = 2, Epic = 3, Legendary = 4, Breakthrough = 5 };
VALUES(ELootTier, Mediocre, Common, Rare, Epic, Legendary, Breakthrough)

struct DropChanceForTier {
    ELootTier Tier = ELootTier::Mediocre;
    uint8_t DropChance = 0;  ///< a weight, not a percentage
};
FIELDS(DropChanceForTier, Tier, DropChance)

/// One entry for each tier, in their order.
struct DropChancesForTiers {
    std::vector<DropChanceForTier> Values{{ELootTier::Mediocre}, {ELootTier::Common},    {ELootTier::Rare},
                                          {ELootTier::Epic},     {ELootTier::Legendary}, {ELootTier::Breakthrough}};
};
FIELDS(DropChancesForTiers, Values)

struct LootContainer {
    int32_t DropRate = 100;  ///< percent
    IntRange NumberOfDropRange;
    std::optional<DropChancesForTiers> Drops;
    float Radius = 0;       ///< how far away the items land
    bool AutoHold = false;  ///< has no effect, but is sent
    bool SendNotification = false;
    LocalizedString NotificationFail;
    Times::Duration Cooldown;         ///< locked for so long after a drop; 0 or less: for good
    Times::Duration LootingDuration;  ///< of the gesture that opens it

    static LootContainer Cleared() { return {.DropRate = 0}; }
};
FIELDS(LootContainer, DropRate, NumberOfDropRange, Drops, Radius, AutoHold, SendNotification, NotificationFail,
       Cooldown, LootingDuration)
COMPONENT(LootContainer, .Game = {380}, .Key = 136, .InBackup = true)

struct LootContainerRarity {
    ELootContainerRarity Value = ELootContainerRarity::Common;
};
FIELDS(LootContainerRarity, Value)
COMPONENT(LootContainerRarity, .Game = {381}, .Key = 137, .InBackup = true)

/// Tells the container to drop something.
struct DropLoot {
    uint32_t PlayerId = 0;
    bool WasEnemy = false;  ///< knocked out, not opened
};
FIELDS(DropLoot, PlayerId, WasEnemy)
COMPONENT(DropLoot, .Game = {377}, .InBackup = true)

/// The container has dropped and is locked.
struct DroppedLoot {
    uint32_t Tick = 0;
};
FIELDS(DroppedLoot, Tick)
COMPONENT(DroppedLoot, .Game = {.Number = 378, .Changed = 73, .Removed = 74}, .Key = 134, .InBackup = true)

/// The entity whose timer unlocks the container.
struct LootCooldownTimer {
    uint32_t TimerId = 0;
};
FIELDS(LootCooldownTimer, TimerId)
COMPONENT(LootCooldownTimer, .Game = {382}, .InBackup = true)

/// An item.
struct Loot {
    ELootTier Tier = ELootTier::Mediocre;
    SpriteReference Icon;
};
FIELDS(Loot, Tier, Icon)
COMPONENT(Loot, .Game = {379}, .Key = 135, .InBackup = true)

/// The place out of which clients let the item jump.
struct LootCreationOrigin {
    Vector3 SpawnPosition;
    uint32_t SpawnTick = 0;
};
FIELDS(LootCreationOrigin, SpawnPosition, SpawnTick)
COMPONENT(LootCreationOrigin, .Game = {.Number = 383, .Changed = 616}, .Key = 138, .InBackup = true)

struct AdditionalLootTier {
    ELootTier LootTier = ELootTier::Mediocre;
    float ExtraChance = 0;  ///< percent
};
FIELDS(AdditionalLootTier, LootTier, ExtraChance)

/// Stands on a player, and has the player's luck.
struct LootInfos {
    float Multiplier = 1;  ///< of the number of items
    std::vector<AdditionalLootTier> AdditionalLootTiers;

    static LootInfos Cleared() { return {.Multiplier = 0}; }
};
FIELDS(LootInfos, Multiplier, AdditionalLootTiers)
COMPONENT(LootInfos, .Game = {.Number = 384, .Changed = 617}, .Key = 139, .InBackup = true)

/// Stands on a modifier, and has the LootInfos that its target had just before.
struct LootInfosBackup {
    Shared<LootInfos> Backup;
};
FIELDS(LootInfosBackup, Backup)
COMPONENT(LootInfosBackup, .Modifiers = {40})

struct LootReward {
    ELootTier Tier = ELootTier::Mediocre;
    SpriteReference Icon;
    int32_t Reward = 0;
    bool IsGlobalToFaction = false;
};
FIELDS(LootReward, Tier, Icon, Reward, IsGlobalToFaction)

struct LootTierConfig {
    ELootTier Tier = ELootTier::Mediocre;
    Drovix::Color Color;
    LocalizedString Name;
    std::vector<ObjectReference> Loots;
};
FIELDS(LootTierConfig, Tier, Color, Name, Loots)

struct LootContainerForRarity {
    ELootContainerRarity Rarity = ELootContainerRarity::Common;
    ObjectReference Template;
    LootContainer LootContainerData;
};
FIELDS(LootContainerForRarity, Rarity, Template, LootContainerData)

struct LootConfigComponent {
    Times::Duration DestroyTimerDuration;  ///< how long an item lies on the ground
    float DropRadius = 0;
    float DropSafetyDistance = 0;
    std::vector<LootTierConfig> LootTierConfigs;
    LayerMask DropRaycastLayerMask;
    std::vector<LootContainerForRarity> LootTablePerRarity;
};
FIELDS(LootConfigComponent, DestroyTimerDuration, DropRadius, DropSafetyDistance, LootTierConfigs, DropRaycastLayerMask,
       LootTablePerRarity)
COMPONENT(LootConfigComponent, .Config = {32}, .IsUnique = true)

WIRE_STRUCT(AdditionalLootTier, LootReward)
WIRE_CLASS(DropChanceForTier, DropChancesForTiers)

}

namespace Drovix::Loots::Inputs {

struct OpenLootContainer {
    uint32_t LootContainerId = 0;
};
FIELDS(OpenLootContainer, LootContainerId)
COMPONENT(OpenLootContainer, .Commands = {114}, .Key = 305)
// Nobody can hold the buttons of two containers at once, and each takes 1.5 seconds.
INPUT(OpenLootContainer, .From = Player, .PerTick = 1, .Bytes = 16, .PauseTicks = 45, .MustArrive = true)

struct PickLoot {
    uint32_t LootId = 0;
};
FIELDS(PickLoot, LootId)
COMPONENT(PickLoot, .Commands = {115}, .Key = 306)
INPUT(PickLoot, .From = Player, .PerTick = 4, .Bytes = 16, .MustArrive = true)

}
