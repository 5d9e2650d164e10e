// The resolution in which the cameras draw.
#include <algorithm>

#include "core/systems/Scheduled.h"
#include "data/cinematics/Graphics.h"
#include "engine/input/Screen.h"
#include "engine/render/Lighting.h"
#include "presentation/audio/recording/CameraRecording.h"

namespace Drovix::Rendering {

/// Runs in every tick, because the window may change its size. A recording needs the whole size, and sets it itself.
struct RenderScaleUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<GraphicSettings>();
    bool IsReady() {
        const auto& recordings = Recording::CameraRecordingManager::Instance();
        return !recordings.IsRecording() && !recordings.IsSaving();
    }
    void Update(GameEntity& p_entity) {
        const float widest = p_entity.Get<GraphicSettings>().MaxResolutionWidth;
        Engine::Quality().RenderScale = std::min(widest / Engine::Screen::Width(), 1.f);
    }
};

}

SCHEDULED(Rendering::RenderScaleUpdater)
