// A screen made of text, on a canvas of 1280 by 720, and the fingers and keys that use it. No device.
#pragma once
#include "core/assets/AssetLoad.h"
#include "engine/Log.h"
#include "engine/Loop.h"
#include "engine/Provided.h"
#include "engine/input/Feed.h"
#include "engine/input/Screen.h"
#include "engine/input/Touches.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Gui.h"
#include "tests/core/assets/TestContent.h"

namespace Drovix {

/// The screen has that size while this lives.
inline Replaced OnScreen(Vector2Int p_size) {
    using namespace Engine;
    const Vector2Int former{static_cast<int32_t>(Screen::Width()), static_cast<int32_t>(Screen::Height())};
    return {Screen::SetSize, former, p_size};
}

class TestScreen {
public:
    /// p_screen is written as docs/interface.md says.
    explicit TestScreen(const std::string& p_screen, bool p_isOnCanvas = true)
        : m_content({{"TestScreen", {"Screen", p_screen}}}) {
        m_asset = Assets::GetOrLoadAssetAsync("TestScreen");
        Assets::FinishLoads();
        if (!m_asset->Prefab()) throw std::runtime_error(Errors());
        Root = Engine::Object::Create("Canvas");
        if (p_isOnCanvas) Root->Add<Engine::Canvas>();
        m_asset->Prefab()->Clone(Root.Get());
        Run(0.3f);
    }
    ~TestScreen() {
        Engine::Feed::Reset();
        Engine::ClearScenes();
    }

    template <class T>
    T& Get(std::string_view p_name) const {
        return Engine::PartOf<T>(*Root, p_name);
    }
    Rect PixelsOf(std::string_view p_name) const { return Get<Engine::RectTransform>(p_name).WorldRect(); }
    Vector2 MiddleOf(std::string_view p_name) const { return Engine::CenterOf(PixelsOf(p_name)); }

    /// Runs frames of a thirtieth of a second; one at least.
    void Run(float p_seconds = 0) {
        for (long frame = 0; frame < std::max(std::lround(p_seconds * 30), 1L); ++frame) {
            Engine::Touches::Update();
            Engine::RunFrame(1 / 30.0);
        }
    }
    void Touch(Vector2 p_at, int p_finger = 0) { Engine::Feed::Touch(p_finger, p_at), Run(); }
    void Lift(int p_finger = 0) { Engine::Feed::Lift(p_finger), Run(); }
    void Tap(Vector2 p_at) { Touch(p_at), Lift(); }
    /// Taps an element, which is found by its text or its name. Throws when no finger can reach it.
    void Tap(std::string_view p_what) { Tap(Engine::FindTouchable(p_what).value().Point); }
    /// Moves a finger in ten frames. It stays down.
    void Drag(Vector2 p_from, Vector2 p_way) {
        for (int step = 0; step <= 10; ++step) Touch(p_from + p_way * (static_cast<float>(step) / 10));
    }
    void Hit(Engine::EKey p_key, Engine::EKey p_with = Engine::EKey::None) {
        using namespace Engine;
        if (p_with != EKey::None) Feed::Press(p_with);
        Feed::Press(p_key), Run(), Feed::Release(p_key);
        if (p_with != EKey::None) Feed::Release(p_with);
        Run(0.1f);
    }
    void Type(std::string p_text) { Engine::Feed::Type(std::move(p_text)), Run(); }

    std::string Errors() const {
        std::string errors;
        for (const Engine::LogLine& line : Log.Lines())
            if (line.Level == Engine::ELogLevel::Error) errors += line.Text + "\n";
        return errors;
    }

    const Replaced Size = OnScreen({1280, 720});
    Engine::LogCapture Log;
    Engine::Ref<Engine::Object> Root;

private:
    Assets::TestContent m_content;
    std::shared_ptr<Assets::AssetLoad> m_asset;
};

}
