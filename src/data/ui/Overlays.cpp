/*
 * Derives the loading screen's state from existing requests, without a separate flag.
 */
#include "data/ui/Overlays.h"

#include "ecs/ContextOf.h"

namespace Drovix::UI {

bool IsLoadingScreenUp(UIContext& p_ui) { return !p_ui.GetGroup(AllOf<LoadingScreenRequest>()).empty(); }

}
