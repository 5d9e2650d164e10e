// What the bots of a match do besides marching and shooting, seen from outside: by its effects, not by their trees.
#pragma once
#include <set>

#include "core/components/TimeComponents.h"
#include "data/ai/AIState.h"
#include "data/body/Physics.h"
#include "data/combat/AttackGate.h"
#include "data/combat/Health.h"
#include "data/combat/Holdables.h"
#include "data/meta/Loots.h"
#include "data/realm/Tracking.h"
#include "gameplay/ai/bots/PlayerBotUtility.h"
#include "gameplay/combat/CombatUtility.h"
#include "tests/gameplay/body/TestPlayers.h"

namespace Drovix {

class Deeds {
public:
    explicit Deeds(Contexts& p_server) : m_server(p_server) {}

    /// "falls", "revived" and "respawned"; "hurt" below a fifth of the health, and "healed" without a fall; "reloads"
    /// in sight of an enemy, and "hidden" at their end; "maps" looked at; "chests" and "items".
    std::map<std::string, int> Counts;
    /// Called with the name of the deed, and with the bot or the chest.
    std::function<void(const std::string&, const GameEntity&)> OnSeen = [](const std::string&, const GameEntity&) {};

    /// Once a tick.
    void Watch() {
        for (const GameEntity& bot : m_server.game.GetGroup(AllOf<AI::PlayerBot, Players::Player, CurrentHealth>())) {
            Seen& before = m_bots[IdOf(bot)];
            WatchHealth(bot, before);
            WatchReload(bot, before);
            WatchHands(bot, before);
        }
        WatchLoot();
    }

private:
    using CurrentHealth = Combat::Damages::CurrentHealth;
    using KnockedOut = Combat::Damages::KnockedOut;
    struct Seen {
        bool IsDown = false, IsHurt = false, IsReloading = false, WasInSight = false, HoldsMap = false;
        Vector3 Place;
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

    bool IsInSight(const GameEntity& p_bot) {
        constexpr float NEAR = 25;
        const auto& layers = m_server.config.Unique<Physics::LayersConfigComponent>();
        for (const GameEntity& enemy :
             m_server.game.GetGroup(AllOf<Players::Player, CurrentHealth>().NoneOf<KnockedOut>()))
            if (!Combat::CombatUtility::AreOfOneFaction(enemy, p_bot) &&
                Distance(PlaceOf(enemy), PlaceOf(p_bot)) < NEAR &&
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
    std::map<uint32_t, Seen> m_bots;
    std::set<uint32_t> m_open, m_items;
};

}
