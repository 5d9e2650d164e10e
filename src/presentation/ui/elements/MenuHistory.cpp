// The newest menu is shown. "Back" destroys it, and then shows the newest of the menus that are kept in the history.
#include <algorithm>

#include "core/components/Components.h"
#include "core/components/ViewComponents.h"
#include "core/systems/Scheduled.h"
#include "data/ui/Menus.h"
#include "data/world/Episodes.h"
#include "data/world/Users.h"
#include "net/commands/CommandHandler.h"
#include "presentation/ui/elements/Displayables.h"

namespace Drovix::UI {

using Users::UI::Inputs::BackToPreviousMenu;

/// A new menu gets its view in the tick after this, and the parts of the view are filled in the next picture. Until
/// then, the player sees what was there before: neither an empty menu, nor the world between two menus.
static bool CanBeSeen(const UIEntity* p_menu) {
    return p_menu && (p_menu->Has<Views::ViewPrefabInstance>() || !p_menu->Has<Views::ClientViewPrefab>());
}

/// Two keys that are pressed together open only one menu. The other one would come up as soon as the first is closed.
/// A menu that the player can't do without is asked for again in each tick.
struct MenuHistoryAdder : DrovSystem {
    static constexpr auto Whom = AllOf<Menu>().NoneOf<MenuHistory>();
    void UpdateAll(UIEntities p_new) {
        const UIEntity* current = UI().UniqueEntity<CurrentMenu>();
        const int32_t index = current && current->Has<MenuHistory>() ? current->Get<MenuHistory>().Index + 1 : 0;
        bool isOneComing = current && !CanBeSeen(current);
        for (UIEntity* menu : p_new) {
            if (std::exchange(isOneComing, true))
                menu->Set<Destroyed>(true);
            else
                menu->Add<MenuHistory>({index});
        }
    }
};

struct CurrentMenuUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<Menu, MenuHistory>();
    void UpdateAll(UIEntities p_menus) {
        UIEntity* newest = *std::ranges::max_element(
            p_menus, {}, [](const UIEntity* p_menu) { return p_menu->Get<MenuHistory>().Index; });
        UIEntity* current = UI().UniqueEntity<CurrentMenu>();
        if (current && current != newest) current->Set<CurrentMenu>(false);
        newest->Set<CurrentMenu>(true);
    }
};

struct HideOrDestroyPreviousMenu : DrovSystem {
    static constexpr auto Whom = AllOf<Menu>().NoneOf<CurrentMenu>();
    bool IsReady() { return CanBeSeen(UI().UniqueEntity<CurrentMenu>()); }
    void Update(UIEntity& p_menu) {
        SetDisplayed(p_menu, false);
        if (!p_menu.Get<Menu>().KeepsInHistory) p_menu.Set<Destroyed>(true);
    }
};

/// The end of a match closes all menus but a report that the player writes. That one is hidden until the results are
/// closed, because it would lie below them.
struct ShowCurrentMenu : DrovSystem {
    static constexpr auto Whom = AllOf<CurrentMenu>();
    void Update(UIEntity& p_menu) {
        if (CanBeSeen(&p_menu)) SetDisplayed(p_menu, !UI().Is<Episodes::UI::EpisodeResultsOverlay>());
    }
};

struct BackToPreviousMenuHandler : CommandHandler<BackToPreviousMenu> {
    void Handle(const BackToPreviousMenu&, const Command&) override {
        if (UIEntity* current = UI().UniqueEntity<CurrentMenu>()) current->Set<Destroyed>(true);
    }
};

}

SCHEDULED(UI::MenuHistoryAdder)
SCHEDULED(UI::CurrentMenuUpdater)
SCHEDULED(UI::HideOrDestroyPreviousMenu)
SCHEDULED(UI::ShowCurrentMenu)
SCHEDULED(UI::BackToPreviousMenuHandler)
