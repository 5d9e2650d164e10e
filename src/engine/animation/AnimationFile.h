// The file of an animation: clips as key frames, and the states that play them. docs/animation.md explains it.
#pragma once
#include <functional>

#include "engine/animation/Controller.h"
#include "engine/art/Model.h"

namespace Drovix::Engine {

/// [[share of the clip, x, y, z], ...], or [[x, y, z]] for what stands still.
using KeyFrames = std::vector<std::vector<float>>;
using KeysByJoint = std::map<std::string, KeyFrames>;

struct ClipText {
    float Seconds = 1;
    bool Loops = false;
    KeysByJoint Turn;   ///< degrees. Of a joint that reaches: in the model, not in its parent
    KeysByJoint Move;   ///< from its rest
    KeysByJoint Scale;  ///< of its rest
    KeysByJoint Reach;  ///< a place in the model, to which the two bones above it bring it
    KeysByJoint Bend;   ///< of a joint that reaches: where its knee or elbow points

    /// Joints that end in R and have no keys move as those that end in L: mirrored, and this share of the clip later.
    std::optional<float> Mirror;
    Text Base;  ///< a clip that gives the keys which this one lacks
};
FIELDS(ClipText, Seconds, Loops, Turn, Move, Scale, Reach, Bend, Mirror, Base)

struct StateText {
    std::string Name;
    Text Clip;
    std::map<std::string, Vector2> Blend;  ///< clips, and the values of X and Y at which each plays alone
    Text X, Y;
    bool IsRadial = false;  ///< only the length of the two counts, as X: a speed in any direction
    float Speed = 1;
    float Holds = 0;
};
FIELDS(StateText, Name, Clip, Blend, X, Y, IsRadial, Speed, Holds)

struct TransitionText {
    std::vector<std::string> From;
    std::string To;
    std::vector<std::string> When;  ///< all of "IsDead", "!IsDead", "RootPose == 1", and so with !=, < and >
    float After = 0;
    float Seconds = 0.15f;
};
FIELDS(TransitionText, From, To, When, After, Seconds)

struct LayerText {
    std::string Name;
    std::vector<std::string> Mask;
    bool IsAdditive = false;
    std::vector<StateText> States;
    std::vector<TransitionText> Transitions;
};
FIELDS(LayerText, Name, Mask, IsAdditive, States, Transitions)

struct AnimationFile {
    Text Model;                    ///< whose bones the clips move. Without one they move objects, and nothing reaches
    std::vector<std::string> Use;  ///< others, whose layers come before its own. Its own clips replace theirs
    std::map<std::string, ClipText> Clips;
    std::map<std::string, EParameter> Parameters;
    std::vector<LayerText> Layers;
};
FIELDS(AnimationFile, Model, Use, Clips, Parameters, Layers)

// These throw an ArtError. Any thread.

/// One of those clips, for a figure with these bones, or for objects when there are none.
AnimationClip BuildClip(const std::string& p_name, const std::map<std::string, ClipText>& p_clips,
                        std::span<const ModelBone> p_bones);

using AnimationNamed = std::function<AnimationFile(const std::string& p_key)>;
AnimatorController BuildController(AnimationFile p_file, const ArtLibrary& p_library, const AnimationNamed& p_others);

/// What AnimatorController::Named asks, and which may throw. Handed in by whoever knows the content.
std::function<std::shared_ptr<const AnimatorController>(const std::string& p_key)>& ControllerSource();

}
