// A player on a flat floor whose client is used by hand.
#pragma once
#include "tests/TestHands.h"
#include "tests/gameplay/body/TestPlayers.h"

namespace Drovix {

class TestDesk : public testing::Test, public TestPlayers, public TestHands {
protected:
    void RunTicks(int p_ticks) override { Match.RunTicks(p_ticks); }

    Contexts& Client = Match.Client();
};

}
