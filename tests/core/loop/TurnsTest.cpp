/*
 * Checks how Turns shares out a fixed number of turns a second among callers who are known by a
 * pointer and a distance. IsMine both asks for a turn and tells whether it has come, so whoever is
 * refused asks again later. Engine::RunFrame moves the time from which the turns of a frame are
 * worked out.
 */
#include "core/loop/Turns.h"

#include <gtest/gtest.h>

#include <map>
#include <set>

namespace Drovix {

TEST(Turns, TheNearestComeFirstAndNobodyWaitsInAnEmptyLine) {
    // 60 turns a second make two in each frame of 1/30 second.
    Turns turns(60);
    std::map<int, int> frames;  // by distance: the frame in which each had its turn
    std::vector<int> waiting{9, 3, 7, 1, 8, 2, 6, 4, 5};
    for (int frame = 0; !waiting.empty() && frame < 20; ++frame) {
        Engine::RunFrame(1 / 30.0);
        if (frame == 1) std::erase(waiting, 1);  // it had a turn, but is gone
        std::erase_if(waiting, [&](const int& p_distance) {
            // The distance doubles as the identity, a pointer that nothing here reads through.
            const void* who = reinterpret_cast<const void*>(static_cast<intptr_t>(p_distance));
            if (!turns.IsMine(who, static_cast<float>(p_distance))) return false;
            frames[p_distance] = frame;
            return true;
        });
    }
    // The first two found nobody waiting.
    EXPECT_EQ(frames, (std::map<int, int>{{9, 0}, {3, 0}, {2, 1}, {4, 2}, {5, 2}, {6, 3}, {7, 3}, {8, 4}}));
}

TEST(Turns, SystemsGetAsManyAsViews) {
    // Some systems ask several times in a frame, others only once in several frames.
    for (const auto& [times, frames] : {std::pair(1, 1), {3, 1}, {2, 5}}) {
        Turns turns(90);
        // The addresses of 40 elements serve as identities, more than can be served, so some are
        // still waiting at the end.
        std::vector<char> waiting(40);
        std::set<const void*> served;
        for (int tick = 0; tick < 10; ++tick) {
            for (int frame = 0; frame < frames; ++frame) Engine::RunFrame(1 / 30.0 / frames);
            for (int time = 0; time < times; ++time)
                for (const char& who : waiting)
                    if (!served.contains(&who) && turns.IsMine(&who, 0)) served.insert(&who);
        }
        // Ten ticks last a third of a second, which at 90 turns a second gives 30, however often
        // each one asks.
        EXPECT_NEAR(static_cast<double>(served.size()), 30, 2) << times << " times, " << frames << " frames";
    }
}

TEST(Turns, NoMoreComeInASlowPictureThanInATick) {
    // At 90 a second, 1/30 second gives 3 turns, 1/60 gives 1.5, rounded up to 2, and 1/240 still
    // gives 1. Five seconds would give 450 but stay at the 3 of a tick.
    for (const auto& [seconds, expected] : {std::pair(1 / 30.0, 3), {1 / 60.0, 2}, {1 / 240.0, 1}, {5.0, 3}}) {
        Turns turns(90);
        Engine::RunFrame(seconds);
        int count = 0;
        for (int who = 0; who < 50; ++who) count += turns.IsMine(&who, 0);
        EXPECT_EQ(count, expected) << seconds;
    }
}

}
