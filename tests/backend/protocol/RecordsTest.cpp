/*
 * Checks how a user's Perms text becomes a level, and that levels can be compared by rank.
 */
#include "backend/protocol/Records.h"

#include <gtest/gtest.h>

namespace Drovix::Backend::UserAPI::V1 {

TEST(User, ReadsItsLevelFromTheNameThatTheBackendSends) {
    const std::pair<const char*, EUserPerms> cases[] = {
        {"Public", EUserPerms::Public}, {"mod", EUserPerms::Mod},     {"DROVIX", EUserPerms::Drovix},
        {"aDmIn", EUserPerms::Admin},   {"", EUserPerms::None},       {"Admim", EUserPerms::None},
        {"Adm", EUserPerms::None},      {"Admins", EUserPerms::None}, {"7", EUserPerms::None},
    };
    // Upper and lower case don't matter, but the name must be complete. Misspelt, shortened,
    // lengthened or numeric names give None and so grant nothing.
    for (const auto& [name, level] : cases) EXPECT_EQ(User{.Perms = name}.GetPerms(), level) << name;
    EXPECT_EQ(User().GetPerms(), EUserPerms::None);
}

TEST(User, PassesTheGatesUpToItsLevel) {
    const User moderator{.Perms = "Mod"};
    // Gates compare with >= or <, so the order of the enumerators is part of the contract.
    EXPECT_GE(moderator.GetPerms(), EUserPerms::Mod);
    EXPECT_GT(moderator.GetPerms(), EUserPerms::User);
    EXPECT_LT(moderator.GetPerms(), EUserPerms::Privileged);
}

}
