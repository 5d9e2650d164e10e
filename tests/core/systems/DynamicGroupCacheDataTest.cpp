/*
 * Checks that a cache of values computed from the entities of a group follows that group in two
 * modes, ECacheUpdate::Changes and ECacheUpdate::Everything. Both caches watch the same entities,
 * and after the same edits both must give the same values once Update has run.
 */
#include "core/systems/DynamicGroupCacheData.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "app/Types.h"
#include "core/components/Components.h"
#include "core/systems/Contexts.h"

namespace Drovix {
namespace {

using Cache = DynamicGroupCacheData<GameEntity, uint32_t>;

/// The content of a cache of parents, in ascending order.
std::vector<uint32_t> Updated(Cache& p_cache) {
    p_cache.Update();
    std::vector<uint32_t> data(p_cache.Elements().begin(), p_cache.Elements().end());
    std::ranges::sort(data);
    return data;
}

TEST(DynamicGroupCacheData, FollowsItsGroup) {
    TypesOfProgram();
    Contexts role(ETarget::Server, nullptr);
    GameEntity* entities[4];
    // Entity 3 gets no Id and so starts outside the group, which leaves three values: 0, 1 and 2.
    for (uint32_t i = 0; i < 4; ++i) {
        entities[i] = &role.game.CreateEntity();
        entities[i]->Add<Parent>({i});
        if (i < 3) entities[i]->Add<Id>({i});
    }
    const auto parentOf = [](const GameEntity& p_entity) { return p_entity.Get<Parent>().Id; };
    const auto matcher = AllOf<Parent, Id>().NoneOf<Inactive>();
    Cache changes(role.game, matcher, parentOf, ECacheUpdate::Changes);
    Cache everything(role.game, matcher, parentOf, ECacheUpdate::Everything);
    EXPECT_EQ(changes.Count(), 3u) << "before the first update";

    // Parent 0 becomes 10, entity 3 joins, and entity 1 leaves as it turns inactive: {0, 1, 2}
    // becomes {2, 3, 10}.
    entities[0]->Replace<Parent>({10});
    entities[3]->Add<Id>({3});
    entities[1]->Set<Inactive>(true);
    EXPECT_EQ(Updated(changes), (std::vector<uint32_t>{2, 3, 10}));
    EXPECT_EQ(Updated(everything), (std::vector<uint32_t>{2, 3, 10}));

    // One entity leaves and returns, one comes and leaves again, and a new one may get the memory of the destroyed one.
    entities[2]->Set<Inactive>(true);
    entities[2]->Set<Inactive>(false);
    entities[1]->Set<Inactive>(false);
    entities[1]->Set<Inactive>(true);
    // Takes 10 out, and the heir brings 20. A cache that mistook the heir for the old entity
    // because of its address would keep 10.
    role.game.Destroy(*entities[0]);
    GameEntity& heir = role.game.CreateEntity();
    heir.Add<Parent>({20});
    heir.Add<Id>({4});
    EXPECT_EQ(Updated(changes), (std::vector<uint32_t>{2, 3, 20}));
    EXPECT_EQ(Updated(everything), (std::vector<uint32_t>{2, 3, 20}));
}

}
}
