/*
 * Writes a tiny content folder in which the template Shown leads to the view Screen, and that to a
 * Button on the key S, then expects CheckHudKeys to name the button. The real content must give no
 * problems.
 */
#include "tools/inspect/HudKeys.h"

#include <gtest/gtest.h>

#include "core/base/ContentFolder.h"
#include "tests/core/assets/TestContent.h"

namespace Drovix::Inspect {
namespace {

TEST(HudKeys, ListsButtonsOnKeysForWalkingUnlessTheyAreInAMenu) {
    const char* button = R"({"Children": [{"Name": "Wave", "Components": {"KeyBinding": {"Key": "S"}}}]})";
    const auto element = [](const char* p_group) {
        return std::string(R"({"UIElement": {"UIGroup": ")") + p_group +
               R"("}, "ClientViewPrefab": {"ViewRef": "Screen"}})";
    };
    const Assets::TestContent content({
        {"Button", {"Object", button}},
        {"Screen", {"Object", R"({"Children": [{"Template": "Button"}]})", {"Button"}}},
        {"Shown", {"EntityTemplate", element("Hud")}},
    });
    content.Write(content.Folder / CONTENT_CATALOGS_LIST, R"({"Catalogs": ["test"]})");
    const std::vector<std::string> problems = CheckHudKeys(content.Folder);
    ASSERT_EQ(problems.size(), 1u);
    EXPECT_TRUE(problems[0].ends_with("Button.json: Wave: the key S walks, so the button needs another one"))
        << problems[0];

    // Only the group of the element changes here, while the button and its key stay. This shows
    // that the group alone decides whether a walking key is allowed.
    content.Write(content.Folder / "test" / "Shown.json", element("Menus"));
    EXPECT_EQ(CheckHudKeys(content.Folder), std::vector<std::string>());
    EXPECT_EQ(CheckHudKeys("content"), std::vector<std::string>());
}

}
}
