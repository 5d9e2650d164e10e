/*
 * Switches and reads the visibility of the single PinsOverlay entity. An overlay that has no
 * Displayable yet is left alone, so none is added here.
 */
#include "presentation/ui/PinsOverlayUtil.h"

#include "data/ui/Pins.h"
#include "presentation/ui/elements/Displayables.h"

namespace Drovix::PinsOverlayUtil {

void ReplacePinOverlayDisplayable(UIContext& p_ui, bool p_isVisible) {
    UIEntity* overlay = p_ui.UniqueEntity<Pins::PinsOverlay>();
    if (overlay && overlay->Has<UI::Displayable>()) overlay->ReplaceIfDifferent<UI::Displayable>({p_isVisible});
}

bool PinsIsVisible(UIContext& p_ui) { return UI::IsDisplayed(p_ui.UniqueEntity<Pins::PinsOverlay>()); }

}
