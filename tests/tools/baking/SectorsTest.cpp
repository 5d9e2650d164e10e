/*
 * Checks which points and neighbours a sector holds. The cell (3, 12) of size 100 spans x 300 to
 * 400 and z 1200 to 1300, faces included, yet touching faces don't overlap, and Overlap ignores
 * the height.
 */
#include "tools/baking/Sectors.h"

#include <gtest/gtest.h>

namespace Drovix::Realms::Sectors {
namespace {

TEST(Sectors, HoldTheirFacesAndOverlapOnlyBeyondThem) {
    const Sector cell({3, 12}, 100, {-10, 50});
    EXPECT_EQ(cell.Key, "3_12");
    EXPECT_TRUE(cell.Contains({400, -10, 1200}));
    EXPECT_FALSE(cell.Contains({350, 51, 1250}));
    EXPECT_FALSE(cell.Overlap({{4, 12}, 100, {-10, 50}}));

    const Vector3 corners[] = {{420, 90, 1290}, {398, 80, 1310}, {410, 84, 1300}};
    const Sector above("Hub", ESectorType::HQ, corners);
    EXPECT_EQ(above.Bounds, (Bounds{{409, 85, 1300}, {11, 5, 10}}));
    EXPECT_TRUE(above.Overlap(cell));
    EXPECT_FALSE(above.Overlap({{3, 11}, 100, {0, 100}}));
    EXPECT_EQ(Sector("Nothing", ESectorType::HQ, {}).Bounds, Bounds{});
}

}
}
