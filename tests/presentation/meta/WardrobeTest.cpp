/*
 * Drives the avatar customization screen from end to end, with Ann's client, the match server and
 * the services behind it in one test. The fixture brings Ann in and opens the screen. The tests
 * then tap controls by the text or id they show, or send the same commands as the UI. A result has
 * to pass through several contexts before it arrives, so WAIT polls for it in Ann's wallet, owned
 * items, messages or worn items. Saved looks are also looked up as text in the stored avatar
 * records.
 */
#include "backend/api/Meta.h"
#include "data/avatars/AvatarCustomization.h"
#include "data/avatars/Items.h"
#include "data/backend/RecordCache.h"
#include "data/backend/Requests.h"
#include "data/body/Players.h"
#include "data/meta/Bank.h"
#include "data/meta/Progression.h"
#include "data/meta/Shop.h"
#include "data/realm/Realms.h"
#include "data/world/Episodes.h"
#include "net/commands/CommandHandler.h"
#include "net/inputs/InputService.h"
#include "presentation/avatars/custo/NewItems.h"
#include "tests/TestHands.h"
#include "tests/TestOnline.h"
#include "tests/gameplay/body/TestPlayers.h"

namespace Drovix::Avatars::Custo {
namespace {

using Engine::FindTouchable;

struct Wardrobe : testing::Test, TestHands {
    // The order matters: Player() is null until Ann's entity exists, so the avatar id can be asked
    // for only after the first wait. The screen is opened once the item list is there, and counts
    // as ready when a known item can be touched.
    void SetUp() override {
        Online.Server().game.Set<Realms::RealmSpawned>(true);
        WAIT(Online, Player());
        WAIT(Online, Player()->Has<AvatarId>());
        WAIT(Online, Ann.uI.HasUnique<Drovix::UI::CustoItemList>());
        CreateInput<Inputs::OpenAvatarCustomization>(Ann);
        WAIT(Online, FindTouchable("hair_ponytail").has_value());
        RunTicks(15);
    }
    void RunTicks(int p_ticks) override { Online.RunTicks(p_ticks); }
    GameEntity* Player() { return LocalPlayerOf(Ann.game); }
    bool WearsPonytail() {
        // Gives false rather than failing while there is no player or no avatar yet, so it can be
        // polled across a lost connection.
        const auto* holder = Player() ? Player()->TryGet<AvatarHolder>() : nullptr;
        return holder && std::ranges::any_of(holder->Avatar.Items,
                                             [](const auto& p_worn) { return p_worn.Asset->Name == "hair_ponytail"; });
    }
    // Reads the client's own database, so true means that the purchase has come back to Ann and
    // not just that the services have recorded it.
    bool Owns(const std::string& p_item) {
        const auto* owned = Ann.dB.UniqueEntity<Users::LocalUser>()->TryGet<DB::OwnedItems>();
        return owned && owned->Ids.Contains(p_item);
    }

