#pragma once
#include <deque>
#include <string>

#include "engine/Part.h"
#include "engine/ui/Label.h"
#include "engine/ui/controls/Slider.h"

namespace Drovix::UI {

/// A row of a settings menu: a slider, and its value beside it.
struct SliderRow {
    SliderRow(Engine::Component& p_view, const std::string& p_name)
        : Slider(p_view, p_name + "/Slider"), Value(p_view, p_name + "/Value") {}

    Part<Engine::Slider> Slider;
    Part<Engine::Label> Value;
};

/// Parts can't be moved, so the rows stand in a deque.
using SliderRows = std::deque<SliderRow>;

}
