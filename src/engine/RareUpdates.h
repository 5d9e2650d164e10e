// Far away, nobody sees at once what changes. So components there needn't have every frame.
//
//     void OnUpdate() override {
//         Engine::PauseUpdates(Engine::UnseenSeconds(Owner().WorldPosition()));
//         ...
//     }
#pragma once
#include "engine/Math.h"

namespace Drovix::Engine {

/// For an OnUpdate or OnLateUpdate: the component's next one comes after so many seconds of game time. The last call in
/// an update counts, and 0 means the next frame. `FrameSeconds` is then not the time since the last update.
void PauseUpdates(float p_seconds);

/// For how many seconds nobody can see that a thing at that place stands still while it should walk. This is 0 near a
/// camera, and a fifth of a second at most.
float UnseenSeconds(Vector3 p_place);

}
