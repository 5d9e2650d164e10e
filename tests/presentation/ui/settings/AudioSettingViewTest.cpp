#include <sys/stat.h>

#include "core/device/DeviceFile.h"
#include "core/device/KeyStore.h"
#include "engine/ui/controls/Slider.h"
#include "tests/TestScreen.h"
#include "tests/support/TestFolder.h"

namespace Drovix::Audio {

constexpr const char* PANEL = R"({
    "Is": "Panel", "Size": [900, 600], "AudioSettingView": {}, "Column": {}, "Children": [
        {"Is": "Button", "Name": "Audio"},
        {"Name": "AudioPanel", "Size": [800, 400], "CanvasGroup": {}, "Column": {}, "Children": [
            {"Is": "Button", "Name": "Close"},
            {"Is": "SliderRow", "Name": "GameVolume", "max": 10},
            {"Is": "SliderRow", "Name": "VoiceVolume"},
            {"Is": "SliderRow", "Name": "TeamVolume"},
            {"Is": "Switch", "Name": "VoiceChat"},
            {"Is": "Switch", "Name": "Radio"}
        ]}
    ]})";

/// Each write makes a new file.
static ino_t FileOfSettings() {
    struct stat file {};
    stat((DeviceFolders::Current->Data / "settings.json").c_str(), &file);
    return file.st_ino;
}

TEST(AudioSettingView, WritesToTheDiskOnceTheSliderIsLetGo) {
    const TestFolder folder;
    const Replaced device(DeviceFolders::Current, DeviceFolders::Below(folder));
    TestScreen screen(PANEL);
    const Vector2 start = screen.MiddleOf("GameVolume/Slider");
    screen.Touch(start);
    const ino_t before = FileOfSettings();
    screen.Drag(start, {100, 0});
    EXPECT_EQ(FileOfSettings(), before);
    screen.Lift();
    EXPECT_EQ(SettingsStore::GetFloat("AudioSettings.GameVolume"),
              screen.Get<Engine::Slider>("GameVolume/Slider").Value());
    EXPECT_EQ(screen.Errors(), "");
}

}
