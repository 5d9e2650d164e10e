// The resolution in which the cameras draw.
#include "core/systems/Scheduled.h"
#include "data/cinematics/Graphics.h"
#include "presentation/audio/recording/CameraRecording.h"
#include "presentation/rendering/GraphicSettingsUtil.h"

namespace Drovix::Rendering {

/// Runs in every tick, because the window may change its size. A recording needs the whole size, and sets it itself.
struct RenderScaleUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<GraphicSettings>();
    bool IsReady() {
        const auto& recordings = Recording::CameraRecordingManager::Instance();
        return !recordings.IsRecording() && !recordings.IsSaving();
    }
    void Update(GameEntity& p_entity) {
        Engine::Quality().RenderScale = GraphicSettingsUtil::QualityFor(p_entity.Get<GraphicSettings>()).RenderScale;
    }
};

}

SCHEDULED(Rendering::RenderScaleUpdater)
