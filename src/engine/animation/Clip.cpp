/*
 * Reads the pose of a joint at a moment of a clip, and finds clips by keys such as
 * "AvatarIdles[lean]" through the controller that holds them.
 */
#include "engine/animation/Clip.h"

#include <algorithm>

#include "engine/Log.h"
#include "engine/animation/Controller.h"

namespace Drovix::Engine {

JointPose AnimationClip::Track::At(float p_share) const {
    if (Frames.size() == 1) return Frames[0];
    const float place = Clamp(p_share, 0, 1) * static_cast<float>(Frames.size() - 1);
    // The limit of size - 2 keeps a next frame in reach at the very end: with 5 frames, a share of
    // 1 gives place 4, so frames 3 and 4 are used with a share of 1 between them.
    const size_t before = std::min(static_cast<size_t>(place), Frames.size() - 2);
    const JointPose &from = Frames[before], &to = Frames[before + 1];
    const float share = place - static_cast<float>(before);
    return {WeightedSum(from.Turn, 1 - share, to.Turn, share), Lerp(from.Move, to.Move, share),
            Lerp(from.Scale, to.Scale, share)};
}

std::shared_ptr<const AnimationClip> AnimationClip::Named(const std::string& p_key) {
    const size_t bracket = std::min(p_key.find('['), p_key.size());
    const auto controller = AnimatorController::Named(p_key.substr(0, bracket));
    // AnimatorController::Named has already logged why, so no second error is written.
    if (!controller) return nullptr;
    const auto clip = p_key.ends_with(']') && bracket < p_key.size()
                          ? controller->FindClip(p_key.substr(bracket + 1, p_key.size() - bracket - 2))
                          : std::nullopt;
    if (!clip) WriteLog(ELogLevel::Error, "Animation \"" + p_key + "\": there is no such clip");
    return clip ? controller->Clips[*clip] : nullptr;
}

}
