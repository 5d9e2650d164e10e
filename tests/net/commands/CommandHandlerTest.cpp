/*
 * Checks how command handlers pick, carry out and end commands, and how inputs become commands
 * with a target. Handler tests create commands, let Run execute the handlers for two turns and one
 * cleanup, then compare g_story, to which each Teller adds what it handled. Tests of inputs use
 * the bare client role, whose ticks they run by hand, and those that need a clock or a server add
 * one to Match.
 */
#include "net/commands/CommandHandler.h"

#include "core/base/JDebug.h"
#include "core/base/RepeatedLines.h"
#include "core/systems/Scheduled.h"
#include "data/body/Players.h"
#include "data/cinematics/Graphics.h"
#include "data/net/ClientIds.h"
#include "data/telemetry/AdminCommands.h"
#include "data/world/Users.h"
#include "tests/net/TestInputs.h"

namespace Drovix::Networking {
namespace {

using enum ESimulationOrder;
using Debugging::Inputs::DebugLog;

// Global because Run builds the handlers itself and a test has no access to them. It outlives a
// test, so the fixture clears it.
std::string g_story;

template <class TBase>
struct Teller : TBase {
    // Adds the content and, if there is a target, its id: "b" for player 7 gives "b7". The content
    // "bad" stands for a handler that fails.
    void Handle(const DebugLog& p_log, const Command& p_command) override {
        if (p_log.Content == "bad") throw std::runtime_error("a bad command");
        g_story += *p_log.Content + (p_command.TargetOrNull ? std::to_string(p_command.Target().Get<Id>().Value) : "");
    }
};
template <HandlerOptions OPTIONS = HandlerOptions{}>
using TellerWith = Teller<CommandHandler<DebugLog, OPTIONS>>;

struct CommandHandlerTest : testing::Test {
    CommandHandlerTest() { g_story.clear(); }

    // The systems run in the order of the type arguments. The second Execute shows whether a
    // command is handled again; Cleanup comes once, after both turns.
    template <class... T>
    void Run(Contexts& p_role) {
        Systems phase;
        (phase.Add(Make<T>(p_role)), ...);
        phase.Initialize();
        phase.Execute();
        phase.Execute();
        phase.Cleanup();
    }
    GameEntity& AddPlayer(uint32_t p_id, uint16_t p_client) {
        GameEntity& player = Role.game.CreateEntity();
        player.Add<Id>({p_id});
        player.Set<Players::Player>(true);
        player.Add<NetworkClientRef>({p_client});
        return player;
    }
    // Leaves out commands that are marked as destroyed but still exist.
    size_t Living() { return Role.commands.GetGroup(AllOf<DebugLog>().NoneOf<Destroyed>()).size(); }

