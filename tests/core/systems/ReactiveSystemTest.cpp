/*
 * Tests systems that collect entities when they enter or leave a group and handle them at the next
 * Execute. Three Namers, one per trigger, append creation indices to s_calls, and a bar follows
 * each system, so the text shows who handled whom and in what order. Collected entities are
 * retained until the systems let go of them, which decides when their memory can be reused.
 */
#include <gtest/gtest.h>

#include <string>

#include "app/Types.h"
#include "core/components/Components.h"
#include "core/systems/Scheduled.h"
#include "engine/Provided.h"

namespace Drovix {
namespace {

std::string s_calls;

template <ETrigger TRIGGER>
struct Namer : DrovSystem {
    static constexpr auto Whom = AllOf<Inactive>();
    static constexpr ETrigger When = TRIGGER;
    // Each trigger has its own copy of this flag, so one of the three systems can be made to fail
    // alone.
    static inline bool Fails = false;

    void UpdateAll(GameEntities p_entities) {
        for (const GameEntity* entity : p_entities) s_calls += std::to_string(entity->CreationIndex());
        if (Fails) throw std::runtime_error("no name");
    }
};

TEST(ReactiveSystem, RunsOnWhoStillQualifiesInTheOrderCollected) {
    TypesOfProgram();
    Contexts role(ETarget::Server, nullptr);
    const std::unique_ptr<ISystem> systems[] = {Make<Namer<ETrigger::Added>>(role),
                                                Make<Namer<ETrigger::Removed>>(role),
                                                Make<Namer<ETrigger::AddedOrRemoved>>(role)};
    const auto run = [&] {
        s_calls.clear();
        for (const auto& system : systems) {
            system->Execute();
            s_calls += "|";
        }
        return s_calls;
    };

    GameEntity *a = &role.game.CreateEntity(), *b = &role.game.CreateEntity(), *c = &role.game.CreateEntity();
    EXPECT_EQ(run(), "|||");
    b->Set<Inactive>(true);
    a->Set<Inactive>(true);
    c->Set<Inactive>(true);
    b->Set<Inactive>(false);
    b->Set<Inactive>(true);
    c->Set<Inactive>(false);
    // a, b and c have the indices 0, 1 and 2. Added collected 1, 0, 2 and drops 2, which has left
    // the group; Removed collected 1 and 2 and drops 1, which is back; the third keeps whoever
    // changed, so 102.
    EXPECT_EQ(run(), "10|2|102|") << "b once, c is out again";
    EXPECT_EQ(run(), "|||");

    role.game.Destroy(*a);
    EXPECT_NE(&role.game.CreateEntity(), a) << "collected: not reused yet";
    {
        const Replaced fails(Namer<ETrigger::Removed>::Fails, true);
        // Added finds nobody, Removed writes 0 and throws, and the third system is not reached, so
        // its 0 is still due in the next run.
        EXPECT_THROW(run(), std::runtime_error);
    }
    EXPECT_EQ(run(), "||0|") << "an entity whose update failed is not tried again";
    EXPECT_EQ(&role.game.CreateEntity(), a) << "released also after the error";
}

struct NeverReady : DrovSystem {
    static constexpr auto Whom = AllOf<Inactive>();
    static constexpr ETrigger When = ETrigger::Added;
    bool IsReady() const { return false; }
    void Update(GameEntity&) { s_calls += "updated"; }
};

TEST(ReactiveSystem, ThatIsNeverReadyDoesNotHoldWhoHasLeft) {
    TypesOfProgram();
    Contexts role(ETarget::Server, nullptr);
    const std::unique_ptr<ISystem> system = Make<NeverReady>(role);
    for (int i = 0; i < 100; ++i) {
        GameEntity& visitor = role.game.CreateEntity();
        visitor.Set<Inactive>(true);
        visitor.Set<Inactive>(false);
        system->Execute();
        role.game.Destroy(visitor);
    }
    // The last visitor was destroyed after the last Execute of the loop, so one more is needed to
    // let go of it.
    system->Execute();
    EXPECT_EQ(role.game.RetainedCount(), 0u);
}

}
}
