#include "net/time/ShownPast.h"

#include <gtest/gtest.h>

namespace Drovix::Networking::Time {

struct Habits {
    const char* Name;
    int32_t Lead;       ///< ticks that its inputs come early
    int32_t RoundTrip;  ///< ticks until it confirms a snapshot
    int32_t Senseless;  ///< lead of more inputs that it sends in each tick
    int32_t Expected;
};

TEST(ShownPast, BelievesOnlyWhatCostsAClientAsMuchAsARealDelay) {
    for (const Habits& client : {Habits{"near", 2, 2, 2, 7}, Habits{"far", 6, 10, 6, 19},
                                 Habits{"confirms late", 2, 15, 2, 11}, Habits{"floods ahead", 2, 2, 200, 7}}) {
        ShownPast past;
        for (uint32_t tick = 1; tick < 60; ++tick) {
            past.NoteInput(1, tick, client.Senseless);
            past.NoteInput(1, tick, client.Lead);
            if (tick % 3 == 0) past.NoteSnapshot(1, client.RoundTrip);
        }
        EXPECT_EQ(past.TicksOf(1, 3), client.Expected) << client.Name;
        EXPECT_EQ(past.TicksOf(2, 3), 0) << "nobody";
    }
}

}
