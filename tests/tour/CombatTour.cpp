/*
 * Plays one client against its server and checks fights from both ends. The tests set places,
 * health and attacks directly on the server's side, feed keys to the client, then wait until the
 * client's game, screen or sounds show the result. Three of the tests begin with MeetBots, which
 * fills the two bot pointers that Face and Hurt dereference; the photo test does without bots. The
 * weapon steps share one match, so each starts from what the former left, and Face restores the
 * foe's health and place between them.
 */
#include "core/device/Gallery.h"
#include "data/ai/Arena.h"
#include "data/combat/Attacks.h"
#include "data/combat/Blocking.h"
#include "data/combat/Revive.h"
#include "data/meta/Leveling.h"
#include "tests/TestFight.h"
#include "tests/tour/QuietTour.h"

namespace Drovix {

using namespace Combat::Damages;
using namespace Combat::Weapon;
using Combat::Weapon::Input::WeaponSwapper;
using Engine::EKey;
namespace Feed = Engine::Feed;

/// Two bots stand still as friend and foe.
class CombatTour : public QuietTour {
protected:
    // A fatal assertion leaves just the function it stands in, so callers wrap this and the other
    // steps in ASSERT_NO_FATAL_FAILURE to stop the test as well. The two waits assign inside the
    // condition and end with the first pointer that isn't null.
    void MeetBots() {
        ASSERT_NO_FATAL_FAILURE(Arrive());
        ASSERT_NO_FATAL_FAILURE(EnterMatch());
        ASSERT_TRUE(Until([&] { return Friend = ArrivedBot(true); }));
        ASSERT_TRUE(Until([&] { return Foe = ArrivedBot(false); }));
    }
    // Gives the first bot that has a weapon, has arrived and stands on the wanted side. Null means
    // not yet, so the caller asks again.
    GameEntity* ArrivedBot(bool p_isFriend) {
        for (GameEntity* bot : All(AllOf<AI::PlayerBot, Players::Player, CurrentWeapon>()))
            if (HasArrived(*bot) && Combat::CombatUtility::AreOfOneFaction(*bot, Player()) == p_isFriend) return bot;
        return nullptr;
    }

    /// The player stands on the middle lane, with the foe p_metres ahead.
    void Face(float p_metres) {
        // The direction has length 1, so p_metres is the true distance: Face(8) puts the foe's x
        // and z at 118 + 8 * 0.707, about 123.7. The angle 45 looks straight at it, and 215 is 10
        // degrees short of looking straight back.
        const Vector3 place{118, 14.3f, 118}, ahead = Vector3{1, 0, 1}.Normalized();
        Put(Player(), place, 45);
        Put(*Foe, place + ahead * p_metres, 215);
        // The weapon steps wait for health to fall below 100 or 50. Damage left by the former
        // weapon would end those waits before a hit.
        Foe->Replace<CurrentHealth>({100});
        RunTicks(15);
        LookAt(PlaceOf(*Foe) + UP * 1.2f);
    }
    // Asks the client, and wants the item's view as well as its data, so a weapon that can't be
    // drawn yet doesn't count.
    bool Holds(const std::string& p_template) {
        const GameEntity* item = Holdables::HoldableUtil::GetHeldItem(Client().game, Seen());
        return item && item->Has<Views::ViewPrefabInstance>() &&
               item->Get<Templates::EntityTemplateInstance>().Id == p_template;
    }
    // The server gets the swap as a command in the player's name. The client must then show the
    // weapon and offer p_button before any key is fed, or the press could come before the weapon
    // is ready.
    void Arm(const std::string& p_template, const char* p_button) {
        CreateCommand<Combat::Weapon::Input::WeaponSwap>(Online.Server(), {{p_template}}, IdOf(Player()));
        ASSERT_TRUE(Until([&] { return Holds(p_template); }));
        ASSERT_TRUE(Until([&] { return Engine::FindTouchable(p_button).has_value(); }));
        RunTicks(20);
    }
    // The foe counts as the attacker, and the blow points from it to p_who, so where the foe
    // stands decides the side from which the hit comes.
    void Hurt(const GameEntity& p_who, float p_value) {
        const Vector3 from = (PlaceOf(p_who) - PlaceOf(*Foe)).Normalized();
        Combat::CombatUtility::ApplyDamage(Online.Server(), IdOf(*Foe), IdOf(p_who), {p_value, EHitPartMask::Body},
                                           PlaceOf(p_who) + UP, from);
    }

