/*
 * Checks recording from its settings up to the finished MP4 files. The plain tests feed the
 * settings, the size calculation and the audio mixer directly, handing the mixer samples and then
 * asking for all sound up to a given moment. The tests on the fixture drive a real match: game
 * ticks give a recording its length, while real-time waiting lets the saving catch up without
 * making the video longer. Those tests share one recording manager and one global render scale, so
 * each must end its recordings and see the scale restored.
 */
#include <thread>

#include "core/device/DeviceFile.h"
#include "engine/Provided.h"
#include "engine/render/Camera.h"
#include "engine/render/Lighting.h"
#include "engine/video/VideoRecorder.h"
#include "presentation/audio/recording/CameraRecording.h"
#include "tests/TestMatch.h"
#include "tests/support/Patience.h"
#include "tests/support/TestFolder.h"

namespace Drovix::Recording {
namespace {

// Swaps the global quality and recording settings before the match is built, as members are
// initialised in the order they are declared.
struct Recordings : testing::Test {
    /// Waits in real time: no game time passes.
    void Await(const std::function<bool()>& p_isSo) {
        // RunFrame(0) keeps frames going with no time added, and the sleep gives other threads a
        // chance to work. A condition that needs game ticks would not come true here.
        ASSERT_TRUE(StepUntil(p_isSo, [] {
            Engine::RunFrame(0);
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        }));
    }

