/*
 * Builds content folders with one mistake for each rule and looks for the matching message in what
 * CheckContent returns. The tests search the list instead of comparing all of it, because such
 * small folders lack other things that the check reports as well. Where a rule could complain too
 * much, a correct neighbour is checked to stay out of the list.
 */
#include "core/assets/ContentCheck.h"

#include <gmock/gmock.h>

#include "core/base/ContentFolder.h"
#include "tests/core/assets/TestContent.h"

namespace Drovix::Assets {
namespace {

TEST(ContentCheck, FindsWhatWouldKeepTheGameFromStarting) {
    const TestContent content({
        {"Hen", {"Object", "{}", {"Egg"}}},
        {"Egg", {"Object", "{}", {"Hen"}}},
        {"Dusk", {"ColorPalette", "{}"}},
        {"ConfigCollection.asset", {"ConfigCollection", R"({"Configs": ["Dusk"]})"}},
        {"Tile", {"EntityTemplate", R"({"ClientViewScene": {"SceneRef": "Hen"}})"}},
        {"Shell", {"EntityTemplate", "{}"}},
        {"Menu", {"EntityTemplate", R"({"UIElement": {}})"}},
        {"Glass", {"Material", R"({"Shader": "Unlit"})"}},
        {"Stone", {"Material", R"({"Shader": "Own"})"}},
    });
    // Only catalogues named in this list are read, so without it the mistakes above would go
    // unnoticed.
    TestContent::Write(content.Folder / CONTENT_CATALOGS_LIST, R"({"Catalogs": ["test"]})");
    TestContent::Write(content.Folder / "layers.json", ToJson(std::vector<std::string>(33, "Layer")));
    // Stone asks for this shader and Glass for Unlit, which isn't written. So only Glass may be
    // reported, and an empty file is enough for Stone.
    TestContent::Write(content.Folder / "shaders/Own.glsl", "");
    const std::vector<std::string> problems = CheckContent(content.Folder);
    EXPECT_THAT(problems, testing::Not(testing::Contains(testing::HasSubstr("Own.glsl"))));
    for (const char* problem : {"Hen.json): depends on itself", "\"Dusk\" is no configuration", "has 33 layers",
                                "\"Hen\" is of type Object, must be Scene", "NetworkConfigComponent has no config",
                                "Shell.json: EntityTemplate: has no component", "Menu.json: UIElement: has no Client",
                                "Glass.json: MaterialSettings.Shader: there is no shaders/Unlit.glsl"})
        EXPECT_THAT(problems, testing::Contains(testing::HasSubstr(problem)));
}

TEST(ContentCheck, FindsTextsWithoutATranslation) {
    const TestContent content({});
    // The comma at the end leaves the French column empty, while English is filled in.
    TestContent::Write(content.Folder / "texts/egg.csv", "Term,English,French\nEgg,Egg,\n");
    EXPECT_THAT(CheckContent(content.Folder), testing::Contains(testing::EndsWith("\"Egg\" has no text in French")));
}

TEST(ContentCheck, FindsNamesOfPartsThatNoObjectHas) {
    const char* gate = R"({"Children": [{"Name": "Bolt"}]})";
    // Bolt is a part that RedGate gets from its template Gate, so a search through RedGate's own
    // text alone wouldn't find it. Blot exists nowhere and must be reported, with the object that
    // holds the animation, Handle, named in the message.
    const char* broken = R"({"Template": "Gate", "Children": [{"Name": "Handle", "Components": {
        "AnimationSequence": {"Steps": [{"Target": "Bolt"}, {"Target": "Blot"}]}}}]})";
    const TestContent content({{"Gate", {"Object", gate}}, {"RedGate", {"Object", broken, {"Gate"}}}});
    TestContent::Write(content.Folder / CONTENT_CATALOGS_LIST, R"({"Catalogs": ["test"]})");
    const std::vector<std::string> problems = CheckContent(content.Folder);
    EXPECT_THAT(problems,
                testing::Contains(testing::EndsWith("RedGate.json: Handle: AnimationSequence.Steps.Target: no "
                                                    "object is named \"Blot\"")));
    // Guards against the opposite mistake, a complaint about a name that comes from the template.
    EXPECT_THAT(problems, testing::Not(testing::Contains(testing::HasSubstr("\"Bolt\""))));
}

}
}
