#include "engine/RareUpdates.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "engine/Loop.h"
#include "engine/render/Camera.h"

namespace Drovix::Engine {

namespace {

struct Eye {
    Vector3 Place;
    float HalfHeight = 0;  // of what it sees, a metre away; 0 without perspective
};

/// The cameras of this frame.
const std::vector<Eye>& Eyes() {
    static std::vector<Eye> s_eyes;  // keeps its memory
    static uint64_t s_frame = ~0ull;
    if (std::exchange(s_frame, FrameCount()) == FrameCount()) return s_eyes;
    s_eyes.clear();
    Camera::ForEachShown([](const Camera& p_camera) {
        const CameraSettings& camera = p_camera.Get();
        s_eyes.push_back({p_camera.Owner().WorldPosition(),
                          camera.OrthographicSize > 0 ? 0 : std::tan(camera.FieldOfView * DEGREES_TO_RADIANS / 2)});
    });
    return s_eyes;
}

}

/// With these pauses, the feet of somebody who runs jump by a few pixels at most.
float UnseenSeconds(Vector3 p_place) {
    constexpr float SECONDS_A_METRE = 1 / 300.f, LONGEST = 0.2f;
    if (Eyes().empty()) return 0;
    float seconds = LONGEST;
    for (const Eye& eye : Eyes())
        seconds = std::min(seconds, Distance(eye.Place, p_place) * eye.HalfHeight * SECONDS_A_METRE);
    return seconds;
}

}
