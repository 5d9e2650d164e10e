#pragma once
#include "data/ai/Arena.h"
#include "data/ai/Pathfinding.h"
#include "tests/TestFight.h"
#include "tests/support/Patience.h"
#include "tests/tour/Tour.h"

namespace Drovix {

/// For a match of two against two in which nobody but the player does anything.
class QuietTour : public Tour {
protected:
    QuietTour()
        : Tour(TestOnline::ConfigsWith<Episodes::Matchmaking::MatchmakingConfigComponent>(
              [](auto& p_config) { p_config.MaxPlayersPerFaction = 2; }, TestMatch::ConfigsWithRealm())) {}

    void RunTicks(int p_ticks) override {
        for (; p_ticks > 0; --p_ticks) {
            for (GameEntity* npc : All(AllOf<AI::BehaviourTree>())) {
                npc->Remove<AI::BehaviourTree>();
                // Without this, an agent that is on its way would walk on, even when knocked out.
                npc->Set<AI::Pathfinding::AgentCanMove>(false);
            }
            for (GameEntity* minion : All(AllOf<Arena::Minion>())) minion->Set<Destroyed>(true);
            Online.RunTicks(1);
        }
    }
    [[nodiscard]] testing::AssertionResult Until(const std::function<bool()>& p_isSo) {
        if (StepUntil(p_isSo, [this] { RunTicks(1); })) return testing::AssertionSuccess();
        return testing::AssertionFailure() << Online.EndOfLog() << TextsOnScreen();
    }
    std::vector<GameEntity*> All(const auto& p_matcher) {
        std::vector<GameEntity*> all;
        for (GameEntity& entity : Online.Server().game.GetGroup(p_matcher)) all.push_back(&entity);
        return all;
    }

    void Teleport(const GameEntity& p_who, Vector3 p_place, float p_heading) {
        const Vector3 feet = GroundBelow(p_place) + UP * 0.05f;
        CreateCommand<Transforms::Teleport>(Online.Server(), {feet, Quaternion::FromEuler({0, p_heading, 0})},
                                            IdOf(p_who));
    }
    /// Puts somebody on the ground below that place, and waits until the player sees it.
    void Put(const GameEntity& p_who, Vector3 p_place, float p_heading) {
        Teleport(p_who, p_place, p_heading);
        RunTicks(15);
        ASSERT_TRUE(Until([&] { return Realms::RealmUtil::IsCurrentTileLoaded(Client().game); }));
        ASSERT_TRUE(Until([&] { return !Shows("Loading…"); }));
    }
    void LookAt(Vector3 p_point) {
        AimAt(Online.Server(), Player(), p_point);
        RunTicks(10);
    }
};

}
