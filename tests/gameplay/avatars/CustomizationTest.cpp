/*
 * Follows a wardrobe change from the client's input through the server's checks and the store back
 * to the cached records of both roles. The fixture brings one player so far that her avatar record
 * is known to the client, and the tests then send encoded records or open the wardrobe. Results
 * arrive some ticks later, so the tests wait for a condition before they compare anything.
 */
#include "data/avatars/Animation.h"
#include "data/avatars/AvatarCustomization.h"
#include "data/backend/RecordCache.h"
#include "data/body/Players.h"
#include "data/realm/Realms.h"
#include "data/world/Episodes.h"
#include "gameplay/avatars/AvatarDBUtil.h"
#include "gameplay/avatars/CustoUtil.h"
#include "net/inputs/InputService.h"
#include "tests/TestOnline.h"

namespace Drovix::Avatars::Custo {

using namespace DB::AvatarDBUtil;

struct SavingTest : testing::Test {
    void SetUp() override {
        Online.Server().game.Set<Realms::RealmSpawned>(true);
        Online.AddPlayer("Ann");
        // The order matters: each wait relies on what the one before it has ensured. Player() is
        // null at first, and Known() reads the AvatarId without checking that it is there.
        WAIT(Online, Player());
        WAIT(Online, Player()->Has<AvatarId>());
        WAIT(Online, LevelOf(Online.Server().game, *Player()).has_value());
        WAIT(Online, Known());
        Id = *Player()->Get<AvatarId>().DBId;
    }
    // Looked up anew on each call, so no pointer is held while the match runs on.
    GameEntity* Player() { return Online.Server().game.Find<Indices::PlayerByUser>(Online.IdOf("Ann")); }
    /// The record of the player's avatar; null when the role has not read it.
    const Record* KnownTo(Contexts& p_role) {
        // The id comes from the server's player for either role; only the cache that is searched
        // belongs to p_role.
        const DBEntity* cached = p_role.dB.Find<Indices::DBId>(*Player()->Get<AvatarId>().DBId);
        return cached ? cached->TryGet<Record>() : nullptr;
    }
    const Record* Known() { return KnownTo(Online.Match().Client()); }
    // Takes raw bytes, so that a test can also send what Encode would never produce.
    void Save(std::vector<uint8_t> p_bytes) {
        Online.RunTicks(20);  // longer than the pause that the input's contract asks for
        CreateInput<Inputs::SaveAvatar>(Online.Match().Client(), {std::move(p_bytes)});
    }
    // Searches the whole log from its start, so a reason can only be waited for once in a test; a
    // second wait would succeed at once.
    bool WasLogged(std::string_view p_end) {
        return std::ranges::any_of(Online.Match().Log.Lines(),
                                   [&](auto& p_line) { return p_line.Text.ends_with(p_end); });
    }

    TestOnline Online;
    std::string Id;
};

TEST_F(SavingTest, WhatAClientMayNotWearIsNotSaved) {
    const std::string stored = Online.Stored("SELECT GROUP_CONCAT(HEX(record)) FROM avatars");
    // Each record breaks one rule and is otherwise acceptable up to that check, so the logged
    // reason tells which check refused it.
    const std::pair<std::vector<uint8_t>, const char*> cases[] = {
        {{0xff, 0xff, 0xff}, "it is no record"},
        {Encode({.Id = "bot-fixers-01-look", .Customizations = {{"top_vest"}}}), "it is not the sender's"},
        {Encode({.Id = Id}), "it wears nothing"},
        {Encode({.Id = Id, .Customizations = {{"../top_vest"}}}), "it wears what the content lacks"},
        {Encode({.Id = Id, .Customizations = {{"top_vest"}, {"top_tunic"}}}), "top_tunic is worn over top_vest"},
        {Encode({.Id = Id, .Customizations = {{"shoes_fur"}}}), "shoes_fur is not owned."},
        {Encode({.Id = Id, .Customizations = {{"pants_skirt"}}}), "pants_skirt is locked."}};
    for (const auto& [bytes, reason] : cases) {
        Save(bytes);
        // The logged reason shows that the server has dealt with the input. Without this wait the
        // unchanged table below would prove nothing.
        WAIT(Online, WasLogged(reason));
    }
    EXPECT_EQ(Online.Stored("SELECT GROUP_CONCAT(HEX(record)) FROM avatars"), stored);
    EXPECT_EQ(Online.Match().Errors(), "");
}

TEST_F(SavingTest, ClientsHearOfItOnlyAfterTheWriteAndGetItTidied) {
    const std::string ann = Online.IdOf("Ann");
    {
        // Ann must own the item first, or the save would end with "shoes_fur is not owned." as in
        // the test above.
        Services::Call call(Online.Services.Store());
        call.Db.Run("INSERT INTO owned_items (user, item) VALUES (?, 'shoes_fur')", {ann});
        call.Commit();
    }
    // Stretches the time between the request and the finished write, so that news sent too early
    // would show.
    Online.Services.Slow("avatar.v1.Avatars/Set", std::chrono::milliseconds(400));
    // The tidied record has Stout cut from 1000 to 1 and no Big_Nose, as its value is not a
    // number.
    Save(
        Encode({.Id = Id, .Deformations = {{"Stout", 1000}, {"Big_Nose", NAN}}, .Customizations = {{"shoes_fur", 2}}}));
    WAIT(Online, Known()->Customizations.size() == 1);
    // Read in the very moment the client knows the new look, without another wait: the server's
    // own copy must not be later.
    EXPECT_EQ(KnownTo(Online.Server())->Customizations.size(), 1u) << "the server would open the wardrobe again";
    ASSERT_EQ(Known()->Deformations.size(), 1);
    EXPECT_EQ(Known()->Deformations[0].Value, 1);
}

TEST_F(SavingTest, DressingIsDoneUprightUntilAMatchEndsIt) {
    Player()->Replace<Animation::AvatarPose>({Animation::EPose::Crouch});
    CreateInput<Inputs::OpenAvatarCustomization>(Online.Match().Client());
    WAIT(Online, Player()->Is<InAvatarCustomization>());
    WAIT(Online, Player()->Get<Animation::AvatarPose>().Current == Animation::EPose::Stand);
    // Listing the user in an episode moves her to exploration, and that has to close the wardrobe
    // without any input from her.
    Online.Server().game.ReplaceUnique<Episodes::EpisodeUserList>({{Online.IdOf("Ann")}});
    WAIT(Online, Player()->Is<Episodes::InExploration>());
    WAIT(Online, !Player()->Is<InAvatarCustomization>());
}

}
