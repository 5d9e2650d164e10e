#pragma once
#include "ecs/ContextOf.h"

/// Shows and hides all pins at once. Does nothing while their overlay doesn't exist.
namespace Drovix::PinsOverlayUtil {

void ReplacePinOverlayDisplayable(UIContext& p_ui, bool p_isVisible);
inline void ShowPins(UIContext& p_ui) { ReplacePinOverlayDisplayable(p_ui, true); }
inline void HidePins(UIContext& p_ui) { ReplacePinOverlayDisplayable(p_ui, false); }
bool PinsIsVisible(UIContext& p_ui);

}
