/*
 * Drags a volume slider and watches the settings file on the disk to see when it is written: not
 * while the finger moves, but once it is lifted. The device folders are first redirected to a
 * temporary folder, and a setting is stored so that there is a file to watch. At the end the
 * stored number must equal the one on the slider.
 */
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

TEST(AudioSettingView, WritesToTheDiskOnceTheSliderIsLetGo) {
    const TestFolder folder;
    const Replaced device(DeviceFolders::Current, DeviceFolders::Below(folder));
    SettingsStore::SetInt("Another", 1);
    TestScreen screen(PANEL);
    const Vector2 start = screen.MiddleOf("GameVolume/Slider");
    screen.Touch(start);
    // Each write makes a new file in place of the last one, which only this link keeps.
    const std::filesystem::path file = DeviceFolders::Current->Data / "settings.json", before = folder / "before";
    create_hard_link(file, before);
    screen.Drag(start, {100, 0});
    // equivalent asks whether both names lead to the same file and ignores the contents, so it
    // notices a write even if the text stayed the same.
    EXPECT_TRUE(equivalent(file, before));
    screen.Lift();
    EXPECT_FALSE(equivalent(file, before));
    EXPECT_EQ(SettingsStore::GetFloat("AudioSettings.GameVolume"),
              screen.Get<Engine::Slider>("GameVolume/Slider").Value());
    EXPECT_EQ(screen.Errors(), "");
}

}
