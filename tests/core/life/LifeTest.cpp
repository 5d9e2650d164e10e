#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <string>

#include "core/base/Format.h"
#include "core/life/IdGenerator.h"
#include "core/life/TimeHelpers.h"
#include "data/net/Clocks.h"
#include "data/replication/Snapshots.h"
#include "tests/TestMatch.h"

namespace Drovix {
namespace {

using Networking::Snapshots::Authority;
using Networking::Time::PredictionDuration;
using Networking::Time::ServerTick;
using Times::Lifetime;
using Times::PausedTimer;
using Times::Tick;
using Times::Timer;
using Times::TimerFinished;

/// Writes down who is born and dies, and whose timer ends, tick by tick.
class Chronicle : AContextListener {
public:
    explicit Chronicle(Contexts& p_role) : m_role(p_role) { Listen(p_role.game); }

    std::string Text;

private:
    void Write(const char* p_what, Entity& p_entity) {
        const auto* id = static_cast<GameEntity&>(p_entity).TryGet<Id>();
        Text += Format("%u:%s(%u) ", TimeHelpers::Now(m_role), p_what,
                       id ? id->Value % IdGenerator<In::Game, 0>::DELTA : 0);
    }
    void OnDestroying(Entity& p_entity) override { Write("death", p_entity); }
    void OnAdded(Entity& p_entity, ComponentNumber p_number, const AnyComponent&) override {
        if (p_number == NUMBER<In::Game, Id>) Write("birth", p_entity);
        if (p_number == NUMBER<In::Game, TimerFinished>) Write("finished", p_entity);
    }
    void OnRemoved(Entity& p_entity, ComponentNumber p_number, const AnyComponent&) override {
        if (p_number == NUMBER<In::Game, TimerFinished> && p_entity.Has(NUMBER<In::Game, Id>))
            Write("restarted", p_entity);
    }

