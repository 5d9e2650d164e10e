// On the server, every point of interest gets a random quality for each match. The quality decides about its containers
// and robots.
#include <bit>
#include <set>

#include "core/assets/AssetsExtensions.h"
#include "core/components/Components.h"
#include "core/components/TransformComponents.h"
#include "core/math/Vectors.h"
#include "core/systems/Scheduled.h"
#include "core/views/WorldTransformComputer.h"
#include "data/body/Players.h"
#include "data/combat/Health.h"
#include "data/net/Connections.h"
#include "data/realm/GameDesign.h"
#include "data/realm/PointOfInterest.h"
#include "gameplay/common/EpisodeUtil.h"
#include "gameplay/common/LootDraw.h"
#include "gameplay/realm/PoIUtil.h"

namespace Drovix::PointOfInterest {

using Episodes::EPhase;
using Loots::RollPercent;
using Players::Player;
using PoIUtil::IsCompatible;

// Gives each point its quality during the exploration, and spawns what belongs to it. `PoIQuality`
// marks a point as done: SetupPoI adds it, and the point then no longer matches `Whom`. PoICleaner
// takes it away again.
struct PoISetter : DrovSystem {
    static constexpr auto Whom = AllOf<PoI>().NoneOf<PoIQuality>();
    bool IsReady() {
        // Settings() reads the unique component without a check, so the system must wait until the
        // configuration has it.
        return EpisodeUtil::PhaseOf(Game()) == EPhase::Exploration && Config().HasUnique<PoIConfigComponent>();
    }

    // Points whose mask has exactly one bit have no choice, and stay out of the draw. An empty
    // mask does go into the draw, fits no quality there, and ends with the default below.
    void UpdateAll(GameEntities p_places) {
        std::vector<GameEntity*> open;
        for (GameEntity* place : p_places)
            if (std::has_single_bit(static_cast<uint32_t>(place->Get<PoI>().Qualities)))
                SetupFirstOrDefaultQualityPoI(*place);
            else
                open.push_back(place);
        ListUtil::Shuffle(open);
        // Taken before the loop, because SetupOneOf shortens the list. Otherwise, the share of a
        // later quality would depend on those before it.
        const float total = open.size();
        // Shares are rounded down: with 10 open points, a chance of 25 gives 2.5, and so 2 points.
        for (const PoIQualitySettings& quality : Settings().QualitySettings)
            for (auto share = static_cast<int>(quality.SpawnChance * 0.01f * total); share > 0; --share)
                SetupOneOf(open, quality);
        // Points are left over when shares were rounded down, when the chances add up to less than
        // 100, or when no quality of the draw fitted.
        for (GameEntity* place : open) SetupFirstOrDefaultQualityPoI(*place);
    }

private:
    const PoIConfigComponent& Settings() const { return Config().Unique<PoIConfigComponent>(); }

    void SetupOneOf(std::vector<GameEntity*>& p_open, const PoIQualitySettings& p_quality) {
        // The list is shuffled, so the first point that allows the quality is a random one.
        const auto place = std::ranges::find_if(p_open, [&](const GameEntity* p_one) {
            return IsCompatible(p_one->Get<PoI>().Qualities, p_quality.Quality);
        });
        if (place == p_open.end())
            return JDebug::LogError("Cannot find enough PoIs for quality " + std::string(NameOf(p_quality.Quality)));
        SetupPoI(**place, p_quality);
        // Erasing makes the iterator invalid, so the setup has to come first. A point that has
        // left the list can't get a second quality.
        p_open.erase(place);
    }

    void SetupFirstOrDefaultQualityPoI(GameEntity& p_place) {
        const EPoIQuality quality = PoIUtil::GetFirstValidQuality(p_place.Get<PoI>().Qualities);
        // Without settings, the point gets no `PoIQuality`. It therefore comes back in the next
        // update, and `m_reported` lets only the first attempt write to the log.
        if (const PoIQualitySettings* settings = PoIUtil::FindSettings(Settings(), quality))
            SetupPoI(p_place, *settings);
        else if (m_reported.insert(p_place.Get<Id>().Value).second)
            JDebug::LogError("Missing PoI config for quality " + std::string(NameOf(quality)));
    }