    GameEntity& Seen() { return *LocalPlayerOf(Client().game); }
    // Looks the weapon up anew on each call, so the waits follow a swap. The client must already
    // have its player and a weapon in hand.
    GameEntity& Weapon() { return *Combat::WeaponUtil::GetCurrentWeapon(Client().game, Seen()); }
    static float HealthOf(const GameEntity& p_who) { return p_who.Get<CurrentHealth>().Value; }

    void TryRifle();
    void TrySlingshot();
    void TryGrenade();
    void TryBat();

    // Null until MeetBots has run. The client has its own entity for each bot, which the tests
    // find by the same Id.
    GameEntity *Friend = nullptr, *Foe = nullptr;
};

void CombatTour::TryRifle() {
    ASSERT_NO_FATAL_FAILURE(Arm("Rifle", "Focus"));
    Face(8);
    RunTicks(60);
    Stop("rifle");
    Feed::Press(EKey::MouseLeft);
    ASSERT_TRUE(Until([&] { return Weapon().Get<WeaponMagazine>().Current == 16; }));
    Stop("rifle-fire");
    // The button pressed above is still down, so the rifle goes on firing until the foe falls.
    ASSERT_TRUE(Until([&] { return Foe->Has<KnockedOut>(); }));
    Feed::Release(EKey::MouseLeft);
    ASSERT_TRUE(Until([&] { return Shows("K.O.!"); }));
    Hold({EKey::R}, 2);
    EXPECT_TRUE(Weapon().Has<WeaponReloading>());
    Stop("rifle-knock-out");
    RunTicks(20);
    // Checked a second time after the ticks, so a reload that starts and breaks off at once fails
    // here.
    EXPECT_TRUE(Weapon().Has<WeaponReloading>());
    Stop("rifle-reload");
}

void CombatTour::TrySlingshot() {
    ASSERT_NO_FATAL_FAILURE(Arm("Slingshot", "Focus"));
    Face(14);
    Feed::Press(EKey::MouseLeft);
    RunTicks(20);
    Stop("slingshot-drawn");
    Feed::Release(EKey::MouseLeft);
    ASSERT_TRUE(Until([&] { return Weapon().Has<WeaponLastShoot>(); }));
    RunTicks(3);
    Stop("slingshot-shot");
    ASSERT_TRUE(Until([&] { return HealthOf(*Foe) < 100; }));
}

void CombatTour::TryGrenade() {
    ASSERT_NO_FATAL_FAILURE(Arm("Grenade", "Attack"));
    Face(11);
    LookAt(PlaceOf(*Foe) + UP * 0.2f);
    Feed::Press(EKey::MouseLeft);
    RunTicks(15);
    Stop("grenade-aim");
    Feed::Release(EKey::MouseLeft);
    ASSERT_TRUE(Until([&] { return !Client().game.GetGroup(AllOf<PhysicsProjectile>()).empty(); }));
    RunTicks(2);
    Stop("grenade-throw");
    ASSERT_TRUE(Until([&] { return HealthOf(*Foe) < 100; }));
    RunTicks(7);
    Stop("grenade-blast");
}

void CombatTour::TryBat() {
    ASSERT_NO_FATAL_FAILURE(Arm("Bat", "Charge"));
    Face(1.9f);
    Feed::Press(EKey::MouseRight);
    RunTicks(40);
    EXPECT_TRUE(Combat::WeaponUtil::IsBlocking(&Weapon()));
    Stop("bat-block");
    Feed::Release(EKey::MouseRight);
    Feed::Press(EKey::MouseLeft);
    RunTicks(40);
    Feed::Release(EKey::MouseLeft);
    // Face gave the foe 100, so the blow must take more than 50. The other weapons need just any
    // loss.
    ASSERT_TRUE(Until([&] { return HealthOf(*Foe) < 50; })) << "a charged strike";
    RunTicks(1);
    Stop("bat-strike");
}

TEST_F(CombatTour, UsesEachWeapon) {
    ASSERT_NO_FATAL_FAILURE(MeetBots());
    ASSERT_NO_FATAL_FAILURE(TryRifle());

    const auto stations = All(AllOf<WeaponSwapper>());
    // The search compares each station's WeaponRef. One star opens the iterator and the other the
    // pointer, so a station with the slingshot must exist.
    const GameEntity& station =
        **std::ranges::find(stations, ObjectReference{"Slingshot"},
                            [](const GameEntity* p_one) { return p_one->Get<WeaponSwapper>().WeaponRef; });
    // The offset is turned with the station, so the player stands on the same side of it whichever
    // way it faces.
    Put(Player(), PlaceOf(station) + station.Get<Transforms::Rotation>().Value * Vector3{0.4f, 0, 2.7f}, 0);
    LookAt(PlaceOf(station) + UP * 1.1f);
    RunTicks(45);
    ASSERT_TRUE(Until([&] { return Shows("Hold to swap"); }));
    Stop("weapon-stations");
    // While the server's answer is on its way, the station must not ask for another try.
    Online.Match().Wires.Delay = 0.15;
    RunTicks(100);
    Feed::Press(EKey::E);
    ASSERT_TRUE(Until([&] { return HasHeard("WeaponSwapped"); }));
    Feed::Release(EKey::E);
    int signs = 0;
    ASSERT_TRUE(Until([&] {
        // Adds 1 for each check that finds the prompt, so a single flicker between the sound and
        // the new weapon in hand fails the test.
        signs += Shows("Hold to swap");
        return Holds("Slingshot");
    }));
    EXPECT_EQ(signs, 0);
    Online.Match().Wires.Delay = 0;

    ASSERT_NO_FATAL_FAILURE(TrySlingshot());
    ASSERT_NO_FATAL_FAILURE(TryGrenade());
    ASSERT_NO_FATAL_FAILURE(TryBat());
    // Sounds gather over the whole test, so one check after the last weapon covers them all.
    ExpectHeard({"RifleShot", "ReloadStart", "ReloadEnd", "HitThud", "HitConfirm", "KnockOutDealt", "HoldLoop"});
    ExpectHeard({"WeaponSwapped", "WeaponDraw", "SlingshotDraw", "SlingshotShot", "FuseHiss", "Blast"});
    ExpectHeard({"BatCharge", "BatSwing", "BatHit"});
}

TEST_F(CombatTour, RevivesAFriendIsHitAndKnockedOut) {
    ASSERT_NO_FATAL_FAILURE(MeetBots());
    Face(9);
    // Twice the player's place less the foe's mirrors the foe through the player. With the foe 9
    // metres ahead at about 124.4, that gives 111.6 on both axes, and 3 more on x puts the friend
    // behind and to the side.
    Put(*Friend, PlaceOf(Player()) * 2 - PlaceOf(*Foe) + Vector3{3, 0, 0}, 140);
    Hurt(*Friend, 500);
    RunTicks(25);
    Stop("friend-down-behind");
    Friend->Replace<CurrentHealth>({100});
    RunTicks(30);

    Put(*Friend, PlaceOf(*Foe) + Vector3{-0.8f, 0, -0.3f}, 140);
    Hurt(*Friend, 500);
    LookAt(PlaceOf(*Foe) + UP * 1.2f);
    ASSERT_TRUE(Until([&] { return Client().game.Find<Indices::Id>(IdOf(*Friend))->Has<KnockedOut>(); }));
    RunTicks(15);
    Stop("friend-down-before-enemy");
    // The body lies behind the feet, and stays so while the fallen player looks around.
    const Vector3 ahead = (PlaceOf(*Foe) - PlaceOf(Player())).Normalized();
    Friend->Replace<CurrentHealth>({100});
    Put(*Friend, PlaceOf(Player()) + ahead * 4.2f, 45);
    RunTicks(30);
    Hurt(*Friend, 500);
    ASSERT_TRUE(Until([&] { return Client().game.Find<Indices::Id>(IdOf(*Friend))->Has<KnockedOut>(); }));
    // Same place, new angle: the friend turns from 45 to 200 while down, and the prompt to revive
    // must still come up.
    Put(*Friend, PlaceOf(*Friend), 200);
    RunTicks(15);
    ASSERT_TRUE(Until([&] { return Shows("Hold to revive"); }));
    Feed::Press(EKey::E);
    RunTicks(50);
    Stop("reviving");
    Hurt(Player(), 5);  // the progress starts again
    // The key has been down since before the blow, so the revival must start again and finish
    // without a second press.
    ASSERT_TRUE(Until([&] { return !Friend->Has<KnockedOut>(); }));
    Feed::Release(EKey::E);
    EXPECT_EQ(HealthOf(*Friend), 40);
    ASSERT_TRUE(Until([&] { return HasHeard("Revived"); }));
    // Without this, the wait for the same sound after the player's own revival would pass on the
    // friend's.
    Forget("Revived");

    Put(*Friend, PlaceOf(Player()) * 2 - PlaceOf(*Foe) + Vector3{0.6f, 0, 0}, 45);
    LookAt(PlaceOf(*Foe) + UP * 1.2f);
    AimAt(Online.Server(), *Friend, PlaceOf(*Foe) + UP);
    RunTicks(10);
    CreateCommand<Combat::Weapon::Input::Attack>(Online.Server(), {}, IdOf(*Friend));
    const GameEntity& gun =
        *Combat::WeaponUtil::GetCurrentWeapon(Client().game, *Client().game.Find<Indices::Id>(IdOf(*Friend)));
    ASSERT_TRUE(Until([&] { return gun.Has<HitscanShootTrail>(); }));
    Stop("friend-shoots-from-behind");

    // Looks about 17 degrees off the z axis while the foe stands at 45, so the hit comes from the
    // side and not from straight ahead.
    LookAt(PlaceOf(Player()) + Vector3{3, 1.5f, 10});
    CreateCommand<Combat::Weapon::Input::Attack>(Online.Server(), {}, IdOf(*Foe));
    Hurt(Player(), 45);
    ASSERT_TRUE(Until([&] { return Seen().Has<DamageTaken>(); }));
    RunTicks(3);
    Stop("hit");

    Hurt(Player(), 500);
    ASSERT_TRUE(Until([&] { return Shows("Respawn in"); }));
    RunTicks(10);
    Stop("knocked-out-just-now");
    // Sends the command anew at each check, as a friend who keeps the key down would, until
    // p_isDone says yes.
    const auto revive = [&](auto p_isDone) {
        return Until([&] {
            CreateCommand<Combat::Revive::Inputs::Revive>(Online.Server(), {IdOf(Player())}, IdOf(*Friend));
            return p_isDone();
        });
    };
    // The counter lives inside the callable and grows by 1 with each check, so this ends at the
    // 16th, with the player still down and the revival under way.
    ASSERT_TRUE(revive([ticks = 0]() mutable { return ++ticks > 15; }));
    EXPECT_TRUE(Shows("Help is here…"));
    Stop("being-revived");
    ASSERT_TRUE(revive([&] { return !Shows("Respawn in"); }));
    ASSERT_TRUE(Until([&] { return HasHeard("Revived"); }));

    // One can choose a card while one waits.
    Player().Replace<Leveling::PlayerExperience>({2, 0, 1000});
    Hurt(Player(), 500);
    ASSERT_TRUE(Until([&] { return Shows("Respawn in"); }));
    ASSERT_TRUE(Until([&] { return Engine::FindTouchable("ChooseCard").has_value(); }));
    RunTicks(30);
    Stop("knocked-out");
    ASSERT_TRUE(Until([&] { return Engine::FindTouchable("Respawn").has_value(); }));
    Tap("Respawn");
    ASSERT_TRUE(Until([&] { return Shows("100 / 100"); }));
    ASSERT_TRUE(Until([&] { return !Shows("Knocked out!"); }));
    ASSERT_TRUE(Until([&] { return Holds("Rifle"); }));
    RunTicks(40);
    ExpectHeard({"HitTaken", "Hurt", "KnockedOut", "Respawned"});
}

TEST_F(CombatTour, SeesToolsInHandsAndTheSettingsOfItsWeapon) {
    ASSERT_NO_FATAL_FAILURE(MeetBots());
    Face(3);
    for (const std::string tool : {"HoldableMap", "WalkieTalkie", "InstantCamera"}) {
        CreateCommand<Holdables::Inputs::GrabHoldableTool>(Online.Server(), {tool}, IdOf(*Foe));
        if (tool == "WalkieTalkie") Hold({EKey::T});
        RunTicks(40);
        CreateCommand<Holdables::Inputs::ToggleHoldableFocus>(Online.Server(), {}, IdOf(*Foe));
        RunTicks(25);
        Stop("uses-" + tool);
    }
    Hold({EKey::H});
    ASSERT_TRUE(Until([&] { return Holds("Rifle"); }));
    Player().Replace<Immortal>({0});
    RunTicks(10);
    Stop("immortal");
    // Must go before the blow in the menu below, which has to take 45 from 100 and leave the 55
    // that the screen is asked for.
    Player().Remove<Immortal>();

    Hold({EKey::Escape});
    Tap("Controls");
    RunTicks(20);
    EXPECT_TRUE(Shows("Aim assist"));
    EXPECT_TRUE(Shows("Fire while aiming"));
    Stop("aim-assist");
    Hurt(Player(), 45);
    ASSERT_TRUE(Until([&] { return Shows("55 / 100"); })) << "a menu doesn't hide that somebody attacks";
    RunTicks(4);
    Stop("hurt-in-menu");
    ExpectHeard({"PaperRustle", "RadioOn", "ItemTake", "ItemStow"});
}

TEST_F(CombatTour, TakesAPhotoAndThrowsTheBall) {
    ASSERT_NO_FATAL_FAILURE(Arrive());
    Hold({EKey::P});
    ASSERT_TRUE(Until([&] { return Shows("Photos land in your pictures"); }));
    ASSERT_TRUE(Until([&] { return Engine::FindTouchable("Focus").has_value(); }));
    Stop("photo-aim");
    Tap("Focus");
    Stop("photo");
    Tap("Reverse");
    RunTicks(20);
    Stop("photo-selfie");
    // The folder is read right after this, so the pictures must be finished first.
    Gallery::Wait();
    const std::filesystem::directory_iterator album(DeviceFolders::Current->Pictures / "Marrow Vale");
    ASSERT_NE(album, end(album));
    EXPECT_GT(album->file_size(), 50'000) << "more than one colour";
    Hold({EKey::Escape});
    ASSERT_FALSE(Shows("Photos land in your pictures"));

    const GameEntity& ball = *All(AllOf<Holdables::Pickables::Pickable>()).at(0);
    // The ball lies 1 along x and 1.8 along z from here, which is a turn of about 29 degrees, so
    // 30 faces it.
    Put(Player(), PlaceOf(ball) + Vector3{-1, 0, -1.8f}, 30);
    LookAt(PlaceOf(ball) + UP);
    Stop("ball");
    Hold({EKey::E});
    ASSERT_TRUE(Until([&] { return Holds("Ball"); }));
    Stop("ball-held");
    Hold({EKey::MouseLeft});
    EXPECT_FALSE(ball.Has<Holdables::HoldableOwner>());
    ExpectHeard({"Shutter"});
}

}
