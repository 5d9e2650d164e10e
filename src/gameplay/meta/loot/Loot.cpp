// On the server, a container that is opened or knocked out drops items. Players get experience for taking them in time.
#include "core/assets/AssetsExtensions.h"
#include "core/base/Format.h"
#include "core/components/TransformComponents.h"
#include "core/life/Destruction.h"
#include "core/life/Timers.h"
#include "core/localization/LocalizationConfig.h"
#include "core/localization/LocalizedText.h"
#include "core/math/Vectors.h"
#include "core/systems/Scheduled.h"
#include "core/views/DrovPhysics.h"
#include "data/body/Physics.h"
#include "data/combat/Health.h"
#include "data/combat/Holdables.h"
#include "data/meta/Leveling.h"
#include "data/meta/Loots.h"
#include "data/net/Connections.h"
#include "gameplay/common/LootDraw.h"
#include "gameplay/common/NotificationsUtil.h"
#include "gameplay/common/Reach.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Loots {

using namespace Combat::Damages;
using Holdables::HoldableOwner;
using Inputs::OpenLootContainer;
using Inputs::PickLoot;
using Times::Timer;
using Times::TimerFinished;

// Components mark how far a container has got. An opening or a knock-out adds DropLoot;
// LootDropper then creates the items and swaps it for DroppedLoot, which keeps the container from
// giving more until that mark is taken off, for example when the cooldown timer has finished. The
// items have a timer of their own that runs while nobody holds them. Picking one destroys it and
// sends any experience it is worth as a command to the player.
struct LootDestroyTimerStarter : DrovSystem {
    static constexpr auto Whom = AllOf<Loot>().NoneOf<HoldableOwner, Timer>();
    void Update(GameEntity& p_item) {
        p_item.Add<Timer>({TimeHelpers::Now(Role()), Config().Unique<LootConfigComponent>().DestroyTimerDuration});
    }
};

// Time spent in somebody's hands doesn't count: once the item has no HoldableOwner again,
// LootDestroyTimerStarter gives it the full duration anew.
struct LootDestroyTimerStopper : DrovSystem {
    static constexpr auto Whom = AllOf<Loot, Timer, HoldableOwner>();
    void Update(GameEntity& p_item) { Times::RemoveTimer(p_item); }
};

struct LootDestroyer : DrovSystem {
    static constexpr auto Whom = AllOf<Loot, Timer, TimerFinished>();
    void Update(GameEntity& p_item) { p_item.Set<Destroyed>(true); }
};

struct PickLootHandler : CommandHandler<PickLoot, {.NeedCommandTarget = true}> {
    void Handle(const PickLoot& p_pick, const Command& p_command) override {
        GameEntity* item = Game().Find<Indices::Id>(p_pick.LootId);
        // If the item is already destroyed, another player has taken it in this same tick.
        if (!item || !item->Has<Loot>() || item->Is<Destroyed>() || !MayTouch(p_command, *item)) return;
        const uint32_t playerId = p_command.Target().Get<Id>().Value;
        // An item that somebody holds can be picked by its holder alone; one without a holder, by
        // any player who may touch it.
        if (const auto* holder = item->TryGet<HoldableOwner>(); holder && holder->OwnerId != playerId) return;
        if (const auto* worth = item->TryGet<Leveling::XpGiver>())
            CreateCommand<Leveling::AddPlayerExperience>(Role(), {worth->MainXP, Leveling::EExperienceReason::Loot},
                                                         playerId);
        item->Set<Destroyed>(true);
    }
};

