#include "core/device/Gallery.h"

#include <gtest/gtest.h>

#include "core/device/DeviceFile.h"
#include "engine/Log.h"
#include "tests/support/TestFolder.h"

namespace Drovix {

class GalleryTest : public testing::Test {
protected:
    const TestFolder m_folder;
    const Replaced m_device{DeviceFolders::Current, DeviceFolders::Below(m_folder)};
};

TEST_F(GalleryTest, KeepsEveryPictureOfOneName) {
    for (int i = 0; i < 3; ++i) Gallery::Save({4, 4}, "Album", "photo");
    Gallery::Wait();
    for (const char* name : {"photo.png", "photo-1.png", "photo-2.png"})
        EXPECT_EQ(ReadDeviceFile(m_folder / "pictures/Album" / name).value_or("none").substr(1, 3), "PNG") << name;
}

TEST_F(GalleryTest, TellsOfAPictureThatItCannotSave) {
    WriteDeviceFile(m_folder / "pictures", "a file in place of the folder");
    Engine::LogCapture log;
    Gallery::Save({4, 4}, "Album", "photo");
    Gallery::Wait();
    ASSERT_EQ(log.Lines().size(), 1);
    EXPECT_NE(log.Lines()[0].Text.find("Album/photo.png"), std::string::npos);
    EXPECT_TRUE(Gallery::TakeFailure());
    EXPECT_FALSE(Gallery::TakeFailure());
}

}
