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

struct MenuHistoryAdder : DrovSystem {
    static constexpr auto Whom = AllOf<Menu>().NoneOf<MenuHistory>();
    void Update(UIEntity& p_menu) {
        const UIEntity* current = UI().UniqueEntity<CurrentMenu>();
        p_menu.Add<MenuHistory>({current && current->Has<MenuHistory>() ? current->Get<MenuHistory>().Index + 1 : 0});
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

/// A new menu gets its view in the tick after this, and the parts of the view are filled in the next picture. Until
/// then, the player sees what was there before: neither an empty menu, nor the world between two menus.
static bool CanBeSeen(const UIEntity* p_menu) {
    return p_menu && (p_menu->Has<Views::ViewPrefabInstance>() || !p_menu->Has<Views::ClientViewPrefab>());
}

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
