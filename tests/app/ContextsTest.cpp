#include "core/systems/Contexts.h"

#include <gtest/gtest.h>

#include "core/base/Guid.h"
#include "core/components/Components.h"
#include "core/components/TimeComponents.h"
#include "ecs/events/Listener.h"
#include "tests/TestMatch.h"

namespace Drovix {

namespace Indices {
namespace {

struct Expected {
    std::string_view Context, Name;
    bool (*IsOfItsKind)(const AEntityIndex& p_index);
};

template <class TIndex>
bool Is(const AEntityIndex& p_index) {
    return dynamic_cast<const TIndex*>(&p_index) != nullptr;
}

template <class TKey>
using One = PrimaryEntityIndex<TKey>;
template <class TKey>
using Many = EntityIndex<TKey>;

constexpr Expected EXPECTED[] = {
#define INDEX(KIND, CONTEXT, NAME, KEY, ...) {#CONTEXT, #NAME, &Is<KIND<KEY>>},
#define INDEX_BY_RULE(KIND, CONTEXT, NAME, KEY, TEXT) {#CONTEXT, TEXT, &Is<KIND<KEY>>},
#include "ecs/catalogue/AllIndices.h"
};

}
}

namespace {

using Times::Timer;

// Look-ups use an index's place in the list, and trust that an index of the right type stands there.
TEST(Contexts, HaveTheIndicesOfTheListInItsOrder) {
    TestMatch match({ETarget::Server, ETarget::Relay, ETarget::Client});
    for (Contexts* role : {&match.Server(), &match.Relay(), &match.Client()}) {
        size_t count = 0;
        for (Context* context : role->allContexts()) {
            size_t place = 0;
            for (const Indices::Expected& expected : Indices::EXPECTED) {
                if (expected.Context != context->Info().Name) continue;
                ASSERT_LT(place, context->AllIndices().size()) << expected.Name;
                const AEntityIndex& index = *context->AllIndices()[place++];
                EXPECT_EQ(index.Name(), expected.Name);
                EXPECT_TRUE(expected.IsOfItsKind(index)) << context->ToText() << " " << expected.Name;
            }
            EXPECT_EQ(context->AllIndices().size(), place) << context->ToText();
            count += place;
        }
        EXPECT_EQ(count, std::size(Indices::EXPECTED));
    }
}

/// Listens for the parent in two contexts, and passes each change on to the other context as a timer.
class Echo : public ChangedListener<GameEntity, Parent>, public ChangedListener<UIEntity, Parent> {
public:
    const Engine::RefAnchor& Anchor() const override { return m_anchor; }

private:
    void OnChanged(GameEntity&, const Parent& p_parent) override { UI->Replace<Timer>({.StartTick = p_parent.Id}); }
    void OnChanged(UIEntity&, const Parent& p_parent) override { Game->Replace<Timer>({.StartTick = p_parent.Id}); }

public:
    GameEntity* Game = nullptr;
    UIEntity* UI = nullptr;

private:
    Engine::RefAnchor m_anchor;
};

class TimerEar : public ChangedListener<GameEntity, Timer>, public ChangedListener<UIEntity, Timer> {
public:
    const Engine::RefAnchor& Anchor() const override { return m_anchor; }
    std::string Heard;

private:
    void OnChanged(GameEntity&, const Timer& p_timer) override { Heard += "game" + std::to_string(p_timer.StartTick); }
    void OnChanged(UIEntity&, const Timer& p_timer) override { Heard += "ui" + std::to_string(p_timer.StartTick); }

    Engine::RefAnchor m_anchor;
};

TEST(Contexts, TellOfChangesOncePerTickAndRoleInTheOrderOfTheirNames) {
    TestMatch match;
    Echo echo;
    TimerEar ear, other;
    echo.Game = &match.Client().game.CreateEntity();
    echo.UI = &match.Client().uI.CreateEntity();
    AddListener<Parent>(*echo.Game, echo);
    AddListener<Parent>(*echo.UI, echo);
    AddListener<Timer>(*echo.Game, ear);
    AddListener<Timer>(*echo.UI, ear);
    GameEntity& onServer = match.Server().game.CreateEntity();
    AddListener<Timer>(onServer, other);

    echo.Game->Add<Parent>({1});
    echo.UI->Add<Parent>({2});
    match.RunTicks(1);
    EXPECT_EQ(ear.Heard, "ui1") << "UI has its turn after Game";
    match.RunTicks(1);
    EXPECT_EQ(ear.Heard, "ui1game2") << "Game hears of what UI did in the next tick";
    match.RunTicks(1);
    EXPECT_EQ(ear.Heard, "ui1game2");
    EXPECT_EQ(other.Heard, "");
}

}
}
