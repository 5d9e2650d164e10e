// Uses a client as a person would: by keys, mouse and fingers.
#pragma once
#include <algorithm>

#include "core/components/ViewComponents.h"
#include "core/systems/Contexts.h"
#include "data/ui/Elements.h"
#include "engine/Scene.h"
#include "engine/input/Feed.h"
#include "engine/input/Input.h"
#include "engine/ui/Gui.h"

namespace Drovix {

class TestHands {
public:
    virtual ~TestHands() { Engine::Feed::Reset(); }

    /// These functions wait until the server has answered.
    void Hold(std::initializer_list<Engine::EKey> p_keys, int p_ticks = 1) {
        for (const Engine::EKey key : p_keys) Engine::Feed::Press(key);
        RunTicks(p_ticks);
        for (const Engine::EKey key : p_keys) Engine::Feed::Release(key);
        RunTicks(15);
    }
    void Drag(Vector2 p_from, Vector2 p_way, int p_ticks = 1) {
        Engine::Feed::Touch(0, p_from);
        RunTicks(2);
        Engine::Feed::Touch(0, p_from + p_way);
        RunTicks(p_ticks);
        Engine::Feed::Lift(0);
        RunTicks(15);
    }
    void Tap(std::string_view p_textOrName) {
        const auto found = Engine::FindTouchable(p_textOrName);
        if (!found) throw std::runtime_error("No finger reaches " + std::string(p_textOrName));
        Drag(found->Point, {});
    }

    /// Types into the field that has the focus, and then presses Enter.
    void Type(std::string p_text) {
        Engine::Feed::Type(std::move(p_text));
        RunTicks(2);
        Hold({Engine::EKey::Enter});
    }

    /// All clients of a process share its screen. From now on this client is neither seen nor touched, and plays by its
    /// `Inputs`.
    static void PutAway(Contexts& p_client) {
        const auto& view = p_client.uI.UniqueEntity<UI::UIRoot>()->Get<Views::ViewPrefabInstance>();
        for (Engine::Object* root : view.Instance->Scene().Roots()) root->SetActive(false);
    }

    static bool Shows(std::string_view p_text) {
        return std::ranges::count(Engine::VisibleTexts(), p_text, &Engine::VisibleText::Text) > 0;
    }

protected:
    virtual void RunTicks(int p_ticks) = 0;
};

}
