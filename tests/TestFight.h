// Armed players in a match on a flat floor, one for each client.
//
//     TestFight fight;    // player 1, an enemy, stands 10 m before player 0, and they face each other
//     fight.Arm(0, "Slingshot"), fight.AimAt(0, fight.ChestOf(1));    // all start with the rifle
//     LetFly(fight.Match.Client(0));    // with a rifle: fight.Send<Combat::Weapon::Input::Attack>(0);
//     fight.Settle();
//     EXPECT_EQ(fight.HealthOf(1), 62);
#pragma once
#include "core/components/AssetComponents.h"
#include "data/combat/Aiming.h"
#include "data/combat/AttackGate.h"
#include "data/combat/Health.h"
#include "data/combat/Holdables.h"
#include "gameplay/combat/CombatUtility.h"
#include "tests/TestEpisode.h"

namespace Drovix {

/// Turns body and head on the server, as no player could: at once.
inline void AimAt(Contexts& p_server, GameEntity& p_player, Vector3 p_point) {
    const Vector3 way = p_point - Combat::CombatUtility::GetEyesWorldPosition(p_server, p_player);
    const Vector3 angles = Quaternion::LookRotation(way).EulerAngles();
    p_player.Replace<Transforms::Rotation>({Quaternion::FromEuler({0, angles.Y, 0})});
    if (GameEntity* head = p_server.game.Find<Indices::PlayerHead>(IdOf(p_player)))
        head->Replace<Transforms::Rotation>({Quaternion::FromEuler({angles.X, 0, 0})});
}

/// Draws a weapon that fires when its button is let go, such as a slingshot or a grenade, and lets go.
inline void LetFly(Contexts& p_client) {
    CreateInput<Combat::Weapon::Input::WeaponRangeCharging>(p_client);
    CreateInput<Combat::Weapon::Input::Attack>(p_client);
}

struct InLocalWorld {
    const Replaced Options{CLIOptions::Current, LocalWorld()};
};

class TestFight : InLocalWorld, public TestPlayers {
public:
    /// A client for each faction named. Players 2 and on stand aside, at x = 10 i. The delay is in seconds, each way.
    explicit TestFight(const std::vector<std::string>& p_factions = {"occult", "fixers"}, double p_delay = 0,
                       int p_behindRelay = 0)
        : TestPlayers(static_cast<int>(p_factions.size()), p_behindRelay),
          m_count(static_cast<int>(p_factions.size())) {
        Match.Wires.Delay = p_delay;
        for (int i = 0; i < m_count; ++i) SetFaction(Match.Server(), NameOf(i), p_factions[i]);
        // The clients must notice the delay and run ahead by it.
        Match.RunTicks(p_delay > 0 ? 300 : 2);
        StartEpisode(Match);
        for (int i = 0; i < m_count; ++i) Arm(i, "Rifle");
        if (m_count < 2) return;
        Place(1, {0, 0, 10}, 180);
        AimAt(0, ChestOf(1));
    }

    /// Runs until the player holds that weapon on the server and on its client. The weapon makes no critical hits.
    void Arm(int p_player, const std::string& p_template) {
        using namespace Combat::Weapon;
        CreateCommand<Input::WeaponSwap>(Match.Server(), {{p_template}}, IdOf(OnServer(p_player)));
        AwaitHeld(p_player, p_template);
        Settle();
        WeaponOf(p_player).Change<WeaponDamage>([](WeaponDamage& p_damage) { p_damage.CriticalRate = -1; });
        Settle();
    }
    /// The same for a tool, which the client asks for.
    void Take(int p_player, const std::string& p_template) {
        Send<Holdables::Inputs::GrabHoldableTool>(p_player, {p_template});
        AwaitHeld(p_player, p_template);
    }

    void Place(int p_player, Vector3 p_feet, float p_yaw = 0) {
        const Quaternion rotation = Quaternion::FromAxisAngle(UP, p_yaw);
        CreateCommand<Transforms::Teleport>(Match.Server(), {p_feet, rotation}, IdOf(OnServer(p_player)));
        // The server needs these ticks to forget where the player was.
        Match.RunTicks(25);
        Settle();
    }
    void AimAt(int p_player, Vector3 p_point) {
        Drovix::AimAt(Match.Server(), OnServer(p_player), p_point);
        Settle();
    }
    Vector3 ChestOf(int p_player) { return PlaceOf(OnServer(p_player)) + UP * 1.2f; }

    /// Sends an input from the player's client, and runs one tick.
    template <class T>
    void Send(int p_player, T p_input = {}) {
        CreateInput<T>(Match.Client(p_player), std::move(p_input));
        Match.RunTicks(1);
    }
    /// Runs until the server has carried out what was sent, and the clients have heard of it.
    void Settle() { Match.RunTicks(12 + static_cast<int>(Match.Wires.Delay * 90)); }

    /// Does damage on the server, in its next tick, as if by a weapon of that attacker; 0 is nobody.
    void Hurt(int p_player, float p_value, uint32_t p_attackerId = 0) {
        Combat::CombatUtility::ApplyDamage(Match.Server(), p_attackerId, IdOf(OnServer(p_player)),
                                           {p_value, Combat::Damages::EHitPartMask::Body}, ChestOf(p_player), FORWARD);
        Match.RunTicks(1);
    }

    // The health that the player has on the server.
    float HealthOf(int p_player) { return OnServer(p_player).Get<Combat::Damages::CurrentHealth>().Value; }
    GameEntity* HeldBy(int p_player) { return HeldIn(Match.Server(), p_player); }
    GameEntity& WeaponOf(int p_player) {
        GameEntity* weapon = Combat::WeaponUtil::GetCurrentWeapon(Match.Server().game, OnServer(p_player));
        if (!weapon) throw std::runtime_error(NameOf(p_player) + " is unarmed\n" + Match.Errors());
        return *weapon;
    }

    /// The thing that a role sees in that player's hands, or null.
    static GameEntity* HeldIn(Contexts& p_role, int p_player) {
        return Holdables::HoldableUtil::GetHeldItem(p_role.game, *Find(p_role, p_player));
    }

    /// Throws when it doesn't come.
    void Await(const std::string& p_what, const std::function<bool()>& p_isSo) {
        if (!Match.RunUntil(p_isSo, 600))
            throw std::runtime_error("Waited in vain for " + p_what + "\n" + Match.Errors());
    }
    void AwaitHeld(int p_player, const std::string& p_template) {
        const auto holds = [&](Contexts& p_role) {
            const GameEntity* item = HeldIn(p_role, p_player);
            return item && item->Is<Templates::EntityTemplateInstanceSetup>() &&
                   item->Get<Templates::EntityTemplateInstance>().Id == p_template;
        };
        Await(p_template, [&] { return holds(Match.Server()) && holds(Match.Client(p_player)); });
    }

private:
    const int m_count;
};

}