struct OpenLootContainerHandler : CommandHandler<OpenLootContainer> {
    void Handle(const OpenLootContainer& p_open, const Command& p_command) override {
        GameEntity* container = Game().Find<Indices::Id>(p_open.LootContainerId);
        if (!container) return JDebug::LogError(Format("Cannot find loot container. Id=%u)", p_open.LootContainerId));
        // DropLoot is checked as well as DroppedLoot, because a second opening may come before
        // LootDropper has dealt with the first.
        if (!container->Has<LootContainer>() || container->Has<DropLoot>() || container->Has<DroppedLoot>()) return;
        // A container with health gives its loot only when it is knocked out.
        if (container->Has<CurrentHealth>() || !MayTouch(p_command, *container)) return;
        // The command may come without a target, and the id is 0 then. The false says that this
        // was no knock-out, so LootDropper looks the opener up for luck and the notification.
        container->Add<DropLoot>({p_command.TargetOrNull ? p_command.Target().Get<Id>().Value : 0, false});
    }
};

struct DeadLootContainerDropRemover : AComponentRemover<GameEntity, DroppedLoot> {
    static constexpr auto Whom = AllOf<LootContainer, DroppedLoot, CurrentHealth>().NoneOf<Alive>();
};

struct KnockedOutLootDropperAdder : DrovSystem {
    static constexpr auto Whom = AllOf<LootContainer, KnockedOut>().NoneOf<DropLoot, DroppedLoot>();
    void Update(GameEntity& p_container) {
        // The true makes LootDropper ignore the attacker: loot from a knock-out is drawn with
        // default luck and notifies nobody.
        p_container.Add<DropLoot>({p_container.Get<KnockedOut>().AttackerId, true});
    }
};

struct LootContainerTimerRemover : DrovSystem {
    static constexpr auto Whom = AllOf<LootContainer, DroppedLoot, LootCooldownTimer>();

    void Update(GameEntity& p_container) {
        GameEntity* timer = Game().Find<Indices::Id>(p_container.Get<LootCooldownTimer>().TimerId);
        // A timer that no longer exists counts as finished. Otherwise the container would wait for
        // it for ever.
        if (timer && !timer->Is<TimerFinished>()) return;
        if (timer) timer->Set<Destroyed>(true);
        p_container.Remove<LootCooldownTimer>();
        p_container.Remove<DroppedLoot>();
    }
};

struct LootDropper : DrovSystem {
    static constexpr auto Whom = AllOf<LootContainer, DropLoot>().NoneOf<DroppedLoot>();

    void Update(GameEntity& p_container) {
        const auto [playerId, wasEnemy] = p_container.Get<DropLoot>();
        Drop(p_container, wasEnemy ? nullptr : Game().Find<Indices::Id>(playerId));
        StartCooldown(p_container);
        // Swapping DropLoot for DroppedLoot takes the container out of Whom, so one request gives
        // one drop.
        p_container.Remove<DropLoot>();
        p_container.Add<DroppedLoot>({TimeHelpers::Now(Role())});
    }

private:
    void Drop(const GameEntity& p_container, const GameEntity* p_player) {
        const auto& table = p_container.Get<LootContainer>();
        const LootInfos luck = p_player ? p_player->GetOrDefault<LootInfos>() : LootInfos{};
        NotificationsUtil::Notice notice{table.NotificationFail};
        if (Succeeds(table.DropRate)) {
            const auto tiers = table.Drops.value_or(DropChancesForTiers{}).Values;
            std::string name;
            // Each pass draws a tier anew, so the same tier can come up again. A multiplier of 1.5
            // and a random number of 2 give three draws. The notice has room for one name, that of
            // the last tier from which an item was created.
            for (int32_t n = RoundToInteger<int32_t>(luck.Multiplier * table.NumberOfDropRange.Random()); n > 0; --n)
                if (const auto* tier =
                        CreateItem(DrawByWeight(tiers, &DropChanceForTier::DropChance).Tier, p_container))
                    name = Localization::LocalizedTextProvider::WithTerm(tier->Name).GetText();
            notice = {Config().Unique<Localization::LocalizationConfigComponent>().LootSearchSuccess,
                      {},
                      {"LOOT_NAME", name}};
        }
        // The extra tiers are rolled apart from DropRate, so they can give items even when the
        // main draw has failed. The notice doesn't mention them.
        for (const AdditionalLootTier& extra : luck.AdditionalLootTiers)
            if (Succeeds(extra.ExtraChance)) CreateItem(extra.LootTier, p_container);

        const auto* client = p_player ? p_player->TryGet<Networking::NetworkClientRef>() : nullptr;
        if (!table.SendNotification || !client) return;
        // The colour is set last because a successful draw replaces the whole notice.
        notice.BackgroundColor =
            Config().Unique<Drovix::UI::Notifications::NotificationConfigComponent>().ServerDefaultColor;
        NotificationsUtil::CreateServerNotification(Role(), notice, client->Id);
    }

