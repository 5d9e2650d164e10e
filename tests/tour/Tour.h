// The test that plays: real services and a server, and a client off screen that only fingers and keys touch. Each stop
// leaves a picture in pictures/ beside the program. Who adds a stop looks at its picture.
#pragma once
#include <regex>

#include "core/assets/AssetLoad.h"
#include "core/components/Components.h"
#include "data/body/Players.h"
#include "engine/devices/Display.h"
#include "engine/devices/Graphics.h"
#include "engine/render/Pixels.h"
#include "tests/TestHands.h"
#include "tests/TestOnline.h"

namespace Drovix {

class Tour : public testing::Test, public TestHands {
protected:
    static void SetUpTestSuite() { Engine::Display::OpenOffScreen(); }
    void RunTicks(int p_ticks) override { Online.RunTicks(p_ticks); }

    /// Fails for an error in the log, a term in place of its text, a text that overflows, and an empty picture.
    void Stop(const std::string& p_name) {
        SCOPED_TRACE("at the stop " + p_name);
        // Art is loaded when it is first drawn.
        do {
            Engine::Graphics::DrawFrame();
            RunTicks(1);
        } while (Assets::FinishLoads());
        const Engine::Pixels picture = Engine::Graphics::TakePicture();
        const auto folder = std::filesystem::canonical("/proc/self/exe").parent_path() / "pictures";
        std::filesystem::create_directories(folder);
        Engine::SavePng(picture, folder / (p_name + ".png"));

        EXPECT_LT(std::ranges::count(picture.Values, picture.Values.front()), std::ssize(picture.Values) / 2);
        static const std::regex TERM(R"([A-Z]\w+\.[A-Z]\w+)");
        for (const Engine::VisibleText& text : Engine::VisibleTexts()) {
            EXPECT_FALSE(text.Overflows) << text.Text;
            EXPECT_FALSE(std::regex_match(text.Text, TERM)) << text.Text;
        }
        EXPECT_EQ(Online.Match().Errors(), "");
    }

    /// Signs in, and waits until the loading screen has lifted.
    void Arrive() {
        Online.AddPlayer("Ann");
        WAIT(Online, Engine::FindTouchable("Settings") && !Shows("Loading…"));
        RunTicks(30);
    }

    Contexts& Client() { return Online.Match().Client(); }
    /// As the server has it.
    GameEntity& Player() { return *Online.Server().game.Find<Indices::PlayerByUser>(Online.IdOf("Ann")); }

    TestOnline Online{TestMatch::ConfigsWithRealm()};
};

}
