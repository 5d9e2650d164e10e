/*
 * Checks the geometry helpers with figures that can be worked out by hand: tolerances,
 * percentiles, distances, turned boxes, the projection to the screen and crossing lines. The
 * functions depend only on their arguments, and angles are in degrees. Results along a segment are
 * fractions of its length, with NO_HIT where nothing is met.
 */
#include "core/math/Geometry.h"

#include <gtest/gtest.h>

#include <stdexcept>

#include "core/math/Vectors.h"

namespace Drovix {
namespace {

TEST(MathExtension, ThresholdsAreStrict) {
    EXPECT_FALSE(MathExtension::Approximately(1, 1.001f));
    EXPECT_TRUE(Vector2Util::Approximately({}, {0.0009f, 0}));
    EXPECT_FALSE(Vector2Util::Approximately({}, {0.0011f, 0}));
    // Here a difference as large as the threshold still counts as equal, and each axis is compared
    // by itself: the whole difference is about 0.17 long.
    EXPECT_TRUE(VectorExtension::Equals({}, {0.1f, -0.1f, 0.1f}, 0.1f));
    EXPECT_FALSE(VectorExtension::Equals({}, {0.1f, -0.1f, 0.1f}, 0.09f));
}

TEST(MathExtension, APercentileIsOneOfTheValues) {
    const float values[] = {5, 1, 4, 2, 3};
    EXPECT_EQ(MathExtension::GetPercentile(values, 0.5f), 3);
    // The position is cut to a whole index, not interpolated: 0.99 * 4 is 3.96, so index 3 of the
    // sorted values, which is 4. Only a share of 1 reaches the largest.
    EXPECT_EQ(MathExtension::GetPercentile(values, 0.99f), 4);
    EXPECT_EQ(MathExtension::GetPercentile(values, 1), 5);
    EXPECT_THROW(MathExtension::GetPercentile(values, 1.5f), std::out_of_range);
    // Without values there is nothing to return, so this throws just as a share above 1 does.
    EXPECT_THROW(MathExtension::GetPercentile({}, 0.5f), std::out_of_range);
}

TEST(MathExtension, MeasuresTheDistanceToARectangle) {
    // Position and size, so it reaches from 1 to 3 on both axes.
    const Rect rect{1, 1, 2, 2};
    EXPECT_FLOAT_EQ(MathExtension::DistancePointToRectangle({0, 0}, rect), 1.4142135f);
    EXPECT_EQ(MathExtension::DistancePointToRectangle({2, 0}, rect), 1);
    EXPECT_EQ(MathExtension::DistancePointToRectangle({2, 2}, rect), 0);
    EXPECT_EQ(MathExtension::DistancePointToRectangle({5, 3}, rect), 2);
}

TEST(MathExtension, ABoxTurnsWithItsRotation) {
    const Quaternion quarter = Quaternion::FromAxisAngle(UP, 90);
    const auto isInside = [](Quaternion p_rotation, Vector3 p_point) {
        // The size is the full length of each side: unturned, the box reaches 1 from its centre
        // along x and 3 along z.
        return MathExtension::PointInBox({10, 0, 0}, p_rotation, {2, 2, 6}, p_point);
    };
    EXPECT_TRUE(isInside(Quaternion::IDENTITY, {10.99f, 0, 0}));
    // The face itself is already outside.
    EXPECT_FALSE(isInside(Quaternion::IDENTITY, {11, 0, 0}));
    // The quarter turn lays the long side along x, so the box now ends at 13. Along z it reaches
    // only 1, and the next point falls outside.
    EXPECT_TRUE(isInside(quarter, {12.9f, 0, 0}));
    EXPECT_FALSE(isInside(quarter, {10, 0, 2}));
}

TEST(MathExtension, SeesBoxesOnTheScreen) {
    // At 10 metres a view of 90 degrees is 20 metres high: 30 pixels a metre.
    const CameraView camera{{0, 0, -10}, Quaternion::IDENTITY, 90, {0, 0, 800, 600}};
    // A centre and half sizes. The centre lies at 400 + 30 and 300 + 60 pixels, and 30 pixels go
    // to each side, so the rectangle starts at 400, 330 and is 60 wide.
    const Rect flat = MathExtension::ObjectToScreenRect(camera, {{1, 2, 0}, {1, 1, 0}});
    EXPECT_FLOAT_EQ(flat.X, 400);
    EXPECT_FLOAT_EQ(flat.Y, 330);
    EXPECT_FLOAT_EQ(flat.Width, 60);
    EXPECT_FLOAT_EQ(flat.Height, 60);
    // 100 metres to the side is far out of view, which gives an empty rectangle.
    EXPECT_EQ(MathExtension::ObjectToScreenRect(camera, {{100, 0, 0}, {1, 1, 1}}), Rect());
    // A negative Z marks a point behind the camera.
    EXPECT_LT(camera.WorldToScreenPoint({0, 0, -20}).Z, 0);

    const CameraView turned{{}, Quaternion::FromAxisAngle(UP, 90), 90, {0, 0, 800, 600}};
    // Turned by 90 degrees the camera looks along x, and z = -1 lies one metre to its right: 400 +
    // 30 pixels.
    EXPECT_NEAR(turned.WorldToScreenPoint({10, 0, -1}).X, 430, 0.01f);
}

TEST(Raycast2DLineRect, FindsWhereASegmentEntersAndLeaves) {
    constexpr float NONE = Raycast2DLineRect::NO_HIT;
    struct Case {
        Vector2 Begin, End;
        float Entry, Exit;
    };
    // The rectangle is the unit square. The first segment is 3 long and meets it after 1 and after
    // 2, hence 1/3 and 2/3. A begin inside gives an entry of 0, an end inside an exit of 1, and a
    // mere touch gives the same value twice.
    const Case cases[] = {
        {{-1, 0.5f}, {2, 0.5f}, 1 / 3.0f, 2 / 3.0f},  // across
        {{-1, 2}, {2, 2}, NONE, NONE},                // above
        {{0.5f, 0.5f}, {0.5f, 2}, 0, 1 / 3.0f},       // from inside
        {{0.5f, -1}, {0.5f, 0.5f}, 2 / 3.0f, 1},      // to inside
        {{-1, 2}, {2, -1}, 1 / 3.0f, 2 / 3.0f},       // through two corners
        {{-1, 1}, {1, 3}, NONE, NONE},                // past a corner
        {{2, 2}, {-1, 0.5f}, 2 / 3.0f, 2 / 3.0f},     // touches the upper left corner only
    };
    for (const Case& row : cases) {
        const auto result = Raycast2DLineRect::RaycastLineRect(row.Begin, row.End, {0, 0, 1, 1});
        EXPECT_FLOAT_EQ(result.t_entry, row.Entry) << row.Begin.X << "," << row.Begin.Y;
        EXPECT_FLOAT_EQ(result.t_exit, row.Exit) << row.Begin.X << "," << row.Begin.Y;
    }
}

TEST(Vector2Util, TurnsCounterClockwise) {
    const Vector2 turned = Vector2Util::RotateAround({2, 1}, {1, 1}, 90);
    EXPECT_NEAR(turned.X, 1, 1e-6f);
    EXPECT_NEAR(turned.Y, 2, 1e-6f);
}

TEST(Raycast2DLineRect, FindsWhereTwoSegmentsCross) {
    using namespace Raycast2DLineRect;
    // Each line is a begin and a direction, not two ends: a quarter of {4, 4} leads to {1, 1},
    // where the second arrives halfway.
    EXPECT_EQ(RayToRay({0, 0}, {4, 4}, {0, 2}, {2, -2}), 0.25f);
    EXPECT_EQ(RayToHoriz({1, 0}, {0, 4}, 0, 3, 2), 0.75f);
    EXPECT_EQ(RayToVert({0, 5}, {4, 0}, 2, 0, 3), NO_HIT) << "passes above it";
    // The ray runs right along the segment, and that still counts as no hit.
    EXPECT_EQ(RayToHoriz({0, 3}, {4, 0}, 0, 3, 2), NO_HIT) << "parallel";
}

}
}
