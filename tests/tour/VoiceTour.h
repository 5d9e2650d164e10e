#pragma once
#include "tests/TestVoice.h"
#include "tests/tour/Tour.h"

namespace Drovix {

struct WithVoice {
    TestVoice Service;
};

/// A tour whose players can hear each other.
class VoiceTour : protected WithVoice, public Tour {
protected:
    using Tour::Tour;
    void RunTicks(int p_ticks) override {
        for (; p_ticks > 0; --p_ticks) Tour::RunTicks(1), Service.RunTick();
    }
};

}
