/*
 * Sends admin inputs from a client and measures on the server what they changed: the clock for a
 * skip of time, the phase of the episode for a skip of phase. The permission is written straight
 * into the user's row in the server's database, so one client is tried first without and then with
 * the right. The last test writes on the server through RemoteDebug and reads the errors of the
 * match.
 */
#include "data/telemetry/AdminCommands.h"

#include "core/life/TimeHelpers.h"
#include "net/inputs/InputService.h"
#include "telemetry/admin/RemoteDebug.h"
#include "tests/TestEpisode.h"

namespace Drovix::Debugging::Inputs {

TEST(AdminCommands, OnlyThePrivilegedSkipTimeAndPhasesAndTimeNeverRunsBack) {
    const Replaced options(CLIOptions::Current, LocalWorld());
    TestPlayers players(1);
    TestMatch& match = players.Match;
    StartEpisode(match);
    const auto setLevel = [&](const char* p_level) {
        auto user = *DB::UserDBUtil::Find(match.Server().dB, TestPlayers::NameOf(0));
        user.Perms = p_level;
        DB::Upsert(match.Server().dB, user);
    };
    const auto ticksSkipped = [&](int32_t p_ticks) {
        const uint32_t before = TimeHelpers::Now(match.Server());
        CreateInput<AdminSkipTime>(match.Client(), {{p_ticks}});
        match.RunTicks(20);
        // The 20 ticks that the match runs by itself are taken off, so a refused skip gives
        // exactly 0. The cast to a signed number would show a clock that ran back as a negative
        // result.
        return static_cast<int32_t>(TimeHelpers::Now(match.Server()) - before) - 20;
    };
    const auto phaseAfterSkip = [&] {
        CreateInput<AdminSkipPhase>(match.Client());
        match.RunTicks(20);
        return EpisodeUtil::PhaseOf(match.Server().game);
    };

    setLevel("Mod");
    EXPECT_EQ(ticksSkipped(900), 0);
    EXPECT_EQ(phaseAfterSkip(), Episodes::EPhase::Exploration);
    setLevel("Privileged");
    EXPECT_EQ(phaseAfterSkip(), Episodes::EPhase::Result);
    EXPECT_EQ(ticksSkipped(-900), 0);
    // The largest int is cut down to 108'000 ticks.
    EXPECT_EQ(ticksSkipped(INT32_MAX), 108'000);
}

TEST(RemoteDebug, AServerWritesIntoTheLogOfItsClients) {
    TestPlayers players(1);
    RemoteDebug::LogWarning(players.Match.Server(), "slow");
    RemoteDebug::LogError(players.Match.Server(), "broken");
    players.Match.RunTicks(20);
    const std::string errors = players.Match.Errors();
    EXPECT_NE(errors.find("[RemoteDebug] broken"), std::string::npos) << errors;
    EXPECT_EQ(errors.find("slow"), std::string::npos);
}

}
