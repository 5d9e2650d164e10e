/*
 * Tests AreEqual, which compares according to the type: with a tolerance for vectors and
 * quaternions, exactly for a float in an ordinary struct, by content for lists and optionals, and
 * by FieldsEquals where a type has it.
 */
#include "core/types/Equality.h"

#include <gtest/gtest.h>

#include "tests/core/types/Railway.h"

namespace Drovix {
namespace {

struct Pulse {
    int Beat = 0;
    // The whole tens count: 11 and 19 both give 1 and are equal, though their fields differ; 20
    // gives 2.
    bool FieldsEquals(const Pulse& p_other) const { return Beat / 10 == p_other.Beat / 10; }
};
FIELDS(Pulse, Beat)

TEST(AreEqual, ToleratesALittleInPlacesAndRotationsOnly) {
    EXPECT_TRUE(AreEqual(Vector3{1, 2, 3}, Vector3{1.000001f, 2, 3}));
    EXPECT_FALSE(AreEqual(Vector3{1, 2, 3}, Vector3{1.0001f, 2, 3}));
    EXPECT_TRUE(AreEqual(Quaternion{0, 0, 0, 1}, Quaternion{0.0005f, 0, 0, 1}));
    // Both describe the same rotation, but opposite signs still count as different.
    EXPECT_FALSE(AreEqual(Quaternion{0, 0, 0, 1}, Quaternion{0, 0, 0, -1}));
    // 1.0000001f is the float next to 1, so a plain field gets no tolerance at all.
    EXPECT_FALSE(AreEqual(Railway::Wheel{1, 0}, Railway::Wheel{1.0000001f, 0}));
}

TEST(AreEqual, ComparesTheContentsOfListsAndOptionals) {
    Railway::Train train = Railway::FullTrain();
    train.OnWhistle = [] {};
    EXPECT_FALSE(AreEqual(train, train)) << "a callback can't be compared";
    EXPECT_TRUE(AreEqual(train.Wheels, Railway::FullTrain().Wheels));
    EXPECT_TRUE(AreEqual(train.Pictures, Railway::FullTrain().Pictures));
    EXPECT_FALSE(AreEqual(train.Wheels, std::vector(1, train.Wheels[0])));
    EXPECT_FALSE(AreEqual(train.Drive, std::optional<Railway::Engine>()));
    EXPECT_FALSE(AreEqual(train.Drive, std::optional(Railway::Engine{"diesel", 8})));
    EXPECT_TRUE(AreEqual(train.Smoke, Railway::FullTrain().Smoke));
}

TEST(AreEqual, AsksTheTypeThatHasItsOwnIdea) {
    EXPECT_TRUE(AreEqual(Pulse{11}, Pulse{19}));
    EXPECT_FALSE(AreEqual(std::optional(Pulse{11}), std::optional(Pulse{20})));
}

}
}
