#include "core/components/Components.h"
#include "data/backend/Requests.h"
#include "data/meta/Bank.h"
#include "tests/TestOnline.h"

namespace Drovix::Bank {
namespace {

struct Wallets : testing::Test {
    void SetUp() override {
        // Money() dereferences what Find returns, so the sum must not be read before this wait has
        // ended.
        WAIT(Online, Ann.game.Find<Indices::UserWallet>(AnnId));
        Start = Money();
    }
    int64_t Money() { return Ann.game.Find<Indices::UserWallet>(AnnId)->Get<UserWallet>().Money; }
    void Change(int32_t p_value) {
        Online.Server().dBIO.CreateEntity().Add<DB::Bank::WalletOperationRequest>({AnnId, p_value});
    }
    int CallsTo(const std::string& p_method) { return Online.Services.CallsTo("shop.v1.Bank/" + p_method); }

    TestOnline Online;
    // Members are initialised in this order: Ann needs Online, and IdOf needs a player who has
    // been added.
    Contexts& Ann = Online.AddPlayer("Ann");
    const std::string AnnId = Online.IdOf("Ann");
    int64_t Start = 0;
};

TEST_F(Wallets, GainsOfOneWindowAreOneCallAndOnlyTheOwnerSeesTheSum) {
    Change(40);
    WAIT(Online, Money() == Start + 40);
    for (const int32_t value : {100, 0, 50, -30}) Change(value);
    WAIT(Online, Money() == Start + 160);
    // The 40 is one call and 100 + 50 the second; the zero causes none, and the loss goes out by
    // itself: 40 + 150 - 30 = 160.
    EXPECT_EQ(CallsTo("AddMoney"), 2);
    EXPECT_EQ(CallsTo("RemoveMoney"), 1);

    Contexts& bob = Online.AddPlayer("Bob");
    WAIT(Online, bob.game.Find<Indices::UserWallet>(Online.IdOf("Bob")));
    EXPECT_FALSE(bob.game.Find<Indices::UserWallet>(AnnId));
    EXPECT_EQ(Online.Match().Errors(), "");
}

TEST_F(Wallets, ARewardWaitsForNoWindow) {
    using DB::Bank::WalletOperationRequest;
    const auto waiting = Online.Server().dBIO.GetGroup(AllOf<WalletOperationRequest>().NoneOf<Destroyed>());
    Change(1);
    WAIT(Online, waiting.empty());  // the next window has just begun
    Change(2);
    Online.Server().dBIO.CreateEntity().Add<WalletOperationRequest>({AnnId, 30, "money/match"});
    Online.RunTicks(1);
    // The reward of 30 has been taken at once, while the 2 still waits for its window.
    ASSERT_EQ(waiting.size(), 1u);
    EXPECT_EQ(waiting.Single()->Get<WalletOperationRequest>().Value, 2);
    WAIT(Online, Money() == Start + 33);
}

TEST_F(Wallets, AGainIsRepeatedOnlyWhenTheBankSurelyHasNotCountedIt) {
    Online.Services.Fail("shop.v1.Bank/AddMoney", TestServices::EStatus::Unavailable, 2);
    Change(7);
    WAIT(Online, Money() == Start + 7);

    Online.Services.Fail("shop.v1.Bank/AddMoney", TestServices::EStatus::Internal, 1);
    Change(100);
    WAIT(Online, Online.Match().Log.Contains("Failed to add money: Internal"));
    Change(1);
    // Waiting for any change, not for the right sum, lets a repeated 100 show up below as 108
    // instead of 8.
    WAIT(Online, Money() != Start + 7);
    EXPECT_EQ(Money(), Start + 8);
}

TEST_F(Wallets, APlayerWhoseRecordIsLateHasMoneyAllTheSame) {
    Online.Services.Hold("user.v1.Users/GetMany");
    // CallsTo counts the bank's GetMany, not the held one of the users.
    const int reads = CallsTo("GetMany");
    Contexts& bob = Online.AddPlayer("Bob");
    WAIT(Online, CallsTo("GetMany") > reads + 1);
    Online.Services.Heal();
    WAIT(Online, bob.game.Find<Indices::UserWallet>(Online.IdOf("Bob")));
}

TEST_F(Wallets, AChangeWaitsForTheReplyToAnEarlierRead) {
    Online.Services.Hold("shop.v1.Bank/GetMany");
    const int reads = CallsTo("GetMany");
    Online.Server().dBIO.CreateEntity().Add<DB::Bank::ReadWalletRequest>({AnnId});
    WAIT(Online, CallsTo("GetMany") > reads);
    Change(5);
    Online.RunTicks(150);
    EXPECT_EQ(CallsTo("AddMoney"), 0);
    Online.Services.Heal();
    WAIT(Online, Money() == Start + 5);
}

TEST_F(Wallets, AFloodOfRequestsIsOneMoreRead) {
    Online.Services.Hold("shop.v1.Bank/GetMany");
    const int reads = CallsTo("GetMany");
    for (int request = 0; request < 40; ++request, Online.RunTicks(1))
        Online.Server().dBIO.CreateEntity().Add<DB::Bank::ReadWalletRequest>({AnnId});
    Change(5);
    Online.Services.Heal();
    WAIT(Online, Money() == Start + 5);
    // At most three: the held read, one for the rest of the flood and one for the gain.
    EXPECT_LE(CallsTo("GetMany"), reads + 3) << "the services also tell the server of the gain, which is one more read";
}

}
}
