#include "presentation/ui/PinsOverlayUtil.h"

#include "data/ui/Elements.h"
#include "data/ui/Pins.h"

namespace Drovix::PinsOverlayUtil {

void ReplacePinOverlayDisplayable(UIContext& p_ui, bool p_isVisible) {
    UIEntity* overlay = p_ui.UniqueEntity<Pins::PinsOverlay>();
    const auto* displayable = overlay ? overlay->TryGet<UI::Displayable>() : nullptr;
    // Listeners would hear of an equal value too, so check for a change first.
    if (displayable && displayable->IsVisible != p_isVisible) overlay->Replace<UI::Displayable>({p_isVisible});
}

bool PinsIsVisible(UIContext& p_ui) {
    UIEntity* overlay = p_ui.UniqueEntity<Pins::PinsOverlay>();
    const auto* displayable = overlay ? overlay->TryGet<UI::Displayable>() : nullptr;
    return displayable && displayable->IsVisible;
}

}