    TestMatch Match{{}};
    BareRole Bare{ETarget::Client};
    // Refers into Bare, so it has to be declared after it.
    Contexts& Role = *Bare.State;
};

TEST_F(CommandHandlerTest, WithoutATargetACommandEndsUnhandled) {
    AddPlayer(7, 2);
    CreateCommand<DebugLog>(Role, {"a"});
    CreateCommand<DebugLog>(Role, {"b"}, 7);
    CreateCommand<DebugLog>(Role, {"c"}, 8);
    // "a" names no target and no entity has the id 8 of "c", so just "b" is told. The other two
    // still have to end, or they would wait forever.
    Run<TellerWith<{.NeedCommandTarget = true}>>(Role);
    EXPECT_EQ(g_story, "b7");
    EXPECT_EQ(Living(), 0u);
}

TEST_F(CommandHandlerTest, WatchersLeaveACommandAndTheFirstWhoCarriesItOutEndsIt) {
    CreateCommand<DebugLog>(Role, {"a"});
    Run<TellerWith<{.DestroyBehaviour = EDestroyBehaviour::None}>>(Role);
    EXPECT_EQ(Living(), 1u);
    Run<TellerWith<{.DestroyBehaviour = EDestroyBehaviour::Cleanup}>>(Role);
    EXPECT_EQ(Living(), 0u);
    EXPECT_EQ(std::exchange(g_story, ""), "aaaa") << "in both turns of each";
    CreateCommand<DebugLog>(Role, {"b"});
    // The first handler ends "b" in its first turn, so neither the second handler nor the second
    // turn tells it again.
    Run<TellerWith<>, TellerWith<>>(Role);
    EXPECT_EQ(std::exchange(g_story, ""), "b");
    // Ended commands still exist as entities here, so this handler sees "a" and "b" in both turns.
    Run<TellerWith<{.IncludeDestroyed = true}>>(Role);
    EXPECT_EQ(g_story, "abab");
}

TEST_F(CommandHandlerTest, AnActiveCommandIsHandledOnceAndStaysItsTimeAlsoWhenItFails) {
    Contexts& server = Match.Add(ETarget::Server);
    // Moves the clock well past 20, so a lifetime counted from tick 0 and not from the command
    // would show up as an early end.
    Match.RunTicks(100);
    const EntityHandle<CommandsEntity> bad = CreateCommand<DebugLog>(server, {"bad"});
    CreateCommand<DebugLog>(server, {"a"});
    Run<Teller<ActiveCommandHandler<DebugLog, 20>>>(server);
    EXPECT_EQ(g_story, "a");
    // The game's own handler of that type must not see the command.
    bad.Get()->Remove<DebugLog>();
    // The 20 ticks also hold for the command whose handler threw: it is still there after 19 and
    // gone after one more.
    Match.RunTicks(19);
    EXPECT_TRUE(Match.Log.Contains("a bad command"));
    EXPECT_TRUE(bad);
    Match.RunTicks(1);
    EXPECT_FALSE(bad);
}

TEST_F(CommandHandlerTest, AClientThatSendsNonsenseWithoutEndFillsNoLog) {
    struct Complainer : CommandHandler<DebugLog> {
        void Handle(const DebugLog& p_log, const Command&) override {
            if (p_log.Level == 0) return JDebug::LogError("Unknown: " + *p_log.Content);
            throw std::runtime_error("Failed on " + *p_log.Content);
        }
    };
    Contexts& server = Match.Add(ETarget::Server);
    Match.RunTicks(1);
    // Makes 2000 commands with different numbers in their text. Even ones log an error and odd
    // ones throw, so both ways into the log are covered.
    for (const uint16_t client : {5, 6})
        for (int i = 0; i < 1000; ++i)
            CreateCommand<DebugLog>(server, {std::to_string(client * 1000 + i), static_cast<uint16_t>(i % 2)})
                .Add<Commands::NetworkCommandSource>({client});
    const Replaced limit(JDebug::LimitRepeatedLines, false, true);
    const size_t before = Match.Log.Lines().size();
    Run<Complainer>(server);
    // The first line of both kinds must still get through: 5000 has level 0 and is logged, 5001
    // has level 1 and throws.
    for (const char* kind : {"Unknown: 5000", "Complainer: Failed on 5001"}) EXPECT_TRUE(Match.Log.Contains(kind));
    EXPECT_LT(Match.Log.Lines().size(), before + 50);
}

TEST_F(CommandHandlerTest, InputsActForTheirSendersPlayerIfTheValidatorsAgree) {
    using Local = Rendering::SetVariableFramerate;
    // Player 7 belongs to the client id that inputs of this role carry, player 8 is marked as the
    // local player. The two kinds of input find their targets by these different marks.
    AddPlayer(7, FAKE_LOCAL_ID);
    AddPlayer(8, 2).Set<Players::LocalPlayer>(true);
    Heard<DebugLog> logs(Role);
    Heard<Local> locals(Role);
    Role.State<InputCommandInjector>().AddValidator<DebugLog>(
        [](Contexts&, const DebugLog& p_log) { return p_log.Level == 0; });
    // The action runs after the phases Before and During of tick 1, so it takes tick 2 for these
    // inputs to become commands. The validator turns "b" away for its level 1, which leaves a
    // single DebugLog.
    Bare.RunTick(1, [&] {
        CreateInput<DebugLog>(Role, {"a"});
        CreateInput<DebugLog>(Role, {"b", 1});
        CreateInput<Local>(Role);
    });
    Bare.RunTick(2);
    EXPECT_EQ(Role.commands.UniqueEntity<DebugLog>()->Get<Commands::CommandTarget>().TargetID, 7u);
    EXPECT_EQ(Role.commands.UniqueEntity<Local>()->Get<Commands::CommandTarget>().TargetID, 8u);
    EXPECT_FALSE(Role.commands.UniqueEntity<Local>()->Has<Commands::NetworkCommandSource>());
}

TEST_F(CommandHandlerTest, ATypeBelongsToOnePhaseUntilItsLastHandlerHasGone) {
    constexpr ComponentNumber TYPE = NUMBER<In::Commands, DebugLog>;
    InputCommandInjector& injector = Role.State<InputCommandInjector>();
    HandlerRegistration first = injector.RegisterHandler(TYPE);
    injector.SetSimulationOrder(After);
    // The type already belongs to Before, so this registration is reported and does not move it to
    // After. It still counts as a handler: the type stays taken when the first one goes.
    HandlerRegistration second = injector.RegisterHandler(TYPE);
    EXPECT_TRUE(Match.Log.Contains("(Type=DebugLog, CurrentSimulationOrder=Before, NewSimulationOrder=After)"));
    EXPECT_FALSE(injector.Takes(TYPE));
    injector.SetSimulationOrder(Before);
    first.reset();
    EXPECT_TRUE(injector.Takes(TYPE));
    second.reset();
    EXPECT_FALSE(injector.Takes(TYPE));
}

}
}
