// The elements of the interface in the order of drawing, with the values that they inherit from above. Needs no device.
#pragma once
#include <vector>

#include "engine/ui/Canvas.h"

namespace Drovix::Engine {

/// A mask inside of another mask must not be turned against the outer one.
struct Clip {
    Matrix Frame;
    Rect Area;  ///< in the coordinates of Frame
    float Radius = 0;

    bool Contains(Vector2 p_screenPosition) const;
    bool operator==(const Clip&) const = default;
};

struct ShownElement {
    RectTransform* Rect;
    Drovix::Rect Area;
    float Scale;  ///< pixels for one unit
    float Alpha;
    int32_t Order;
    int32_t Clip;  ///< -1 for none
    bool BlocksTouches;
    bool IsInteractable;
};

/// All active elements below enabled canvases, even empty ones, but without the entries of a list that are scrolled far
/// out of sight: a list may have hundreds. Valid until the objects change.
struct Shown {
    void GatherScreen();
    void Gather(const Canvas& p_root);

    std::vector<ShownElement> Elements;
    std::vector<Clip> Clips;
    bool IsForTouches = false;  ///< a group that is transparent may still catch them

private:
    void Add(const Canvas& p_root);
    void Add(const Object& p_object, ShownElement p_outer);
    void Sort();
};

}
