/*
 * Plays out knock-outs, deaths, revivals and healing in small matches that have a real server and
 * clients. A test writes starting values into server entities, causes damage or sends inputs from
 * a client, lets ticks pass, and then reads components back, in several tests from the clients
 * too, so that replication is covered as well. The order matters: durations and rates are set
 * before the hit that uses them, and a fallen player must be up again before he can fall once
 * more. The Revival fixture starts with a player already down, and its tests differ in who holds
 * the revive input, for how long and with what breaks.
 */
#include "core/base/Format.h"
#include "data/avatars/Animation.h"
#include "data/body/Controls.h"
#include "data/body/Physics.h"
#include "data/telemetry/AdminCommands.h"
#include "data/ui/Notifications.h"
#include "engine/ui/text/Markup.h"
#include "gameplay/common/NotificationsUtil.h"
#include "tests/gameplay/combat/Fights.h"

namespace Drovix::Combat {

using namespace Revive;
using Avatars::Animation::AvatarPose;
using Avatars::Animation::EPose;

// Joins the notices of one client without a separator, so the checks on the start and the end of
// the text hold only while a single notice is there. With no notice the result is empty.
static std::string NoticesOf(Contexts& p_client) {
    using Drovix::UI::Notifications::NotificationText;
    std::string all;
    for (const UIEntity& notice : p_client.uI.GetGroup(AllOf<NotificationText>()))
        all += View(notice.Get<NotificationText>().Value);
    return all;
}

TEST(Life, AKnockOutLaysDownDisarmsCountsAndEndsInDeath) {
    CleanFight fight;
    GameEntity &victim = fight.OnServer(1), &attacker = fight.OnServer(0);
    // Forty ticks, set before the hit, so that the end can be expected at exactly StartTick + 40.
    victim.Replace<KnockOutDuration>({{40}});
    // 130 is more than the full health of 100: the rest is dropped and health stops at 0, not at
    // -30.
    fight.Hurt(1, 130, IdOf(attacker));
    EXPECT_EQ(fight.HealthOf(1), 0);
    EXPECT_EQ(attacker.Get<LastTargetKnockedOut>().TargetId, IdOf(victim));
    fight.Settle();
    // The same victim is read on the server and on both clients, so a component that is not
    // replicated fails here.
    for (const GameEntity* seen : {&victim, &fight.OnClient(1), TestFight::Find(fight.Match.Client(0), 1)}) {
        EXPECT_EQ(seen->Get<KnockedOut>().AttackerId, IdOf(attacker));
        // A knocked-out player still counts as alive. Alive goes away only together with
        // KnockedOut, further down, while Frozen outlasts both.
        EXPECT_TRUE(seen->Is<Alive>());
        EXPECT_TRUE(seen->Is<Controls::Frozen>());
        EXPECT_TRUE(seen->Get<Physics::Collider>().Trigger);
        EXPECT_EQ(seen->Get<AvatarPose>().Current, EPose::LyingDown);
        EXPECT_FALSE(seen->Has<CurrentWeapon>());
    }
    EXPECT_EQ(attacker.Get<Victims>().Count, 1);
    // Must be read now, because the component that holds it is gone once the wait below ends.
    const uint32_t start = victim.Get<KnockedOut>().StartTick;
    ASSERT_TRUE(fight.Match.RunUntil([&] { return !victim.Has<KnockedOut>(); }));
    EXPECT_EQ(fight.Match.Server().game.Unique<Times::Tick>().Current, start + 40);
    EXPECT_FALSE(victim.Is<Alive>());
    EXPECT_TRUE(victim.Is<Controls::Frozen>());
}

TEST(Life, APlayerWhoFallsWhileAimingGetsUpAsFastAsEver) {
    CleanFight fight({"occult"}, 0.05);
    // The server's speed comes first, the client's second. Comparing both catches a slowdown that
    // is lifted on one side only.
    const auto speeds = [&] {
        return std::pair(fight.OnServer().Get<Controls::MovedByJoystick>().ForwardSpeed,
                         fight.OnClient().Get<Controls::MovedByJoystick>().ForwardSpeed);
    };
    const auto usual = speeds();
    fight.Send<ToggleHoldableFocus>(0);
    fight.Settle();
    EXPECT_LT(speeds().first, usual.first);
    EXPECT_LT(speeds().second, usual.second);
    // The fall comes while the focus is still on, so nothing has switched the aiming slowdown off
    // by input.
    fight.Hurt(0, 100);
    fight.Settle();
    // Health above zero is enough to end a knock-out, so no helper is needed here.
    fight.OnServer().Replace<CurrentHealth>({50});
    fight.AwaitHeld(0, "Rifle");
    fight.Settle();
    // Exact equality: a slowdown left behind, or taken back twice, would show.
    EXPECT_EQ(speeds(), usual);
}

TEST(Life, EachSideReadsAKnockOutInItsColoursAndNoNameIsMarkup) {
    CleanFight fight;
    fight.ChangeUser(0, &User::DisplayName, "<size=0>Ann");
    fight.ChangeUser(1, &User::DisplayName, "Bob");
    fight.Hurt(1, 100, IdOf(fight.OnServer(0)));
    fight.Settle();
    // One row for each client, with Ann's colour first and Bob's second. The rows are swapped
    // because a viewer sees his own player in #4FA6F7FF and the other in #FF7A6EFF.
    const std::pair<const char*, const char*> colors[] = {{"#4FA6F7FF", "#FF7A6EFF"}, {"#FF7A6EFF", "#4FA6F7FF"}};
    for (int client = 0; client < 2; ++client) {
        const auto& [ofAnn, ofBob] = colors[client];
        const std::string notice = NoticesOf(fight.Match.Client(client));
        EXPECT_TRUE(notice.starts_with(Format("<color=%s>", ofAnn))) << notice;
        EXPECT_TRUE(notice.ends_with(Format("<color=%s>Bob</color>", ofBob))) << notice;
        // Parsing takes away real tags and leaves letters. Ann's tag must survive as letters, or
        // her name could shrink the text after it.
        EXPECT_EQ(Engine::StyledText::Parse(notice, true).Letters, U"<size=0>Ann knocked out Bob");
    }
    // Of the three tags the two colours work as markup and leave no letters, while the size tag
    // between them stays readable text.
    const std::string forged = "<#FFFFFFFF><size=0><#FFFFFF>";
    EXPECT_EQ(Engine::StyledText::Parse(NotificationsUtil::ToMarkup(forged), true).Letters, U"<size=0>");
}

TEST(Life, OnlyAnAdminKillsAndItCountsForNobody) {
    CleanFight fight;
    // Makes player 0 the last one to hit player 1, so the checks below prove that the kill is not
    // credited to him.
    fight.Hurt(1, 10, IdOf(fight.OnServer(0)));
    const Debugging::Inputs::AdminKill kill{IdOf(fight.OnServer(1))};
    // Without the permission nothing happens and health stays at 100 - 10 = 90. The same input is
    // sent again after the change of rights.
    fight.Send(0, kill);
    fight.Settle();
    EXPECT_EQ(fight.HealthOf(1), 90);

    fight.ChangeUser(0, &User::Perms, "Privileged");
    fight.Send(0, kill);
    fight.Settle();
    EXPECT_EQ(fight.OnServer(1).Get<KnockedOut>().AttackerId, 0u);
    EXPECT_FALSE(fight.OnServer(0).Has<Victims>());
}

TEST(Regeneration, BeginsAfterItsDelayInAnAreaAndStartsOverAfterAHit) {
    CleanFight fight;
    // 30 health a second is 1 a tick at 30 ticks a second, after a delay of 10 ticks.
    fight.OnServer(0).Replace<HealthRegeneration>({30, {10}});
    fight.Hurt(0, 50);
    fight.Match.RunTicks(20);
    EXPECT_EQ(fight.HealthOf(0), 50);

    GameEntity& area = fight.Match.Server().game.CreateEntity();
    area.Add<Transforms::Position>({});
    area.Add<HealthRegenerationArea>({3});
    // The 20 ticks spent outside an area do not count towards the delay. It runs through these 10,
    // and the next 5 give 50 + 5 = 55.
    fight.Match.RunTicks(10);
    EXPECT_EQ(fight.HealthOf(0), 50);
    fight.Match.RunTicks(5);
    EXPECT_NEAR(fight.HealthOf(0), 55, 0.01f);
    // Back to 50, and the delay starts again: 10 ticks bring nothing. The 60 after that would
    // reach 110, but health stops at 100 and the regeneration ends.
    fight.Hurt(0, 5);
    fight.Match.RunTicks(10);
    EXPECT_NEAR(fight.HealthOf(0), 50, 0.01f);
    fight.Match.RunTicks(60);
    EXPECT_EQ(fight.HealthOf(0), 100);
    EXPECT_FALSE(fight.OnServer(0).Has<RegeneratingHealth>());
}

TEST(Regeneration, APlayerWhoLeavesTheMatchIsWholeAndUnarmed) {
    CleanFight fight;
    fight.Hurt(1, 100, IdOf(fight.OnServer(0)));
    fight.Settle();
    // An empty user list takes both players out of the match. The knock-out before it leaves a
    // state, a count and weapons that have to be cleaned up.
    fight.Match.Server().game.ReplaceUnique<Episodes::EpisodeUserList>({});
    fight.Settle();
    EXPECT_EQ(fight.HealthOf(1), 100);
    EXPECT_FALSE(fight.OnServer(1).Has<KnockedOut>());
    EXPECT_FALSE(fight.OnServer(0).Has<Victims>());
    EXPECT_FALSE(fight.HeldBy(0));
    EXPECT_FALSE(fight.HeldBy(1));
}

/// Player 1 is down, players 2 and 3 are its friends.
class Revival : public testing::Test, public CleanFight {
protected:
    // Player 0 is on the other side and stands as near as player 2, mirrored at x = 0, so his
    // failure to revive is not a matter of distance.
    Revival() : CleanFight({"occult", "fixers", "fixers", "fixers"}) {
        Place(0, {-2, 0, 10});
        Place(2, {2, 0, 10});
        Hurt(1, 100);
        Settle();
    }
    // A revival goes on only while inputs keep coming, so one is sent for each tick of the hold.
    void Hold(int p_player, int p_ticks, int p_fallen = 1) {
        for (int tick = 0; tick < p_ticks; ++tick) Send<Revive::Inputs::Revive>(p_player, {IdOf(OnServer(p_fallen))});
    }
};

TEST_F(Revival, AFriendWhoHoldsOnBringsItBackWithANewWeapon) {
    // 80 ticks are too few and 80 + 25 = 105 are enough. The other tests build on these two
    // bounds.
    Hold(2, 80);
    EXPECT_TRUE(OnClient(1).Has<BeingRevived>());
    EXPECT_TRUE(OnClient(2).Has<Reviving>());
    EXPECT_EQ(HealthOf(1), 0);
    Hold(2, 25);
    AwaitHeld(1, "Rifle");
    EXPECT_EQ(HealthOf(1), 40);
    EXPECT_EQ(OnClient(1).Get<AvatarPose>().Current, EPose::Stand);
    EXPECT_FALSE(OnClient(1).Is<Controls::Frozen>());
    EXPECT_FALSE(OnServer(1).Has<BeingRevived>());
    EXPECT_FALSE(OnServer(2).Has<Reviving>());
    EXPECT_EQ(OnServer(2).Get<RevivedCount>().Value, 1);
    EXPECT_NE(NoticesOf(Match.Client(2)).find("back on their feet"), std::string::npos);
}

TEST_F(Revival, GivesTheMoreOfWhatTheHelperAndTheFallenCanDo) {
    // Helper's share, fallen player's share, resulting health. The larger share of 100 counts: 0.7
    // and 0.8 give 80, 0.7 and 0.4 give 70.
    for (const auto& [helper, fallen, health] : {std::tuple(0.7f, 0.8f, 80), {0.7f, 0.4f, 70}}) {
        // With these values 20 ticks are enough, where the default helper needs more than 80.
        OnServer(2).Replace<ReviverInfo>({9, 0, helper});
        OnServer(1).Replace<ReviveHealthRestoration>({fallen});
        Hold(2, 20);
        EXPECT_EQ(HealthOf(1), health);
        Settle();
        Hurt(1, 100);
        Settle();
    }
}

TEST_F(Revival, NeitherAnEnemyNorItselfNorWhoIsFarCanAndAPauseOrAHitStartsOver) {
    // 110 ticks would be enough for a friend in reach, so these three attempts fail because of who
    // holds or from where.
    Hold(0, 110);
    Hold(1, 110);
    Place(2, {20, 0, 10});
    Hold(2, 110);
    Place(2, {2, 0, 10});
    // Three holds of 60 make 180 ticks, well over what is needed. Health stays at 0 only if both
    // the pause of 13 ticks and the hit on the helper throw the progress away.
    Hold(2, 60);
    Match.RunTicks(13);
    Hold(2, 60);
    Hurt(2, 1);
    Hold(2, 60);
    Match.RunTicks(20);
    EXPECT_EQ(HealthOf(1), 0);
    EXPECT_EQ(CountOf<ReviveTimer>(Match.Server()), 0u);
}

TEST_F(Revival, TappingTheKeyDoesNotRollAgainForAnInstantRevival) {
    OnServer(2).Replace<Revive::ReviverInfo>({.InstantReviveChance = 50});
    int instant = 0;
    for (int fall = 0; fall < 12; ++fall) {
        // Four taps 10 ticks apart belong to one attempt and share one roll. At 50 percent about 6
        // of 12 falls succeed, while a roll for each tap would give 1 - 0.5^4, about 94 percent or
        // 11 falls.
        for (int tap = 0; tap < 4; ++tap) {
            Send<Revive::Inputs::Revive>(2, {IdOf(OnServer(1))});
            Match.RunTicks(10);
        }
        instant += HealthOf(1) > 0;
        // Gets the player up whether or not the roll succeeded, so that the next hit is a new fall
        // with a roll of its own.
        OnServer(1).Replace<CurrentHealth>({100});
        Match.RunTicks(3);
        Hurt(1, 100);
        Match.RunTicks(3);
    }
    EXPECT_GT(instant, 1);
    EXPECT_LT(instant, 11) << "four rolls each would make it nearly every time";
}

TEST_F(Revival, ATouchIsNotEnoughWhileTheHelperHoldsSomebodyElse) {
    Place(3, {3, 0, 10});
    Hurt(3, 100);
    Settle();
    // Three ticks start a timer on player 1. It must not run on during the 100 ticks in which the
    // helper holds player 3.
    Hold(2, 3);
    Hold(2, 100, 3);
    EXPECT_EQ(HealthOf(1), 0);
    EXPECT_EQ(HealthOf(3), 40);
}

TEST_F(Revival, AHelperHoldsOneFriendAtATime) {
    Place(3, {3, 0, 10});
    Hurt(3, 100);
    Settle();
    // Each of the two gets 60 ticks in turns of 3. The breaks are short enough to be forgiven, so
    // a timer that ignored the change of target would finish within the 120 ticks.
    for (int turn = 0; turn < 40; ++turn) Hold(2, 3, turn % 2 ? 3 : 1);
    EXPECT_EQ(HealthOf(1), 0);
    EXPECT_EQ(HealthOf(3), 0);
    for (int tick = 0; tick < 100; ++tick) {
        // Two inputs in one tick: the one for player 3 is made first and the one for player 1
        // last. The last one counts, so player 1 alone gets up.
        CreateInput<Revive::Inputs::Revive>(Match.Client(2), {IdOf(OnServer(3))});
        Hold(2, 1);
    }
    EXPECT_EQ(HealthOf(1), 40);
    EXPECT_EQ(HealthOf(3), 0);
}

TEST_F(Revival, APlayerWhoGotUpMeanwhileKeepsItsHealth) {
    OnServer(2).Replace<ReviverInfo>({9, 0, 0.5f});
    // Eight ticks leave this quick helper just short of the end, which the assertion after the
    // loop confirms.
    for (int tick = 0; tick < 8; ++tick, Match.RunTicks(1)) Command<Revive::Inputs::Revive>(2, {IdOf(OnServer(1))});
    ASSERT_TRUE(OnServer(1).Has<BeingRevived>());
    // Finishing the revival would set health to 50. Since the player is already up, it is dropped
    // instead and not counted for the helper.
    OnServer(1).Replace<CurrentHealth>({100});
    Match.RunTicks(3);
    EXPECT_EQ(HealthOf(1), 100);
    EXPECT_FALSE(OnServer(1).Has<BeingRevived>());
    EXPECT_FALSE(OnServer(2).Has<RevivedCount>());
}

}
