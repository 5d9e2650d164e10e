/*
 * Runs a server with its clients and checks how poses, emotes and attack states change, who may
 * change them and who sees them. Inputs go in at a client, commands directly at the server, and
 * after some ticks the components of both sides are compared. Boxes serve as low roofs: a player
 * who has no room to rise stays down and carries WantsToStand until there is room.
 */
#include "data/avatars/Animation.h"
#include "data/avatars/Avatars.h"
#include "data/cinematics/Cinematics.h"
#include "tests/TestFight.h"

namespace Drovix::Avatars::Animation {

struct PosesTest : testing::Test, TestPlayers {
    // The ten ticks give the server time to apply the input and the client time to hear of the
    // result.
    template <class T>
    void Send(T p_input) {
        CreateInput<T>(Match.Client(), p_input);
        Match.RunTicks(10);
    }
    // Reads the collider of the loaded view, so it shows that the body itself has changed and not
    // just the pose component. The view must be loaded by then.
    float Height() {
        return OnServer().Get<Views::ViewPrefabInstance>().Instance->Find<Engine::CapsuleCollider>()->Get().Height;
    }
};

TEST_F(PosesTest, APlayerMayOnlyStandOrCrouch) {
    Send<ChangeAvatarPose>({EPose::Crouch});
    EXPECT_EQ(Height(), 1.3f);
    // None of these may come from a client, not even a raw 200 cast to the enum; the player
    // remains crouched.
    for (const EPose claimed : {EPose::LyingDown, EPose::Sit, EPose{200}}) Send<ChangeAvatarPose>({claimed});
    EXPECT_EQ(OnServer().Get<AvatarPose>().Current, EPose::Crouch);
    EXPECT_EQ(OnClient().Get<AvatarPose>().Current, EPose::Crouch);

    // The same pose is accepted as a command on the server, so the limit applies to what clients
    // send.
    CreateCommand<ChangeAvatarPose>(Match.Server(), {EPose::LyingDown}, IdOf(OnServer()));
    Match.RunTicks(10);
    EXPECT_EQ(Height(), 0.2f);
    EXPECT_LT(PlaceOf(OnServer()).Length(), 0.01f) << "the flat capsule doesn't lift or shift the body";
}

TEST_F(PosesTest, APlayerStandsUpOnlyWhereThereIsRoom) {
    // The underside is at 1.7 - 0.2 = 1.5 and the roof reaches from Z 2 to 4. A crouching capsule
    // of 1.3 fits below it, a standing one does not.
    AddBox({0, 1.7f, 3}, {4, 0.4f, 2});
    // Both roles must agree on the pose and on the pending wish, and the feet must stay on the
    // ground through each change of height.
    const auto expect = [&](EPose p_pose, bool p_waits, const char* p_when) {
        for (const GameEntity* player : {&OnServer(), &OnClient()}) {
            EXPECT_EQ(player->Get<AvatarPose>().Current, p_pose) << p_when;
            EXPECT_EQ(player->Has<WantsToStand>(), p_waits) << p_when;
        }
        EXPECT_NEAR(PlaceOf(OnServer()).Y, 0, 0.01f) << p_when;
    };
    const auto teleport = [&](float p_z) {
        CreateCommand<Transforms::Teleport>(Match.Server(), {{0, 0.05f, p_z}}, IdOf(OnServer()));
        Match.RunTicks(15);
    };
    Send<ChangeAvatarPose>({EPose::Crouch});
    // Crouched it walks 2.5 metres a second, so 36 ticks at 30 a second take it to Z 3, the middle
    // of the roof.
    Steer({0, 1}, 36);
    Send<ChangeAvatarPose>({EPose::Stand});
    expect(EPose::Crouch, true, "below the roof");
    // Asking for the crouch again withdraws the wish, so it would not rise by itself later.
    Send<ChangeAvatarPose>({EPose::Crouch});
    expect(EPose::Crouch, false, "after a change of mind");
    Send<ChangeAvatarPose>({EPose::Stand});
    Steer({0, 1}, 40);
    Match.RunTicks(15);
    expect(EPose::Stand, false, "behind the roof");

    // It arrives standing where only a crouch fits, so it is pushed down and keeps the wish to
    // stand.
    teleport(3);
    expect(EPose::Crouch, true, "after an arrival");
    // Knocks the player out and revives it on the same spot, still below the roof.
    for (const float health : {0, 100}) {
        OnServer().Replace<Combat::Damages::CurrentHealth>({health});
        Match.RunTicks(15);
    }
    expect(EPose::Crouch, true, "after a revival");
    CreateCommand<Cinematics::Inputs::StartCinematicRequest>(Match.Server(), {"OpeningCinematic"}, IdOf(OnServer()));
    Match.RunTicks(15);
    EXPECT_LT(PlaceOf(OnServer()).Length(), 0.1f) << "a cinematic takes it to the open";
    // The id is read while the cinematic runs, as the command that stops it has to name it.
    const uint32_t cinematic = OnServer().Get<Cinematics::CinematicRef>().Id;
    CreateCommand<Cinematics::Inputs::CinematicStop>(Match.Server(), {cinematic, true}, IdOf(OnServer()));
    Match.RunTicks(15);
    expect(EPose::Crouch, true, "after a cinematic");
    // No input is sent here: the wish that outlived revival and cinematic is enough to make it
    // stand.
    teleport(0);
    expect(EPose::Stand, false, "in the open");
}

TEST(Poses, ANewPlayerArrivesUpright) {
    TestPlayers players;
    players.AddClient();
    players.LogIn(1);
    ASSERT_TRUE(players.Match.RunUntil([&] { return players.OnServer(1).Has<Views::ViewPrefabInstance>(); }));
    CreateCommand<Transforms::Teleport>(players.Match.Server(), {{5, 0.1f, 0}}, IdOf(players.OnServer(1)));
    // Each tick is checked, since a crouch of a single tick would be over by the end.
    for (int tick = 0; tick < 30; ++tick) {
        players.Match.RunTicks(1);
        ASSERT_EQ(players.OnServer(1).Get<AvatarPose>().Current, EPose::Stand) << tick;
    }
    EXPECT_NEAR(PlaceOf(players.OnServer(1)).Y, 0, 0.01f);
}

TEST_F(PosesTest, AClientThatFindsItsPlayerBelowARoofKeepsItLow) {
    // The roof hangs over the player's place with its underside at 1.5, so the server notes the
    // wish but keeps the player crouched.
    AddBox({0, 1.7f, 0}, {4, 0.4f, 4});
    Send<ChangeAvatarPose>({EPose::Stand});
    EXPECT_TRUE(OnServer().Has<WantsToStand>());
    Match.Disconnect();
    Contexts& next = AddClient();
    // Logging in under the same name gives the new client the player that is already there. It
    // must not show it upright even for one tick.
    Match.LogIn(1, NameOf(0));
    ASSERT_TRUE(Match.RunUntil([&] { return Find(next, 0); }));
    for (int tick = 0; tick < 30; ++tick) {
        Match.RunTicks(1);
        ASSERT_EQ(Find(next, 0)->Get<AvatarPose>().Current, EPose::Crouch) << tick;
    }
}

TEST_F(PosesTest, APlayerGetsUpOnlyAsFarAsThereIsRoom) {
    CreateCommand<ChangeAvatarPose>(Match.Server(), {EPose::LyingDown}, IdOf(OnServer()));
    Match.RunTicks(10);
    // The underside is at 0.9, which leaves room for the lying capsule of 0.2 but not for the
    // crouching one of 1.3. Both wishes have to wait.
    AddBox({0, 1.1f, 0}, {4, 0.4f, 4});
    for (const EPose wanted : {EPose::Stand, EPose::Crouch}) {
        Send<ChangeAvatarPose>({wanted});
        EXPECT_EQ(OnServer().Get<AvatarPose>().Current, EPose::LyingDown);
        EXPECT_EQ(OnClient().Get<AvatarPose>().Current, EPose::LyingDown);
    }
    Steer({0, 1}, 30);
    Match.RunTicks(15);
    // In the open it rises all the way, although the crouch was asked for last.
    EXPECT_EQ(OnServer().Get<AvatarPose>().Current, EPose::Stand) << "it crawled out";
}

TEST(Poses, NobodyShovesAPlayerWhoIsDown) {
    TestPlayers players(2);
    players.OnServer(1).Replace<Combat::Damages::CurrentHealth>({0});
    CreateCommand<Transforms::Teleport>(players.Match.Server(), {{10.1f, 0.1f, -3}}, IdOf(players.OnServer()));
    players.Match.RunTicks(15);
    // Taken after the ticks in which both bodies settle, so only a later push can move it.
    const Vector3 place = PlaceOf(players.OnServer(1));
    for (int tick = 0; tick < 60; ++tick) {
        // The jumps let the walker also come down on the other from above.
        if (tick % 10 == 0) CreateInput<Controls::Jump>(players.Match.Client());
        players.Steer({0, 1}, 1);
        ASSERT_LT(Distance(PlaceOf(players.OnServer(1)), place), 0.01f) << tick;
    }
    // Shows that the walker really got past, from Z -3 to beyond 3, and did not just halt in
    // front.
    EXPECT_GT(PlaceOf(players.OnServer()).Z, 3);
}

TEST_F(PosesTest, AnEmoteOfTheMenuLastsItsTimeOrUntilThePlayerWalks) {
    // The first three fail by their name, as 60 ticks are a fine duration, and the last one by its
    // length.
    for (const PlayEmote& forged : {PlayEmote{"Death", {60}}, {"Emote8", {60}}, {{}, {60}}, {"Emote0", {100'000}}}) {
        Send(forged);
        EXPECT_FALSE(OnServer().Has<Emote>()) << View(forged.EmoteName);
    }
    // The duration must exceed the ten ticks that Send runs, or the emote would be gone before its
    // start is read.
    Send<PlayEmote>({"Emote5", {40}});
    const uint32_t start = OnServer().Get<Emote>().StartTick;
    ASSERT_TRUE(Match.RunUntil([&] { return !OnServer().Has<Emote>(); }));
    EXPECT_EQ(Match.Server().game.Unique<Times::Tick>().Current, start + 41);

    // An emote of 300 ticks outlasts the few that run here, so only the cause under test can end
    // it. The knock-out comes last because nothing restores the health afterwards.
    const std::pair<const char*, std::function<void()>> ends[] = {
        {"a step",
         [&] {
             Steer({0, 1}, 10);
         }},
        {"a cinematic", [&] { OnServer().Add<Cinematics::CinematicRef>({}); }},
        {"a knock-out", [&] { OnServer().Replace<Combat::Damages::CurrentHealth>({0}); }}};
    for (const auto& [name, begin] : ends) {
        Send<PlayEmote>({"Emote0", {300}});
        ASSERT_TRUE(OnServer().Has<Emote>()) << name;
        begin();
        Match.RunTicks(10);
        EXPECT_FALSE(OnServer().Has<Emote>()) << name;
        // Only one of the cases adds this, and left in place it would disturb the next emote.
        OnServer().TryRemove<Cinematics::CinematicRef>();
    }
}

TEST(AttackState, FollowsTheWeaponAndReachesTheOthers) {
    using Animations::CharacterAttackState;
    using enum Animations::EAttackState;
    TestFight fight;
    for (Contexts* role : {&fight.Match.Server(), &fight.Match.Client()}) role->game.Set<Realms::CurrentRealm>(true);
    // Looks through the second client at the first player, so the state has to travel over the
    // server. It may be missing at first, hence TryGet.
    const auto isSeenAs = [&](Animations::EAttackState p_state) {
        return fight.Match.RunUntil([&] {
            const auto* seen = TestPlayers::Find(fight.Match.Client(1), 0)->TryGet<CharacterAttackState>();
            return seen && seen->Current == p_state;
        });
    };
    fight.Arm(0, "Rifle");
    EXPECT_TRUE(isSeenAs(Idle));
    fight.Send<Combat::Weapon::Input::Attack>(0);
    EXPECT_TRUE(isSeenAs(Execute));
    // The attack ends by itself, without another input.
    EXPECT_TRUE(isSeenAs(Idle));
}

}
