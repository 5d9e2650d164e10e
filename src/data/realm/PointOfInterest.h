// Places with loot and robots.
#pragma once
#include <cstdint>
#include <vector>

#include "core/math/Ranges.h"
#include "data/meta/Loots.h"
#include "ecs/ComponentRow.h"
#include "ecs/IndexRow.h"
#include "engine/Fields.h"
#include "engine/Values.h"

namespace Drovix::PointOfInterest {

enum class EPoIQuality : uint8_t { Average = 0, High = 1, Exceptionnal = 2, Micro = 3 };
VALUES(EPoIQuality, Average, High, Exceptionnal, Micro)

/// Flags: the bit of a quality is 1 << its value.
enum class EPoIQualityMask : int32_t { Average = 1, High = 2, Exceptionnal = 4, Micro = 8 };
VALUES(EPoIQualityMask, Average, High, Exceptionnal, Micro)

struct PoI {
    LocalizedString Name;
    float TriggerDistance = 0;  ///< metres on the ground
    EPoIQualityMask Qualities{};
};
FIELDS(PoI, Name, TriggerDistance, Qualities)
COMPONENT(PoI, .Game = {.Number = 432, .Changed = 633}, .Key = 166, .InBackup = true)

/// The quality that a point of interest has in this match.
struct PoIQuality {
    EPoIQuality Value = EPoIQuality::Average;
};
FIELDS(PoIQuality, Value)
COMPONENT(PoIQuality, .Game = {434}, .Key = 167, .InBackup = true)

struct InPoIRange {
    uint32_t PoIId = 0;
};
FIELDS(InPoIRange, PoIId)
COMPONENT(InPoIRange, .Game = {.Number = 431, .Changed = 603}, .Key = 165, .InBackup = true)

/// Stands on each entity that was made for a point of interest.
struct PoIRef {
    uint32_t PoIId = 0;
};
FIELDS(PoIRef, PoIId)
COMPONENT(PoIRef, .Game = {435}, .InBackup = true)

struct PoILootContainerSpawner {
    Text PoIGdId;
};
FIELDS(PoILootContainerSpawner, PoIGdId)
COMPONENT(PoILootContainerSpawner, .Game = {433}, .InBackup = true)

struct PoIRobotSpawner {
    Text PoIGdId;
};
FIELDS(PoIRobotSpawner, PoIGdId)
COMPONENT(PoIRobotSpawner, .Game = {437}, .InBackup = true)

struct PoIRobot {
    int32_t RobotLevel = 0;
    LocalizedString RobotName;
};
FIELDS(PoIRobot, RobotLevel, RobotName)
COMPONENT(PoIRobot, .Game = {436}, .InBackup = true)

struct PoILootContainerSpawnChance {
    Loots::ELootContainerRarity Rarity = Loots::ELootContainerRarity::Common;
    int32_t SpawnChance = 0;  ///< its weight among the others
};
FIELDS(PoILootContainerSpawnChance, Rarity, SpawnChance)

/// One entry for each rarity, in their order.
struct PoILootContainerSpawnChances {
    std::vector<PoILootContainerSpawnChance> Values{{Loots::ELootContainerRarity::Common},
                                                    {Loots::ELootContainerRarity::Rare},
                                                    {Loots::ELootContainerRarity::Epic},
                                                    {Loots::ELootContainerRarity::Legendary}};
};
FIELDS(PoILootContainerSpawnChances, Values)

/// Chances are percentages.
struct PoIQualitySettings {
    EPoIQuality Quality = EPoIQuality::Average;
    int32_t SpawnChance = 0;  ///< how many of the points of interest get this quality
    LocalizedString QualityNameTerm;
    IntRange LootContainersAmount;
    PoILootContainerSpawnChances LootContainerSpawnChances;
    IntRange RobotAmount;
    int32_t MeleeRobotSpawnChance = 0;
    int32_t RangeRobotSpawnChance = 0;
    std::vector<int32_t> RobotLevelSpawnChance;
};
FIELDS(PoIQualitySettings, Quality, SpawnChance, QualityNameTerm, LootContainersAmount, LootContainerSpawnChances,
       RobotAmount, MeleeRobotSpawnChance, RangeRobotSpawnChance, RobotLevelSpawnChance)

struct PoIConfigComponent {
    std::vector<AssetReference> MeleeRobotTemplatePerLevel;
    std::vector<AssetReference> RangedRobotTemplatePerLevel;
    std::vector<PoIQualitySettings> QualitySettings;  ///< in the order in which qualities are handed out
    EPoIQualityMask ShowOverlayFor{};
};
FIELDS(PoIConfigComponent, MeleeRobotTemplatePerLevel, RangedRobotTemplatePerLevel, QualitySettings, ShowOverlayFor)
COMPONENT(PoIConfigComponent, .Config = {38}, .IsUnique = true)

}

namespace Drovix::PointOfInterest::UI {

/// Stands on the landmark that shows the point of interest on the map.
struct PoiWorldPoint {
    Text PoIGdId;
};
FIELDS(PoiWorldPoint, PoIGdId)
COMPONENT(PoiWorldPoint, .Game = {438}, .Key = 321, .InBackup = true)

struct PoIOverlay {};
FIELDS(PoIOverlay)
COMPONENT(PoIOverlay, .UI = {120}, .IsUnique = true)

}

namespace Drovix::Indices {

struct PoILootContainerSpawner : Many<&PointOfInterest::PoILootContainerSpawner::PoIGdId, In::Game> {};
struct PoIRef : Many<&PointOfInterest::PoIRef::PoIId, In::Game> {};
struct PoIRobotSpawner : Many<&PointOfInterest::PoIRobotSpawner::PoIGdId, In::Game> {};
struct PoiWorldPoint : One<&PointOfInterest::UI::PoiWorldPoint::PoIGdId, In::Game> {};

}
