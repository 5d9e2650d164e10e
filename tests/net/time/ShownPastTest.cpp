#include "net/time/ShownPast.h"

#include <gtest/gtest.h>

#include <array>

namespace Drovix::Networking::Time {

struct Habits {
    const char* Name;
    int32_t Lead;       ///< ticks that its inputs come early
    int32_t RoundTrip;  ///< ticks until it confirms a snapshot
    int32_t Senseless;  ///< lead of more inputs that it sends for each tick
    int32_t OfAttack;   ///< lead of the input that counts
    int32_t Repeated;   ///< ticks until it confirms each snapshot again
    int32_t Expected;
    float Measured = 0;  ///< seconds: the round trip of its transport
};

TEST(ShownPast, BelievesOnlyWhatCostsAClientAsMuchAsARealDelay) {
    for (const Habits& client :
         {Habits{"near", 2, 2, 2, 2, 2, 7}, Habits{"far", 6, 10, 6, 6, 10, 19},
          Habits{"far, and a datagram was lost", 6, 10, 6, 5, 10, 19}, Habits{"confirms late", 2, 15, 2, 2, 15, 10},
          Habits{"also acts late", 5, 15, 5, 5, 15, 19},
          Habits{"but its transport answers at once", 5, 15, 5, 5, 15, 11, 0.04f},
          Habits{"far, measured", 6, 10, 6, 6, 10, 19, 0.3f}, Habits{"confirms again", 6, 2, 6, 6, 12, 11},
          Habits{"floods ahead", 2, 2, 200, 2, 2, 7}, Habits{"attacks at the last moment", 20, 15, 20, 0, 15, 7}}) {
        ShownPast past;
        for (uint32_t tick = 30; tick < 90; ++tick) {
            past.NoteInput(1, tick, client.Senseless);
            past.NoteInput(1, tick, tick == 89 ? client.OfAttack : client.Lead);
            for (const int32_t way : {client.RoundTrip, client.Repeated})
                if ((tick - way) % 3 == 0) past.NoteSnapshot(1, tick - way, tick, client.Measured);
        }
        EXPECT_EQ(past.TicksOf(1, 3), client.Expected) << client.Name;
        EXPECT_EQ(past.TicksOf(2, 3), 0) << "nobody";
    }
}

TEST(ShownPast, ForgivesALostDatagramButNotAttacksThatAreAlwaysLate) {
    constexpr uint32_t TICKS = 90, WAY = 9;
    for (const auto& [leads, expected] : {std::pair(std::array{6, 6, 6, 5}, 18), {std::array{5, 5, 5, 5}, 17}}) {
        ShownPast past;
        int32_t ofLast = 0;
        for (uint32_t tick = 30; tick < TICKS; ++tick) {
            if (tick % 3 == 0) past.NoteSnapshot(1, tick - WAY, tick, 0);
            past.NoteInput(1, tick, 6);
            if (tick + leads.size() < TICKS) continue;
            past.NoteInput(1, tick, leads[tick + leads.size() - TICKS]);
            ofLast = past.TicksOf(1, 3);
        }
        EXPECT_EQ(ofLast, expected) << leads[0];
    }
}

}
