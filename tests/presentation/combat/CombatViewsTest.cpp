/*
 * Checks what players see, hear and can press in a fight while the wires between clients and
 * server delay or lose packets. ArmedPlayer has a single player whose keys and fingers are fed by
 * hand; the plain tests build a TestFight of their own, mostly to watch one player through
 * another's client. Input is fed, Settle or RunTicks carries it, and then the client's prediction,
 * the server's weapon or the objects of the view are compared. Views come from assets, so tests
 * finish the loads before they look for buttons or parts.
 */
#include "core/assets/AssetLoad.h"
#include "core/assets/AssetsExtensions.h"
#include "core/device/DeviceFile.h"
#include "core/device/Gallery.h"
#include "core/views/ObjectView.h"
#include "data/combat/CombatUI.h"
#include "data/meta/Leveling.h"
#include "data/ui/Elements.h"
#include "data/world/Spawning.h"
#include "engine/ComponentTypes.h"
#include "engine/Scene.h"
#include "engine/animation/Animator.h"
#include "engine/render/MeshRenderers.h"
#include "engine/render/QuadRenderers.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Image.h"
#include "gameplay/avatars/AvatarDBUtil.h"
#include "gameplay/common/NotificationsUtil.h"
#include "gameplay/world/teams/TeamsUtil.h"
#include "presentation/avatars/AnimatorView.h"
#include "presentation/combat/weapons/WeaponChoices.h"
#include "presentation/rendering/CameraHolders.h"
#include "presentation/ui/elements/Displayables.h"
#include "presentation/ui/pins/Pins.h"
#include "tests/TestFight.h"
#include "tests/TestHands.h"
#include "tests/support/TestFolder.h"

namespace Drovix {

using namespace Combat::Damages;
using namespace Combat::Weapon;
using Engine::EKey;
using Engine::Object;
namespace Feed = Engine::Feed;

template <class TEntity>
static Object& ObjectOf(TestFight& p_fight, const TEntity& p_entity) {
    // The view is made some time after its entity, so it is awaited. The reference is good for as
    // long as that view exists.
    p_fight.Await("a view", [&] { return p_entity.template Has<Views::ViewPrefabInstance>(); });
    return *p_entity.template Get<Views::ViewPrefabInstance>().Instance;
}

static void FinishLoads(TestFight& p_fight) {
    // Ticks can ask for further assets, and finished assets can lead to more. The loop therefore
    // alternates between both until a round has had nothing to load, and runs at least five ticks.
    do p_fight.Match.RunTicks(5);
    while (Assets::FinishLoads());
}

/// How many objects whose names start like this are active in the default scene, where sounds and pooled effects are.
static int CountActive(
    std::string_view p_name, bool (*p_counts)(const Object&) = [](const Object&) { return true; }) {
    int count = 0;
    // A lambda cannot call itself by name, so it gets itself as its first argument. The extra
    // condition is asked last, only of active objects with the right name, and may thus rely on
    // components that other objects lack.
    const auto visit = [&](const auto& p_visit, const Object& p_object) -> void {
        count += p_object.IsActiveInScene() && p_object.Name().starts_with(p_name) && p_counts(p_object);
        for (const Object* child : p_object.Children()) p_visit(p_visit, *child);
    };
    for (const Object* root : Engine::Scene::Default().Roots()) visit(visit, *root);
    return count;
}

/// One player, 100 ms from its server.
class ArmedPlayer : public testing::Test, public TestFight, public TestHands {
protected:
    ArmedPlayer() : TestFight({"occult"}, 0.1) { FinishLoads(*this); }
    void RunTicks(int p_ticks) override { Match.RunTicks(p_ticks); }

    void Equip(const std::string& p_weapon) {
        Arm(0, p_weapon);
        FinishLoads(*this);
    }
    int Shots() { return WeaponOf(0).Get<WeaponMagazine>().Current; }
    /// Does something while the network is away for so many ticks, and then waits until it has recovered.
    void WithoutNetwork(const std::function<void()>& p_act, int p_ticks = 20) {
        // Each packet in both directions is dropped while p_act runs and for p_ticks afterwards.
        // The 60 ticks at the end let client and server agree again.
        Match.Wires.Drops = [](std::span<const uint8_t>) { return true; };
        p_act();
        RunTicks(p_ticks);
        Match.Wires.Drops = nullptr;
        RunTicks(60);
    }
    Object& Element(const char* p_name) {
        // Looked up anew at each call, since elements can be replaced during a test. The name may
        // be a path, such as ReloadRing/Fill.
        return PartOf<Engine::RectTransform>(ObjectOf(*this, *Client.uI.UniqueEntity<Drovix::UI::UIRoot>()), p_name)
            .Owner();
    }

