/*
 * Tests how features run systems: which steps and entities these get, the order of phases, replay,
 * teardown and the reporting of failures. Small systems append words to s_steps, and tests compare
 * the whole text, so a missing, extra or misplaced call shows. Rows pair a maker with a condition;
 * DrovFeature or MainFeature makes the systems that suit the role and passes the steps on to them.
 */
#include <gtest/gtest.h>

#include <string>

#include "app/Types.h"
#include "core/components/Components.h"
#include "core/components/TimeComponents.h"
#include "core/loop/MainFeature.h"
#include "core/systems/DrovFeature.h"
#include "core/systems/DrovJobSystem.h"
#include "core/systems/Scheduled.h"
#include "engine/Failure.h"
#include "engine/Provided.h"
#include "tests/engine/TestScene.h"

namespace Drovix {
namespace {

std::string s_steps;

struct Writer : DrovSystem {
    void Initialize() { s_steps += "init "; }
    void Execute() { s_steps += "execute "; }
    void Cleanup() { s_steps += "cleanup "; }
    void TearDown() { s_steps += "teardown "; }
};

struct ActiveNamer : DrovSystem {
    static constexpr auto Whom = AllOf<Id>().NoneOf<Inactive>();
    void Update(GameEntity& p_entity) {
        s_steps += std::to_string(p_entity.Get<Id>().Value) + " ";
        // Only the first entity leaves the group, and its turn is over: the others must still get theirs.
        if (p_entity.Get<Id>().Value == 1) p_entity.Set<Inactive>(true);
    }
};

// Takes the leavers of a tick in one call. The expected texts have no "left:0", so it must not be
// called when nobody has left.
struct LeaverCounter : DrovSystem {
    static constexpr auto Whom = AllOf<Id>();
    static constexpr ETrigger When = ETrigger::Removed;
    void UpdateAll(GameEntities p_entities) { s_steps += "left:" + std::to_string(p_entities.size()) + " "; }
};

// Destroys at Cleanup, after the systems had their Execute, so the leaver is counted in the next
// tick.
struct Cleaner : DrovSystem {
    static constexpr auto Whom = AllOf<Destroyed>();
    void Cleanup(GameEntity& p_entity) { Game().Destroy(p_entity); }
};

struct Late : DelayedInitSystem {
    // True at the third question only. Setup must run then and must not be repeated in the fourth
    // and fifth tick.
    bool IsReady() override { return ++m_asked == 3; }
    void Setup() override { s_steps += "setup "; }
    int m_asked = 0;
};

/// A controller that asks for a replay of the ticks since 115, until one has ended.
struct Replay final : IReconciliationController {
    bool ShouldReconcile() const override { return Applied; }
    uint32_t ReconciliationStartTick() const override { return 115; }
    uint32_t Tick() const override { return Now; }
    void SetTick(uint32_t p_tick) override { Now = p_tick; }
    void EndReconciliation() override { Applied = false; }
    bool Applied = true;
    uint32_t Now = 120;
};

class SystemTest : public Engine::TestScene {
protected:
    SystemTest() { s_steps.clear(); }
    const TypeTable& Types = TypesOfProgram();  // comes first, since a role is made from these types
    Contexts Role{ETarget::Client, nullptr};
};

constexpr auto ALWAYS = [](ETarget) { return true; };
// The rows give the order of execution. The last one is for servers, and Role is a client: a
// second "execute" in the text would mean that the condition was ignored.
constexpr FeatureRow EVERYBODY[] = {
    {"", ALWAYS, {"Writer", "", &Make<Writer>}},
    {"", ALWAYS, {"ActiveNamer", "", &Make<ActiveNamer>}},
    {"", ALWAYS, {"LeaverCounter", "", &Make<LeaverCounter>}},
    {"", ALWAYS, {"Cleaner", "", &Make<Cleaner>}},
    {"", [](ETarget p_role) { return p_role == ETarget::Server; }, {"Writer", "", &Make<Writer>}},
};

TEST_F(SystemTest, RunForThoseWhomTheyConcern) {
    DrovFeature feature("Everybody", EVERYBODY, Role);
    feature.Initialize();
    for (const uint32_t id : {1, 2, 3}) Role.game.CreateEntity().Add<Id>({id});
    feature.Execute();
    feature.Cleanup();
    EXPECT_EQ(s_steps, "init execute 1 2 3 cleanup ");

    s_steps.clear();
    for (GameEntity& entity : Role.game.GetGroup(AllOf<Id>()))
        if (entity.Get<Id>().Value == 2) entity.Set<Destroyed>(true);
    // Entity 2 is marked but still gets its turn here. The Cleanup destroys it, so the second
    // Execute names 3 alone and counts one leaver.
    feature.Execute();
    feature.Cleanup();
    feature.Execute();
    feature.TearDown();
    EXPECT_EQ(s_steps, "execute 2 3 cleanup execute 3 left:1 teardown ");
}

TEST_F(SystemTest, SetUpOnceWhenReady) {
    const auto system = Make<Late>(Role);
    for (int tick = 0; tick < 5; ++tick) system->Execute();
    EXPECT_EQ(s_steps, "setup ");
}

struct First : Writer {
    void Execute() { s_steps += "first "; }
};
struct Failing : DrovSystem {
    void Execute() {
        if (IsFailing) throw std::runtime_error("broken");
        s_steps += "during ";
    }
    static inline bool IsFailing = false;
};

TEST_F(SystemTest, RunInPhasesAndReplayDuringAfterASnapshot) {
    using enum ESimulationOrder;
    // The phase, not the position in this list, decides the order: After is listed first and must
    // run last. The server row must not be made for this client.
    const SystemRow ROWS[] = {
        {After, ETarget::All, {"Writer", "", &Make<Writer>}},
        {During, ETarget::ClientServer, {"Failing", "", &Make<Failing>}},
        {Before, ETarget::Server, {"Writer", "", &Make<Writer>}},
        {Before, ETarget::Client, {"First", "", &Make<First>}},
    };
    auto controller = std::make_unique<Replay>();
    Replay& replay = *controller;
    MainFeature feature(Role, ROWS, std::move(controller));
    s_steps.clear();
    feature.Execute();
    // Before ends with its own Cleanup, then During runs 120 - 115 = 5 times, while Before and
    // After run once.
    EXPECT_EQ(s_steps, "first cleanup during during during during during execute cleanup ");
    EXPECT_EQ(replay.Now, 120u);
    EXPECT_FALSE(replay.Applied);

    // An error in the replay must put the tick back to 120 but leave the request standing, so that
    // the replay can be tried again.
    replay.Applied = true;
    const Replaced isFailing(Failing::IsFailing, true);
    EXPECT_THROW(feature.Execute(), std::runtime_error);
    EXPECT_EQ(replay.Now, 120u) << "the next tick must not start in the past";
    EXPECT_TRUE(replay.Applied);
}

struct Stubborn : DrovSystem {
    void TearDown() { throw std::runtime_error("stays"); }
};

TEST_F(SystemTest, AllEndThoughOneOfThemFailsToDoSo) {
    using enum ESimulationOrder;
    // One Writer shares the phase of the failing system and one is in a later phase; both must be
    // torn down before the error reaches the caller.
    const SystemRow ROWS[] = {
        {Before, ETarget::All, {"Stubborn", "", &Make<Stubborn>}},
        {Before, ETarget::All, {"Writer", "", &Make<Writer>}},
        {After, ETarget::All, {"Writer", "", &Make<Writer>}},
    };
    MainFeature feature(Role, ROWS, std::make_unique<Replay>());
    s_steps.clear();
    EXPECT_THROW(feature.TearDown(), std::runtime_error);
    EXPECT_EQ(s_steps, "teardown teardown ");
}

TEST_F(SystemTest, ThatFailAreNamedInTheLogAndTheirRepeatsCounted) {
    // Static, so that the lambda without captures can use it and the span it returns stays valid.
    static constexpr FeatureRow MEMBERS[] = {{"", ALWAYS, {"Failing", "", &Make<Failing>}}};
    const auto members = [] { return std::span<const FeatureRow>(MEMBERS); };
    const SystemRow ROWS[] = {{ESimulationOrder::After, ETarget::All, {"Risky", "", nullptr, members}}};
    MainFeature feature(Role, ROWS, std::make_unique<Replay>());
    const Replaced isFailing(Failing::IsFailing, true);
    // Thirty equal failures must give two lines: one at the first, and one that counts ten. The
    // names on the way from the role down to the system form the path in front.
    for (int tick = 0; tick < 30; ++tick) {
        try {
            feature.Execute();
        } catch (...) {
            Engine::LogFailure("the loop", std::current_exception());
        }
    }
    ASSERT_EQ(Log.Lines().size(), 2u);
    EXPECT_EQ(Log.Lines()[0].Text, "Client > After > Risky > Failing: broken");
    EXPECT_EQ(Log.Lines()[1].Text, "Client > After > Risky > Failing: broken (10 times)");
}

struct Adder : DrovJobSystem<GameEntity> {
    static constexpr auto Whom = AllOf<Id>();
    // Atomic, because jobs may call Process at the same time.
    static inline std::atomic<uint32_t> Sum = 0;
    void Process(const GameEntity& p_entity) override { Sum += p_entity.Get<Id>().Value; }
};

TEST_F(SystemTest, AsJobsTakeEachEntityOnce) {
    const Replaced sum(Adder::Sum, 0u);
    for (uint32_t id = 1; id <= 100; ++id) Role.game.CreateEntity().Add<Id>({id});
    // The sum is read right after Execute, which must not return before its jobs are done: 100 *
    // 101 / 2 = 5050.
    Make<Adder>(Role)->Execute();
    EXPECT_EQ(Adder::Sum, 5050u);
}

struct Spawner : DrovSystem {
    void Initialize() { Game().CreateEntity().Add<Id>({7}); }
};
struct Greeter : DrovSystem {
    static constexpr auto Whom = AllOf<Id>();
    static constexpr ETrigger When = ETrigger::Added;
    void Update(GameEntity& p_entity) {
        s_steps += "hello " + std::to_string(p_entity.Get<Id>().Value) + " ";
        if (p_entity.Get<Id>().Value == 7)
            for (GameEntity& entity : Game().GetGroup(AllOf<Id>())) Game().Destroy(entity);
    }
};

TEST_F(SystemTest, ReactToWhatOthersSetUpButNotToTheDead) {
    using enum ESimulationOrder;
    const SystemRow ROWS[] = {
        {During, ETarget::All, {"Spawner", "", &Make<Spawner>}},
        {During, ETarget::All, {"Greeter", "", &Make<Greeter>}},
    };
    auto controller = std::make_unique<Replay>();
    controller->Applied = false;
    MainFeature feature(Role, ROWS, std::move(controller));
    // The Spawner made entity 7 while the feature was built, so 7 was collected before 8. Greeting
    // 7 destroys both, and 8 must be skipped though it was collected.
    Role.game.CreateEntity().Add<Id>({8});
    feature.Execute();
    EXPECT_EQ(s_steps, "hello 7 ");
}

}
}
