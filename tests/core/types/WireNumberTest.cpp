/*
 * Checks how builds are compared by a 64-bit number: a step of 1 << 32, one member, makes a build
 * older or newer, while a difference in the lowest bit alone gives Other.
 */
#include "core/types/WireNumber.h"

#include <gtest/gtest.h>

#include "app/Types.h"

namespace Drovix {
namespace {

TEST(WireNumber, TellsWhichBuildIsOlder) {
    TypesOfProgram();
    constexpr uint64_t ONE_MEMBER = 1ull << 32;
    const uint64_t own = WireNumber();
    EXPECT_GT(own, 500 * ONE_MEMBER);
    EXPECT_EQ(AgeOf(own), EWireAge::Same);
    EXPECT_EQ(AgeOf(own - ONE_MEMBER), EWireAge::Older);
    EXPECT_EQ(AgeOf(0), EWireAge::Older) << "from before these numbers";
    EXPECT_EQ(AgeOf(own + ONE_MEMBER), EWireAge::Newer);
    EXPECT_EQ(AgeOf(own ^ 1), EWireAge::Other);
}

}
}
