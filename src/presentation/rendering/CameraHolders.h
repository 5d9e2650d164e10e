// The client's cameras, for code that needs an engine camera. Each is empty before its view exists, and after its end.
#pragma once
#include "engine/Ref.h"
#include "engine/render/Camera.h"

namespace Drovix::Cameras {

/// The first-person camera, even while another camera draws.
struct PlayerCamera {
    static inline Engine::Ref<Engine::Camera> Instance;
};

/// The camera that was activated last.
struct RenderCamera {
    static inline Engine::Ref<Engine::Camera> Instance;
};

/// The camera of the interface, which is drawn over the render camera.
struct UICameraUtil {
    static inline Engine::Ref<Engine::Camera> Instance;
};

}
