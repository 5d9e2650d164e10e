/*
 * Runs two matches in one process and checks that neither reaches into the other: ticks and inputs
 * of the first don't touch the second, and the second keeps its objects and its connection when
 * the first is destroyed.
 */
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
    Networking::Grant(second, 0);
    CreateInput<Controls::Jump>(first->Client());
    first->RunTicks(50);
    EXPECT_EQ(Networking::TickOf(first->Server()), Networking::TickOf(second.Server()) + 50);

    // Both matches have sent a jump by the end, but the second server may hear only its own, so
    // two lines would mean a leak.
    first.reset();
    CreateInput<Controls::Jump>(second.Client());
    second.RunTicks(50);
    EXPECT_EQ(jumps.Lines.size(), 1u);
    EXPECT_TRUE(object);
    EXPECT_EQ(second.Errors(), "");
}

}
