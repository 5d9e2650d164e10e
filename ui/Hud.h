// The HUD: one entity for each of its elements, shown or hidden by a bit of the mask.
#pragma once
#include <vector>

#include "engine/Fields.h"
#include "engine/Values.h"
#include "world/HudMask.h"

namespace Drovix::UI {

struct HudElementComponent {
    EHudElement Value = EHudElement::Joystick;
};
FIELDS(HudElementComponent, Value)

/// What shows in this tick: the default mask as the HudMaskModifiers on screen change it.
struct HudMaskComponent {
    EHudMask Value{};
};
FIELDS(HudMaskComponent, Value)

/// On menus and overlays: no pins while they are visible.
struct HidePinOverlay {};
FIELDS(HidePinOverlay)

struct HudConfigComponent {
    AssetReference HudTemplate;
    std::vector<AssetReference> HudElements;  ///< a template for each
    EHudMask DefaultHudMask{};
};
FIELDS(HudConfigComponent, HudTemplate, HudElements, DefaultHudMask)

}
