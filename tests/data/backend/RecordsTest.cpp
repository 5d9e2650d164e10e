/*
 * Checks that a user's level is read from the whole name in Perms, whatever its letter case, and
 * is None otherwise.
 */
#include "data/backend/Records.h"

#include <gtest/gtest.h>

namespace Drovix::Backend::UserAPI::V1 {

static EUserPerms PermsNamed(const char* p_name) {
    User user;
    user.Perms = p_name;
    return user.GetPerms();
}

TEST(User, ReadsItsLevelFromTheNameThatTheBackendSends) {
    // Beginnings, longer words and digits are listed too, because a near miss must not grant a
    // level.
    const std::pair<const char*, EUserPerms> cases[] = {
        {"Public", EUserPerms::Public}, {"mod", EUserPerms::Mod},     {"DROVIX", EUserPerms::Drovix},
        {"aDmIn", EUserPerms::Admin},   {"", EUserPerms::None},       {"Admim", EUserPerms::None},
        {"Adm", EUserPerms::None},      {"Admins", EUserPerms::None}, {"7", EUserPerms::None},
    };
    for (const auto& [name, level] : cases) EXPECT_EQ(PermsNamed(name), level) << name;
    EXPECT_EQ(User().GetPerms(), EUserPerms::None);
}

}
