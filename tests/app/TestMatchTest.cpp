#include "core/loop/GameRunner.h"
#include "data/body/PlayerController.h"
#include "engine/Object.h"
#include "tests/net/TestInputs.h"

namespace Drovix {

TEST(TestMatch, LivesBesideAnotherAndOutlivesIt) {
    std::optional<TestMatch> first(std::in_place);
    TestMatch second;
    Networking::Heard<Controls::Jump> jumps(second.Server());
    const Engine::Ref<Engine::Object> object = Engine::Object::Create("of the second");
    first->Connect();
    second.Connect();
    first->Client().Inputs->Create<Controls::Jump>();
    first->RunTicks(50);
    const uint32_t tickOfCurrent = Networking::TickOf(*GameRunner::ServerContexts);
    EXPECT_EQ(tickOfCurrent, Networking::TickOf(second.Server()) + 50);

    first.reset();
    second.Client().Inputs->Create<Controls::Jump>();
    second.RunTicks(50);
    EXPECT_EQ(jumps.Lines.size(), 1u);
    EXPECT_TRUE(object);
    EXPECT_EQ(second.Errors(), "");
}

}
