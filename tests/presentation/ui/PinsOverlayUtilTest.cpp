/*
 * Checks that ShowPins and HidePins change the Displayable of an existing pins overlay and do
 * nothing if the overlay or that component is absent.
 */
#include "presentation/ui/PinsOverlayUtil.h"

#include "data/ui/Elements.h"
#include "data/ui/Pins.h"
#include "tests/TestMatch.h"

namespace Drovix::PinsOverlayUtil {
namespace {

TEST(PinsOverlayUtil, ChangesOnlyWhatIsThere) {
    TestMatch match({ETarget::Client}, {});
    UIContext& ui = match.Client().uI;
    ShowPins(ui);
    EXPECT_FALSE(PinsIsVisible(ui));

    UIEntity& overlay = ui.CreateEntity();
    overlay.Set<Pins::PinsOverlay>(true);
    ShowPins(ui);
    EXPECT_FALSE(overlay.Has<UI::Displayable>());
    overlay.Add<UI::Displayable>({false});
    ShowPins(ui);
    EXPECT_TRUE(PinsIsVisible(ui));
    // The address stands for the component's identity: showing pins that are already shown must
    // not replace the component.
    const auto* value = &overlay.Get<UI::Displayable>();
    ShowPins(ui);
    EXPECT_EQ(&overlay.Get<UI::Displayable>(), value) << "an equal value is news to the listeners, too";
    HidePins(ui);
    EXPECT_FALSE(PinsIsVisible(ui));
}

}
}
