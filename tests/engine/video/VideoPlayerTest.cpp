/*
 * Writes small video files and plays them on a real player in the scene. Game time moves only
 * through RunFrame, while Eventually gives the player real time to open files and deliver
 * pictures, so each check of a picture waits for it rather than expecting it at once.
 */
#include "engine/video/VideoPlayer.h"

#include <fstream>
#include <thread>

#include "tests/engine/TestScene.h"
#include "tests/support/Patience.h"
#include "tests/support/TestFolder.h"

namespace Drovix::Engine {
namespace {

class Videos : public TestScene {
protected:
    /// Waits in real time, while game time stands still.
    static bool Eventually(const std::function<bool()>& p_condition) {
        return StepUntil(p_condition, [] {
            RunFrame(0);
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        });
    }

    // The folder must be declared before the file, whose path is built from it.
    const TestFolder m_folder;
    const std::string m_file = m_folder / "video.y4m";
    VideoPlayer& m_player = Object::Create("Screen").Add<VideoPlayer>();
};

TEST_F(Videos, ShowEachPictureAtItsTimeAndEnd) {
    // A second of black, then one with a white upper half.
    const std::string black(64, 16), white(64, static_cast<char>(235)), grey(256, static_cast<char>(128));
    std::ofstream(m_file) << "YUV4MPEG2 W16 H8 F1:1 C444\nFRAME\n"
                          << black << black << grey << "FRAME\n"
                          << white << black << grey;
    const auto redAt = [&](int32_t p_row) { return m_player.Output()->GetPixels()->At(3, p_row).R; };
    m_player.Play(m_file);
    ASSERT_TRUE(Eventually([&] { return m_player.Size().X == 16; }));
    EXPECT_EQ(m_player.Length(), 2);
    RunFrame(0.9);
    EXPECT_LT(redAt(0), 5);
    // Game time is now 1.1 s, which is past the change at 1 s. The last frame below brings it to
    // 2.1 s, beyond the length of 2.
    RunFrame(0.2);
    EXPECT_TRUE(Eventually([&] { return redAt(0) > 250; }));
    EXPECT_LT(redAt(7), 5);
    EXPECT_TRUE(m_player.IsPlaying());
    RunFrame(1);
    EXPECT_TRUE(Eventually([&] { return !m_player.IsPlaying(); }));
}

TEST_F(Videos, ThatAreBrokenEndWithAnError) {
    std::ofstream(m_file) << "no video";
    m_player.Play(m_file);
    EXPECT_TRUE(Eventually([&] { return !m_player.IsPlaying(); }));
    EXPECT_TRUE(Log.Contains(m_file));
}

}
}
