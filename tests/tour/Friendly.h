// Plays like a sensible newcomer who is there with a friend: lets the minions go first, goes home to heal, and helps
// the friend up.
#pragma once
#include "data/combat/Revive.h"
#include "data/world/Teams.h"
#include "tests/gameplay/ai/Newcomer.h"

namespace Drovix {

// Act settles on one thing per call, in this order: heal, help a fallen friend, wait for the
// others, and otherwise do what Newcomer does.
class Friendly final : public Newcomer {
public:
    using Newcomer::Newcomer;

    bool HoldsToHelp = false;  ///< a friend who is down lies within reach

private:
    void Act(const GameEntity& p_player, const GameEntity* p_target) override {
        using namespace Combat::Damages;
        // Cleared on each call, so it holds true just while Help finds the friend near.
        HoldsToHelp = false;
        const float full = p_player.GetOrDefault<Health>().Value;
        const float health = full > 0 ? p_player.GetOrDefault<CurrentHealth>().Value / full : 1;
        // Two limits keep it from wavering: below half it is hurt, and it stays so until above
        // 0.9. At 70 of 100 it goes on with what it was doing. Without a full health to divide by,
        // it counts as well.
        if (health < 0.5f || health > 0.9f) m_isHurt = health < 0.5f;
        if (m_isHurt) return GoHome(p_player, p_target);
        if (const GameEntity* fallen = p_target ? nullptr : FallenFriend(p_player)) return Help(p_player, *fallen);
        constexpr float LONGEST_WAIT = 40;
        if (EachSeconds(1)) m_secondsFirst = IsFirst(p_player) ? m_secondsFirst + 1 : 0;
        // Holds back for the seconds 1 to 39 in front, then goes on alone. An enemy in sight ends
        // the waiting at once.
        if (!p_target && m_secondsFirst > 0 && m_secondsFirst < LONGEST_WAIT) return;
        Newcomer::Act(p_player, p_target);
    }

    /// The house button takes only those home who stand still. That is too dangerous before an enemy.
    void GoHome(const GameEntity& p_player, const GameEntity* p_enemy) {
        if (p_player.Is<Combat::Damages::InHealthRegenerationArea>()) return;
        if (p_enemy) return Walk(p_player, nullptr, true);
        if (!p_player.Has<Episodes::Spawning::TeleportingToSpawn>() && EachSeconds(1))
            Press<Episodes::Spawning::Inputs::TeleportToSpawn>({});
    }

    // Takes the first fallen team-mate within 40, not the nearest.
    const GameEntity* FallenFriend(const GameEntity& p_player) {
        constexpr float FAR = 40;
        const uint32_t team = p_player.GetOrDefault<Teams::TeamRef>().TeamId;
        for (const GameEntity& one : Game().GetGroup(AllOf<Combat::Damages::KnockedOut, Teams::TeamRef>()))
            if (&one != &p_player && one.Get<Teams::TeamRef>().TeamId == team &&
                Distance(PlaceOf(one), PlaceOf(p_player)) < FAR)
                return &one;
        return nullptr;
    }
    // Turns to the friend and walks until within 2.5, then asks for the revival at each call.
    // Without UsesMenus it just sets HoldsToHelp, and whoever drives this player must hold the
    // button.
    void Help(const GameEntity& p_player, const GameEntity& p_friend) {
        const Vector3 way = PlaceOf(p_friend) - PlaceOf(p_player);
        Turn(Combat::CombatUtility::GetEyesWorldRotation(Client(), p_player), way, {});
        HoldsToHelp = way.Length() < 2.5f;
        if (!HoldsToHelp)
            Press<Controls::JoystickPosition>({{0, 1}});
        else if (UsesMenus)
            Press<Combat::Revive::Inputs::Revive>({IdOf(p_friend)});
    }

    /// Nobody of the same side is nearer to the enemy's core.
    bool IsFirst(const GameEntity& p_player) {
        const GameEntity* goal = nullptr;
        for (const GameEntity& core : Game().GetGroup(AllOf<Arena::Core, Factions::FactionRef>()))
            if (!Combat::CombatUtility::AreOfOneFaction(core, p_player)) goal = &core;
        if (!goal) return false;
        const float way = Distance(PlaceOf(*goal), PlaceOf(p_player));
        // Others count just within SIGHT and when nearer to the core by more than 3: with 50 to
        // go, somebody at 48 doesn't matter. The player never rules itself out.
        for (const GameEntity& one : Game().GetGroup(AllOf<Combat::Damages::CurrentHealth, Factions::FactionRef>()))
            if (Combat::CombatUtility::AreOfOneFaction(one, p_player) &&
                Distance(PlaceOf(one), PlaceOf(p_player)) < SIGHT && Distance(PlaceOf(*goal), PlaceOf(one)) < way - 3)
                return false;
        return true;
    }

    bool m_isHurt = false;
    float m_secondsFirst = 0;
};

}
