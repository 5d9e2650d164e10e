#include "core/device/Device.h"

#include <gtest/gtest.h>

#include "engine/Provided.h"

namespace Drovix {
namespace {

TEST(Device, SpeaksTheLanguageOfTheDesktop) {
    const struct {
        const char *Language, *All, *Messages, *Lang, *Expected;
    } CASES[] = {
        {"", "", "", "fr_FR.UTF-8", "French"},
        {"", "", "en_US.UTF-8", "fr_FR.UTF-8", "English"},
        {"", "de_DE@euro", "en_US.UTF-8", "fr_FR.UTF-8", "German"},
        {"fr:en", "", "", "en_US.UTF-8", "French"},
        {"br:fr", "", "", "en_US.UTF-8", "French"},
        {"", "", "", "kok_IN", "Unknown"},
        {"", "", "", "", "Unknown"},
    };
    for (const auto& row : CASES) {
        const Replaced language(EnvironmentVariable{"LANGUAGE"}, row.Language),
            all(EnvironmentVariable{"LC_ALL"}, row.All), messages(EnvironmentVariable{"LC_MESSAGES"}, row.Messages),
            lang(EnvironmentVariable{"LANG"}, row.Lang);
        EXPECT_EQ(Device::Language(), row.Expected) << row.Language << " " << row.All << " " << row.Lang;
    }
}

}
}
