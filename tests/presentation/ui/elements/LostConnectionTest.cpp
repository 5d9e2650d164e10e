#include <set>

#include "core/views/ObjectView.h"
#include "engine/ComponentTypes.h"
#include "tests/TestEpisode.h"
#include "tests/presentation/body/TestDesk.h"

namespace Drovix {

struct LostConnection : TestDesk {
    /// The type of each part of the screen, and the id of the entity that it shows.
    std::multiset<std::string> ShownEntities() {
        std::multiset<std::string> shown;
        const auto& screen = Client.uI.UniqueEntity<UI::UIRoot>()->Get<Views::ViewPrefabInstance>().Instance;
        for (const auto* view : screen->FindAllBelow<Views::AObjectView>())
            if (const auto* entity = dynamic_cast<const GameEntity*>(view->LinkedEntity()))
                shown.insert(std::string(Engine::ComponentTypes::Find(*view)->Name) + " " +
                             std::to_string(IdOf(*entity)));
        return shown;
    }
};

/// All entities come anew, with the same ids. An element that remembers only an id would be dead from then on.
TEST_F(LostConnection, LeavesEachElementWithItsEntity) {
    StartEpisode(Match);
    for (const Engine::EKey screen : {Engine::EKey::None, Engine::EKey::Tab}) {
        Hold({screen});
        RunTicks(60);
        const auto before = ShownEntities();
        Match.Disconnect();
        RunTicks(10);
        LogIn(0);
        RunTicks(60);
        EXPECT_EQ(ShownEntities(), before) << Drovix::NameOf(screen);
    }
}

}
