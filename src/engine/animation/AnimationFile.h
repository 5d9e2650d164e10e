// The file of an animation: clips as key frames, and the states that play them. docs/animation.md explains it.
#pragma once
#include <functional>
#include <span>

#include "engine/animation/Controller.h"
#include "engine/art/Model.h"

namespace Drovix::Engine {

/// [[share of the clip, x, y, z], ...], or [[x, y, z]] for a joint that stands still.
using KeyFrames = std::vector<std::vector<float>>;
using KeysByJoint = std::map<std::string, KeyFrames>;

struct ClipText {
    float Seconds = 1;
    bool Loops = false;
    KeysByJoint Turn;   ///< degrees, relative to the parent; for a joint that reaches, relative to the model
    KeysByJoint Move;   ///< relative to its rest
    KeysByJoint Scale;  ///< relative to its rest
    KeysByJoint Reach;  ///< a place in the model; the two bones above the joint bend so that it gets there
    KeysByJoint Bend;   ///< for a joint that reaches: the direction of its knee or elbow

    /// Joints whose names end in R and that have no keys copy the movement of those that end in L: mirrored, and later
    /// by this share of the clip.
    std::optional<float> Mirror;
    Text Base;  ///< a clip from which missing keys are taken
};
FIELDS(ClipText, Seconds, Loops, Turn, Move, Scale, Reach, Bend, Mirror, Base)

struct StateText {
    std::string Name;
    Text Clip;
    std::map<std::string, Vector2> Blend;  ///< the clips, with the values of X and Y at which each plays alone
    Text X, Y;
    bool IsRadial = false;  ///< only the length of (X, Y) counts, as X: for a speed in any direction
    float Speed = 1;
    float Holds = 0;
};
FIELDS(StateText, Name, Clip, Blend, X, Y, IsRadial, Speed, Holds)

struct TransitionText {
    std::vector<std::string> From;
    std::string To;
    std::vector<std::string> When;  ///< all must hold: "IsDead", "!IsDead", "RootPose == 1", also with !=, < and >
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
    Text Model;                    ///< the model whose bones move. Without one, the clips move objects
    std::vector<std::string> Use;  ///< other controllers. Their layers come first, and this one's clips replace theirs
    std::map<std::string, ClipText> Clips;
    std::map<std::string, EParameter> Parameters;
    std::vector<LayerText> Layers;
};
FIELDS(AnimationFile, Model, Use, Clips, Parameters, Layers)

// These throw an ArtError. Any thread.

/// Builds one of the clips for a figure with these bones, or for objects when there are no bones.
AnimationClip BuildClip(const std::string& p_name, const std::map<std::string, ClipText>& p_clips,
                        std::span<const ModelBone> p_bones);

using AnimationNamed = std::function<AnimationFile(const std::string& p_key)>;
AnimatorController BuildController(AnimationFile p_file, const ArtLibrary& p_library, const AnimationNamed& p_others);

/// AnimatorController::Named calls this function, which may throw. The folder that knows the content sets it.
std::function<std::shared_ptr<const AnimatorController>(const std::string& p_key)>& ControllerSource();

}
