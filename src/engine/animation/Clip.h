// Clips in the form in which they are played: movements of objects by their names. docs/animation.md says how to write
// them. They never change; any thread.
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "engine/Math.h"

namespace Drovix::Engine {

/// How a joint differs from its rest.
struct JointPose {
    Quaternion Turn = Quaternion::IDENTITY;  ///< around its own axes
    Vector3 Move;                            ///< relative to its parent
    Vector3 Scale = ONE;
};

/// The weighted sum of two rotations, on the shorter way. The result isn't normalised, because a mix of many needs that
/// only once.
constexpr Quaternion WeightedSum(Quaternion p_one, float p_ofOne, Quaternion p_other, float p_ofOther) {
    const float a = p_ofOne, b = Dot(p_one, p_other) < 0 ? -p_ofOther : p_ofOther;
    return {p_one.X * a + p_other.X * b, p_one.Y * a + p_other.Y * b, p_one.Z * a + p_other.Z * b,
            p_one.W * a + p_other.W * b};
}

struct AnimationClip {
    struct Track {
        std::string Joint;
        std::vector<JointPose> Frames;  ///< spread evenly over the clip; a joint that stands still has one

        /// The share goes from 0 at the start of the clip to 1 at its end.
        JointPose At(float p_share) const;
    };

    std::string Name;
    float Seconds = 1;
    bool Loops = false;  ///< otherwise it stops at its end
    std::vector<Track> Tracks;

    /// A clip of an asset of type Animation, such as "AvatarIdles[lean]". Works like AnimatorController::Named.
    static std::shared_ptr<const AnimationClip> Named(const std::string& p_key);
};

}
