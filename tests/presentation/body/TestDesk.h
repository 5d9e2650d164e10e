// A player whose client is used as a person would: by keys, mouse and fingers.
#pragma once
#include "engine/input/Feed.h"
#include "engine/input/Input.h"
#include "engine/ui/Gui.h"
#include "tests/gameplay/body/TestPlayers.h"

namespace Drovix {

class TestDesk : public testing::Test, public TestPlayers {
protected:
    ~TestDesk() override { Engine::Feed::Reset(); }

    /// These wait until the server has had its say.
    void Hold(std::initializer_list<Engine::EKey> p_keys, int p_ticks = 1) {
        for (const Engine::EKey key : p_keys) Engine::Feed::Press(key);
        Match.RunTicks(p_ticks);
        for (const Engine::EKey key : p_keys) Engine::Feed::Release(key);
        Match.RunTicks(15);
    }
    void Drag(Vector2 p_from, Vector2 p_way, int p_ticks = 1) {
        Engine::Feed::Touch(0, p_from);
        Match.RunTicks(2);
        Engine::Feed::Touch(0, p_from + p_way);
        Match.RunTicks(p_ticks);
        Engine::Feed::Lift(0);
        Match.RunTicks(15);
    }
    void Tap(std::string_view p_textOrName) { Drag(Engine::FindTouchable(p_textOrName).value().Point, {}); }

    static bool Shows(std::string_view p_text) {
        return std::ranges::count(Engine::VisibleTexts(), p_text, &Engine::VisibleText::Text) > 0;
    }

    Contexts& Client = Match.Client();
};

}
