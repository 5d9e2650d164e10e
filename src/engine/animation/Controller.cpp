/*
 * Turns the text form of an animation into an AnimatorController, in which parts refer to each
 * other by place instead of by name. BuildController first merges in the animations that the file
 * uses, then fills Parameters, Clips and Layers in that order, because states and conditions look
 * up the first two. A name that can't be resolved throws ArtError. AnimatorController::Named
 * fetches finished controllers from the function kept in ControllerSource and turns exceptions
 * into a log entry and null.
 */
#include <algorithm>
#include <sstream>

#include "engine/Log.h"
#include "engine/animation/AnimationFile.h"
#include "engine/art/ArtError.h"

namespace Drovix::Engine {
namespace {

using Controller = AnimatorController;

template <class T>
size_t Resolve(const std::vector<T>& p_all, const std::string& p_name, const char* p_kind) {
    const auto found = std::ranges::find(p_all, p_name, &T::Name);
    if (found == p_all.end()) throw ArtError(std::string("there is no ") + p_kind + " \"" + p_name + "\"");
    return static_cast<size_t>(found - p_all.begin());
}

// The text is split at white space, so a sign needs spaces around it: "Speed > 2" gives three
// words, while "Speed>2" is looked up whole as the name of a parameter.
Controller::Condition ReadCondition(const std::string& p_text, const Controller& p_controller) {
    using EIs = Controller::Condition::EIs;
    constexpr std::pair<std::string_view, EIs> SIGNS[] = {
        {"==", EIs::Equal}, {"!=", EIs::Unequal}, {"<", EIs::Less}, {">", EIs::Greater}};
    std::istringstream words(p_text);
    std::string name, sign, rest;
    words >> name >> sign;
    Controller::Condition condition;
    if (!sign.empty()) {
        const auto* found = std::ranges::find(SIGNS, sign, &std::pair<std::string_view, EIs>::first);
        if (found == std::end(SIGNS) || !(words >> condition.Value) || words >> rest)
            throw ArtError("\"" + p_text + "\" must be like \"Name\", \"!Name\" or \"Name == 1\", with !=, < or >");
        condition.Is = found->second;
    } else if (name.starts_with('!')) {
        // A bare name keeps the defaults, Unequal and 0, so it holds for any value but 0. With "!"
        // it becomes Equal to 0.
        name.erase(0, 1);
        condition.Is = EIs::Equal;
    }
    condition.Parameter = Resolve(p_controller.Parameters, name, "parameter");
    return condition;
}

Controller::State BuildState(const StateText& p_text, const Controller& p_controller) {
    Demand(p_text.Speed >= 0, "Speed: must not be below 0");
    Demand(p_text.Blend.empty() || (!p_text.Clip && (p_text.X || p_text.Y)), "Blend: needs X or Y, and no Clip");
    Controller::State state{
        .Name = p_text.Name, .IsRadial = p_text.IsRadial, .Speed = p_text.Speed, .Holds = p_text.Holds};
    const auto add = [&](const std::string& p_clip, Vector2 p_at) {
        const std::optional<size_t> clip = p_controller.FindClip(p_clip);
        if (!clip) throw ArtError("there is no clip \"" + p_clip + "\"");
        // WeightAt divides by the squared distance between two motions, which must therefore not
        // be 0.
        Demand(std::ranges::count(state.Motions, p_at, &Controller::Motion::At) == 0,
               "Blend: two clips have one place");
        state.Motions.push_back({*clip, p_at});
    };
    if (p_text.Clip) add(*p_text.Clip, {});
    for (const auto& [clip, at] : p_text.Blend) add(clip, at);
    if (p_text.X) state.X = Resolve(p_controller.Parameters, *p_text.X, "parameter");
    if (p_text.Y) state.Y = Resolve(p_controller.Parameters, *p_text.Y, "parameter");
    return state;
}

Controller::Layer BuildLayer(const LayerText& p_text, const Controller& p_controller,
                             std::span<const ModelBone> p_bones) {
    Demand(!p_text.States.empty(), "States: needs one or more");
    // Without a model there are no bones to compare with, so the mask is taken as it is.
    for (const std::string& joint : p_text.Mask)
        if (!p_bones.empty() && std::ranges::count(p_bones, joint, &ModelBone::Name) == 0)
            throw ArtError("Mask: the model has no bone \"" + joint + "\"");
    Controller::Layer layer{p_text.Name, p_text.Mask, p_text.IsAdditive};
    ForEachOf("States", p_text.States, [&](const StateText& p_state) {
        Demand(std::ranges::count(p_text.States, p_state.Name, &StateText::Name) == 1, "needs a name of its own");
        layer.States.push_back(BuildState(p_state, p_controller));
    });
    // All states are in place by now, so a transition may lead to one that is written later in the
    // list.
    ForEachOf("Transitions", p_text.Transitions, [&](const TransitionText& p_transition) {
        Controller::Transition& transition = layer.Transitions.emplace_back();
        for (const std::string& from : p_transition.From)
            transition.From.push_back(Resolve(layer.States, from, "state"));
        transition.To = Resolve(layer.States, p_transition.To, "state");
        for (const std::string& condition : p_transition.When)
            transition.When.push_back(ReadCondition(condition, p_controller));
        transition.After = p_transition.After;
        transition.Seconds = p_transition.Seconds;
    });
    return layer;
}

void TakeWhatItUses(AnimationFile& p_file, const AnimationNamed& p_others, int32_t p_depth = 0) {
    // Ends the recursion when animations use each other in a circle: the first file has depth 0,
    // and depth 8 is refused.
    Demand(p_depth < 8, "does the animation use itself?");
    std::vector<LayerText> layers;
    ForEachOf("Use", p_file.Use, [&](const std::string& p_key) {
        AnimationFile other = p_others(p_key);
        TakeWhatItUses(other, p_others, p_depth + 1);
        // merge leaves entries that are already there, so the file's own clips win over used ones,
        // and an earlier Use wins over a later one. Model and Parameters follow the same rule.
        p_file.Clips.merge(other.Clips);
        if (!p_file.Model) p_file.Model = other.Model;
        layers.insert(layers.end(), other.Layers.begin(), other.Layers.end());
        p_file.Parameters.merge(other.Parameters);
    });
    // Later layers are applied on top, so used layers go below the file's own: if A uses B and C,
    // the list holds the layers of B, then C, then A.
    p_file.Layers.insert(p_file.Layers.begin(), layers.begin(), layers.end());
}

}

AnimatorController BuildController(AnimationFile p_file, const ArtLibrary& p_library, const AnimationNamed& p_others) {
    TakeWhatItUses(p_file, p_others);
    std::span<const ModelBone> bones;
    if (p_file.Model) bones = FigureOf(p_library.ModelNamed(*p_file.Model), p_library).Bones;
    Controller controller;
    for (const auto& [name, type] : p_file.Parameters) controller.Parameters.push_back({name, type});
    for (const auto& [name, clip] : p_file.Clips)
        Within("Clips." + name, [&] {
            controller.Clips.push_back(std::make_shared<const AnimationClip>(BuildClip(name, p_file.Clips, bones)));
        });
    ForEachOf("Layers", p_file.Layers,
              [&](const LayerText& p_layer) { controller.Layers.push_back(BuildLayer(p_layer, controller, bones)); });
    return controller;
}

std::optional<size_t> AnimatorController::FindClip(std::string_view p_name) const {
    const auto found = std::ranges::find(Clips, p_name, &AnimationClip::Name);
    if (found == Clips.end()) return std::nullopt;
    return static_cast<size_t>(found - Clips.begin());
}

std::function<std::shared_ptr<const AnimatorController>(const std::string&)>& ControllerSource() {
    // Must be filled before the first call of Named. An empty std::function throws
    // std::bad_function_call, which Named logs like other failures.
    static std::function<std::shared_ptr<const AnimatorController>(const std::string&)> source;
    return source;
}

std::shared_ptr<const AnimatorController> AnimatorController::Named(const std::string& p_key) {
    try {
        return ControllerSource()(p_key);
    } catch (const std::exception& error) {
        WriteLog(ELogLevel::Error, "Animation \"" + p_key + "\": " + error.what());
        return nullptr;
    }
}

}