    // The quality is added even when a draw returned no spots. Such a point stays without
    // containers or robots for this match, and isn't tried again.
    void SetupPoI(GameEntity& p_place, const PoIQualitySettings& p_quality) {
        for (const GameEntity* spot :
             DrawSpots<Indices::PoILootContainerSpawner>(p_place, p_quality.LootContainersAmount, "Loot Containers"))
            SpawnLootContainer(p_place, *spot, p_quality);
        for (const GameEntity* spot : DrawSpots<Indices::PoIRobotSpawner>(p_place, p_quality.RobotAmount, "Robot"))
            SpawnRobot(p_place, *spot, p_quality);
        p_place.Add<PoIQuality>({p_quality.Quality});
    }

    // Draws different spawners of the point, so that no two things of one kind stand on the same
    // spot. It is all or nothing: with 5 spawners, an amount of 3 gives 3 random ones, but an
    // amount of 6 gives none and an error in the log.
    template <class TIndex>
    std::vector<const GameEntity*> DrawSpots(const GameEntity& p_place, IntRange p_amount, const std::string& p_kind) {
        const std::string id(View(p_place.Get<GD::GdId>().Value));
        std::vector<const GameEntity*> spots;
        for (const GameEntity& spot : Game().Find<TIndex>(id)) spots.push_back(&spot);
        ListUtil::Shuffle(spots);
        // A negative amount must become 0 before the conversion to `size_t`, which would turn it
        // into a huge number.
        const size_t count = std::max(p_amount.Random(), 0);
        if (spots.size() < count) {
            JDebug::LogError("There is not enough " + p_kind + " Spawners on PoI with GD id " + id);
            return {};
        }
        spots.resize(count);
        return spots;
    }

    void SpawnLootContainer(const GameEntity& p_place, const GameEntity& p_spot, const PoIQualitySettings& p_quality) {
        using namespace Loots;
        const ELootContainerRarity rarity =
            DrawByWeight(p_quality.LootContainerSpawnChances.Values, &PoILootContainerSpawnChance::SpawnChance).Rarity;
        const auto& kinds = Config().Unique<LootConfigComponent>().LootTablePerRarity;
        const auto kind = std::ranges::find(kinds, rarity, &LootContainerForRarity::Rarity);
        // This return comes before Spawn, so a rarity without an entry leaves no empty entity in
        // the world.
        if (kind == kinds.end())
            return JDebug::LogError("LootContainer is null for rarity " + std::string(NameOf(rarity)));
        GameEntity& container = AddEntityTemplateInstance(Spawn(p_place, p_spot), kind->Template);
        container.Add(kind->LootContainerData);
        container.Add<LootContainerRarity>({rarity});
    }

    void SpawnRobot(const GameEntity& p_place, const GameEntity& p_spot, const PoIQualitySettings& p_quality) {
        const auto& chances = p_quality.RobotLevelSpawnChance;
        size_t level = 0;
        // Walks along the chances until they have used up the roll. With chances of 50 and 30, a
        // roll of 60 leaves 10 after the first and less than 0 after the second, which gives level
        // 1. A roll of 90 still has 10 left at the end.
        for (int32_t left = RollPercent(); level < chances.size() && (left -= chances[level]) > 0;) ++level;
        // The chances didn't reach the roll, so this spot stays without a robot. That is no error:
        // chances that add up to less than 100 leave some spots empty.
        if (level == chances.size()) return;
        // With a melee chance of 30, a roll of 30 still gives a melee robot, and 31 a ranged one.
        const auto& robots = RollPercent() > p_quality.MeleeRobotSpawnChance ? Settings().RangedRobotTemplatePerLevel
                                                                             : Settings().MeleeRobotTemplatePerLevel;
        // The list of chances and the lists of templates are separate, so a level that was drawn
        // may have no template.
        if (level >= robots.size()) return JDebug::LogError("Not enough robot templates available.");
        AddEntityTemplateInstance(Spawn(p_place, p_spot), robots[level]);
    }

