/*
 * Tests a group system that doubles entity ids on worker threads and hands the results back inside
 * Execute. GetInputs copies the ids, Double works on the copies, and EndProcess stores the outputs
 * in s_results. The static variables link the fixture with the system: its constructor resets them
 * before a system is made, and the latch lets a test decide when the work may finish.
 */
#include "core/systems/DrovGroupThreadedSystem.h"

#include <latch>
#include <stdexcept>

#include "app/Types.h"
#include "core/components/Components.h"
#include "core/systems/Scheduled.h"
#include "tests/engine/TestScene.h"
#include "tests/support/Patience.h"

namespace Drovix {
namespace {

using namespace std::chrono_literals;

// Double is handed over as a plain static function without an object, so it reaches the latch of
// the fixture through this pointer.
std::latch* s_mayEnd = nullptr;
std::vector<uint32_t> s_results;
bool s_isReady = true;

template <bool WAITS>
struct Doubler : DrovGroupThreadedSystem<GameEntity, uint32_t, uint32_t> {
    Doubler()
        : DrovGroupThreadedSystem({.Whom = AllOf<Id>(),
                                   .Process = &Double,
                                   .Name = "doubles",
                                   .WaitTasksBeforeNew = WAITS,
                                   .MaxSyncWait = 0ms}) {}
    bool IsReady() override { return s_isReady; }
    void GetInputs(GameEntities p_entities, std::vector<uint32_t>& p_inputs) override {
        for (const GameEntity* entity : p_entities) p_inputs.push_back(entity->Get<Id>().Value);
    }
    static uint32_t Double(const uint32_t& p_input) {
        s_mayEnd->wait();
        return 2 * p_input;
    }
    void EndProcess(const Element& p_element) override {
        // Fails before anything is stored, so the output 2 of entity 1 must not show up in
        // s_results.
        if (p_element.Input == 1) throw std::runtime_error("no place for it");
        s_results.push_back(p_element.Output);
    }
};

class ThreadedSystem : public Engine::TestScene {
protected:
    ThreadedSystem() {
        s_results.clear();
        s_isReady = true;
        s_mayEnd = &m_mayEnd;
        for (const uint32_t id : {2, 3}) m_role.game.CreateEntity().Add<Id>({id});
    }

    std::latch m_mayEnd{1};
    const TypeTable& m_types = TypesOfProgram();  // comes first, since a role is made from these types
    Contexts m_role{ETarget::Server, nullptr};
};

TEST_F(ThreadedSystem, HandsResultsOverInTheTickThatFindsThem) {
    m_role.game.CreateEntity().Add<Id>({1});
    const auto system = Make<Doubler<false>>(m_role);
    system->Initialize();
    system->Execute();
    EXPECT_TRUE(s_results.empty()) << "the main thread does not wait";

    // While the system is not ready it must still hand over finished work but take no new inputs;
    // otherwise the repeated Execute calls would append further pairs of 4 and 6.
    s_isReady = false;
    m_mayEnd.count_down();
    SafeExceptionHandler::Initialize();
    // Entity 1 was created last, so its error comes after the results of the others.
    EXPECT_TRUE(StepUntil([&] { return Log.Contains("no place for it"); },
                          [&] {
                              std::this_thread::sleep_for(1ms);
                              system->Execute();
                              Engine::RunFrame(0.1);
                          }));
    EXPECT_EQ(s_results, (std::vector<uint32_t>{4, 6})) << "one that fails leaves the others alone";
    system->TearDown();
}

TEST_F(ThreadedSystem, WaitsForItsPreviousWorkWhenAskedTo) {
    m_mayEnd.count_down();
    const auto system = Make<Doubler<true>>(m_role);
    system->Initialize();
    for (int tick = 0; tick < 20; ++tick) {
        system->Execute();
        // Tick n must find the two results of each of the n ticks before it, so at tick 3 there
        // are at least 6.
        EXPECT_GE(s_results.size(), 2u * tick);
    }
    system->TearDown();
}

}
}
