/*
 * Checks which addresses reach Desktop::OnOpened, and that sharing a picture opens its folder and
 * copies the text.
 */
#include "engine/devices/Desktop.h"

#include "engine/input/Feed.h"
#include "engine/input/Input.h"
#include "tests/engine/TestScene.h"

namespace Drovix::Engine {

struct DesktopTest : TestScene {
    ~DesktopTest() override { Feed::Reset(); }
};

TEST_F(DesktopTest, OpensOnlyWebAddressesAndTheFolderOfWhatIsShared) {
    const JSubscription note =
        Desktop::OnOpened.Subscribe([&](const std::string& p_address) { Events.push_back(p_address); });
    EXPECT_TRUE(Desktop::OpenAddress("https://example.org/terms"));
    EXPECT_FALSE(Desktop::OpenAddress("file:///bin/sh"));
    EXPECT_TRUE(Log.Contains("is not opened"));
    Desktop::Share({"Look!", {"/photos/my team/1.png"}});
    // The refused address is missing here. Of the shared file only the folder is left, with its
    // space written as %20.
    EXPECT_EQ(Happened(), (Texts{"https://example.org/terms", "file:///photos/my%20team"}));
    EXPECT_EQ(Input::ClipboardText(), "Look!");
}

}