    const Replaced m_quality{Engine::Quality(), {}},
        m_settings{RecordingSettings::Instance(), {.CaptureDimension = 256}};
    TestMatch Match{{ETarget::Server}};
    CameraRecordingManager& Manager = CameraRecordingManager::Instance();
    Engine::Camera& Camera = Engine::Object::Create("Camera").Add<Engine::Camera>();
    const std::filesystem::path Folder = DeviceFolders::Current->Videos / "Marrow Vale";
};

// Loading with nothing saved must give the defaults. CaptureAudio is left out of the saved values,
// so its default of true has to survive the round trip as well.
TEST(RecordingSettings, StayOnTheDevice) {
    const TestFolder folder;
    // Declared after the folder, so the replacement ends before the folder is destroyed.
    const Replaced device(DeviceFolders::Current, DeviceFolders::Below(folder));
    EXPECT_EQ(RecordingSettings::Load().CaptureDimension, RecordingSettings().CaptureDimension);
    RecordingSettings{.CaptureDimension = 720, .CaptureFrameRate = 24, .HideLabels = true}.Save();
    const RecordingSettings kept = RecordingSettings::Load();
    EXPECT_EQ(std::tuple(kept.CaptureDimension, kept.CaptureFrameRate, kept.CaptureAudio, kept.HideLabels),
              std::tuple(720, 24, true, true));
}

TEST(VideoSize, IsEvenAndNeverLargerThanTheScreen) {
    // The longer side shrinks to the limit and the other follows: 1080 * 720 / 1920 = 405, which
    // goes down to the even 404.
    EXPECT_EQ(VideoSize({1920, 1080}, 720), (Vector2Int{720, 404}));
    EXPECT_EQ(VideoSize({1080, 2340}, 720), (Vector2Int{332, 720}));
    // The limit is above both sides, so nothing is enlarged and only the odd pixel of each side
    // goes.
    EXPECT_EQ(VideoSize({801, 601}, 2048), (Vector2Int{800, 600}));
}

TEST(AudioInput, KeepsThePitchOfAVoiceAtAnotherRate) {
    AudioInput input({.OutputRate = 44100});
    std::vector<float> mixed;
    for (int frame = 0; frame < 103; ++frame) {
        std::vector<int16_t> tone;
        // 48 samples make one period, so the 960 samples of a frame hold 20 periods, and 50 frames
        // a second give 1000.
        for (int i = 0; i < 960; ++i) tone.push_back(i % 48 < 24 ? 9000 : -9000);  // 1000 Hz
        Audio::Voice::VoiceRecordingHelper::TellSent(tone);
        std::ranges::copy(input.MixUntil((frame + 1) / 50.0), std::back_inserter(mixed));
    }
    // 103 frames cover 2.06 s, yet exactly 2 s come out: 44100 pairs a second, two values each.
    // The remainder is still held back by the mixer.
    ASSERT_EQ(mixed.size(), 4u * 44100);
    int periods = 0;
    // Counts upward zero crossings in one ear during the second second, when the start is over. A
    // wrong resampling rate would shift the count away from 1000.
    for (size_t i = 2 * 44100; i < mixed.size(); i += 2) periods += mixed[i - 2] < 0 && mixed[i] >= 0;
    EXPECT_NEAR(periods, 1000, 1);
}

TEST(AudioInput, HasNoGapsWhileASoundCardIsALittleSlow) {
    AudioInput input({.OutputRate = 44100});
    std::vector<float> mixed;
    for (int frame = 0; frame < 900; ++frame) {
        // A thirtieth of a second needs 1600 samples but only 1568 arrive, so over 30 s the mixer
        // must stretch the sound or run dry.
        Audio::Voice::VoiceRecordingHelper::TellSent(std::vector<int16_t>(1600 * 98 / 100, 9000));
        std::ranges::copy(input.MixUntil((frame + 1) / 30.0), std::back_inserter(mixed));
    }
    // The first 44100 values, half a second of stereo, are allowed for buffering. After that an
    // exact zero can only be a gap, since the input is constant and loud.
    EXPECT_EQ(std::count(mixed.begin() + 44100, mixed.end(), 0.0f), 0);
}

TEST(AudioInput, LosesNoMoreThanItMustWhenPicturesAreSlow) {
    AudioInput input({.OutputRate = Engine::SAMPLE_RATE});
    std::vector<float> mixed;
    for (int second = 1; second <= 6; ++second) {
        // The sound card falls behind too.
        Audio::Voice::VoiceRecordingHelper::TellSent(std::vector<int16_t>(Engine::SAMPLE_RATE * 9 / 10, 9000));
        std::ranges::copy(input.MixUntil(second), std::back_inserter(mixed));
    }
    const auto silent = std::ranges::count(mixed, 0.0f);
    // A tenth of the sound never arrives, so about 0.1 is unavoidable and the limit leaves 0.05
    // for losses of the mixer itself.
    EXPECT_LT(static_cast<float>(silent) / static_cast<float>(mixed.size()), 0.15f);
}

TEST_F(Recordings, OneThatStartsWhileTheLastIsSavedCanBeStoppedAndTheScaleComesBack) {
    const Replaced scale(Engine::Quality().RenderScale, 0.5f);
    Manager.StartRecording(&Camera);
    Match.RunTicks(60);
    Manager.StopRecording();
    EXPECT_TRUE(Manager.IsSaving());
    // Starts while the first is still saving and the scale may still be raised. Taking that raised
    // value for the player's own would lose the 0.5 expected at the end.
    Manager.StartRecording(&Camera);
    Await([&] {
        return std::ranges::any_of(Match.Log.Lines(), [](const auto& p_line) {
            return p_line.Text.find("Video saved at") != std::string::npos;
        });
    });
    // 59 ticks at 30 a second are 1.97 s, within the tolerance of the length check below.
    Match.RunTicks(59);
    EXPECT_TRUE(Manager.IsRecording());
    EXPECT_EQ(Engine::Quality().RenderScale, 1);
    Manager.StopRecording();
    Await([&] { return !Manager.IsSaving(); });
    EXPECT_EQ(Engine::Quality().RenderScale, 0.5f);
    EXPECT_EQ(Match.Errors(), "");

    int files = 0;
    for (const auto& file : std::filesystem::directory_iterator(Folder)) {
        const auto video = Engine::VideoModule::Load().Open(file.path().c_str());
        EXPECT_EQ(video->Width, 256);
        EXPECT_NEAR(video->Length, 2, 0.1);
        const std::string bytes = ReadDeviceFile(file.path()).value();
        // These are the MP4 codes for H.264 video and AAC audio, so both tracks must be present.
        EXPECT_NE(bytes.find("avc1"), bytes.npos);
        EXPECT_NE(bytes.find("mp4a"), bytes.npos);
        ++files;
    }
    EXPECT_EQ(files, 2);
}

TEST_F(Recordings, FailuresAreReportedAndEndTheRecording) {
    Manager.StartRecording(nullptr);
    EXPECT_FALSE(Manager.IsRecording());
    // A plain file now stands where the folder for videos is needed, so the recording starts but
    // cannot be saved.
    WriteDeviceFile(Folder, "in the way");
    const Replaced scale(Engine::Quality().RenderScale, 0.5f);
    Manager.StartRecording(&Camera);
    Await([&] { return !Manager.IsRecording(); });
    Await([&] { return !Manager.IsSaving(); });
    EXPECT_NE(Match.Errors().find("Cannot save"), std::string::npos);
    EXPECT_EQ(Engine::Quality().RenderScale, 0.5f);

    const auto last = Folder.parent_path() / "last.mp4";
    // With the last argument at its maximum the recorder ends by itself after a frame: Finish is
    // not called, there is no error, and the file can still be opened.
    Engine::VideoRecorder ending(last, {64, 64, 30, 0, 100'000}, std::numeric_limits<uintmax_t>::max());
    ending.CommitFrame({64, 64}, 0);
    Await([&] { return ending.HasEnded(); });
    EXPECT_EQ(ending.Error(), "");
    EXPECT_EQ(Engine::VideoModule::Load().Open(last.c_str())->Width, 64);

    const auto full = Folder.parent_path() / "full.mp4";
    // On Linux each write to this device fails as if the disk were full, which gives the error
    // text expected below.
    std::filesystem::create_symlink("/dev/full", full);
    Engine::VideoRecorder writer(full, {64, 64, 30, 0, 100'000});
    writer.CommitFrame({64, 64}, 0);
    writer.Finish();
    EXPECT_EQ(writer.Error(), "No space left on device");
}

}
}
