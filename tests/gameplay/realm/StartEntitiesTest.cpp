/*
 * Puts the same start entities, two tiles and a crate, into the server and the client of one
 * match, and checks that each role gets entities of its own. What stands at the crate's place is
 * found with a ray from above, so the tests see the loaded view and its collider and not just the
 * entity. Unloading the server's crate then has to change what the server's ray meets and leave
 * the client's as it is.
 */
#include "gameplay/realm/StartEntities.h"

#include "core/components/TransformComponents.h"
#include "core/components/ViewComponents.h"
#include "core/views/DrovPhysics.h"
#include "core/views/ObjectView.h"
#include "data/realm/Realms.h"
#include "engine/physics/Collider.h"
#include "tests/TestMatch.h"

namespace Drovix::Realms {
namespace {

constexpr Vector3 PLACE{20, 0, 12};

/// Whom a ray from above meets at the crate's place.
GameEntity* EntityAtPlace(Contexts& p_role) {
    // The ray starts 9 above PLACE and is 20 long, so it ends 11 below it and can still meet the
    // ground when no crate is in the way. Nothing hit gives null.
    const auto hit = DrovPhysics(p_role).Raycast(PLACE + UP * 9, -UP, 20);
    return hit ? Views::EntityBehind<GameEntity>(hit->Collider->Owner()) : nullptr;
}

TEST(StartEntities, EachRoleHasItsOwnTilesAndCrates) {
    TestMatch match;
    const StartEntities start{{{"QuarryTile"}, {"MillRoadTile"}}, {{{"Crate"}, PLACE, {0, 45, 0}}}};
    for (Contexts* role : {&match.Server(), &match.Client()}) CreateStartEntities(*role, start);
    match.RunTicks(12);

    GameEntity* ofServer = EntityAtPlace(match.Server());
    GameEntity* ofClient = EntityAtPlace(match.Client());
    ASSERT_TRUE(ofServer && ofServer->Has<Views::ViewPrefabInstance>());
    ASSERT_TRUE(ofClient && ofClient->Has<Views::ViewPrefabInstance>());
    EXPECT_EQ(&ofServer->Owner(), &match.Server().game);
    EXPECT_EQ(&ofClient->Owner(), &match.Client().game);
    const Engine::Object& crate = *ofServer->Get<Views::ViewPrefabInstance>().Instance;
    EXPECT_EQ(crate.WorldPosition(), PLACE);
    EXPECT_NEAR(crate.WorldRotation().EulerAngles().Y, 45, 0.01f);

    // Without its view the crate no longer stops the ray, which must then meet the tile beneath
    // it.
    ofServer->Set<Views::ShouldLoadView>(false);
    match.RunTicks(1);
    GameEntity* ground = EntityAtPlace(match.Server());
    ASSERT_TRUE(ground);
    EXPECT_EQ(ground->Get<Tile>().Region, ERegion::Region1);
    EXPECT_EQ(EntityAtPlace(match.Client()), ofClient);

    ofServer->Set<Views::ShouldLoadView>(true);
    match.RunTicks(3);
    EXPECT_EQ(EntityAtPlace(match.Server()), ofServer);
}

}
}
