#include "core/device/Gallery.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include "core/device/DeviceFile.h"
#include "engine/Log.h"

namespace Drovix {

namespace fs = std::filesystem;

class GalleryTest : public testing::Test {
protected:
    ~GalleryTest() override { fs::remove_all(m_folder); }

    const fs::path m_folder = fs::path(testing::TempDir()) / ("GalleryTest" + std::to_string(getpid()));
    const DeviceFolderScope m_scope{m_folder};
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
}

}
