/*
 * Feeds broken models, landscapes and pictures to ReadAsset and expects a ContentError that names
 * both the file and the place of the fault. Each row of the table holds the asset's type, its
 * text, the part to ask for and a piece of the expected message. A further kind of error needs
 * just one more row.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/assets/AssetContent.h"
#include "engine/render/RenderMesh.h"
#include "tests/core/assets/TestContent.h"

namespace Drovix::Assets {
namespace {

TEST(ArtAssets, ABrokenFileIsNamedWithThePlaceInIt) {
    // Left open after the comma, so that a case can append one more field and the closing brace.
    constexpr const char* LAND = R"({"Areas": [{"Width": 9, "Height": 9}], )";
    // The nested rings show the limit on size: 200 times 200 makes 40000 parts, more than 20000.
    const struct {
        const char* Type;
        std::string Text;
        const char *Part, *Problem;
    } cases[] = {
        {"Model", R"({"Parts": [{"Shape": "Cube"}]})", "", "Parts[0].Shape"},
        {"Model", R"({"Parts": [{"Shape": "Box"}, {"Parts": [{"Shape": "Box", "Color": "mauve"}]}]})", "",
         "Parts[1]: Parts[0]: \"mauve\" is no colour"},
        {"Model", R"({"Parts": [{"Use": "Broken"}]})", "", "does the model use itself?"},
        {"Model", R"({"Parts": [{"Use": "Nothing"}]})", "", "Parts[0]: no catalogue has \"Nothing\""},
        {"Model", R"({"Parts": [{"Ring": 200, "Parts": [{"Ring": 200}]}]})", "", "more than 20000 parts"},
        {"Model", R"({"Parts": [{"Shape": "Lathe"}]})", "", "Parts[0]: Profile"},
        {"Model", R"({"Bones": [{"Name": "a"}], "Parts": [{"Shape": "Box", "Bone": "b"}]})", "", "no bone \"b\""},
        {"Landscape", LAND + std::string(R"("Props": [{"Model": "Nothing", "At": [[1, 1]]}]})"), "",
         "Props[0]: no catalogue has \"Nothing\""},
        {"Landscape", LAND + std::string(R"("Facet": 3})"), "1,0", "has no such tile"},
        {"Landscape", LAND + std::string(R"("Facet": 3})"), "0,0 soft", "has no part \"0,0 soft\""},
        {"Picture", "<svg xmlns='http://www.w3.org/2000/svg'><g></svg>", "", "line 1"},
        {"Picture", "GIF89a", "", "neither PNG nor JPEG"},
    };
    for (const auto& [type, text, part, problem] : cases) {
        // The key has to be "Broken", as the expected file name and the model that uses itself
        // both rely on it.
        const TestContent content({{"Broken", {type, text}}, {"ArtPalette", {"ArtPalette", "{}"}}});
        const auto read = [&] { ReadAsset(*AllCatalogues().Find("Broken"), AllCatalogues(), part); };
        EXPECT_THAT(read, testing::ThrowsMessage<ContentError>(
                              testing::AllOf(testing::HasSubstr("Broken.json: "), testing::HasSubstr(problem))));
    }
}

}
}
