/*
 * Runs a GameRunner whose only system throws whenever it executes, and compares the error lines in
 * the log. The runner gets its schedule, contexts and reconciliation controller from the options,
 * so the test can pass a table of one row and a controller that does nothing. Frames from the
 * engine drive the ticks.
 */
#include "core/loop/GameRunner.h"

#include <stdexcept>

#include "core/systems/Scheduled.h"
#include "tests/engine/TestScene.h"

namespace Drovix {
namespace {

// Never asks for a reconciliation, so the tick numbers can stay constant and the setters empty.
struct NoReplay final : IReconciliationController {
    bool ShouldReconcile() const override { return false; }
    uint32_t ReconciliationStartTick() const override { return 0; }
    uint32_t Tick() const override { return 0; }
    void SetTick(uint32_t) override {}
    void EndReconciliation() override {}
};

struct Broken : DrovSystem {
    void Execute() { throw std::runtime_error("no such rule"); }
};

class GameRunnerTest : public Engine::TestScene {};

TEST_F(GameRunnerTest, NamesTheSystemThatFailsInEachTickButNotInEachLine) {
    const SystemRow schedule[] = {{ESimulationOrder::After, ETarget::All, {"Broken", "", &Make<Broken>}}};
    GameRunner runner({
        .Schedule = schedule,
        .MakeContexts = [](ETarget p_role) { return std::make_unique<Contexts>(p_role, nullptr); },
        .MakeReconciliationController = [](Contexts&) -> std::unique_ptr<IReconciliationController> {
            return std::make_unique<NoReplay>();
        },
    });
    // Twelve frames make 0.36 seconds, enough for the failure to repeat at least ten times.
    for (int frame = 0; frame < 12; ++frame) Engine::RunFrame(0.03);
    std::string errors;
    for (const Engine::LogLine& line : Log.Lines())
        if (line.Level == Engine::ELogLevel::Error) errors += line.Text + "\n";
    // The first failure is logged in full, with role, order and system. The repeats are gathered
    // into one line with a count, so a broken system does not flood the log.
    EXPECT_EQ(errors, "Client > After > Broken: no such rule\nClient > After > Broken: no such rule (10 times)\n");
    runner.Dispose();
}

}
}
