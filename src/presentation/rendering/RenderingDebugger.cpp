// Shows the cost of a frame in a corner of the screen, for people who make content.
#include <cmath>

#include "core/base/JDebug.h"
#include "core/systems/Scheduled.h"
#include "core/views/SimplePool.h"
#include "data/body/CameraConfigs.h"
#include "data/cinematics/Graphics.h"
#include "engine/devices/Graphics.h"
#include "engine/render/Lighting.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"

namespace Drovix::Rendering {
namespace {

using namespace Engine;

// The text is built anew in each update from the counts of Graphics::Stats and the current Quality
// values, so a change of quality shows without any event.
class FrameStatsLabel final : public Component {
    void OnUpdate() override {
        const auto [calls, triangles] = Graphics::Stats();
        // Scale is a fraction and is shown as a whole percentage: 0.75 becomes 75%, and 0.666 is
        // rounded to 67%.
        m_label->SetText(std::to_string(calls) + " draw calls, " + std::to_string(triangles) + " triangles, scale " +
                         std::to_string(std::lround(Quality().RenderScale * 100)) + "%, shadows " +
                         std::to_string(std::lround(Quality().ShadowDistance)) + " m");
    }

    Part<Label> m_label{*this};
};

Object& CreateOverlay() {
    Object& overlay = Object::Create("[Rendering Debugger]");
    overlay.KeepAcrossScenes();
    // No sorting order can be higher than this one, so no other canvas can outrank the text.
    overlay.Add<Canvas>(CanvasSettings{.SortingOrder = INT32_MAX});
    Object& line = Object::Create("Stats");
    line.SetParent(&overlay);
    // The anchors span the whole width, so a width of 0 in SizeDelta adds nothing to it. The
    // height has no such span, so 32 is the height itself.
    line.Add<RectTransform>(
        RectSettings{.AnchorMin = {0, 0}, .AnchorMax = {1, 0}, .AnchoredPosition = {0, 18}, .SizeDelta = {0, 32}});
    line.Add<Label>().Set({.Size = 20, .Outline = 1});
    line.Add<FrameStatsLabel>();
    return overlay;
}

}

struct RuntimeRenderingDebuggerUISetter : DrovSystem {
    void Initialize() {
        // This comes before the look at the graphics settings, so a setup without the camera
        // config ends quietly, with no error.
        if (!Config().HasUnique<Cameras::FPSCameraConfigComponent>()) return;  // the camera will never draw
        const auto* config = Config().TryUnique<GraphicSettingsConfigComponent>();
        if (!config) return JDebug::LogError("No graphics settings config");
        if (config->RuntimeRenderingDebuggerUI) m_overlay = &CreateOverlay();
        JDebug::Log(m_overlay ? "Rendering debugger enabled" : "Rendering debugger disabled");
    }

private:
    SimplePool::KeptObject m_overlay;
};

}

SCHEDULED(Rendering::RuntimeRenderingDebuggerUISetter)
