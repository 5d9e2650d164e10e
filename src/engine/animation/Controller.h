// Decides which clips play, with parameters and layers of states. Assets of type Animation; see docs/animation.md.
#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string_view>

#include "engine/Values.h"
#include "engine/animation/Clip.h"

namespace Drovix {
using AnimationReference = AssetReferenceTo<struct AnimationKind>;
}

namespace Drovix::Engine {

enum class EParameter : uint8_t { Float, Int, Bool, Trigger };
VALUES(EParameter, Float, Int, Bool, Trigger)

/// It never changes; any thread. Its parts refer to each other by their places in the lists.
struct AnimatorController {
    struct Parameter {
        std::string Name;
        EParameter Type = EParameter::Float;
    };
    /// A clip, and the values of the state's two parameters at which it plays alone.
    struct Motion {
        size_t Clip = 0;
        Vector2 At;
    };
    struct State {
        std::string Name;
        std::vector<Motion> Motions;  ///< empty: the layers below are visible
        std::optional<size_t> X, Y;
        bool IsRadial = false;  ///< the length of (X, Y) is used as X, and Y is 0
        float Speed = 1;
        float Holds = 0;  ///< no transition leaves it before this normalised time
    };
    struct Condition {
        enum class EIs : uint8_t { Equal, Unequal, Less, Greater };
        size_t Parameter = 0;
        EIs Is = EIs::Unequal;
        float Value = 0;
    };
    struct Transition {
        std::vector<size_t> From;  ///< none: any state
        size_t To = 0;
        std::vector<Condition> When;
        float After = 0;  ///< normalised time
        float Seconds = 0;
    };
    struct Layer {
        std::string Name;
        std::vector<std::string> Mask;  ///< these joints and all below them; none: all
        bool IsAdditive = false;
        std::vector<State> States;  ///< it starts in the first
        std::vector<Transition> Transitions;
    };

    std::vector<Parameter> Parameters;
    std::vector<Layer> Layers;
    std::vector<std::shared_ptr<const AnimationClip>> Clips;

    std::optional<size_t> FindClip(std::string_view p_name) const;

    /// A controller from the content. Everybody shares it until the program ends. It is read at once, unless it was
    /// loaded as an asset before. So add a large controller to the dependencies of its object. Null with an error in
    /// the log when it is broken. Main thread.
    static std::shared_ptr<const AnimatorController> Named(const std::string& p_key);
};

}