    Contexts& Client = Match.Client();
};

TEST_F(ArmedPlayer, AsksForARespawnUntilItComes) {
    using namespace Episodes::Spawning;
    GameEntity& player = OnServer(0);
    player.Replace<CurrentHealth>({0});
    Await("the knock-out", [&] { return OnClient(0).Has<KnockedOut>(); });
    player.Replace<RespawnTime>({0});
    Await("the button", [] { return Engine::FindTouchable("Respawn").has_value(); });
    Tap("Respawn");
    RunTicks(60);
    ASSERT_TRUE(player.Has<KnockedOut>()) << "its team has no place to respawn yet";

    GameEntity& team = *Teams::TeamOf(Match.Server().game, player);
    GameEntity& point = Match.Server().game.CreateEntity();
    point.Add<Transforms::Position>({{3, 0, 3}});
    team.Set<Episodes::InExploration>(true);
    // Only now is there a place to respawn. The button is not tapped again, so the respawn must
    // come from the one tap above, which the client has to keep asking for.
    team.Replace<SpawnPointRef>({IdOf(point)});
    Await("the respawn", [&] { return !player.Has<KnockedOut>(); });
}

TEST_F(ArmedPlayer, LooksAroundWithTheMouseWhileKnockedOut) {
    OnServer(0).Replace<CurrentHealth>({0});
    Await("the knock-out", [] { return Shows("Knocked out!"); });
    const float before = AnglesOf(OnServer(0)).Y;
    Feed::MoveMouse({}, {160, 0});
    RunTicks(15);
    EXPECT_NEAR(AnglesOf(OnServer(0)).Y - before, 18, 0.05f);
}

TEST_F(ArmedPlayer, ReadsNoGainOfExperienceOfTheLastMatch) {
    using namespace Leveling;
    // The group follows the entities that exist, so its size can be read again after the match. It
    // must have been filled before for the zero at the end to mean anything.
    const auto gains = Client.commands.GetGroup(AllOf<PlayerExperiencePointsAdded>());
    for (const auto reason : {EExperienceReason::Loot, EExperienceReason::Robot, EExperienceReason::Turret})
        CreateInput<PlayerExperiencePointsAdded>(Match.Server(), {10, reason}, Match.ClientId());
    RunTicks(15);
    EXPECT_GE(gains.size(), 1u) << "each is shown for a second";
    Match.Server().game.DestroyUnique<Episodes::EpisodeUserList>();
    Await("the end of the match", [&] { return !OnClient(0).Has<PlayerExperience>(); });
    RunTicks(5);
    EXPECT_EQ(gains.size(), 0u);
}

TEST_F(ArmedPlayer, StillReadsNotificationsBeforeChoosingACard) {
    OnServer(0).Replace<Leveling::LevelUp>({});
    Await("the offer", [&] { return OnClient(0).Has<Leveling::LevelUp>(); });
    NotificationsUtil::CreateNotification(Client.uI, "Copied", Drovix::UI::Notifications::ENotificationType::Big);
    Await("the notification", [] { return Shows("Copied"); });
    // The offer of cards is still open, so the notification was shown next to it and not after it.
    EXPECT_TRUE(OnClient(0).Has<Leveling::LevelUp>());
}

TEST_F(ArmedPlayer, KeepsTheSettingsOfAWeaponThatWasLost) {
    // Reads aim assist and automatic fire, in this order, from the weapon that the given role has
    // in its hand.
    const auto settings = [&](Contexts& p_role) {
        const GameEntity& weapon = *HeldIn(p_role, 0);
        return std::pair(IsOn(weapon, EChoice::AimAssist), IsOn(weapon, EChoice::Autoshoot));
    };
    Equip("Slingshot");
    ASSERT_EQ(settings(Match.Server()), std::pair(true, false));
    Client.State<WeaponChoices>().Set(*HeldIn(Client, 0), EChoice::AimAssist, false);
    Client.State<WeaponChoices>().Set(*HeldIn(Client, 0), EChoice::Autoshoot, true);
    Settle();
    EXPECT_EQ(settings(Match.Server()), std::pair(false, true));

    // The weapon is destroyed on the server, so the slingshot equipped later is a new entity. It
    // can have the chosen settings only if they were kept outside the weapon.
    WeaponOf(0).Set<Destroyed>(true);
    RunTicks(2);
    Equip("Rifle");
    EXPECT_EQ(settings(Match.Server()), std::pair(false, true)) << "each kind of weapon has its own";
    Equip("Slingshot");
    Settle();
    EXPECT_EQ(settings(Match.Server()), std::pair(false, true));
    EXPECT_EQ(settings(Client), std::pair(false, true));

    Equip("Grenade");
    Client.State<WeaponChoices>().Set(*HeldIn(Client, 0), EChoice::Autoshoot, true);
    Settle();
    // The client wants automatic fire for the grenade, but the server must leave it off.
    EXPECT_FALSE(settings(Match.Server()).second) << "it could never be thrown";
}

TEST_F(ArmedPlayer, GetsTheSettingThatItChoseWithoutAConnection) {
    // The choice below is a change only if automatic fire is on at first.
    ASSERT_TRUE(IsOn(WeaponOf(0), EChoice::Autoshoot));
    Match.Disconnect();
    Client.State<WeaponChoices>().Set(*HeldIn(Client, 0), EChoice::Autoshoot, false);
    // The choice is made while nobody can hear it, and the server must learn of it after the next
    // login without a second choice.
    RunTicks(100);
    LogIn(0);
    RunTicks(40);
    EXPECT_FALSE(IsOn(WeaponOf(0), EChoice::Autoshoot));
}

TEST_F(ArmedPlayer, FiresWhileTheButtonIsHeldAndReloadsByTheKey) {
    EXPECT_FALSE(Engine::FindTouchable("Reload")) << "the magazine is full";
    Hold({EKey::MouseLeft}, 20);
    Settle();
    // The magazine holds 20, so 20 ticks of holding the button have cost five shots.
    EXPECT_EQ(Shots(), 15);
    EXPECT_TRUE(Shows("15"));

    Hold({EKey::R});
    // While the rifle reloads, the ring is visible and the button of the weapon cannot be used.
    // Both must be back as before once the magazine is full.
    EXPECT_EQ(Element("ReloadRing").Find<Engine::CanvasGroup>()->Alpha(), 1);
    EXPECT_FALSE(Engine::FindTouchable("Focus").value().IsInteractable);
    RunTicks(60);
    EXPECT_EQ(Shots(), 20);
    EXPECT_EQ(Element("ReloadRing").Find<Engine::CanvasGroup>()->Alpha(), 0);
    EXPECT_TRUE(Engine::FindTouchable("Focus").value().IsInteractable);
    EXPECT_EQ(Match.Errors(), "");
}

TEST_F(ArmedPlayer, ReadsItsShotsAlsoWhenTheMagazineComesAfterTheOverlay) {
    GameEntity& rifle = WeaponOf(0);
    rifle.Remove<WeaponMagazineCapacity>();
    rifle.Remove<WeaponMagazine>();
    Settle();
    // The overlay is destroyed while the weapon has no magazine and is built again without one.
    // The number must still appear when the capacity comes later, here 77, which no other part of
    // the test uses.
    Client.uI.UniqueEntity<Combat::UI::WeaponOverlay>()->Set<Destroyed>(true);
    RunTicks(5);
    FinishLoads(*this);
    rifle.Add<WeaponMagazineCapacity>({77});
    Settle();
    EXPECT_TRUE(Shows("77"));
    EXPECT_TRUE(Element("Shots").IsActiveInScene());
}

TEST_F(ArmedPlayer, SeesHowMuchOfAReloadIsLeft) {
    WeaponOf(0).Replace<WeaponMagazine>({3});
    WeaponOf(0).Replace<WeaponReloading>({TimeHelpers::Now(Match.Server()) + 24});  // half of it
    RunTicks(10);
    // With 24 ticks left as half, a reload takes 48. Ten ticks later about 34 / 48 = 0.7 of the
    // ring is full. A ring that began empty when the reload was first seen would be at about 10 /
    // 24 = 0.4.
    EXPECT_GT(Element("ReloadRing/Fill").Find<Engine::Image>()->FillAmount(), 0.5f);
}

TEST_F(ArmedPlayer, FiresOnceForAShortClick) {
    // Even a press of one tick must give a shot, and one of three must not give two.
    for (const int ticks : {1, 2, 3}) {
        const int before = Shots();
        Hold({EKey::MouseLeft}, ticks);
        Settle();
        EXPECT_EQ(before - Shots(), 1) << ticks;
        EXPECT_FALSE(WeaponOf(0).Is<Holdables::HoldableInFocus>()) << ticks;
    }
}

TEST_F(ArmedPlayer, MayPressAMomentTooEarly) {
    // Presses while the weapon is not ready and holds on, so that the wish is still there when it
    // becomes ready.
    const auto pressNow = [&](int p_ticks) {
        Feed::Press(EKey::MouseLeft);
        RunTicks(p_ticks);
        Feed::Release(EKey::MouseLeft);
        Settle();
    };
    Hold({EKey::MouseLeft}, 5);
    Hold({EKey::R});
    EXPECT_TRUE(WeaponOf(0).Has<WeaponReloading>());
    // The reload takes 48 of these 60 ticks, and the rifle must fire in those that remain. Fewer
    // than 19 shots left means that at least two of the 20 were fired.
    pressNow(60);
    EXPECT_LT(Shots(), 19) << "it fires as soon as the rifle is loaded";

    Equip("Slingshot");
    Hold({EKey::MouseLeft}, 15);
    EXPECT_FALSE(Engine::FindTouchable("Focus").value().IsInteractable);
    pressNow(30);
    // The slingshot begins with 6 stones. The first hold shoots one, and the press that came too
    // early shoots the second.
    EXPECT_EQ(Shots(), 4);

    Equip("Bat");
    Feed::Press(EKey::MouseLeft);
    // The bat strikes on release after charging. The tick of this strike is the start from which
    // the next charge is measured.
    RunTicks(20);
    Feed::Release(EKey::MouseLeft);
    RunTicks(3);
    const auto lastStrike = [&] { return HeldIn(Client, 0)->Get<WeaponLastShoot>().Value; };
    const uint32_t first = lastStrike();
    Feed::Press(EKey::MouseLeft);
    ASSERT_TRUE(Match.RunUntil([&] { return HeldIn(Client, 0)->Has<WeaponCharging>(); }, 30));
    // The charge must begin exactly 18 ticks after the strike, although the button went down
    // earlier: sooner would break the pause between strikes, later would lose time.
    EXPECT_EQ(TimeHelpers::Now(Client) - first, 18u);
    Settle();
    EXPECT_TRUE(WeaponOf(0).Has<WeaponCharging>()) << "the server agrees";
    Feed::Release(EKey::MouseLeft);
    Settle();
    EXPECT_GT(lastStrike(), first + 18);
}

TEST_F(ArmedPlayer, StopsFiringAlthoughAMenuHidesTheButton) {
    Feed::Press(EKey::MouseLeft);
    RunTicks(10);
    // An entity that is displayed and hides the overlay stands for a menu. The finger is still on
    // the mouse button when the button on the screen disappears.
    UIEntity& menu = Client.uI.CreateEntity();
    menu.Set<Holdables::UI::HideHoldableOverlay>(true);
    menu.Add<Drovix::UI::Displayable>({true});
    RunTicks(30);
    EXPECT_FALSE(Engine::FindTouchable("Focus"));
    EXPECT_FALSE(Shows("20"));
    Feed::Release(EKey::MouseLeft);
    Settle();
    EXPECT_FALSE(WeaponOf(0).Is<Holdables::HoldableInFocus>());
}

TEST_F(ArmedPlayer, HasAWeaponThatFollowsItsButtonWhateverComesBetween) {
    // A weapon can be in use in three ways, and the buttons below need them all: rifle and
    // slingshot are focused, the bat is charged with the left button and blocks with the right.
    const auto isInUse = [&] {
        const GameEntity& weapon = WeaponOf(0);
        return weapon.Is<Holdables::HoldableInFocus>() || weapon.Has<WeaponCharging>() ||
               Combat::WeaponUtil::IsBlocking(&weapon);
    };
    // Gives the default for a weapon that has not fired yet, so that the comparison works for it
    // too.
    const auto lastShot = [&] { return WeaponOf(0).GetOrDefault<WeaponLastShoot>().Value; };
    // The cases read these two by reference. The loop must set them before it lets a case happen.
    const char* weapon = nullptr;
    EKey button = EKey::None;
    const auto press = [&] { Feed::Press(button); };
    const auto pressAndHold = [&] {
        press();
        Settle();
    };
    const struct {
        const char* Name;
        std::function<void()> Happens;
        bool IsInUse;  ///< afterwards
    } CASES[] = {
        {"nothing", pressAndHold, true},
        {"the press is lost", [&] { WithoutNetwork(press); }, true},
        {"the press comes too late",
         [&] {
             // For ten ticks the way takes 0.4 seconds, then again 0.1. The press reaches the
             // server after the tick for which it was meant and must still count.
             Match.Wires.Delay = 0.4;
             press();
             RunTicks(10);
             Match.Wires.Delay = 0.1;
             RunTicks(60);
         },
         true},
        {"the release is lost",
         [&] {
             pressAndHold();
             // The packets are lost for 100 ticks, so the server must learn later that the button
             // is up, though the release itself was never delivered.
             WithoutNetwork([&] { Feed::Release(button); }, 100);
         },
         false},
        {"a menu opens",
         [&] {
             pressAndHold();
             Hold({EKey::Escape});
             Hold({EKey::Escape});
         },
         false},
        {"another window has the focus",
         [&] {
             pressAndHold();
             Feed::SetFocus(false);
             Settle();
             Feed::SetFocus(true);
         },
         false},
        {"the connection is lost",
         [&] {
             pressAndHold();
             Match.Disconnect();
             RunTicks(100);
             LogIn(0);
             RunTicks(60);
         },
         false},
        {"the player is knocked out",
         [&] {
             pressAndHold();
             OnServer(0).Replace<CurrentHealth>({0});
             Await("the knock-out", [&] { return OnClient(0).Has<KnockedOut>(); });
             OnServer(0).Replace<CurrentHealth>({100});
             Await("the revival", [&] { return !OnClient(0).Has<KnockedOut>(); });
             // The weapon is equipped anew after the revival. The mouse button has been down all
             // the time, but that old press must not start the new weapon.
             Equip(weapon);
         },
         false},
        {"the player gets another weapon",
         [&] {
             pressAndHold();
             // The other weapon has to be of a different kind. The view is needed because two char
             // pointers would be compared by address.
             Equip(weapon == std::string_view("Rifle") ? "Slingshot" : "Rifle");
         },
         false},
    };
    const std::pair<const char*, EKey> BUTTONS[] = {{"Rifle", EKey::MouseLeft},
                                                    {"Slingshot", EKey::MouseLeft},
                                                    {"Bat", EKey::MouseLeft},
                                                    {"Bat", EKey::MouseRight}};
    for (const auto& [name, key] : BUTTONS)
        for (const auto& [trouble, happens, isInUseAfter] : CASES) {
            SCOPED_TRACE(std::string(name) + " " + std::string(Drovix::NameOf(key)) + ": " + trouble);
            weapon = name;
            button = key;
            Equip(weapon);
            happens();
            Settle();
            EXPECT_EQ(isInUse(), isInUseAfter);
            // Read after the trouble. If that has already ended the use, the release below must
            // not shoot any more. If the weapon is still in use, a shot on release is right.
            const uint32_t before = lastShot();
            Feed::Release(button);
            Settle();
            EXPECT_FALSE(isInUse());
            EXPECT_TRUE(isInUseAfter || lastShot() == before) << "nobody has let go of a drawn weapon";
        }
}

TEST_F(ArmedPlayer, SeesOneTrailForAShotThatIsPredictedReplayedAndConfirmed) {
    Send<Combat::Weapon::Input::Attack>(0);
    int most = 0;
    // The highest number at any one time counts, since three trails for one shot could lie in
    // different ticks but would overlap while they are visible.
    for (int tick = 0; tick < 30; ++tick, RunTicks(1)) most = std::max(most, CountActive("ShotTrail ("));
    EXPECT_EQ(most, 1);
    EXPECT_EQ(CountActive("ShotTrail ("), 0);
}

TEST_F(ArmedPlayer, ShootsTheSlingshotOnReleaseUnlessThatIsCancelled) {
    Equip("Slingshot");
    Feed::Press(EKey::MouseLeft);
    RunTicks(15);
    // The right button cancels the drawn shot, so the release that follows must leave all 6
    // stones.
    Hold({EKey::MouseRight});
    Feed::Release(EKey::MouseLeft);
    Settle();
    EXPECT_EQ(Shots(), 6);

    Hold({EKey::MouseLeft}, 15);
    // The second attempt is let go without a cancel: one trail for one stone, which is gone again
    // after two seconds.
    EXPECT_EQ(CountActive("StoneTrail ("), 1);
    RunTicks(60);
    EXPECT_EQ(CountActive("StoneTrail ("), 0);
    EXPECT_EQ(Shots(), 5);
}

TEST_F(ArmedPlayer, ThrowsAGrenadeByItsKeyWithoutAiming) {
    Equip("Grenade");
    Feed::Press(EKey::H);
    // The test waits for the throw while the key is still down. It must not depend on the release.
    ASSERT_TRUE(Match.RunUntil([&] { return WeaponOf(0).Has<WeaponLastShoot>(); }, 30));
    Feed::Release(EKey::H);
}

TEST_F(ArmedPlayer, ShootsInTheTickThatHearsOfTheRelease) {
    for (const char* weapon : {"Slingshot", "Grenade"}) {
        Equip(weapon);
        for (const int ticks : {1, 2, 20}) {
            Feed::Press(EKey::MouseLeft);
            RunTicks(ticks);
            // The attack must not begin while the button is held, and one tick after the release
            // the client must already predict it, without an answer from the server.
            EXPECT_FALSE(HeldIn(Client, 0)->Is<WeaponAttack>()) << weapon << ticks;
            Feed::Release(EKey::MouseLeft);
            RunTicks(1);
            EXPECT_TRUE(HeldIn(Client, 0)->Is<WeaponAttack>()) << weapon << ticks;
            int more = 0;
            // The attack just seen is counted first, before the loop runs another tick. A total of
            // 1 therefore means that neither the server's confirmation nor a replay has started it
            // again.
            for (int tick = 0; tick < 60; ++tick, RunTicks(1)) more += HeldIn(Client, 0)->Is<WeaponAttack>();
            EXPECT_EQ(more, 1) << weapon << ticks << ": only this attack, which lasts until the next tick begins";
        }
    }
}

TEST(Others, SeeNoStoneBehindTheWallThatStopsIt) {
    TestFight fight({"occult", "fixers"}, 0.1);
    // The wall is 1 thick around Z = 14, so its near side is at 13.5. A stone that is seen beyond
    // 13.6 would have gone through it.
    fight.AddBox({0, 5, 14}, {10, 10, 1});
    fight.Place(1, {7, 0, 7}, 180);
    fight.Arm(0, "Slingshot");
    Contexts& watcher = fight.Match.Client(1);
    for (int shot = 0; shot < 5; ++shot) {
        fight.AimAt(0, {0, 3, 14});
        LetFly(fight.Match.Client());
        fight.Match.RunTicks(1);
        float furthest = 0;
        for (int tick = 0; tick < 60; ++tick, fight.Match.RunTicks(1))
            for (const GameEntity& stone : watcher.game.GetGroup(AllOf<BallisticProjectileTrajectory>()))
                furthest = std::max(furthest, ObjectOf(fight, stone).WorldPosition().Z);
        // Also proves that the watcher saw the stone fly at all, as the furthest distance starts
        // at 0.
        EXPECT_GT(furthest, 3);
        EXPECT_LT(furthest, 13.6f);
    }
}

TEST(Others, AreSeenToFireEachShotWhileTheyAim) {
    using namespace Animations;
    TestFight fight({"occult", "fixers"}, 0.1);
    for (Contexts* role : {&fight.Match.Server(), &fight.Match.Client()}) role->game.Set<Realms::CurrentRealm>(true);
    Contexts& watcher = fight.Match.Client(1);
    fight.OnServer(0).Replace<Avatars::AvatarId>({"look"});
    fight.Settle();
    // The look is put into the watcher's own database, so that his client can build a body for the
    // shooter. Without a body there would be no animator to read.
    DB::Upsert(watcher.dB, DB::AvatarDBUtil::Record{.Id = "look", .Customizations = {{"top_robe"}}});
    for (int round = 0; round < 5; ++round) FinishLoads(fight);
    fight.Send<Holdables::Inputs::ToggleHoldableFocus>(0);
    uint32_t lastShot = 0;
    int shots = 0, seen = 0;
    bool fired = false;
    for (int tick = 0; tick < 150; ++tick, fight.Match.RunTicks(1)) {
        const auto* shot = fight.WeaponOf(0).TryGet<WeaponLastShoot>();
        // The exchange stores the tick of the latest shot and returns the one before, so a shot is
        // counted in the tick in which the value changes.
        shots += shot && std::exchange(lastShot, shot->Value) != shot->Value;
        const CharacterAnimator* body = AnimatorOf(ObjectOf(fight, *fight.Find(watcher, 0)));
        ASSERT_TRUE(body);
        ASSERT_TRUE(body->BodyAnimator());
        const bool fires = body->BodyAnimator()->GetInt("AttackState") == 2;
        // Counts the changes into the attack state, not the ticks spent in it. The exchange stands
        // first so that the state is also noted when nothing is fired.
        seen += !std::exchange(fired, fires) && fires;
    }
    EXPECT_GT(shots, 5);
    // The watcher sees everything later, so shots at the end may still be on their way.
    EXPECT_NEAR(seen, shots, 2);
}

TEST_F(ArmedPlayer, HasTheButtonsOfTheWeaponInItsHand) {
    Equip("Bat");
    EXPECT_TRUE(Engine::FindTouchable("Charge"));
    EXPECT_TRUE(Engine::FindTouchable("Block"));
    EXPECT_FALSE(Engine::FindTouchable("Focus"));
    // The number belongs to the rifle's magazine. It must go together with the rifle's button.
    EXPECT_FALSE(Shows("20"));
    Hold({EKey::T});
    AwaitHeld(0, "WalkieTalkie");
    FinishLoads(*this);
    EXPECT_FALSE(Engine::FindTouchable("Charge"));
    Hold({EKey::H});
    AwaitHeld(0, "Bat");
}

TEST_F(ArmedPlayer, NeverSeesWhatItTakesOutLieAtItsFeet) {
    const GameEntity& player = *LocalPlayerOf(Client.game);
    // True if the held item has a view within 0.3 of the player's own position, which is where his
    // feet are, and at least one visible mesh. An item without a view or with its meshes switched
    // off is fine.
    const auto liesAtFeet = [&] {
        const GameEntity* item = HeldIn(Client, 0);
        const auto* view = item ? item->TryGet<Views::ViewPrefabInstance>() : nullptr;
        if (!view || !view->Instance || Distance(view->Instance->WorldPosition(), PlaceOf(player)) > 0.3f) return false;
        return std::ranges::any_of(view->Instance->FindAllBelow<Engine::AMeshRenderer>(),
                                   [](const auto* p_mesh) { return p_mesh->IsEnabled(); });
    };
    for (const EKey key : {EKey::T, EKey::H}) {
        Hold({key});
        for (int tick = 0; tick < 60; ++tick, RunTicks(1)) {
            // Loads are finished in each tick, so that the item appears as early as it can,
            // possibly before it has been put into the hand.
            Assets::FinishLoads();
            ASSERT_FALSE(liesAtFeet()) << tick;
        }
    }
}

TEST_F(ArmedPlayer, IsShownTheSideFromWhichAHitCame) {
    // Direction is the way in which the hit flies, so it comes from the opposite side. A player
    // who heads to 90 and is hit by something flying along -FORWARD is hit from his left, and the
    // arc has to point along -RIGHT.
    const struct {
        float Heading;
        Vector3 Direction, OnScreen;
    } cases[] = {{0, -FORWARD, UP}, {0, RIGHT, -RIGHT}, {90, -FORWARD, -RIGHT}, {270, -RIGHT, -UP}};
    for (const auto& [heading, direction, onScreen] : cases) {
        Place(0, {}, heading);
        Combat::CombatUtility::ApplyDamage(Match.Server(), 0, IdOf(OnServer()), {5, EHitPartMask::Body}, {}, direction);
        RunTicks(15);
        const Object& arc = Element("HitIndicator");
        EXPECT_EQ(arc.Find<Engine::CanvasGroup>()->Alpha(), 1);
        EXPECT_LT(Angle(arc.WorldRotation() * UP, onScreen), 3) << heading;
    }
}

TEST_F(ArmedPlayer, SeesTheSideOfAHitAllTheTimeThatHitsFollow) {
    for (int tick = 0; tick < 60; ++tick, RunTicks(1)) {
        if (tick % 20 == 0)
            Combat::CombatUtility::ApplyDamage(Match.Server(), 0, IdOf(OnServer()), {5, EHitPartMask::Body}, {}, RIGHT);
        // A hit follows every 20 ticks, and the first needs up to 15 to be shown. From then on the
        // arc must stay fully visible, without fading out between two hits.
        ASSERT_TRUE(tick < 15 || Element("HitIndicator").Find<Engine::CanvasGroup>()->Alpha() == 1) << tick;
    }
}

TEST_F(ArmedPlayer, TurnsThroughNorthWithoutAJerkOfTheWeapon) {
    const Object& sway = *Engine::FindPart(ObjectOf(*this, *HeldIn(Client, 0)), "Sway");
    Place(0, {}, 359.5f);
    // From 359.5 to 0.5 is a turn of one degree, but the numbers differ by 359. Taken as numbers,
    // the difference would throw the weapon far to the side.
    OnServer().Replace<Transforms::Rotation>({Quaternion::FromEuler({0, 0.5f, 0})});
    for (int tick = 0; tick < 20; ++tick, RunTicks(1)) ASSERT_LT(Angle(sway.LocalRotation(), Quaternion::IDENTITY), 1);
}

TEST_F(ArmedPlayer, LooksThroughASquareAndTakesOnePhotoForEachPress) {
    Hold({EKey::P});
    AwaitHeld(0, "InstantCamera");
    FinishLoads(*this);
    EXPECT_NEAR(Cameras::PlayerCamera::Instance->Aspect(), 1, 0.01f);
    Tap("Focus");
    Settle();
    // The focus has to end by itself after the photo, or the next press could not take another
    // one.
    EXPECT_FALSE(HeldBy(0)->Is<Holdables::HoldableInFocus>());
    // Photos are saved in the background, so the album is counted only after the wait.
    Gallery::Wait();
    const std::filesystem::directory_iterator album(DeviceFolders::Current->Pictures / "Marrow Vale");
    EXPECT_EQ(std::distance(album, {}), 1);

    const TestFolder folder;
    WriteDeviceFile(folder / "pictures", "a file in place of the folder");
    {
        // The folder for pictures is replaced inside this block only, and a plain file already has
        // its name, so nothing can be saved there. The wait belongs inside, because the saving
        // must run into the false folder.
        const Replaced fullDisk(DeviceFolders::Current, DeviceFolders::Below(folder));
        Tap("Focus");
        Gallery::Wait();
    }
    EXPECT_TRUE(Match.RunUntil([] { return Shows("The photo could not be saved"); }, 30));

    Tap("Close");
    AwaitHeld(0, "Rifle");
    // Putting the camera away must give the whole screen back in place of the square.
    EXPECT_EQ(Cameras::PlayerCamera::Instance->Get().Viewport, (Rect{0, 0, 1, 1}));
}

TEST_F(ArmedPlayer, TakesOnePhotoForAPressHoweverLongItTakes) {
    Hold({EKey::P});
    AwaitHeld(0, "InstantCamera");
    FinishLoads(*this);
    Feed::Touch(0, Engine::FindTouchable("Focus")->Point);
    RunTicks(2);
    Feed::Lift(0);
    // The finger is already up when the focus comes, so whatever follows belongs to this one
    // press.
    Await("the focus", [this] { return HeldIn(Client, 0)->Is<Holdables::HoldableInFocus>(); });
    // The photo takes two seconds, and the input that ends the focus is lost, so that the focus returns.
    WithoutNetwork(
        [this] {
            // One tick and then a single frame of two seconds, both without a network. A focus
            // that comes back afterwards must not be taken for a second press.
            RunTicks(1);
            Engine::RunFrame(2);
        },
        5);
    Gallery::Wait();
    const std::filesystem::directory_iterator album(DeviceFolders::Current->Pictures / "Marrow Vale");
    EXPECT_EQ(std::distance(album, {}), 1);
}

TEST_F(ArmedPlayer, SeesThatABallLeavesNoHandForTheCamera) {
    const auto iconOfCamera = [this] { return Element("Camera/Icon").Find<Engine::Image>()->GetColor().A; };
    EXPECT_EQ(iconOfCamera(), 1);
    GameEntity& ball = AddEntityTemplateInstance(Match.Server().game.CreateEntity(), AssetReference{"Ball"});
    Await("the ball", [&] { return ball.Has<Holdables::Holdable>(); });
    // The client has to know the ball before the player can grab it, so the template is awaited on
    // the server and then sent over.
    Settle();
    Send<Holdables::Inputs::GrabHoldable>(0, {IdOf(ball)});
    Settle();
    EXPECT_LT(iconOfCamera(), 1);
}

TEST(WeaponAttackView, ShowsEachShotOfAnotherPlayerAlthoughSnapshotsSkipTicks) {
    TestFight fight;
    FinishLoads(fight);
    // The shooter's rifle as the other client shows it. The shooter's own client would predict the
    // shots and not depend on snapshots.
    Object& flash = *Engine::FindPart(ObjectOf(fight, *fight.HeldIn(fight.Match.Client(1), 0)), "Flash");
    fight.AimAt(0, {0, 20, 10});
    fight.Send<Holdables::Inputs::ToggleHoldableFocus>(0);
    int seen = 0;
    for (int tick = 0; tick < 60; ++tick) {
        // The fire is stopped 20 ticks before the end, so that the last shots can still reach the
        // watcher and the two numbers can be equal.
        if (tick == 40) CreateInput<Holdables::Inputs::ToggleHoldableFocus>(fight.Match.Client(0));
        fight.Match.RunTicks(1);
        seen += flash.IsActive();
        // Switched off by hand after each look, so that the flash is counted again only if a new
        // shot switches it on.
        flash.SetActive(false);
    }
    EXPECT_GT(seen, 5);
    EXPECT_EQ(seen, 20 - fight.WeaponOf(0).Get<WeaponMagazine>().Current);
}

TEST(WeaponSuccessfulAttackView, IsHeardOnceForEachAttackThatHits) {
    TestFight fight({"occult", "fixers", "fixers"});
    FinishLoads(fight);
    Contexts& client = fight.Match.Client(0);
    Object& rifle = ObjectOf(fight, *fight.HeldIn(client, 0));
    // The damage is applied in the client's own world, as its prediction would do it.
    const auto hit = [&](int p_target) {
        Combat::CombatUtility::ApplyDamage(client, IdOf(fight.OnClient(0)), IdOf(*fight.Find(client, p_target)),
                                           {9, EHitPartMask::Body}, {}, FORWARD);
    };
    // Two attacks happen in two ticks of one frame. The second one has two victims.
    rifle.SetActive(false);
    hit(1);
    fight.Match.RunTicks(1);
    hit(1), hit(2);
    fight.Match.RunTicks(1);
    rifle.SetActive(true);
    fight.Match.RunTicks(2);
    EXPECT_EQ(CountActive("EngineSound - HitConfirm"), 2);
}

TEST(HitscanShootTrailView, ShowsAnotherPlayersShotAlthoughItComesFromFar) {
    TestFight fight({"occult", "fixers"}, 0.15);
    FinishLoads(fight);
    // The server makes this attack itself. If the shooter's client had predicted it, its trails would be in the same
    // scene.
    CreateCommand<Input::Attack>(fight.Match.Server(), {}, IdOf(fight.OnServer(0)));
    // A trail counts only if its ends are more than 5 apart. A short piece near the watcher would
    // not tell him where the shot came from.
    const auto leadsToShooter = [](const Object& p_trail) {
        const auto& points = p_trail.Find<Engine::LineRenderer>()->Get().Points;
        return Distance(points.front(), points.back()) > 5;
    };
    int ticks = 0;
    for (int tick = 0; tick < 40; ++tick, fight.Match.RunTicks(1))
        ticks += CountActive("ShotTrail (", leadsToShooter) > 0;
    EXPECT_GE(ticks, 6) << "the player who is hit must see where the enemy is";
}

TEST(KOFeedbackOverlayView, IsNotForTheKnockOutByAFriendWhoHitTheSameEnemy) {
    TestFight fight({"occult", "fixers", "occult"});
    FinishLoads(fight);
    const UIEntity& overlay = *fight.Match.Client(0).uI.UniqueEntity<Combat::Damages::UI::KOFeedbackOverlay>();
    const auto* badge = Engine::FindPart(ObjectOf(fight, overlay), "Badge")->Find<Engine::CanvasGroup>();
    for (const int last : {2, 0}) {
        // Two hits of 50 take the full health of 100, and the second decides whose knock-out it
        // is. First the friend strikes last and the badge must stay hidden, then the player
        // himself does and must see it.
        fight.Hurt(1, 50, IdOf(fight.OnServer(0)));
        fight.Hurt(1, 50, IdOf(fight.OnServer(last)));
        fight.Match.RunTicks(12);
        EXPECT_EQ(badge->Alpha() > 0, last == 0);
        // The victim is made whole again, so that the next round also needs both hits.
        fight.OnServer(1).Replace<CurrentHealth>({100});
        fight.Match.RunTicks(10);
    }
}

TEST(RevivingView, ShowsAFriendWhoFallsOutOfSightUnlessHeIsFarAway) {
    TestFight fight({"occult", "occult"});
    FinishLoads(fight);
    const auto pins = fight.Match.Client(0).uI.GetGroup(AllOf<Drovix::UI::GameEntityRef, Pins::PinHold>());
    for (const float distance : {100.f, 10.f}) {
        // The friend is put behind the player, out of his view. The pin exists at both distances,
        // but it is displayed at 10 and not at 100. The 50 below only separates these two.
        fight.Place(1, {0, 0, -distance});
        fight.OnServer(1).Replace<CurrentHealth>({0});
        fight.Match.RunTicks(30);
        ASSERT_EQ(pins.size(), 1u);
        for (const UIEntity& pin : pins) EXPECT_EQ(Drovix::UI::IsDisplayed(&pin), distance < 50) << distance;
        fight.OnServer(1).Replace<CurrentHealth>({100});
        fight.Match.RunTicks(15);
    }
}

TEST(ExplodeOnKnockOutView, SparesWhoIsRevivedInTimeAndBringsTheOthersBackInTheirSize) {
    TestFight fight;
    Object &figure = Object::Create("Figure"), &model = Object::Create("Model");
    model.SetParent(&figure);
    Engine::ComponentTypes::Find("ExplodeOnKnockOutView")->Add(figure);
    // Unlinks the view and links it to the player again, as when he leaves the sight and comes
    // back. The view must then show his present state without playing the blast once more.
    const auto comeIntoSight = [&] {
        figure.Find<Views::AObjectView>()->Unlink();
        figure.Find<Views::AObjectView>()->Link(fight.Match.Client(0), fight.Find(fight.Match.Client(0), 1));
    };
    comeIntoSight();

    // After 15 ticks the model must still be whole, and a revival then spares it. After 60 it has
    // blown up and is hidden. In both cases the revival has to leave it active and in its full
    // size.
    for (const auto& [ticksDown, blowsUp] : {std::pair(15, false), {60, true}}) {
        fight.Hurt(1, 500);
        fight.Match.RunTicks(ticksDown);
        EXPECT_EQ(model.IsActive(), !blowsUp);
        comeIntoSight();
        EXPECT_EQ(model.IsActive(), !blowsUp) << "nobody sees the same blast twice";
        fight.OnServer(1).Replace<CurrentHealth>({50});
        fight.Match.RunTicks(60);
        EXPECT_TRUE(model.IsActive());
        EXPECT_EQ(model.LocalScale(), ONE);
    }
}

}
