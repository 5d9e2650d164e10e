// The screen that shows all widgets uses this to put a widget into a state that only code can set.
#include "core/views/Listed.h"
#include "engine/input/Feed.h"
#include "engine/ui/controls/TextField.h"
#include "presentation/ui/widgets/Buttons.h"
#include "presentation/ui/widgets/HoldButton.h"
#include "presentation/ui/widgets/ProgressBars.h"
#include "presentation/ui/widgets/RadialMenu.h"
#include "presentation/ui/widgets/SmallWidgets.h"
#include "presentation/ui/widgets/TextRevealer.h"

namespace Drovix::UI {

// One set of values serves different widgets. Each of them reads IsOn, Price and Text in its own
// way, and some use none of them.
struct SampleStateSettings {
    bool IsOn = false;
    int32_t Price = 0;  ///< for a player who has 100
    std::string Text;
};
FIELDS(SampleStateSettings, IsOn, Price, Text)

struct SampleState : Engine::ComponentWith<SampleStateSettings> {
    void OnStart() override {
        const auto& [isOn, price, text] = Get();
        // Each lookup may find nothing, so the same component fits an object with just one of
        // these widgets.
        if (auto* toggle = Owner().Find<DrovButtonToggle>()) toggle->UpdateState(isOn);
        if (auto* shop = Owner().Find<ShopButton>()) shop->Setup(price, 100, isOn);
        if (auto* field = Owner().Find<Engine::TextField>()) {
            // The focus is set before the text is composed. When IsOn is false, the field gets no
            // text.
            field->SetFocus(isOn);
            if (isOn) Engine::Feed::Compose(text);
        }
        if (auto* revealer = Owner().Find<TextRevealer>()) revealer->StartRevealingText();
        if (auto* icon = Owner().Find<UIToggleImage>()) icon->SetValue(isOn);
        // The integers choose the overload with a caption, which reads "4 / 10" if the bar has a
        // label.
        if (auto* bar = Owner().Find<LinearProgressBar>()) bar->SetProgress(0.4f, 4, 10);
        if (auto* icon = Owner().Find<UserIcon>()) icon->SetUser(nullptr, {{.DisplayName = text}});
        if (auto* play = Owner().Find<PlayButton>()) {
            play->SetPlayState(isOn);
            play->UpdateWaitingTimer(text);
        }
        const auto emotes = Owner().FindAllBelow<EmoteRadialMenuElementView>();
        constexpr const char* ICONS[] = {"IconHeart", "IconStar", "IconBolt", "IconShield",
                                         "IconSkull", "IconChat", "IconMap",  "IconCheck"};
        // The remainder lets the icons start again after the eighth, so index 8 gets "IconHeart".
        // Without an action, Init leaves the listeners of the buttons alone.
        for (size_t i = 0; i < emotes.size(); ++i) emotes[i]->Init({ICONS[i % std::size(ICONS)]}, 1, 0, nullptr, {});
        // This must follow the loop, because Init stops the highlight tween and restores the base
        // colour.
        if (!emotes.empty()) emotes[0]->SetHighlight(isOn);
    }
};

}

LISTED(UI::SampleState)
