/*
 * Runs a match with two players and checks the avatars that the first client shows for them. The
 * server hands out ids and poses, while Read writes the record with the clothes straight into the
 * client's database. An avatar is built over several ticks and loads, so Settle comes before most
 * checks. The last two tests set up their own players.
 */
#include "backend/users/UserDBUtil.h"
#include "data/world/Episodes.h"
#include "engine/animation/Animator.h"
#include "engine/render/Camera.h"
#include "engine/render/MeshRenderers.h"
#include "engine/sound/AudioSource.h"
#include "presentation/avatars/AvatarPreview.h"
#include "tests/TestOnline.h"
#include "tests/gameplay/body/TestPlayers.h"
#include "tests/presentation/avatars/TestAvatars.h"

namespace Drovix::Avatars {

using namespace Animation;
using DB::AvatarDBUtil::Record;

struct AvatarViewTest : testing::Test, TestPlayers {
    AvatarViewTest() : TestPlayers(2) {
        // Both players share the id, so a Read changes the clothes of both.
        for (int player = 0; player < 2; ++player) OnServer(player).Replace<AvatarId>({"look"});
        Match.RunTicks(10);
    }
    /// The first client reads that the avatar wears this.
    void Read(const char* p_item) { DB::Upsert(Match.Client().dB, Record{.Id = "look", .Customizations = {{p_item}}}); }
    // A finished load can lead to another one in the next ticks, hence the rounds. They take 10
    // ticks in all.
    void Settle() {
        for (int round = 0; round < 5; ++round) Match.RunTicks(2), Assets::FinishLoads();
    }
    AvatarView& ViewOf(int p_player) {
        return *Find(Match.Client(), p_player)->Get<Views::ViewPrefabInstance>().Instance->Find<AvatarView>();
    }
};

TEST_F(AvatarViewTest, AnAvatarThatComesLateHasThePoseOfItsPlayerAndTheNewestRecord) {
    OnServer(1).Replace<AvatarPose>({EPose::Crouch});
    Match.RunTicks(10);
    Read("top_robe");
    // The second record comes one tick after the first, with no FinishLoads between them. The
    // older one must not win.
    Match.RunTicks(1);
    Read("top_vest");
    Settle();
    EXPECT_EQ(ViewOf(1).Renderer()->GetItem(EBodyPart::Top)->Asset->Name, "top_vest");
    EXPECT_EQ(ViewOf(1).Renderer()->BodyAnimator()->GetInt("RootPose"), 1);

    Read("top_tunic");
    Settle();
    EXPECT_EQ(ViewOf(1).Renderer()->GetItem(EBodyPart::Top)->Asset->Name, "top_tunic");
    EXPECT_EQ(Match.Errors(), "");

    // The Ref turns false once its object is destroyed, so it can still be asked when the view is
    // gone.
    const Engine::Ref<AvatarRenderer> body = ViewOf(1).Renderer();
    Match.Disconnect(1);
    Match.RunTicks(5);
    OnServer(1).Set<Destroyed>(true);
    Match.RunTicks(10);
    EXPECT_FALSE(body);
}

TEST_F(AvatarViewTest, AnEnemyCanBeSeenBeforeItsRecordIsRead) {
    Match.Server().game.ReplaceUnique<Episodes::EpisodeUserList>({{NameOf(1)}});
    Match.RunTicks(10);
    Settle();
    ASSERT_TRUE(ViewOf(1).Renderer());
    Read("top_robe");
    Settle();
    EXPECT_EQ(ViewOf(1).Renderer()->GetItem(EBodyPart::Top)->Asset->Name, "top_robe");

    // An enemy who comes back: the record and its models are there already.
    Find(Match.Client(), 1)->Remove<AvatarHolder>();
    Settle();
    EXPECT_EQ(ViewOf(1).Renderer()->GetItem(EBodyPart::Top)->Asset->Name, "top_robe");
    EXPECT_EQ(Match.Errors(), "");
}

TEST_F(AvatarViewTest, TheOwnAvatarIsArmsBelowTheCameraButForAnEmote) {
    Read("top_tunic");
    Settle();
    // The same object serves as arms and as whole avatar, so this reference has to stay good
    // through the emote.
    const Engine::Object& avatar = ViewOf(0).Renderer()->Owner();
    const auto expectArms = [&] {
        ASSERT_EQ(avatar.Name(), "LocalPlayerAvatar");
        EXPECT_TRUE(avatar.Parent()->Find<Engine::Camera>());
        EXPECT_EQ(avatar.LocalPosition(), (Vector3{0, -1.6f, 0.2f}));
        EXPECT_EQ(ViewOf(0).Renderer()->BodyRenderer()->GetMesh()->SubMeshes.size(), 1u);
    };
    expectArms();
    // Away from the origin, where the check of the place below could pass by chance.
    Steer({0, 1}, 20);
    Match.RunTicks(10);

    CreateInput<PlayEmote>(Match.Client(), {"Emote1", {30}});
    Settle();
    EXPECT_EQ(avatar.Name(), "Avatar");
    EXPECT_LT(Distance(avatar.WorldPosition(), PlaceOf(OnClient())), 0.01f);
    // Settle took 10 ticks, with the emote still on. These 40 lead past its end.
    Match.RunTicks(40);
    SCOPED_TRACE("after the emote");
    expectArms();
    EXPECT_EQ(Match.Errors(), "");
}

TEST_F(AvatarViewTest, ADanceThatIsChosenAgainBeginsAgain) {
    Read("top_tunic");
    Settle();
    const auto secondsOfDanceAfter = [&](int p_ticks) {
        CreateCommand<PlayEmote>(Match.Server(), {"Emote1", {72}}, IdOf(OnServer(1)));
        Match.RunTicks(p_ticks);
        Engine::Animator& body = *ViewOf(1).Renderer()->BodyAnimator();
        const Engine::AnimatorState state = body.CurrentState(body.LayerIndex("Body One Shot"));
        EXPECT_EQ(state.Name, "Emote1");
        return state.NormalizedTime * state.Seconds;
    };
    EXPECT_GT(secondsOfDanceAfter(45), 1);
    // At 30 ticks a second, 15 ticks are half a second. A dance that just went on would be past
    // the 1 second measured before.
    EXPECT_LT(secondsOfDanceAfter(15), 0.6f);
}

static AvatarPreview& CreatePortrait() {
    Engine::Object& image = Engine::Object::Create("Portrait");
    image.Add<Engine::RawImage>();
    return image.Add<AvatarPreview>();
}

TEST_F(AvatarViewTest, APortraitNeverStandsWhereAnotherOneIsStillShown) {
    AvatarPreview &kept = CreatePortrait(), &other = CreatePortrait();
    kept.Show(Match.Client(), {});
    Settle();
    // No tick runs between Show and the check, so the place must be right at once. Many rounds
    // also catch places that are handed out in a circle.
    for (int round = 0; round < 300; ++round) {
        other.Show(Match.Client(), {});
        ASSERT_TRUE(other.Renderer());
        ASSERT_GT(Distance(kept.Renderer()->Owner().WorldPosition(), other.Renderer()->Owner().WorldPosition()), 10);
        other.Hide();
    }
}

TEST(AvatarPreview, ShowsAFriendWhoIsElsewhereWhenTheServicesAreBack) {
    TestOnline online;
    Contexts& ann = online.AddPlayer("Ann");
    const std::string bob = online.IdOf("Bob");
    AvatarPreview& portrait = CreatePortrait();
    online.Services.Stop();
    portrait.Follow(ann, bob);
    // Follow is called only once. Waiting for the error makes sure that the first attempt has
    // failed, so the portrait must try again by itself.
    WAIT(online, online.Match().Errors().find("Failed to get user avatar Id") != std::string::npos);
    EXPECT_FALSE(portrait.Renderer());
    online.Services.Start();
    WAIT(online, portrait.Renderer());
}

TEST(Footsteps, GoOnDuringAStraightWalkAndEndWithIt) {
    TestPlayers players;
    // Flat sounds, with a SpatialBlend of 0, don't count.
    const auto isHeard = [] {
        for (const Engine::Object* root : Engine::Scene::Default().Roots())
            for (const auto* source : root->FindAllBelow<Engine::AudioSource>())
                if (source->IsPlaying() && source->SpatialBlend > 0) return true;
        return false;
    };
    const auto stepsIn = [&](int p_ticks, Vector2 p_stick) {
        int steps = 0;
        for (bool wasHeard = isHeard(); p_ticks > 0; --p_ticks) {
            players.Steer(p_stick, 1);
            // The exchange gives back what was heard a tick ago and stores what is heard now, so a
            // step counts when silence turns into sound.
            steps += !std::exchange(wasHeard, isHeard()) && isHeard();
        }
        return steps;
    };
    stepsIn(30, {0, 1});
    EXPECT_NEAR(stepsIn(90, {0, 1}), 10, 1);
    // Time for the last step to end before none may begin.
    stepsIn(10, {});
    EXPECT_EQ(stepsIn(30, {}), 0);
}

}
