// Somebody who walks close beside the player would hide half of the picture.
#pragma once
#include "core/systems/Contexts.h"
#include "engine/Object.h"

namespace Drovix::Rendering {

/// Hides a figure while it is close to the player's eye. Its shadow and its name stay.
class NearEyeFade {
public:
    float Reach = 1.2f;  ///< metres from the eye

    /// Call it in each frame. It returns for how many seconds it needn't be called, because the figure is far away.
    /// p_figure has the meshes below it. It is null while there is none.
    float Update(Contexts& p_client, const GameEntity& p_who, Vector3 p_feet, const Engine::Object* p_figure);

private:
    bool m_isGone = false;
    float m_shownShare = 1;
};

}
