// Deeds of the bots of a match besides marching and shooting, seen from outside: by its effects, not by their trees.
#pragma once
#include <set>

#include "core/components/TimeComponents.h"
#include "data/ai/AIState.h"
#include "data/ai/Arena.h"
#include "data/ai/Pathfinding.h"
#include "data/body/Physics.h"
#include "data/combat/AttackGate.h"
#include "data/combat/Health.h"
#include "data/combat/Holdables.h"
#include "data/combat/Revive.h"
#include "data/meta/Loots.h"
#include "data/realm/Tracking.h"
#include "data/world/Episodes.h"
#include "gameplay/ai/bots/PlayerBotUtility.h"
#include "gameplay/combat/CombatUtility.h"
#include "tests/gameplay/body/TestPlayers.h"

namespace Drovix {

class Deeds {
public:
    explicit Deeds(Contexts& p_server) : m_server(p_server) {}

    /// "falls", "revived" and "respawned"; "hurt" below a fifth of the health, and "healed" without a fall; "reloads"
    /// in sight of an enemy, and "hidden" at their end; "maps" looked at; "chests" and "items".
    ///
    /// Silly moments: "stands" for four seconds and does nothing; "blind" shots, at somebody behind a hill or a
    /// wall, of all "shots"; "ignores" for three seconds an enemy who stands close and in sight; "blocked" for three
    /// seconds on its way; "leaves" the enemy's core, which still stands without its turrets, and isn't hurt.
    std::map<std::string, int> Counts;
    /// Called with the name of the deed, and with the bot or the chest.
    std::function<void(const std::string&, const GameEntity&)> OnSeen = [](const std::string&, const GameEntity&) {};

    static bool IsSilly(std::string_view p_deed) {
        return p_deed == "stands" || p_deed == "blind" || p_deed == "ignores" || p_deed == "blocked" ||
               p_deed == "leaves";
    }

    /// Call it once a tick.
    void Watch() {
        for (const GameEntity& bot : m_server.game.GetGroup(AllOf<AI::PlayerBot, Players::Player, CurrentHealth>())) {
            Seen& before = m_bots[IdOf(bot)];
            WatchHealth(bot, before);
            WatchReload(bot, before);
            WatchHands(bot, before);
            WatchShots(bot, before);
            WatchPatience(bot, before);
            WatchSiege(bot, before);
        }
        ++m_tick;
        WatchLoot();
    }

private:
    using CurrentHealth = Combat::Damages::CurrentHealth;
    using KnockedOut = Combat::Damages::KnockedOut;
    struct Seen {
        bool IsDown = false, IsHurt = false, IsReloading = false, WasInSight = false, HoldsMap = false;
        bool IsAtCore = false;
        Vector3 Place;
        uint32_t LastShot = 0;
        Vector3 Anchor;  ///< where it was when it last moved
        // The last ticks in which it was not idle, not blocked, and not ignoring anybody.
        uint32_t BusyTick = 0, FreeTick = 0, FightTick = 0;
    };

    void See(const std::string& p_deed, const GameEntity& p_who) {
        ++Counts[p_deed];
        OnSeen(p_deed, p_who);
    }

    void WatchHealth(const GameEntity& p_bot, Seen& p_before) {
        const float share = p_bot.Get<CurrentHealth>().Value / p_bot.Get<Combat::Damages::Health>().Value;
        const bool isDown = p_bot.Has<KnockedOut>();
        const bool isHurt = !isDown && share < (p_before.IsHurt ? 0.9f : 0.2f);
        if (isDown && !p_before.IsDown) See("falls", p_bot);
        if (!isDown && p_before.IsDown)
            See(Distance(PlaceOf(p_bot), p_before.Place) < 5 ? "revived" : "respawned", p_bot);
        if (isHurt && !p_before.IsHurt) See("hurt", p_bot);
        if (!isHurt && p_before.IsHurt && !isDown) See("healed", p_bot);
        p_before.IsDown = isDown;
        p_before.IsHurt = isHurt;
        p_before.Place = PlaceOf(p_bot);
    }

    void WatchReload(const GameEntity& p_bot, Seen& p_before) {
        const GameEntity* weapon = Combat::WeaponUtil::GetCurrentWeapon(m_server.game, p_bot);
        const bool isReloading = !p_before.IsDown && weapon && weapon->Has<Combat::Weapon::WeaponReloading>();
        if (isReloading == std::exchange(p_before.IsReloading, isReloading)) return;
        const bool isInSight = IsInSight(p_bot);
        if (isReloading && isInSight) See("reloads", p_bot);
        if (!isReloading && p_before.WasInSight && !isInSight && !p_before.IsDown) See("hidden", p_bot);
        p_before.WasInSight = isReloading && isInSight;
    }

    void WatchHands(const GameEntity& p_bot, Seen& p_before) {
        const GameEntity* item = Holdables::HoldableUtil::GetHeldItem(m_server.game, p_bot);
        const bool holdsMap = item && item->Has<Tracking::Map>();
        if (!std::exchange(p_before.HoldsMap, holdsMap) && holdsMap) See("maps", p_bot);
    }

