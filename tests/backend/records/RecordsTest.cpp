/*
 * Follows records from the services into the entities of clients and servers. Requests are written
 * as components into dBIO, the answers appear in game and dB, and WAIT advances the roles until
 * they do. The tests cover reading at sign-in, batching, and trying again after failures, where
 * writes that may have been counted are not repeated. Two listeners count component changes that
 * the final state would not show.
 */
#include "backend/api/Meta.h"
#include "data/avatars/Avatars.h"
#include "data/backend/RecordCache.h"
#include "data/backend/Requests.h"
#include "data/meta/Bank.h"
#include "data/meta/Progression.h"
#include "data/world/Users.h"
#include "ecs/ContextListener.h"
#include "tests/TestOnline.h"

namespace Drovix::DB {
namespace {

using Drovix::Progression::UserProgression;
using Refusal = TestServices::EStatus;

// Gives -1 while there is no record, so that a player with 0 points can be told from one whose
// points have not come yet.
int32_t PointsOf(Contexts& p_role, const std::string& p_user) {
    const GameEntity* entity = p_role.game.Find<Indices::UserProgression>(p_user);
    return entity ? entity->Get<UserProgression>().Points : -1;
}

TEST(Records, OfAPlayerAreReadWhenItSignsInAndJoins) {
    TestOnline online;
    Contexts& client = online.AddPlayer("Ann");
    const std::string ann = online.IdOf("Ann");
    // Zero points mean that the record has arrived; -1 would mean that it has not.
    WAIT(online, PointsOf(client, ann) == 0);
    WAIT(online, client.dB.HasUnique<Shop::ShopContent>());
    WAIT(online, client.dB.UniqueEntity<Users::LocalUser>()->Has<OwnedItems>());
    EXPECT_TRUE(client.dB.Unique<Shop::ShopContent>().BoosterPacks.Buckets.at(0).Item->Booster);
    EXPECT_EQ(online.Match().Errors(), "");
}

TEST(Records, AreAskedForAgainWhenTheAnswerWasLate) {
    TestOnline online;
    // Each of the three records needs an attempt of its own after the failure, as one answer does
    // not bring the others.
    for (const char* method : {"progression.v3.UserProgressions/Get", "avatar.Assets/GetOwned", "shop.v1.Shop/"})
        online.Services.Fail(method, Refusal::DeadlineExceeded, 1);
    Contexts& client = online.AddPlayer("Ann");
    WAIT(online, PointsOf(client, online.IdOf("Ann")) == 0);
    WAIT(online, client.dB.HasUnique<Shop::ShopContent>());
    WAIT(online, client.dB.UniqueEntity<Users::LocalUser>()->Has<OwnedItems>());
}

TEST(Records, OfAPlayerWhoIsHomeAgainAreReadOnceMoreWhenTheRewardIsLate) {
    TestOnline online;
    // The points and the money are granted by this other server, so the client can learn of them
    // only by reading its records again.
    Contexts& matchServer = online.AddServer("second");
    Contexts& client = online.AddPlayer("Ann");
    const std::string ann = online.IdOf("Ann");
    const auto money = [&] {
        const GameEntity* wallet = client.game.Find<Indices::UserWallet>(ann);
        return wallet ? static_cast<int64_t>(wallet->Get<Drovix::Bank::UserWallet>().Money) : -1;
    };
    WAIT(online, PointsOf(client, ann) == 0);
    WAIT(online, money() >= 0);
    // Read after both records have come, so that a late first answer is not taken for the reward.
    // The starting balance itself doesn't matter.
    const int64_t before = money();
    matchServer.dBIO.CreateEntity().Add<Progression::UserPoints>({ann, 10, "xp/match"});
    matchServer.dBIO.CreateEntity().Add<Bank::WalletOperationRequest>({ann, 30, "money/match"});
    WAIT(online, PointsOf(client, ann) == 10);
    WAIT(online, money() == before + 30);
}

// Counts how often a batch request that exists already is replaced. Adding it for the first time
// is not counted.
struct BatchChanges : AContextListener {
    explicit BatchChanges(DBIOContext& p_dbio) { Listen(p_dbio); }
    void OnReplaced(Entity&, ComponentNumber, const AnyComponent&, const AnyComponent& p_now) override {
        // The sum is a condition, so it adds 1 for either kind of request and 0 for other
        // components.
        Count += p_now.Is<GetUsersRequest>() || p_now.Is<GetAvatarsRequest>();
    }
    int Count = 0;
};

TEST(Records, OfACrowdAreAskedForTogether) {
    TestMatch match({ETarget::Server});
    Contexts& server = match.Server();
    // Must listen before the players are created, or their changes would be missed.
    const BatchChanges changes(server.dBIO);
    for (int player = 0; player < 50; ++player) {
        GameEntity& entity = server.game.CreateEntity();
        entity.Add<Users::UserRef>({"user " + std::to_string(player)});
        entity.Add<Avatars::AvatarId>({"avatar " + std::to_string(player)});
    }
    match.RunTicks();
    // All fifty IDs are in one request after the ticks, and it was built without a single
    // replacement.
    EXPECT_EQ(server.dBIO.Unique<GetUsersRequest>().UserIds.size(), 50);
    EXPECT_EQ(server.dBIO.Unique<GetAvatarsRequest>().AvatarIds.size(), 50);
    EXPECT_EQ(changes.Count, 0) << "each change copies all ids";
}

TEST(Progression, WaitsForTheStepsWhichAreAskedForUntilTheyCome) {
    TestOnline online;
    const std::string ann = online.IdOf("Ann");
    // Without the steps, the points cannot be turned into a current step, so no record may appear
    // before Heal.
    online.Services.Fail("progression.v3.AdventurePass");
    Contexts& server = online.AddServer("second");
    server.dBIO.CreateEntity().Add<Progression::UserPoints>({ann, 1'000'000});
    // Several calls show that the steps are asked for again and again, not just once.
    WAIT(online, online.Services.CallsTo("progression.v3.AdventurePass") >= 4);
    EXPECT_EQ(PointsOf(server, ann), -1);
    online.Services.Heal();
    WAIT(online, PointsOf(server, ann) == 1'000'000);
    // A million points lie beyond the last step, so the player must stand on that one.
    EXPECT_EQ(server.game.Unique<UserProgression>().CurrentStep,
              server.dB.Unique<Progression::AdventurePassStepsList>().Steps.back().Level);
}

// Counts how often points are added as a component, since a second attempt must not go through a
// new request.
struct PointsRequests : IContextListener {
    void OnAdded(Entity&, ComponentNumber, const AnyComponent& p_now) override {
        Count += p_now.Is<Progression::UserPoints>();
    }
    int Count = 0;
};

TEST(Points, AreSummedAndSentAgainOnlyWhenTheyWereSurelyNotCounted) {
    // Declared before online, so it outlives the contexts that it listens to.
    PointsRequests requests;
    TestOnline online;
    Contexts& server = online.Server();
    const std::string ann = online.IdOf("Ann"), bob = online.IdOf("Bob"), add = "progression.v3.UserProgressions/AddXP";
    // ResourceExhausted tells that the points were not counted, so they may be sent again.
    online.Services.Fail(add, Refusal::ResourceExhausted, 1);
    server.dBIO.AddListener(requests);
    // Ann's 10, 5 and 0 add up to 15, and Bob gets 7. Both fit into one message.
    for (const Progression::UserPoints& points : {Progression::UserPoints{ann, 10}, {ann, 5}, {bob, 7}, {ann, 0}})
        server.dBIO.CreateEntity().Add(points);
    WAIT(online, PointsOf(server, ann) == 15);
    WAIT(online, PointsOf(server, bob) == 7);
    // The refused call and its repetition. Sending the requests one by one would take more.
    EXPECT_EQ(online.Services.CallsTo(add), 2);
    EXPECT_EQ(requests.Count, 4) << "analytics would count points twice";

    // Internal leaves open whether the points were counted, so repeating the call could give them
    // twice.
    online.Services.Fail(add, Refusal::Internal, 1);
    server.dBIO.CreateEntity().Add<Progression::UserPoints>({ann, 100});
    WAIT(online, online.Match().Log.Contains("Failed to add reputation points: Internal"));
    online.RunTicks(150);
    // The two calls from before and the failed one; nothing has followed in 150 ticks.
    EXPECT_EQ(online.Services.CallsTo(add), 3);
}

TEST(CardTemplates, AreAskedForUntilTheyCome) {
    TestOnline online;
    online.Services.Fail("card.v1.Templates", Refusal::Unavailable, 2);
    online.Server().dBIO.CreateEntity().Set<Cards::CardTemplatesListRequest>(true);
    WAIT(online, online.Server().dB.HasUnique<Cards::CardTemplatesList>());
    EXPECT_FALSE(online.Server().dB.Unique<Cards::CardTemplatesList>().CardTemplates.contains("TestCard"))
        << "the game has no such card";
}

TEST(AssetRequests, FillTheCacheOrAreLoggedAndDropped) {
    TestOnline online;
    Contexts& server = online.Server();
    DBIOEntity &list = server.dBIO.CreateEntity(), &read = server.dBIO.CreateEntity();
    list.Set<ListRequest>(true);
    read.Set<ReadRequest>(true);
    // No asset has this ID, so this request is the one to end in the log, while the list fills the
    // cache.
    read.Add<RequestTargetId>({"nothing"});
    for (DBIOEntity* request : {&list, &read}) request->Set<AssetCRUDRequest>(true);
    WAIT(online, !server.dBIO.HasUnique<AssetCRUDRequest>());
    EXPECT_THAT(online.Match().Errors(), testing::HasSubstr("Orvat Error on entity"));
    EXPECT_TRUE(server.dB.HasUnique<Backend::AvatarAPI::Asset>());
}

}
}
