// Tells what is where on the screen. The touch layer asks, and so do tests and the tour, which look at the screen like
// a person. Needs no device. Main thread only.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "engine/Object.h"

namespace Drovix::Engine {

/// The element that a click at that place would hit, or null.
Object* ElementAt(Vector2 p_screenPosition);

struct VisibleText {
    std::string Text;  ///< without tags
    Object* Element;
    Rect Pixels;  ///< rectangle of the label
    bool Overflows;
};
/// All labels that can be seen, in the order of drawing: they have text, and are not transparent, off the screen or
/// hidden by a mask.
std::vector<VisibleText> VisibleTexts();

struct Touchable {
    Object* Element;
    Rect Pixels;
    Vector2 Point;  ///< where a finger hits the element
    bool IsInteractable;
};
/// Finds the topmost element that a finger can reach now, by its name or by the text of a label on or below it.
std::optional<Touchable> FindTouchable(std::string_view p_textOrName);

/// Connects the touch layer to the canvases, and the controls to the fingers. The first canvas calls this.
void ConnectGui();

}