    // Must stay above Ann: members are initialised in the order of their declaration, and Ann
    // refers into this object.
    TestOnline Online;
    Contexts& Ann = Online.AddPlayer("Ann");
};

TEST_F(Wardrobe, SellsAllThatHasAPriceThereAndThePlayerWearsItAtOnce) {
    const std::string ann = Online.IdOf("Ann");
    // The money is given on the server's side, so the test has to wait until Ann's wallet shows it
    // before she can buy.
    Online.Server().dBIO.CreateEntity().Add<DB::Bank::WalletOperationRequest>({ann, 10000});
    WAIT(Online, Ann.game.Find<Indices::UserWallet>(ann)->Get<Bank::UserWallet>().Money == 10000);
    Tap("PageClothes");
    Tap("Shoes");
    // Prices are touchable texts. The item is found by its price here, and the text must be gone
    // once the item is owned.
    Tap("150");
    Tap("Buy");
    WAIT(Online, Owns("shoes_fur"));
    WAIT(Online, !FindTouchable("150"));
    // 10000 - 150 = 9850, so the item was paid for exactly once.
    WAIT(Online, Ann.game.Find<Indices::UserWallet>(ann)->Get<Bank::UserWallet>().Money == 9850);
    EXPECT_TRUE(Ann.uI.Unique<Progression::UI::GettingRewardOverlay>().Reward.AvatarAsset);
    // The reward overlay is closed before Accept is tapped on the screen.
    CreateCommand<Progression::Inputs::CloseGettingRewardOverlay>(Ann);
    RunTicks(15);
    Tap("Accept");
    WAIT(Online, !Player()->Is<InAvatarCustomization>());
    // Looks into the stored record, because what the player wears on screen doesn't prove that the
    // look was saved.
    EXPECT_NE(Online.Stored("SELECT GROUP_CONCAT(record) FROM avatars").find("shoes_fur"), std::string::npos);
    EXPECT_EQ(Online.Match().Errors(), "");

    const auto& all = Ann.uI.Unique<Drovix::UI::CustoItemList>().Items;
    // Sends all purchases at once without waiting for the answers. Items for NPCs are left out
    // here and in ownsAll, which would otherwise never become true.
    for (const auto& item : all)
        if (!Owns(item.Id) && !item.NpcOnly)
            CreateCommand<Shop::Inputs::BuyFromOutfitDeals>(Ann, {item.DisplayIndex, item.Id});
    const auto ownsAll = [&] {
        // Each purchase waits until the player has seen the one before.
        CreateCommand<Progression::Inputs::CloseGettingRewardOverlay>(Ann);
        return std::ranges::all_of(all, [&](auto& p_item) { return p_item.NpcOnly || Owns(p_item.Id); });
    };
    WAIT(Online, ownsAll());
}

TEST_F(Wardrobe, ASecondEnterDoesNotBuyWhatTheFirstOneHasOffered) {
    const std::string ann = Online.IdOf("Ann");
    Online.Server().dBIO.CreateEntity().Add<DB::Bank::WalletOperationRequest>({ann, 10000});
    WAIT(Online, Ann.game.Find<Indices::UserWallet>(ann)->Get<Bank::UserWallet>().Money == 10000);
    Tap("PageClothes");
    Tap("Shoes");
    Tap("shoes_fur");
    RunTicks(30);
    // The first Enter brings up the offer. The second follows directly and must not count as
    // consent to buy.
    for (int i = 0; i < 2; ++i) Hold({Engine::EKey::Enter});
    EXPECT_TRUE(Shows("For sale"));
    // After this pause the same key does confirm the offer, so Enter is held back only for a
    // while.
    RunTicks(30);
    Hold({Engine::EKey::Enter});
    WAIT(Online, Owns("shoes_fur"));
}

TEST_F(Wardrobe, ShowsThePriceThatTheHostHasRaisedBeforeItSells) {
    const std::string ann = Online.IdOf("Ann");
    Online.Server().dBIO.CreateEntity().Add<DB::Bank::WalletOperationRequest>({ann, 1000});
    const auto money = [&] { return Ann.game.Find<Indices::UserWallet>(ann)->Get<Bank::UserWallet>().Money; };
    WAIT(Online, money() == 1000);
    // The price changes while the services are down. Ann's screen still shows 150 when they
    // return, and that is the case under test.
    Online.Services.Stop();
    for (auto& item : Online.Services.Catalogue().AvatarItems)
        if (item.Id == "shoes_fur") item.Cost = 190;
    Online.Services.Start();
    // Each poll sends a new request until one succeeds, which shows that the services answer
    // again.
    WAIT(Online, !Online.Ended(DB::Call(Ann.dBIO, Api::Assets::List, {})).HasFailed());
    Tap("PageClothes");
    Tap("Shoes");
    Tap("150");
    Tap("Buy");
    // The purchase at the old price is refused as a whole: the message comes, the new price
    // replaces the old one and the item isn't owned.
    WAIT(Online, Shows("The price has changed.\nYou have paid nothing."));
    WAIT(Online, FindTouchable("190").has_value());
    EXPECT_FALSE(Owns("shoes_fur"));
    Tap("190");
    Tap("Buy");
    WAIT(Online, Owns("shoes_fur"));
    // 1000 - 190 = 810. Had the refused attempt cost 150 as well, 660 would be left.
    WAIT(Online, money() == 810);
}

TEST_F(Wardrobe, WhatWasTriedOnIsNotNewAgainAfterALostConnection) {
    const std::string ann = Online.IdOf("Ann");
    const auto robe = Item::Named("top_robe");
    const auto isNew = [&] { return NewItems(Ann).Contains(robe); };
    WAIT(Online, Ann.game.Find<Indices::UserProgression>(ann));  // from here on, the client notices a new level
    Online.Server().dBIO.CreateEntity().Add<DB::Progression::UserPoints>({ann, 5000});
    WAIT(Online, isNew());
    // Trying the robe on is enough to end its being new; it is neither bought nor saved.
    CreateCommand<Inputs::SetAvatarItem>(Ann, {{robe}});
    WAIT(Online, !isNew());
    // The client hears of the same progress again.
    GameEntity& progress = *Ann.game.Find<Indices::UserProgression>(ann);
    // Puts the component back with the same content, so that whatever reacts to a change runs
    // again although no level was gained.
    progress.Put(progress.Share<Progression::UserProgression>());
    RunTicks(2);
    EXPECT_FALSE(isNew());
    // The list of new items carries a user id. An entry under another id must not show up for Ann.
    Ann.uI.ReplaceUnique<Drovix::UI::NewUnlockedItems>({.Items = {robe}, .UserId = "bob"});
    EXPECT_FALSE(isNew()) << "another user of this device has unlocked it";
}

TEST_F(Wardrobe, KnowsClothesFromAnotherDeviceAndALevelThatComesLate) {
    const std::string ann = Online.IdOf("Ann");
    {
        // Writes the ownership straight into the services' store, as Ann's client has bought
        // nothing. The braces end the call before the test goes on.
        Services::Call call(Online.Services.Store());
        call.Db.Run("INSERT INTO owned_items VALUES (?, 'shoes_fur')", {ann});
        call.Commit();
    }
    // Leaves the screen and opens it again, after which the client has to know the shoes.
    Tap("Accept");
    WAIT(Online, !Player()->Is<InAvatarCustomization>());
    RunTicks(15);
    CreateInput<Inputs::OpenAvatarCustomization>(Ann);
    WAIT(Online, Owns("shoes_fur"));
    WAIT(Online, FindTouchable("PageClothes").has_value());
    RunTicks(30);

    Tap("PageClothes");
    Tap("Top");
    // The points arrive while the page is already open, so its items have to change without being
    // opened anew.
    Online.Server().dBIO.CreateEntity().Add<DB::Progression::UserPoints>({ann, 5000});
    // Taps again at each poll, since the price may not be there yet. Ann was given no money in
    // this test, so the complaint about coins shows that the item is for sale.
    const auto isForSale = [&] {
        Tap("300");
        return Shows("You don't have enough coins.");
    };
    WAIT(Online, isForSale());
}

TEST_F(Wardrobe, KeepsTheEditsAfterALostConnection) {
    Tap("hair_ponytail");
    WAIT(Online, WearsPonytail());
    // The handle turns false when the old entity is gone. Without that wait, WearsPonytail could
    // be satisfied by the player from before the disconnect.
    const EntityHandle<GameEntity> before(*Player());
    Online.Match().Disconnect();
    WAIT(Online, !before);
    WAIT(Online, WearsPonytail());
    WAIT(Online, FindTouchable("Accept").has_value());
    Tap("Accept");
    WAIT(Online, !Player()->Is<InAvatarCustomization>());
    EXPECT_NE(Online.Stored("SELECT GROUP_CONCAT(record) FROM avatars").find("hair_ponytail"), std::string::npos);
}

TEST_F(Wardrobe, KeepsTheEditsWhenAnEarlierLookIsSavedLate) {
    Tap("hair_ponytail");
    WAIT(Online, WearsPonytail());
    DBEntity& stored = *Ann.dB.Find<Indices::DBId>(View(Player()->Get<AvatarId>().DBId));
    // Nothing was accepted yet, so the stored avatar is still the look without the ponytail.
    // Putting it again announces that older look, which must not undo the edit.
    stored.Put(stored.Share<Backend::AvatarAPI::V1::Avatar>());
    RunTicks(30);
    EXPECT_TRUE(WearsPonytail());
}

TEST_F(Wardrobe, SaysWhichItemTheHostHasRemoved) {
    Tap("PageFace");
    Tap("Nose");
    Tap("nose_round");
    Online.Services.Stop();
    std::erase_if(Online.Services.Catalogue().AvatarItems, [](auto& p_item) { return p_item.Id == "nose_round"; });
    Online.Services.Start();
    WAIT(Online, !Online.Ended(DB::Call(Ann.dBIO, Api::Assets::List, {})).HasFailed());
    Tap("Accept");
    // The first Accept gives only the general message. Ann then loses the item in her own
    // database, and the second Accept can name it.
    WAIT(Online, Shows("Your new look couldn't be saved. Try again in a moment."));
    WAIT(Online, !Owns("nose_round"));
    Tap("Accept");
    WAIT(Online, Shows("Not yours yet: Round nose. Choose something else."));
}

TEST_F(Wardrobe, SavesTheLookWhenAFriendStartsTheMatch) {
    // Replaces the whole list of users in the match: with Ann's id the match starts for her, with
    // an empty list she leaves it again.
    const auto startMatchOf = [&](std::vector<Text> p_users) {
        Online.Server().game.ReplaceUnique<Episodes::EpisodeUserList>({std::move(p_users)});
    };
    Tap("hair_ponytail");
    WAIT(Online, WearsPonytail());
    startMatchOf({Online.IdOf("Ann")});
    WAIT(Online, Shows("The match has begun. Your new look is saved."));
    EXPECT_FALSE(Player()->Is<InAvatarCustomization>());
    WAIT(Online, Online.Stored("SELECT GROUP_CONCAT(record) FROM avatars").find("hair_ponytail") != std::string::npos);
    WAIT(Online, WearsPonytail());

    startMatchOf({});
    WAIT(Online, !Player()->Is<Episodes::InExploration>());
    CreateInput<Inputs::OpenAvatarCustomization>(Ann);
    WAIT(Online, FindTouchable("PageClothes").has_value());
    RunTicks(15);
    Tap("PageClothes");
    Tap("Shoes");
    // Only tried on and not paid for, so this look can't be saved when the match starts.
    Tap("shoes_fur");
    RunTicks(5);
    startMatchOf({Online.IdOf("Ann")});
    WAIT(Online, Shows("Your new look wasn't saved. Not yours yet: Fur boots."));
}

TEST_F(Wardrobe, SavesTheLookAlsoWhenTheMatchHasAServerOfItsOwn) {
    Tap("hair_ponytail");
    WAIT(Online, WearsPonytail());
    const EntityHandle<GameEntity> before(*Player());
    // The server's copy of the player is found through the id that it shares with the client's.
    Online.Server().game.Find<Indices::Id>(IdOf(*Player()))->Set<InAvatarCustomization>(false);
    Online.Server().game.ReplaceUnique<Episodes::EpisodeUserList>({{Online.IdOf("Ann")}});
    Online.Match().Disconnect();
    WAIT(Online, !before);
    WAIT(Online, Shows("The match has begun. Your new look is saved."));
    WAIT(Online, WearsPonytail());
}

TEST_F(Wardrobe, SaysSoWhenTheLookIsNotSavedAtTheStartOfAMatch) {
    Tap("hair_ponytail");
    WAIT(Online, WearsPonytail());
    // Saving fails from here on. The match starts all the same, and the message has to admit the
    // loss.
    Online.Services.Fail("avatar.v1.Avatars/Set");
    Online.Server().game.ReplaceUnique<Episodes::EpisodeUserList>({{Online.IdOf("Ann")}});
    WAIT(Online, Shows("The match has begun. Your new look wasn't saved."));
}

TEST_F(Wardrobe, StaysOpenUntilTheLookIsSaved) {
    Tap("hair_ponytail");
    Online.Services.Fail("avatar.v1.Avatars/Set");
    Tap("Accept");
    WAIT(Online, Shows("Your new look couldn't be saved. Try again in a moment."));
    // Accept closes the screen only after a successful save, so the edits are still there for the
    // second try.
    EXPECT_TRUE(Player()->Is<InAvatarCustomization>());
    Online.Services.Heal();
    Tap("Accept");
    WAIT(Online, !Player()->Is<InAvatarCustomization>());
    EXPECT_NE(Online.Stored("SELECT GROUP_CONCAT(record) FROM avatars").find("hair_ponytail"), std::string::npos);
}

}
}
