// The client's cameras, for whoever needs an engine camera. Each reads as none until its view is there, and after.
#pragma once
#include "engine/Ref.h"
#include "engine/render/Camera.h"

namespace Drovix::Cameras {

/// The first-person camera, also while another one draws.
struct PlayerCamera {
    static inline Engine::Ref<Engine::Camera> Instance;
};

/// The one that was activated last.
struct RenderCamera {
    static inline Engine::Ref<Engine::Camera> Instance;
};

/// Drawn over the render camera.
struct UICameraUtil {
    static inline Engine::Ref<Engine::Camera> Instance;
};

}
