/*
 * Checks the variables that a text can hold in {[...]}: facts about the local player and the names
 * of keys. The texts are made once and read again after the data or the keyboard changes, so they
 * must follow the current values instead of keeping the first result.
 */
#include "core/localization/LocalizedText.h"
#include "data/backend/Records.h"
#include "data/body/Players.h"
#include "data/meta/Bank.h"
#include "data/meta/Progression.h"
#include "data/world/Users.h"
#include "engine/input/Feed.h"
#include "tests/TestMatch.h"

namespace Drovix {
namespace {

TEST(LocalizationFeature, LetsTextsNameTheLocalPlayer) {
    {
        TestMatch match({ETarget::Client});
        const Localization::LocalizedText text({.Term = "{[LOCAL_PLAYER_NAME]}/{[LOCAL_PLAYER_CURRENCY]}/"
                                                        "{[LOCAL_PLAYER_REPUTATION]}"});
        // Without a local user all three variables are empty, which leaves just the two slashes.
        match.RunTicks();
        EXPECT_EQ(text.Text(), "//");

        Contexts& client = match.Client();
        client.dB.SetUnique<Users::LocalUser>({}).Add<Backend::UserAPI::V1::User>({.Id = "ann", .DisplayName = "Ann"});
        // The local player is found through the user id: the entity with the UserRef "ann" is
        // marked as Player, and wallet and progression carry the same id.
        client.game.CreateEntity().Add<Users::UserRef>({"ann"});
        client.game.Find<Indices::UserRef>("ann").First()->Set<Players::Player>(true);
        // This amount is above the largest signed 64-bit number, about 9.2e18, so it fails if the
        // currency passes through a signed type on its way to the text.
        client.game.CreateEntity().Add<Bank::UserWallet>({"ann", 18'000'000'000'000'000'000u});
        // Progression of another user must not fill the reputation of ann, which therefore stays
        // empty.
        client.game.CreateEntity().Add<Progression::UserProgression>({"bob", 1});
        match.RunTicks();
        EXPECT_EQ(text.Text(), "Ann/18,000,000,000,000,000,000/");
        client.game.CreateEntity().Add<Progression::UserProgression>({"ann", -5});
        match.RunTicks();
        EXPECT_EQ(text.Text(), "Ann/18,000,000,000,000,000,000/-5");
    }
    // The match has ended with the block above, and its variables must be gone with it.
    EXPECT_TRUE(Localization::LocalizationManager::GlobalVariables().empty()) << "or the next match would read them";
}

TEST(LocalizationFeature, LetsTextsNameTheKeysOfThePlayersKeyboard) {
    TestMatch match({ETarget::Client});
    const Localization::LocalizedText text({.Term = "{[KEY_W]} {[KEY_M]}"});
    EXPECT_EQ(text.Text(), "W M");
    // This keyboard has no name for M, so the text falls back to "M", while W becomes "Z". No tick
    // is needed in between.
    const Replaced keyboard(Engine::Feed::UseKeyboard, std::function<std::string(Engine::EKey)>(),
                            [](Engine::EKey p_key) { return p_key == Engine::EKey::W ? "Z" : ""; });
    EXPECT_EQ(text.Text(), "Z M");
}

}
}
