#include "core/device/Permissions.h"

#include <gtest/gtest.h>

#include <set>
#include <string>

namespace Drovix::Native {
namespace {

TEST(Permissions, AndroidAsksItsUser) {
    std::set<std::string> granted;
    std::function<void()> answered;
    AndroidPermissions permissions({[&](const char* p_name) { return granted.contains(p_name); },
                                    [&](const char*, std::function<void()> p_answered) { answered = p_answered; }});
    EXPECT_EQ(permissions.GetStatus(EPermission::Mic), EPermissionStatus::Denied);

    auto status = EPermissionStatus::Default;
    const auto keep = [&](EPermissionStatus p_status) { status = p_status; };
    permissions.Request(EPermission::Mic, keep);
    EXPECT_EQ(status, EPermissionStatus::Default);
    granted.insert("android.permission.RECORD_AUDIO");
    answered();
    EXPECT_EQ(status, EPermissionStatus::Authorized);

    permissions.Request(EPermission::Camera, {});
    answered();
    permissions.Request(static_cast<EPermission>(9), keep);
    EXPECT_EQ(status, EPermissionStatus::Unknown);
}

TEST(Permissions, WithoutAPlatformAllIsAllowed) {
    auto status = EPermissionStatus::Default;
    Permissions::Request(EPermission::Mic, [&](EPermissionStatus p_status) { status = p_status; });
    EXPECT_EQ(status, EPermissionStatus::Authorized);
}

}
}
