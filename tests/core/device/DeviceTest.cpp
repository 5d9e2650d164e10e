#include "core/device/Device.h"

#include <gtest/gtest.h>

#include "engine/Provided.h"

namespace Drovix {
namespace {

TEST(Device, SpeaksTheLanguagesOfTheDesktop) {
    const struct {
        const char *Language, *All, *Messages, *Lang;
        std::vector<std::string> Expected;
    } CASES[] = {
        {"", "", "", "fr_FR.UTF-8", {"French"}},
        {"", "", "en_US.UTF-8", "fr_FR.UTF-8", {"English"}},
        {"", "de_DE@euro", "en_US.UTF-8", "fr_FR.UTF-8", {"German"}},
        {"fr:en", "", "", "en_US.UTF-8", {"French", "English"}},
        {"es:br:fr_CA", "", "", "en_US.UTF-8", {"Spanish", "French"}},
        {"br:fr", "", "", "en_US.UTF-8", {"French"}},
        {"", "", "", "kok_IN", {"Unknown"}},
        {"", "", "", "", {"Unknown"}},
    };
    for (const auto& row : CASES) {
        const Replaced language(EnvironmentVariable{"LANGUAGE"}, row.Language),
            all(EnvironmentVariable{"LC_ALL"}, row.All), messages(EnvironmentVariable{"LC_MESSAGES"}, row.Messages),
            lang(EnvironmentVariable{"LANG"}, row.Lang);
        EXPECT_EQ(Device::Languages(), row.Expected) << row.Language << " " << row.All << " " << row.Lang;
    }
}

}
}
