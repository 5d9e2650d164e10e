/*
 * Places two signs and a button at chosen points, lets time pass, and checks which signs are
 * visible and where they end up. Open must come first, since it builds the screen with the
 * settings that both signs share; Put then sets where a sign belongs, and PlaceOf tells where it
 * really is. Both measure from the middle of the screen and can be compared directly. With 100
 * pixels to a side, two squares beside each other are free of one another from a distance of 100.
 */
#include "presentation/ui/widgets/Signs.h"

#include "tests/TestScreen.h"

namespace Drovix::UI {
namespace {

/// A button in the middle of the screen, and two signs of 100 pixels. Each sign counts where it is visible.
class Signs : public testing::Test {
protected:
    void Open(const std::string& p_settings) {
        const auto sign = [&](const char* p_name) {
            return std::string(R"({"Name": ")") + p_name + R"(", "Size": 100, "Image": {}, "Sign": )" + p_settings +
                   "}";
        };
        Screen.emplace(R"({"Children": [{"Name": "Button", "Size": 100, "Sign": {}},)" + sign("Near") + "," +
                       sign("Far") + "]}");
        // Near keeps the distance it was made with, so Far is the one to give way when their ranks
        // are equal.
        Screen->Get<Sign>("Far").SetDistance(5);
    }
    void Put(const char* p_name, Vector2 p_fromMiddle) {
        Screen->Get<Engine::RectTransform>(p_name).SetAnchoredPosition(p_fromMiddle);
    }
    bool Shows(const char* p_name) const { return Engine::IsVisible(Screen->Get<Engine::Object>(p_name)); }
    Vector2 PlaceOf(const char* p_name) const { return Screen->MiddleOf(p_name) - Vector2{640, 360}; }

    std::optional<TestScreen> Screen;
};

TEST_F(Signs, OfTwoAtOnePlaceTheNearerShowsAndNeitherBlinks) {
    Open(R"({"Rank": "Name", "Moves": true, "Covered": 0})");
    for (const char* name : {"Near", "Far"}) Put(name, {300, 0});
    Screen->Run(2);
    EXPECT_TRUE(Shows("Near"));
    EXPECT_FALSE(Shows("Far"));
    Put("Near", {-300, 0});
    Screen->Run(1.5f);
    EXPECT_TRUE(Shows("Far"));
    Put("Near", {300, 0});
    Screen->Run(0.5f);
    EXPECT_TRUE(Shows("Far")) << "it has only just come";
    Screen->Run(2);
    // Near is away for only 0.2 seconds at a time. Far needs a longer free spell before it comes
    // back, so it stays hidden instead of blinking.
    for (int pass = 0; pass < 20; ++pass) {  // somebody runs to and fro before the other
        EXPECT_FALSE(Shows("Far")) << pass;
        Put("Near", {pass % 2 ? 300.f : -300.f, 0});
        Screen->Run(0.2f);
    }
    Put("Near", {-300, 0});
    Screen->Run(1.5f);
    EXPECT_TRUE(Shows("Far"));
}

TEST_F(Signs, WhatStandsOnTheScreenHidesABarAtOnce) {
    Open(R"({"Rank": "Bar", "Covered": 0})");
    for (const ERank rank : {ERank::Hud, ERank::News}) {
        Put("Far", {300, 0});
        Put("Near", {});
        Screen->Run(2);
        EXPECT_FALSE(Shows("Near"));
        Put("Near", {-300, 0});
        Screen->Run(0.1f);
        EXPECT_TRUE(Shows("Near"));
        Screen->Get<Sign>("Far").SetRank(rank);
        Put("Far", {-300, 0});
        Screen->Run(0.1f);
        EXPECT_FALSE(Shows("Near")) << "it has only just come, but it would lie behind the other";
    }
    // It spans -700 to -600 while the picture ends at -640, so just 40 of its 100 pixels would be
    // seen.
    Put("Near", {-650, 0});
    Screen->Run(1.5f);
    EXPECT_FALSE(Shows("Near")) << "only a part of it would be in the picture";
}

TEST_F(Signs, OneThatMovesGoesToTheNearestFreePlaceAndBack) {
    Open(R"({"Rank": "Thing", "Moves": true})");
    Put("Far", {300, 0});
    // Each pair is the sign's own place and where it must be found. At 30 it overlaps the button,
    // and the shortest way out is 70 to the right, to 100. At 200 it only touches Far, which is
    // allowed. At a height of 400 it is pulled in to 310, half its size below the edge at 360.
    const std::pair<Vector2, Vector2> CASES[] = {{{30, 0}, {100, 0}},
                                                 {{-10, -70}, {-10, -100}},
                                                 {{200, 80}, {200, 80}},
                                                 {{300, 400}, {300, 310}},  // it is above the screen
                                                 {{-700, 0}, {-700, 0}}};   // nobody sees where it is
    for (const auto& [home, place] : CASES) {
        Put("Near", home);
        Screen->Run();
        EXPECT_NEAR(Distance(PlaceOf("Near"), place), 0, 1) << home.X << " " << home.Y;
    }
    Screen->Get<Sign>("Near").SetRank(ERank::Name);
    Put("Near", {300, 400});
    Screen->Run(1);
    EXPECT_NEAR(Distance(PlaceOf("Near"), {300, 400}), 0, 1) << "the name of somebody who is above the picture";
}

TEST_F(Signs, OneThatSlidesInPastAButtonEndsAtItsOwnPlace) {
    Open(R"({"Rank": "Advice", "Moves": true})");
    Put("Far", {300, 0});
    auto& near = Screen->Get<Engine::RectTransform>("Near");
    // The way leads straight across the button. Stepping aside for it must not leave a lasting
    // shift.
    for (float y = 200; y >= -200; y -= 10) {
        near.SetAnchoredY(y);
        Screen->Run();
    }
    Screen->Run(1);
    EXPECT_NEAR(Distance(PlaceOf("Near"), {0, -200}), 0, 1);
}

TEST_F(Signs, AQuestionMovesOnlyWhenNobodySeesIt) {
    Open(R"({"Rank": "News", "Moves": true})");
    Screen->Get<Sign>("Near").SetRank(ERank::Question);
    Put("Near", {300, 0});
    Put("Far", {-300, 0});
    Screen->Run(0.5f);
    const Vector2 asked = PlaceOf("Near");
    Put("Near", {300, 80});  // a notice above it has come
    Put("Far", asked);
    Screen->Run(0.5f);
    EXPECT_EQ(PlaceOf("Near"), asked);
    // The question keeps its place although its own has moved by 80, so the notice has to make
    // room. The bound of 99 leaves a pixel for rounding.
    EXPECT_GE(Distance(PlaceOf("Far"), asked), 99);

    Put("Button", asked);  // a menu opens
    for (int picture = 0; picture < 20; ++picture) {
        Screen->Run();
        const float way = Distance(PlaceOf("Near"), asked);
        // In each picture the question is hidden, still at the old place, or already clear of it.
        // Seen anywhere between, it would be sliding under the finger that is about to answer.
        EXPECT_TRUE(!Shows("Near") || way == 0 || way >= 99) << picture;
    }
    EXPECT_TRUE(Shows("Near"));
    EXPECT_NE(PlaceOf("Near"), asked);
}

}
}