    void WatchShots(const GameEntity& p_bot, Seen& p_before) {
        const GameEntity* weapon = Combat::WeaponUtil::GetCurrentWeapon(m_server.game, p_bot);
        const auto* last = weapon ? weapon->TryGet<Combat::Weapon::WeaponLastShoot>() : nullptr;
        if (!last || last->Value == std::exchange(p_before.LastShot, last->Value)) return;
        p_before.BusyTick = p_before.FightTick = m_tick;
        ++Counts["shots"];
        const auto* aim = p_bot.TryGet<AI::AIFacingTarget>();
        const GameEntity* target = aim ? m_server.game.Find<Indices::Id>(aim->EntityRef) : nullptr;
        if (Combat::CombatUtility::CanBeDamaged(target) && !CanHit(p_bot, *weapon, *target)) See("blind", p_bot);
    }

    bool CanHit(const GameEntity& p_bot, const GameEntity& p_weapon, const GameEntity& p_target) {
        using namespace Combat::CombatUtility;
        const auto* range = Combat::WeaponUtil::GetWeaponRange(p_weapon, m_server.game);
        if (!range) return true;
        const Vector3 eyes = GetEyesWorldPosition(m_server, p_bot);
        const Vector3 way = (GetBodyWorldPosition(m_server, p_target) - eyes).Normalized();
        const ShotResult shot = CheckCollision(m_server, p_bot, {eyes + way * range->StartDistance, way}, range->Range);
        return shot.Target || !shot.Hit;  // somebody else may stand in between
    }

    void WatchPatience(const GameEntity& p_bot, Seen& p_before) {
        const auto isAfter = [this](uint32_t& p_since, int p_seconds) {
            if (m_tick - p_since != 30u * p_seconds) return false;
            p_since = m_tick;
            return true;
        };
        const bool isBusy = p_before.IsDown || p_before.IsReloading || p_before.HoldsMap ||
                            !p_bot.Has<Episodes::InExploration>() || p_bot.Has<Combat::Revive::Reviving>() ||
                            p_bot.Has<Combat::Damages::RegeneratingHealth>();
        const bool hasMoved = Distance(PlaceOf(p_bot), p_before.Anchor) > 0.7f;
        const auto* goal = p_bot.TryGet<AI::Pathfinding::AgentDestination>();
        if (hasMoved) p_before.Anchor = PlaceOf(p_bot);
        if (isBusy || hasMoved) p_before.BusyTick = p_before.FreeTick = m_tick;
        if (!goal || Distance(goal->Position, PlaceOf(p_bot)) < 1) p_before.FreeTick = m_tick;
        if (isBusy || (m_tick % 10 == 0 && !IsInSight(p_bot, 15))) p_before.FightTick = m_tick;
        if (isAfter(p_before.BusyTick, 4)) See("stands", p_bot);
        if (isAfter(p_before.FreeTick, 3)) See("blocked", p_bot);
        if (isAfter(p_before.FightTick, 3)) See("ignores", p_bot);
    }

    void WatchSiege(const GameEntity& p_bot, Seen& p_before) {
        for (const GameEntity& core :
             m_server.game.GetGroup(AllOf<Arena::Core, CurrentHealth>().NoneOf<KnockedOut>())) {
            if (Combat::CombatUtility::AreOfOneFaction(core, p_bot) || IsGuarded(core)) continue;
            const float distance = Distance(PlaceOf(core), PlaceOf(p_bot));
            if (distance < 30) p_before.IsAtCore = true;
            if (distance > 50 && std::exchange(p_before.IsAtCore, false) && !p_before.IsHurt) See("leaves", p_bot);
        }
        if (p_before.IsDown) p_before.IsAtCore = false;
    }

    /// Bots are right to leave a core whose turrets stand: they attack those first.
    bool IsGuarded(const GameEntity& p_core) {
        for (const GameEntity& turret : m_server.game.GetGroup(AllOf<Arena::Turret>().NoneOf<KnockedOut>()))
            if (Combat::CombatUtility::AreOfOneFaction(turret, p_core)) return true;
        return false;
    }

    bool IsInSight(const GameEntity& p_bot, float p_near = 25) {
        const auto& layers = m_server.config.Unique<Physics::LayersConfigComponent>();
        for (const GameEntity& enemy :
             m_server.game.GetGroup(AllOf<Players::Player, CurrentHealth>().NoneOf<KnockedOut>()))
            if (!Combat::CombatUtility::AreOfOneFaction(enemy, p_bot) &&
                Distance(PlaceOf(enemy), PlaceOf(p_bot)) < p_near &&
                AI::PlayerBotUtility::IsTargetVisible(m_server, enemy, p_bot, layers.ObstacleLayers))
                return true;
        return false;
    }

    void WatchLoot() {
        std::set<uint32_t> open, items;
        for (const GameEntity& chest :
             m_server.game.GetGroup(AllOf<Loots::LootContainerRarity, Loots::DroppedLoot>())) {
            open.insert(IdOf(chest));
            if (!m_open.contains(IdOf(chest))) See("chests", chest);
        }
        for (const GameEntity& item : m_server.game.GetGroup(AllOf<Loots::Loot, Times::Timer>()))
            if (!item.Has<Times::TimerFinished>()) items.insert(IdOf(item));
        // Items that are gone before their time was up have been taken.
        for (const uint32_t item : m_items) Counts["items"] += !m_server.game.Find<Indices::Id>(item);
        m_open = std::move(open);
        m_items = std::move(items);
    }

    Contexts& m_server;
    uint32_t m_tick = 0;
    std::map<uint32_t, Seen> m_bots;
    std::set<uint32_t> m_open, m_items;
};

}