    /// Creates an item. Null when the tier has no templates.
    const LootTierConfig* CreateItem(ELootTier p_tier, const GameEntity& p_container) {
        const auto& tiers = Config().Unique<LootConfigComponent>().LootTierConfigs;
        const auto tier = std::ranges::find(tiers, p_tier, &LootTierConfig::Tier);
        if (tier == tiers.end() || tier->Loots.empty()) {
            JDebug::LogError("LootConfig has no loot of the tier " + std::string(NameOf(p_tier)));
            return nullptr;
        }
        const Vector3 origin = WorldTransformComputer::GetWorldPosition(&p_container);
        GameEntity& item = AddEntityTemplateInstance(Game().CreateEntity(), ListExtension::Random(tier->Loots));
        item.Add<Transforms::Position>({LandingPoint(origin, p_container.Get<LootContainer>().Radius)});
        item.Add<LootCreationOrigin>({origin, TimeHelpers::Now(Role())});
        // This points into the config's own list, so it stays usable after the return as long as
        // that list isn't changed.
        return &*tier;
    }

    /// A random place on the ground. It must be visible from above the origin, so that it isn't behind a wall.
    Vector3 LandingPoint(Vector3 p_origin, float p_radius) {
        constexpr int ATTEMPTS = 25;
        constexpr float REACH = 3;
        const auto& layers = Config().Unique<Physics::LayersConfigComponent>();
        // Obstacles are in the mask along with the ground, so that a wall stops the ray instead of
        // letting it through.
        const LayerMask solid{layers.ObstacleLayers.Value | layers.WalkableLayers.Value};
        for (int attempt = 0; attempt < ATTEMPTS; ++attempt) {
            // With a radius of 2 and a random point halfway out, the ray starts one unit above the
            // origin, goes one unit aside for each unit down, and meets level ground one unit
            // away. REACH limits this to about 2.8 units aside (the root of 3 * 3 - 1); a ray that
            // meets nothing uses up an attempt.
            const Vector3 way = Vector2Util::ToVector3XZ(p_radius * Random::InsideUnitCircle()) - UP;
            if (const auto hit = Raycast(Role(), p_origin + UP, way.Normalized(), REACH, solid, layers.WalkableLayers))
                return hit->Point;
        }
        // When no attempt finds a place, the item lies at the container's own position.
        return p_origin;
    }

    void StartCooldown(GameEntity& p_container) {
        const Times::Duration cooldown = p_container.Get<LootContainer>().Cooldown;
        // Without a cooldown there is no LootCooldownTimer, so LootContainerTimerRemover never
        // matches the container and doesn't open it again.
        if (cooldown.Ticks <= 0) return;
        GameEntity& timer = Game().CreateEntity();
        timer.Add<Timer>({TimeHelpers::Now(Role()), cooldown});
        timer.Add<CascadeDestroyed>({p_container.Get<Id>().Value});
        p_container.Replace<LootCooldownTimer>({timer.Get<Id>().Value});
    }
};

}

SCHEDULED(Loots::LootDestroyTimerStarter)
SCHEDULED(Loots::LootDestroyTimerStopper)
SCHEDULED(Loots::LootDestroyer)
SCHEDULED(Loots::PickLootHandler)
SCHEDULED(Loots::OpenLootContainerHandler)
SCHEDULED(Loots::DeadLootContainerDropRemover)
SCHEDULED(Loots::KnockedOutLootDropperAdder)
SCHEDULED(Loots::LootContainerTimerRemover)
SCHEDULED(Loots::LootDropper)
