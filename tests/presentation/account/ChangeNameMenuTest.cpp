#include "backend/users/UserDBUtil.h"
#include "data/cinematics/Cinematics.h"
#include "data/ui/Menus.h"
#include "data/world/Episodes.h"
#include "data/world/Moderation.h"
#include "engine/ui/controls/TextField.h"
#include "presentation/account/TypedNames.h"
#include "tests/TestEpisode.h"
#include "tests/backend/TestUser.h"
#include "tests/presentation/body/TestDesk.h"

namespace Drovix::Players::UI {
namespace {

using ChangeNameMenuTest = TestDesk;

TEST(TypedNames, GreekOnesEndWithTheRightSigma) {
    for (const char* typed : {"Νίκος", "ΝΊΚΟΣ"}) EXPECT_EQ(Users::UI::NormalizedName(typed), "Νίκος");
}

TEST_F(ChangeNameMenuTest, AForcedRenameChecksTheNameAndClosesWhenTheRecordHasIt) {
    for (int i = 0; i < 2; ++i) CreateInput<Inputs::OpenChangeNameMenu>(Client);
    Match.RunTicks(15);
    Tap("Understood");
    auto& field = Engine::PartOf<Engine::TextField>(*Engine::FindTouchable("NameField")->Element, ".");
    const std::pair<const char*, const char*> CASES[] = {{"  ", "Please enter a name"},
                                                         {"Al", "A name has 3 to 16 characters"},
                                                         {"PLAYER", "That name is not allowed"},
                                                         {" jOHN dOÉ", "johndoé"}};
    for (const auto& [typed, shown] : CASES) {
        field.SetText(typed);
        Tap("Confirm");
        EXPECT_TRUE(Shows(shown)) << typed;
    }
    GameEntity& player = *LocalPlayerOf(Client.game);
    player.Replace<Users::RefusedName>({.DisplayName = "johndoé", .IsTaken = true});
    Match.RunTicks(2);
    const char* taken = "Another player has this name. Choose another one.";
    EXPECT_TRUE(Shows(taken));
    field.SetText("another");
    EXPECT_FALSE(Shows(taken)) << "it says nothing about the name that the player types";
    field.SetText("johndoé");
    player.TryRemove<Users::RefusedName>();
    Tap("Confirm");
    EXPECT_TRUE(Client.uI.HasUnique<ChangeNameMenu>());
    // A moderator may ask at any time, also during a cinematic that knows nothing of this menu.
    player.Add<Cinematics::CinematicRef>({});
    auto user = TestUser(NameOf(0));
    user.DisplayName = "johndoé";
    DB::Upsert(Client.dB, user);
    Match.RunTicks(5);
    EXPECT_FALSE(Client.uI.Is<Drovix::UI::CurrentMenu>());
}

TEST_F(ChangeNameMenuTest, AForcedRenameWaitsUntilTheResultsAreClosed) {
    StartEpisode(Match);
    auto nameless = TestUser(NameOf(0));
    nameless.DisplayName.clear();
    DB::Upsert(Match.Server().dB, nameless);
    OnServer().Set<Moderation::NameChangeRequired>(true);
    OnServer().Add<Episodes::EpisodeGameOver>({});
    Match.RunTicks(15);
    EXPECT_TRUE(LocalPlayerOf(Client.game)->Has<Moderation::NameChangeRequired>());
    EXPECT_FALSE(Client.uI.HasUnique<ChangeNameMenu>());
    Match.Server().game.DestroyUnique<Episodes::EpisodeUserList>();
    Match.RunTicks(15);
    EXPECT_TRUE(Client.uI.HasUnique<ChangeNameMenu>());
}

}
}