    Contexts& m_role;
};

using Script = std::map<int, std::function<void(GameContext&)>>;

GameEntity& Entity(GameContext& p_game, uint32_t p_number) {
    for (const uint32_t range : {0u, 1u})
        if (auto* entity = p_game.Find<Indices::Id>(range * IdGenerator<In::Game, 0>::DELTA + p_number)) return *entity;
    throw std::runtime_error("no entity " + std::to_string(p_number));
}

TEST(Life, GoesTheSameWayOnAServerAndOnAClient) {
    // The clock's entity has number 1.
    const struct {
        const char* What;
        Script Changes;
        const char* Story;
    } CASES[] = {
        {"a lifetime ends with its phase",
         {{1, [](GameContext& p_game) { p_game.CreateEntity().Add<Lifetime>({3}); }}},
         "1:birth(2) 5:finished(2) 5:death(2) "},
        {"a timer that is replaced runs again",
         {{1,
           [](GameContext& p_game) {
               p_game.CreateEntity().Add<Timer>({1, {2}});
           }},
          {4,
           [](GameContext& p_game) {
               Entity(p_game, 2).Replace<Timer>({4, {2}});
           }}},
         "1:birth(2) 3:finished(2) 5:restarted(2) 6:finished(2) "},
        {"entities that depend on the dead die, in a circle too",
         {{1,
           [](GameContext& p_game) {
               const uint32_t zero = Entity(p_game, 1).Get<Id>().Value - 1;
               for (const uint32_t owner : {4, 2, 3}) p_game.CreateEntity().Add<CascadeDestroyed>({zero + owner});
               p_game.CreateEntity().Add<CascadeDestroyed>({99});
           }},
          {2, [](GameContext& p_game) { Entity(p_game, 3).Set<Destroyed>(true); }}},
         "1:birth(2) 1:birth(3) 1:birth(4) 1:birth(5) 3:death(3) 3:death(4) 3:death(2) "},
        {"a paused timer of ours waits",
         {{1,
           [](GameContext& p_game) {
               GameEntity& entity = p_game.CreateEntity();
               entity.Add<Timer>({1, {3}});
               entity.Set<PausedTimer>(true);
               entity.Set<Authority>(true);
           }},
          {6, [](GameContext& p_game) { Entity(p_game, 2).Set<PausedTimer>(false); }}},
         "1:birth(2) 9:finished(2) "},
    };
    for (const ETarget role : {ETarget::Server, ETarget::Client}) {
        for (const auto& row : CASES) {
            TestMatch match({role}, {});
            Contexts& state = role == ETarget::Server ? match.Server() : match.Client();
            match.RunTicks(1);
            Chronicle chronicle(state);
            for (int tick = 1; tick < 12; ++tick) {
                if (const auto change = row.Changes.find(tick); change != row.Changes.end()) change->second(state.game);
                match.RunTicks(1);
            }
            EXPECT_EQ(chronicle.Text, row.Story) << row.What << ", role " << static_cast<int>(role);
        }
    }
}

TEST(Life, GivesEachRoleAndContextIdsOfItsOwn) {
    TestMatch match;
    const uint32_t delta = IdGenerator<In::Game, 0>::DELTA;
    GameContext& server = match.Server().game;
    EXPECT_EQ(server.CreateEntity().Get<Id>().Value, 2u) << "the clock came first";
    EXPECT_EQ(match.Client().game.CreateEntity().Get<Id>().Value / delta, 1u);
    EXPECT_EQ(match.Client().uI.CreateEntity().Get<Id>().Value / delta, 2u);
    EXPECT_EQ(match.Server().cards.CreateEntity().Get<Id>().Value, 5 * delta + 1);

    // An entity that came with an id of its own keeps it, and the generator passes over it.
    server.CreateEntity().Replace<Id>({5});
    EXPECT_EQ(server.CreateEntity().Get<Id>().Value, 4u);
    EXPECT_EQ(server.CreateEntity().Get<Id>().Value, 6u);
}

TEST(Life, CreatesTheChildrenThatAnEntityAsksFor) {
    TestMatch match({ETarget::Server});
    GameContext& game = match.Server().game;
    GameEntity& owner = game.CreateEntity();
    owner.Add<CreateEntities>(
        {.Templates = {{.Guid = "a"}, {.Guid = "b"}}, .SetAsParent = false, .CascadeDestroy = true});
    match.RunTicks(3);
    const uint32_t id = owner.Get<Id>().Value;
    EXPECT_EQ(game.Find<Indices::CreatorRef>(id).size(), 2u);
    EXPECT_EQ(game.Find<Indices::CascadeDestroyed>(id).size(), 2u);
    EXPECT_TRUE(game.Find<Indices::Parent>(id).empty());
}

TEST(Clocks, JumpToTheServersTickOnlyWhenTheyAreFarOff) {
    TestMatch match({ETarget::Client});
    GameContext& game = match.Client().game;
    const struct {
        uint32_t Tick, Expected, Next;
        const char* Warning;
    } CASES[] = {
        {1002, 1005, 1003, ""},
        {1001, 1005, 1005, "Jump tick (Tick=1005 ExpectedTick=1002)"},
        {1007, 1005, 1005, "Rewind tick (Tick=1005 ExpectedTick=1008)"},
        {4294967295, 1, 0, ""},
    };
    const auto isWarning = [](const auto& p_line) { return p_line.Text.find("ExpectedTick") != std::string::npos; };
    int warnings = 0;
    for (const auto& row : CASES) {
        game.ReplaceUnique<PredictionDuration>({5});
        game.ReplaceUnique<ServerTick>({row.Expected - 6});
        game.ReplaceUnique<Tick>({row.Tick});
        match.RunTicks(1);
        EXPECT_EQ(game.Unique<Tick>().Current, row.Next);
        EXPECT_TRUE(match.Log.Contains(row.Warning)) << row.Warning;
        warnings += *row.Warning != 0;
        EXPECT_EQ(std::ranges::count_if(match.Log.Lines(), isWarning), warnings) << row.Tick;
    }
}

TEST(Clocks, ThatAreSetBackLeaveTheClientsTimersTheirTime) {
    TestMatch match({ETarget::Client});
    GameContext& game = match.Client().game;
    game.ReplaceUnique<Tick>({1'000'000});
    game.ReplaceUnique<ServerTick>({1'000'000});
    UIEntity &running = match.Client().uI.CreateEntity(), &over = match.Client().uI.CreateEntity();
    running.Add<Timer>({999'400, {605}});
    over.Add<Timer>({900'000, {30}});
    match.RunTicks(1);
    game.ReplaceUnique<PredictionDuration>({5});
    game.ReplaceUnique<ServerTick>({100});
    for (int ticks = 1; ticks < 5; ++ticks) {
        EXPECT_FALSE(running.Is<TimerFinished>()) << ticks;
        EXPECT_TRUE(over.Is<TimerFinished>()) << ticks;
        match.RunTicks(1);
    }
    EXPECT_EQ(game.Unique<Tick>().Current, 109u);
    EXPECT_TRUE(running.Is<TimerFinished>());
}

TEST(Clocks, StandOnOneEntityWithThePaceOfTheLoop) {
    TestMatch match({ETarget::Server, ETarget::Relay});
    match.RunTicks(2);
    GameContext& game = match.Server().game;
    const GameEntity& clock = *game.UniqueEntity<Tick>();
    EXPECT_TRUE(clock.Has<Times::LocalTick>());
    EXPECT_TRUE(clock.Has<ServerTick>());
    EXPECT_TRUE(clock.Has<Times::Time>());
    EXPECT_EQ(clock.Get<FramerateInfo>().TargetTickRate, 30);
    EXPECT_EQ(match.Relay().game.Unique<FramerateInfo>().TargetTickRate, 30) << "a relay has no other clock";
}

TEST(TimeHelpers, ReadATimerAgainstTheTickOfItsRole) {
    TestMatch match({ETarget::Server});
    Contexts& role = match.Server();
    const Timer timer{100, {30}};
    role.game.ReplaceUnique<Tick>({90});
    EXPECT_EQ(TimeHelpers::GetRemaining(timer, role).Ticks, 40);
    EXPECT_EQ(TimeHelpers::GetElapsed(timer, role).Ticks, -10);
    role.game.ReplaceUnique<Tick>({145});
    EXPECT_EQ(TimeHelpers::GetRemaining(timer, role).Ticks, -15);
    EXPECT_FLOAT_EQ(TimeHelpers::GetNormalizedTime(timer, role), 1.5f);
    EXPECT_EQ(TimeHelpers::GetNormalizedTime({100, {0}}, role), 1);
    EXPECT_EQ(TimeHelpers::SecondsToTicks(0.25f), 7u) << "a duration of the same length has 8";
}

}
}
