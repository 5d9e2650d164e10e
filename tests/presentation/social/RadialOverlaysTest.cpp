/*
 * Plays the two wheels, phrases on X and emotes on G, through the real input feed. A key is held,
 * the mouse moves and the key is let go; the choice is then read from the player on the server,
 * while Shows tells what the client displays. Wheels::Choose packs these steps, and the tests that
 * need a wheel to stay open press and release by themselves.
 */
#include "data/avatars/Animation.h"
#include "data/ui/Communication.h"
#include "data/ui/Elements.h"
#include "data/ui/Hud.h"
#include "tests/TestEpisode.h"
#include "tests/presentation/body/TestDesk.h"

namespace Drovix::Communication {

using Engine::EKey;

struct Wheels : TestDesk {
    // The order matters: the wheel needs some ticks to open before the mouse moves, and the move
    // must arrive before the release, which makes the choice. The last 15 ticks let the choice
    // reach the server.
    void Choose(EKey p_key, Vector2 p_way) {
        Engine::Feed::Press(p_key);
        RunTicks(5);
        Engine::Feed::MoveMouse({640, 360}, p_way);
        RunTicks(3);
        Engine::Feed::Release(p_key);
        RunTicks(15);
    }
};

TEST_F(Wheels, TheMouseChoosesWhileTheKeyIsHeldAndAMatchHasItsOwnPhrases) {
    // A move of 10 is too short to choose anything, whereas 150 the same way picks a phrase.
    Choose(EKey::X, {10, 0});
    EXPECT_FALSE(OnServer().Has<ActiveCommunemote>());
    EXPECT_FALSE(Shows("Thanks!"));
    Choose(EKey::X, {-150, 0});
    EXPECT_EQ(OnServer().Get<ActiveCommunemote>().Communemote.Text.Term, "Chat.HQThanks");
    EXPECT_NEAR(AnglesOf(OnServer()).Y, 0, 0.01f) << "the mouse didn't also turn the player";

    StartEpisode(Match);
    RunTicks(15);
    // The same move as in the hub now yields another term, because the phrases depend on where the
    // player is.
    Choose(EKey::X, {-150, 0});
    EXPECT_EQ(OnServer().Get<ActiveCommunemote>().Communemote.Text.Term, "Chat.ExplorationHelp");
}

TEST_F(Wheels, APlayerWhoTapsTheButtonIsToldToHoldIt) {
    Engine::Feed::Press(EKey::G);
    RunTicks(3);
    EXPECT_TRUE(Shows("Move the mouse to choose, then let go"));
    Engine::Feed::Release(EKey::G);
    RunTicks(5);
    EXPECT_TRUE(Shows("Hold the key, then move the mouse to choose"));
}

TEST_F(Wheels, OneGoesWithItsButton) {
    Engine::Feed::Press(EKey::G);
    RunTicks(5);
    ASSERT_TRUE(Shows("Move the mouse to choose, then let go"));
    // G is still held here. The wheel has to go because a displayed modifier hides the Emotes part
    // of the HUD.
    UIEntity& scene = Match.Client().uI.CreateEntity();
    scene.Add<Drovix::UI::HudMaskModifier>({.ForceHide = Drovix::UI::EHudMask::Emotes});
    scene.Add<Drovix::UI::Displayable>({true});
    RunTicks(15);
    EXPECT_FALSE(Shows("Move the mouse to choose, then let go"));
}

TEST_F(Wheels, ANewOneReplacesTheOther) {
    // G stays down while X is pressed, so both keys are held when the mouse moves.
    for (const EKey key : {EKey::G, EKey::X}) {
        Engine::Feed::Press(key);
        RunTicks(5);
    }
    EXPECT_TRUE(Shows("Thanks!"));
    Engine::Feed::MoveMouse({640, 360}, {-150, 0});
    RunTicks(3);
    for (const EKey key : {EKey::G, EKey::X}) Engine::Feed::Release(key);
    RunTicks(15);
    EXPECT_TRUE(OnServer().Has<ActiveCommunemote>());
    EXPECT_FALSE(OnServer().Has<Avatars::Animation::Emote>()) << "the player sees only the phrases";
}

TEST_F(Wheels, ASlotWithoutAnEmoteChoosesNothing) {
    // With six entries, the ways (0, -150) and (110, -110) point at slots that have no emote,
    // while (150, 0) finds Emote0.
    Match.Client().config.UniqueEntity<EmotesConfigComponent>()->Change<EmotesConfigComponent>(
        [](EmotesConfigComponent& p_config) { p_config.EmoteAssets.resize(6); });
    Choose(EKey::G, {0, -150});
    Choose(EKey::G, {110, -110});
    EXPECT_FALSE(OnServer().Has<Avatars::Animation::Emote>());
    Choose(EKey::G, {150, 0});
    EXPECT_EQ(OnServer().Get<Avatars::Animation::Emote>().EmoteName, "Emote0");
    EXPECT_EQ(Match.Errors(), "");
}

}
