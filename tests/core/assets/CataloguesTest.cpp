/*
 * Writes small content folders with known mistakes and compares the complete list of problems
 * found in them, in order. The first test loads the catalogues itself and checks only those; the
 * second runs CheckContent over a whole folder, with texts, layers and files that no catalogue
 * has. The last one runs the same check over the game's own content, where it must find nothing.
 */
#include "core/assets/Catalogues.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/assets/ContentCheck.h"
#include "core/base/ContentFolder.h"
#include "tests/core/assets/TestContent.h"

namespace Drovix::Assets {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

TEST(Catalogues, TellWhatIsMissingOrDouble) {
    const TestContent content({});
    const std::filesystem::path& folder = content.Folder;
    // Loading follows the order of this list and stops at the first catalogue it can't read, so
    // "c" is never reached although its file is fine.
    TestContent::Write(folder / CONTENT_CATALOGS_LIST, R"({"Catalogs": ["a", "b", "broken", "c"]})");
    TestContent::Write(folder / "a/catalog_a.json", R"({
        "Tree": {"Type": "Object", "File": "Tree.json"},
        "Bush": {"Type": "Objekt", "File": "Tree.json", "Dependencies": ["Leaf"]}})");
    TestContent::Write(folder / "a/Tree.json", "{}");
    TestContent::Write(folder / "b/catalog_b.json", R"({
        "Tree": {"Type": "Object", "File": "Oak.json"}, "Stone": {"Type": "Object", "File": "Stone.json"}})");
    TestContent::Write(folder / "broken/catalog_broken.json", R"({"Stone": {"Typ": "Object"}})");
    TestContent::Write(folder / "c/catalog_c.json", "{}");

    Catalogues catalogues;
    const auto [loaded, error] = ContentCatalogsInitializer::Load(folder, catalogues);
    EXPECT_EQ(loaded, 2u);  // the catalogues after the broken one are left out
    EXPECT_EQ(error, "Failed to add additional catalog data: " + (folder / "broken/catalog_broken.json").string() +
                         ": Stone.Typ: is unknown to CatalogueEntry");
    // The part in brackets doesn't matter for the search. Of the two entries named Tree, the one
    // from the first catalogue, "a", is kept, not Oak.json from "b".
    EXPECT_EQ(catalogues.Find("Tree[Leaf]")->File, (folder / "a/Tree.json").string());
    // Bush causes three of the five problems: its type, its dependency and its file, which Tree
    // has already.
    EXPECT_THAT(CheckCatalogues(catalogues),
                ElementsAre("\"Tree\" is in two catalogues", HasSubstr("nothing is of type \"Objekt\""),
                            HasSubstr("depends on \"Leaf\", which no catalogue has"),
                            HasSubstr("Stone.json): the file is missing"), HasSubstr("has the same file")));
}

TEST(Content, IsCheckedInDepth) {
    const TestContent content({{"Den", {"EntityTemplate", R"({
        "ClientViewPrefab": {"ViewRef": "Cave"}, "ServerViewPrefab": {"ViewRef": "Words"},
        "PoI": {"Name": {"Term": "Den.Name"}}})"}},
                               {"Words", {"Text", "any"}}});
    const std::filesystem::path& folder = content.Folder;
    TestContent::Write(folder / CONTENT_CATALOGS_LIST, R"({"Catalogs": ["test"]})");
    TestContent::Write(folder / "layers.json", "[]");
    // The table has Den.Title while Den asks for Den.Name, so the term must be reported as
    // missing.
    TestContent::Write(folder / "texts/words.csv", "Term,English\nDen.Title,Den\n");
    TestContent::Write(folder / "test/Forgotten.json", "{}");
    // The check leaves the names of the folder that it has checked.
    const Replaced names(ContentCatalogsInitializer::LoadNames, ContentFolder(), folder);
    EXPECT_THAT(
        CheckContent(folder),
        ElementsAre(HasSubstr("Den.json: ClientViewPrefab.ViewRef: no catalogue has \"Cave\""),
                    HasSubstr("ViewRef: \"Words\" is of type Text, must be EntityTemplate Object"),
                    HasSubstr("Den.json: PoI.Name: no table of texts has \"Den.Name\""),
                    "There is no configuration collection", HasSubstr("Forgotten.json: no catalogue has this file")));
}

TEST(Content, OfTheGameIsWhole) {
    PartsOfProgram();
    // ElementsAre without arguments matches only an empty list, so a failure prints the problems
    // that were found.
    EXPECT_THAT(CheckContent(ContentFolder()), ElementsAre());
}

}
}
