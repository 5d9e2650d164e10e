/*
 * Serves three canned answers over HTTP and checks that a wall's material shows the fetched
 * picture while the component is enabled and its former texture otherwise. Enabling the component
 * sends a request, so the answers are used up in order: two pictures, then a body that is no
 * picture.
 */
#include "presentation/account/OnlinePicture.h"

#include "engine/render/MeshRenderers.h"
#include "tests/TestOnline.h"
#include "tests/support/Patience.h"
#include "tests/support/TestServer.h"

namespace Drovix::DB {
namespace {

using namespace Engine;

std::string Png(int32_t p_width, int32_t p_height, Color32 p_color) {
    const std::vector<uint8_t> bytes = EncodePng(Pixels(p_width, p_height, p_color));
    return Answer("200 OK", {bytes.begin(), bytes.end()});
}

TEST(OnlinePicture, TakesThePlaceOfThePlaceholderWhileItIsEnabled) {
    constexpr Color32 RED{200, 0, 0, 255};
    TestServer bucket({Png(512, 300, RED), Png(256, 400, RED), Answer("200 OK", "no picture")});
    TestMatch match({ETarget::Client}, TestOnline::ConfigsWith<BackendConfigComponent>(
                                           [&](auto& p_config) { p_config.PicturesAddress = bucket.Address; }));
    Object& wall = Object::Create("Wall");
    Material& material = wall.Add<MeshRenderer>().OwnMaterial(1);
    const auto placeholder = std::make_shared<Texture>(Pixels(1, 1));
    material.SetTexture("_BaseMap", placeholder);
    const auto shown = [&] { return material.GetTexture("_BaseMap"); };
    // The server needs real time to answer and the match needs ticks to take the answer in, so a
    // step gives both.
    const auto wait = [&](const std::function<bool()>& p_isSo) {
        return StepUntil(p_isSo, [&] {
            match.RunTicks(1);
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        });
    };

    auto& poster = wall.Add<OnlinePicture>(OnlinePictureSettings{EFaction::Occult, "poster"});
    // The picture of 512 by 300 is expected as 256 by 256, while the one of 256 by 400 keeps its
    // size.
    for (const int32_t height : {256, 400}) {
        ASSERT_TRUE(wait([&] { return shown() != placeholder; })) << match.Errors();
        EXPECT_EQ(shown()->Size().X, 256);
        EXPECT_EQ(shown()->Size().Y, height);
        EXPECT_EQ(shown()->GetPixels()->At(100, 100), RED);
        poster.SetEnabled(false);
        EXPECT_EQ(shown(), placeholder);
        // In the second round this asks for the third answer, on which the checks after the loop
        // rely.
        poster.SetEnabled(true);
    }
    EXPECT_TRUE(wait([&] { return match.Log.Contains("poster.png 0: Error loading texture"); }));
    EXPECT_EQ(shown(), placeholder);
    EXPECT_THAT(bucket.Requests().at(0), testing::StartsWith("GET /marrowvale/occult/poster.png "));
}

}
}
