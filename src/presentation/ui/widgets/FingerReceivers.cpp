/*
 * Turns a touch on an object in the world into an event call, and returns true when the event was
 * invoked or false when the touch was declined.
 */
#include "presentation/ui/widgets/FingerReceivers.h"

#include "core/views/Listed.h"

namespace Drovix::UI {

bool FingerDownReceiver::FingerDown(const Controls::WorldTouch& p_touch) {
    if ((!p_touch.IsFirstHit && Get().FireOnlyFirst) || !OnFingerDown.HasListeners()) return false;
    OnFingerDown.Invoke(p_touch.Finger);
    return true;
}

bool FingerTapReceiver::FingerTap(const Controls::WorldTouch& p_touch) {
    if (!p_touch.IsFirstHit && Get().FireOnlyFirst) return false;
    FingerTapEvent.Invoke();
    return true;
}

}

LISTED(UI::FingerDownReceiver)
LISTED(UI::FingerTapReceiver)
