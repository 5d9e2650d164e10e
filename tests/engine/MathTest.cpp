/*
 * Fixes the conventions of rotations and matrices: which way a positive angle turns, in which
 * order angles and products apply, and how angles are read back. Most checks rotate a known axis
 * and compare the result within a tolerance. Borderline cases such as looking straight up or down,
 * zero directions and a scale of zero have checks of their own.
 */
#include "engine/Math.h"

#include <gtest/gtest.h>

#include <ostream>

#include "engine/Matrix.h"

namespace Drovix {

// Lies outside the unnamed namespace, next to the vector type, where the test library finds it by
// argument lookup. Failure messages then show coordinates.
void PrintTo(const Vector3& p_vector, std::ostream* p_stream) {
    *p_stream << "(" << p_vector.X << ", " << p_vector.Y << ", " << p_vector.Z << ")";
}

namespace {

// Compares by distance, so the tolerance covers all three coordinates together.
testing::AssertionResult AreNear(Vector3 p_left, Vector3 p_right, float p_tolerance = 1e-5f) {
    if (Distance(p_left, p_right) <= p_tolerance) return testing::AssertionSuccess();
    return testing::AssertionFailure() << testing::PrintToString(p_left) << " is not "
                                       << testing::PrintToString(p_right);
}

TEST(Quaternion, TurnsAroundTheAxesOfALeftHandedWorld) {
    EXPECT_TRUE(AreNear(Quaternion::FromEuler({0, 90, 0}) * FORWARD, RIGHT));
    EXPECT_TRUE(AreNear(Quaternion::FromEuler({90, 0, 0}) * FORWARD, -UP));
    EXPECT_TRUE(AreNear(Quaternion::FromEuler({0, 0, 90}) * RIGHT, UP));
    // The axis has length 3 here; its length must not affect the angle.
    EXPECT_TRUE(AreNear(Quaternion::FromAxisAngle(UP * 3, 90) * FORWARD, RIGHT));
    // First around z, then x, then y.
    EXPECT_TRUE(AreNear(Quaternion::FromEuler({90, 90, 90}) * RIGHT, RIGHT));
    // Around z, up becomes left; x leaves that alone; around y, left becomes forward.
    EXPECT_TRUE(AreNear(Quaternion::FromEuler({90, 90, 90}) * UP, FORWARD));
    // The right factor applies first: x turns forward to down, which y leaves alone. The other way
    // round, the result would be right.
    EXPECT_TRUE(AreNear((Quaternion::FromEuler({0, 90, 0}) * Quaternion::FromEuler({90, 0, 0})) * FORWARD, -UP));
}

TEST(Quaternion, GivesItsEulerAnglesBack) {
    const auto check = [](Quaternion p_rotation, float p_x) {
        const Vector3 angles = p_rotation.EulerRadians();
        // Compares rotations rather than angles, since several sets of angles can describe the
        // same one. The absolute value is needed because a quaternion and its negative are the
        // same rotation.
        ASSERT_GT(std::abs(Dot(Quaternion::FromEulerRadians(angles), p_rotation)), 0.999999f) << p_x;
        for (const float angle : {angles.X, angles.Y, angles.Z}) ASSERT_LE(std::abs(angle), PI + 1e-5f);
        // Only x has to come back as it was given, with a wider margin at exactly 90 degrees up or
        // down.
        ASSERT_NEAR(angles.X * RADIANS_TO_DEGREES, p_x, std::abs(p_x) < 90 ? 0.001f : 0.02f);
    };
    // Steps of 7.5 and 22.5 are exact in binary, so the loop really reaches 0 and 90.
    for (float x = -90; x <= 90; x += 7.5f)
        for (float y = -180; y < 180; y += 22.5f)
            for (float z = -180; z < 180; z += 22.5f) {
                const Quaternion rotation = Quaternion::FromEuler({x, y, z});
                check(rotation, x);
                // The negated quaternion is the same rotation and must give the same x.
                check({-rotation.X, -rotation.Y, -rotation.Z, -rotation.W}, x);
            }
}

TEST(Quaternion, HasEulerAnglesFrom0To360) {
    EXPECT_TRUE(AreNear(Quaternion::FromEuler({-10, -20, -30}).EulerAngles(), {350, 340, 330}, 0.001f));
    EXPECT_TRUE(AreNear(Quaternion::FromEuler({10, 200, 359.999f}).EulerAngles(), {10, 200, -0.001f}, 0.001f))
        << "an angle just below 0 stays there";
    EXPECT_TRUE(AreNear(Quaternion::FromEuler({89.9f, 30, 0}).EulerAngles(), {89.9f, 30, 0}, 0.01f));
    // At x = 90, y and z turn around the same line in opposite ways, so 30 and 10 come back as y =
    // 30 - 10 = 20 and z = 0.
    EXPECT_TRUE(AreNear(Quaternion::FromEuler({90, 30, 10}).EulerAngles(), {90, 20, 0}, 0.01f))
        << "looking down, all of it counts as y";
}

TEST(Quaternion, LooksInADirection) {
    EXPECT_TRUE(AreNear(Quaternion::LookRotation(RIGHT).EulerAngles(), {0, 90, 0}, 0.001f));
    EXPECT_TRUE(AreNear(Quaternion::LookRotation(-FORWARD) * RIGHT, -RIGHT));
    // A zero vector has no direction, and the answer is no rotation at all.
    EXPECT_EQ(Quaternion::LookRotation({}), Quaternion::IDENTITY);
    for (const Vector3 forward : {Vector3{1, 2, 3}, {-1, 0.5f, -2}, {0, 0, -4}, {0.001f, -5, 0}, UP, -UP}) {
        const Quaternion rotation = Quaternion::LookRotation(forward);
        EXPECT_TRUE(AreNear(rotation * FORWARD, forward.Normalized()));
        // Steeper directions, up and down among them, are checked for their direction only, not
        // for being level.
        if (std::abs(forward.Normalized().Y) < 0.9f) {
            EXPECT_NEAR((rotation * RIGHT).Y, 0, 1e-5f) << "level";
            EXPECT_GT((rotation * UP).Y, 0);
        }
    }
    // All of these are at right angles to forward, so the rotation can meet them exactly.
    for (const Vector3 up : {RIGHT, -UP, -RIGHT}) EXPECT_TRUE(AreNear(Quaternion::LookRotation(FORWARD, up) * UP, up));
}

TEST(Quaternion, OfAnyLengthButZeroCanBeNormalized) {
    // The square of this length is only 1e-14, which must not be mistaken for zero.
    EXPECT_EQ((Quaternion{0, 1e-7f, 0, 0}.Normalized()), (Quaternion{0, 1, 0, 0}));
    EXPECT_EQ(Quaternion().Normalized(), Quaternion::IDENTITY);
}

TEST(Matrix, LeadsIntoTheFrameOutsideAndBack) {
    const Matrix parent = Matrix::From({10, 0, 0}, Quaternion::FromEuler({0, 90, 0}));
    EXPECT_TRUE(AreNear(parent.Point({0, 1, 0}), {10, 1, 0}));
    // The point is turned first, from right to backward, which gives z = -1, and then moved by 10
    // along x.
    EXPECT_TRUE(AreNear(parent.Point({1, 0, 0}), {10, 0, -1}));

    const Quaternion turn = Quaternion::FromEuler({30, 40, 50});
    // Uneven scales and a negative one, which mirrors; the inverse must undo these too.
    const Matrix scaled = parent * Matrix::From({1, 2, 3}, turn, {2, 3, -4});
    EXPECT_TRUE(AreNear(scaled.Inverse().Point(scaled.Point({5, 6, 7})), {5, 6, 7}, 1e-4f));
    // The scale must not show in the rotation read back, which is the parent's times the child's.
    // This case uses positive scales.
    EXPECT_GT(std::abs(Dot((parent * Matrix::From({}, turn, {2, 3, 4})).Rotation(), parent.Rotation() * turn)),
              0.99999f);
    // A scale of 0 in y flattens space and can't be undone; the inverse then sends the point to
    // the origin.
    EXPECT_EQ(Matrix::From({1, 2, 3}, turn, {1, 0, 1}).Inverse().Point({4, 5, 6}), Vector3());
}

}
}
