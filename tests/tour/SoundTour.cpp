#include "core/device/DeviceFile.h"
#include "presentation/audio/AudioSettings.h"
#include "presentation/audio/recording/CameraRecording.h"
#include "tests/TestVoice.h"
#include "tests/tour/Tour.h"

namespace Drovix {

using namespace Audio;
using Engine::EKey;

struct WithVoice {
    TestVoice Service;
};

class SoundTour : protected WithVoice, public Tour {
protected:
    void RunTicks(int p_ticks) override {
        for (; p_ticks > 0; --p_ticks) Tour::RunTicks(1), Service.RunTick();
    }
    bool Sounds(const std::string& p_key) {
        for (const GameEntity& place :
             Client().game.GetGroup(AllOf<SoundAssetRef, AudioPlaying, Views::ViewPrefabInstance>()))
            if (place.Get<SoundAssetRef>().Value.Guid == p_key) return true;
        return false;
    }
    static size_t ChannelsOf(Contexts& p_client) {
        return p_client.network.GetGroup(AllOf<Voice::VoiceChannel>()).size();
    }
};

TEST_F(SoundTour, SettingsSpeakersAndARecording) {
    Contexts& bo = AddCompanion("Bo");
    ASSERT_NO_FATAL_FAILURE(Arrive());
    WAIT(Online, Sounds("HubMusic") && Sounds("HubAmbience") && Sounds("FountainSplash"));
    Hold({EKey::Escape});
    WAIT(Online, Engine::FindTouchable("Audio").has_value());
    Tap("Audio");
    Tap("VoiceChat");
    EXPECT_FALSE(LoadAudioSettings(Client().config.Unique<AudioConfigComponent>()).VoiceChatActivated);
    Tap("VoiceChat");
    Stop("settings-audio");
    Hold({EKey::Escape});
    Tap("Back");

    WAIT(Online, ChannelsOf(bo) == 1 && ChannelsOf(Client()) == 1);
    CreateCommand<Transforms::Teleport>(Online.Server(), {{-607, 0.3f, -611}, Quaternion::IDENTITY}, IdOf(Player()));
    CreateCommand<Transforms::Teleport>(Online.Server(), {{-606.5f, 0.3f, -607}, Quaternion::FromEuler({0, 180, 0})},
                                        IdOf(Player("Bo")));
    bo.Inputs->Create<Voice::Inputs::VoiceLocalMute>({Online.IdOf("Bo"), false});
    Service.Of(bo).Say(TestVoice::Vowel(20).Samples);
    RunTicks(30);
    EXPECT_TRUE(
        Client().game.Find<Indices::PlayerByUser>(Online.IdOf("Bo"))->Get<Voice::VoiceChatParticipant>().IsSpeaking);
    Stop("voice-nearby");

    Hold({EKey::Escape});
    WAIT(Online, Engine::FindTouchable("Video").has_value());
    Tap("Video");
    Recording::RecordingSettings::Instance() = {.CaptureDimension = 512, .CaptureFrameRate = 10, .CaptureUI = true};
    Tap("Start");
    Stop("recording");
    Tap("Stop");
    WAIT(Online, Shows("Start"));
    Recording::RecordingSettings::Instance() = {};
    const auto pictures = std::filesystem::canonical("/proc/self/exe").parent_path() / "pictures";
    copy_file(*std::filesystem::directory_iterator(DeviceFolders::Current().Videos / "Marrowvale"),
              pictures / "recording.mp4", std::filesystem::copy_options::overwrite_existing);
    Hold({EKey::Escape});
    Tap("Back");

    ASSERT_NO_FATAL_FAILURE(EnterMatch());
    WAIT(Online, Sounds("MatchMusic") && !Sounds("HubMusic") && ChannelsOf(Client()) == 2);
    Hold({EKey::U});
    Service.Of(Client()).Say(TestVoice::Vowel(5).Samples);
    Engine::Feed::Press(EKey::V);
    RunTicks(30);
    EXPECT_TRUE(Player().Has<Voice::WalkieTalkie::TransmittingWalkieTalkie>() && Shows("Ann"));
    Stop("voice-radio");
    Engine::Feed::Release(EKey::V);
    WAIT(Online, !Player().Has<Voice::WalkieTalkie::TransmittingWalkieTalkie>());
}

}
