/*
 * Runs CheckServicesContent on the real content, which must give no problems, and then on copies
 * in which one services file at a time is replaced by a bad text. Each case names the file, its
 * new text and a part of the problem that must be told.
 */
#include "tools/inspect/ServicesContent.h"

#include <gtest/gtest.h>

#include "tests/core/assets/TestContent.h"

namespace Drovix::Inspect {
namespace {

TEST(ServicesContent, FitsTheGame) {
    TestMatch::ConfigsOfGame();
    EXPECT_EQ(CheckServicesContent("content"), std::vector<std::string>());
}

TEST(ServicesContent, NamesWhatIsBrokenOrLeadsNowhere) {
    const struct {
        const char *File, *Text, *Problem;
    } cases[] = {
        {"Cards", "[{", "Cards.json: [json.exception.parse_error"},
        {"Cards", R"([{"Id": "A", "Prize": 1}])", "Cards[0]: there is no field Prize"},
        {"Cards", R"([{"Id": "A", "Price": -1}])", "Cards[0].Price: expected a whole number"},
        {"Cards", R"([{"Id": "A"}, {"Id": "A"}])", "\"A\" is empty or there twice"},
        {"Cards", R"([{"Id": "Nothing", "Category": "Luck"}])", "the game has no template \"Nothing\""},
        {"Cards", R"([{"Id": "Player", "Category": "Fate"}])", "the game has no category \"Fate\""},
        {"Cards", R"([{"Id": "CardClover", "Category": "Luck", "Name": "Moon"}])",
         "write the term \"Cards/NAME/MOON\""},
        {"Cards", "[]", "no player gets the card \"CardClover\""},
        {"Boosters", R"([{"Id": "Player", "Slots": [[{"Rarity": "None"}]]}])", "no card has the rarity None"},
        {"Boosters", R"([{"Id": "Player"}])", "the game has no booster \"Player\""},
        {"AvatarItems", R"([{"Id": "Nothing"}])", "the game has no \"Avatar/DbItems/Nothing.asset\""},
        {"Shop", R"({"Boosters": ["Nothing"]})", "the services have no \"Nothing\""},
        {"Pass", R"([{"Xp": 5}])", "must have exactly one reward"},
        {"Bots", "[]", "PlayerBotConfig needs \"bot-fixers-01\""},
        {"Bots", "[]", "needs the bot of \"bot-occult-02-look\""},
        {"World", R"({"Hours": [{"Open": "24:00", "Close": "9:00"}]})", "is not from one HH:MM to another"},
        {"World", R"({"Factions": ["fixers"]})", "Factions are not those of FactionsConfig"},
    };
    // Everything but the services is linked, not copied, so the checks see the whole game while
    // the cases change only their own folder. The link targets must be absolute, because a
    // relative one would be looked up from the folder of the link.
    const Assets::TestContent content({});
    for (const auto& entry : std::filesystem::directory_iterator("content")) {
        if (entry.path().filename() != "services")
            create_symlink(absolute(entry.path()), content.Folder / entry.path().filename());
    }
    for (const auto& [file, text, problem] : cases) {
        // The bad file of the case before must go, or its problems would mix with the next ones.
        // Besides, copy fails on files that exist already.
        remove_all(content.Folder / "services");
        std::filesystem::copy("content/services", content.Folder / "services");
        content.Write(content.Folder / "services" / (std::string(file) + ".json"), text);
        std::string told;
        // One bad file can cause several problems, so the expected text is sought in all lines
        // together.
        for (const std::string& line : CheckServicesContent(content.Folder)) told += line + "\n";
        EXPECT_NE(told.find(problem), std::string::npos) << told;
    }
}

}
}
