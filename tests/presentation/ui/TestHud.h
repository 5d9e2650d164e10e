// A player of a faction who has left the loading screen behind.
#pragma once
#include "data/ui/Overlays.h"
#include "data/world/Factions.h"
#include "tests/presentation/body/TestDesk.h"

namespace Drovix {

class TestHud : public TestDesk {
protected:
    TestHud() {
        OnServer().Replace<Factions::FactionRef>({1});
        Match.RunTicks(20);
    }

    bool Appears(std::string_view p_text) {
        return Match.RunUntil([&] { return Shows(p_text); }, 40);
    }
};

}
