// What is where on the screen: for the touch layer, and for tests and the tour, which look as a person would. Needs no
// device. Main thread only.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "engine/Object.h"

namespace Drovix::Engine {

/// What a click there would hit, or null.
Object* ElementAt(Vector2 p_screenPosition);

struct VisibleText {
    std::string Text;  ///< without tags
    Object* Element;
    Rect Pixels;  ///< of its label
    bool Overflows;
};
/// Labels with text that are neither transparent, off the screen nor masked away, in the order of drawing.
std::vector<VisibleText> VisibleTexts();

struct Touchable {
    Object* Element;
    Rect Pixels;
    Vector2 Point;  ///< where a finger hits it
    bool IsInteractable;
};
/// The topmost element that a finger can reach now and that has this name, or a label with this text on or below it.
std::optional<Touchable> FindTouchable(std::string_view p_textOrName);

/// Lets the touch layer see the canvases, and the controls hear the fingers. The first canvas calls it.
void ConnectGui();

}
