/*
 * Builds images with different settings and checks the geometry that they produce, the warning for
 * too many tiles and which touches they catch. ImageOf makes a fresh object for each case, and
 * Drawn reduces its mesh to a number of quads, an area and a moment, so that a case needs no list
 * of vertices.
 */
#include "engine/ui/Image.h"

#include "tests/engine/TestScene.h"

namespace Drovix::Engine {
namespace {

class ImageTest : public TestScene {
public:
    /// An image of 100 by 100 around its pivot. Its sprite has 10 by 10 pixels, and the left half of it is transparent.
    Image& ImageOf(const ImageSettings& p_settings) {
        Object& object = Object::Create("Image");
        object.Add<RectTransform>().SetSizeDelta({100, 100});
        Pixels pixels(10, 10);
        pixels.Paste(Pixels(5, 10, {}), 5, 0);
        Image& image = object.Add<Image>();
        image.Set(p_settings);
        image.SetOverrideSprite(std::make_shared<Sprite>(
            std::make_shared<SpritePicture>(Vector2{10, 10}, false, [pixels](int32_t, int32_t) { return pixels; })));
        return image;
    }
};

struct Drawn {
    explicit Drawn(Image& p_image) {
        const auto& vertices = p_image.Mesh({{-50, -50, 100, 100}}).Vertices;
        Quads = vertices.size() / 4;
        // Four vertices in a row form a quad, which is split into the triangles 0-1-2 and 0-2-3. A
        // triangle stored as a quad with a doubled corner still gives the right area, as its
        // second half adds zero.
        for (size_t first = 0; first < vertices.size(); first += 4)
            for (size_t i = first + 1; i < first + 3; ++i) {
                const Vector3 a = vertices[first].Position, b = vertices[i].Position, c = vertices[i + 1].Position;
                const float area = Cross(b - a, c - a).Length() / 2;
                Area += area;
                // The centre of each triangle weighted by its area. The sum is compared with
                // Middle times Area instead of being divided, so a mesh without any quad needs no
                // special case.
                Moment += (a + b + c) / 3 * area;
            }
    }
    size_t Quads = 0;
    float Area = 0;
    Vector3 Moment;
};

TEST_F(ImageTest, EachModeCoversWhatItShould) {
    using enum EImageType;
    using enum EFillMethod;
    struct Case {
        ImageSettings Settings;
        size_t Quads;
        float Area;
        Vector2 Middle;
    };
    // The rectangle reaches from -50 to 50. With 0.25 pixels per unit, a tile of 10 pixels is 40
    // units wide, so 2.5 tiles fit along a side and 3 by 3 quads are needed. A horizontal fill of
    // 0.2 from the right covers X from 30 to 50, which gives an area of 2000 around 40.
    const Case cases[] = {
        {{}, 1, 10000, {}},
        {{.UseSpriteMesh = true}, 3, 5000, {25, 0}},
        {{.Type = Sliced, .SpriteBorder = {2, 2, 2, 2}, .FillCenter = false}, 8, 10000 - 96 * 96, {}},
        {{.Type = Tiled, .PixelsPerUnit = 0.25f}, 9, 10000, {}},
        {{.Type = Filled, .FillMethod = Horizontal, .FillAmount = 0.2f, .FillOrigin = 1}, 1, 2000, {40, 0}},
        {{.Type = Filled, .FillMethod = Vertical, .FillAmount = 0.5f}, 1, 5000, {0, -25}},
        {{.Type = Filled, .FillMethod = Radial90, .FillAmount = 0.5f}, 1, 5000, {-50 / 3.f, 50 / 3.f}},
        {{.Type = Filled, .FillMethod = Radial180, .FillAmount = 0.5f, .FillClockwise = false}, 1, 5000, {25, 0}},
        {{.Type = Filled, .FillAmount = 0.25f, .FillOrigin = 2}, 1, 2500, {25, 25}},
        {{.Type = Filled}, 4, 10000, {}},
        {{.Type = Filled, .FillAmount = 0.0009f}, 0, 0, {}}};
    for (const Case& one : cases) {
        SCOPED_TRACE(&one - cases);
        const Drawn drawn(ImageOf(one.Settings));
        EXPECT_EQ(drawn.Quads, one.Quads);
        EXPECT_NEAR(drawn.Area, one.Area, 0.5);
        EXPECT_NEAR(drawn.Moment.X, one.Middle.X * one.Area, 20);
        EXPECT_NEAR(drawn.Moment.Y, one.Middle.Y * one.Area, 20);
    }
}

TEST_F(ImageTest, TooManyTilesBecomeLargerOnes) {
    // A tile would be 0.01 units wide here, which makes 10,000 along each side and 100 million
    // quads in all.
    EXPECT_LT(Drawn(ImageOf({.Type = EImageType::Tiled, .PixelsPerUnit = 1000})).Quads, 17000u);
    EXPECT_TRUE(Log.Contains("Too many sprite tiles on Image \"Image\""));
}

TEST_F(ImageTest, AFingerGoesThroughWhatIsTooTransparent) {
    const Image& image = ImageOf({.Touchable = true, .AlphaHitThreshold = 0.5f});
    EXPECT_FALSE(image.Catches({-20, 0}));
    EXPECT_TRUE(image.Catches({20, 0}));
}

}
}