    // Makes the part that containers and robots share. The place comes from the spawner, but both
    // references name the point: PoICleaner finds the entity by its `PoIRef`.
    GameEntity& Spawn(const GameEntity& p_place, const GameEntity& p_spot) {
        GameEntity& entity = Game().CreateEntity();
        entity.Add(p_spot.Get<Transforms::Position>());
        entity.Add(p_spot.Get<Transforms::Rotation>());
        entity.Add<PoIRef>({p_place.Get<Id>().Value});
        entity.Add<CascadeDestroyed>({p_place.Get<Id>().Value});
        return entity;
    }

    std::set<uint32_t> m_reported;  // points without settings would be reported in every tick
};

// Once the phase is `None`, removes what the points have spawned. Without `PoIQuality`, the points
// match PoISetter again, and the next exploration draws anew.
struct PoICleaner : DrovSystem {
    static constexpr auto Whom = AllOf<PoI, PoIQuality>();
    bool IsReady() { return EpisodeUtil::PhaseOf(Game()) == EPhase::None; }

    void Update(GameEntity& p_place) {
        for (GameEntity& spawned : Game().Find<Indices::PoIRef>(p_place.Get<Id>().Value)) spawned.Set<Destroyed>(true);
        p_place.Remove<PoIQuality>();
    }
};

// Height doesn't count, and the edge belongs to the range: a player 3 away in X and 4 in Z is at
// distance 5, and so inside a `TriggerDistance` of 5.
static bool IsInRange(const GameEntity& p_player, const GameEntity& p_place) {
    const Vector3 way = WorldTransformComputer::GetWorldPosition(&p_player) - p_place.Get<Transforms::Position>().Value;
    return Vector2Util::ToVector2XZ(way).Length() <= p_place.Get<PoI>().TriggerDistance;
}

// Ends a player's stay when the point no longer exists, has lost its quality, or is out of range.
// It also covers players whom InPoIRangeAdder skips, such as those who are knocked out.
struct InPoIRangeRemover : DrovSystem {
    static constexpr auto Whom = AllOf<Player, InPoIRange>();

    void Update(GameEntity& p_player) {
        const GameEntity* place = Game().Find<Indices::Id>(p_player.Get<InPoIRange>().PoIId);
        if (!place || !place->Has<PoIQuality>() || !IsInRange(p_player, *place)) p_player.Remove<InPoIRange>();
    }
};

// Only enters points, and never removes the component: a player who is near none keeps it until
// InPoIRangeRemover runs. Where ranges overlap, the first point of the group wins.
struct InPoIRangeAdder : DrovSystem {
    static constexpr auto Whom = AllOf<Player, Combat::Damages::Alive, Networking::NetworkClientRef>()
                                     .NoneOf<Combat::Damages::KnockedOut, Episodes::InHQ>();
    void Initialize() { m_places = Game().GetGroup(AllOf<PoI, PoIQuality>()); }

    void Update(GameEntity& p_player) {
        for (const GameEntity& place : m_places) {
            if (!IsInRange(p_player, place)) continue;
            return p_player.ReplaceIfDifferent<InPoIRange>({place.Get<Id>().Value});
        }
    }

private:
    GroupOf<In::Game> m_places;
};

}

SCHEDULED(PointOfInterest::PoISetter)
SCHEDULED(PointOfInterest::PoICleaner)
SCHEDULED(PointOfInterest::InPoIRangeRemover)
SCHEDULED(PointOfInterest::InPoIRangeAdder)
