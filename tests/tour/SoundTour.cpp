#include "core/device/DeviceFile.h"
#include "core/device/Permissions.h"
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
    /// How loud somebody's speakers are in the next second.
    float PeakAt(Contexts& p_client) {
        Service.Of(p_client).Played.clear();
        RunTicks(30);
        return std::ranges::max(Service.Of(p_client).Played);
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
    CreateInput<Voice::Inputs::VoiceLocalMute>(bo, {Online.IdOf("Bo"), false});
    Service.Of(bo).Say(TestVoice::Vowel(20).Samples);
    RunTicks(30);
    EXPECT_TRUE(
        Client().game.Find<Indices::PlayerByUser>(Online.IdOf("Bo"))->Get<Voice::VoiceChatParticipant>().IsSpeaking);
    Stop("voice-nearby");

    Hold({EKey::Escape});
    WAIT(Online, Engine::FindTouchable("Video").has_value());
    Tap("Video");
    const Replaced settings(Recording::RecordingSettings::Instance(),
                            {.CaptureDimension = 512, .CaptureFrameRate = 10, .CaptureUI = true});
    Tap("Start");
    Stop("recording");
    Tap("Stop");
    WAIT(Online, Shows("Start"));
    const auto pictures = std::filesystem::canonical("/proc/self/exe").parent_path() / "pictures";
    copy_file(*std::filesystem::directory_iterator(DeviceFolders::Current->Videos / "Marrowvale"),
              pictures / "recording.mp4", std::filesystem::copy_options::overwrite_existing);
    Hold({EKey::Escape});
    Tap("Back");

    Hold({EKey::W, EKey::Space}, 40);
    for (const EKey wheel : {EKey::G, EKey::X}) Hold({wheel}, 10);
    ExpectHeard({"Footstep", "Jump", "Land", "UiClick", "UiOpen"});

    CreateInput<Teams::Inputs::InvitePlayer>(bo, {Online.IdOf("Ann")});
    WAIT(Online, Shows("Join the team of Bo?"));
    RunTicks(10);
    Hold({EKey::Y});
    ASSERT_NO_FATAL_FAILURE(EnterMatch());
    WAIT(Online, Sounds("MatchMusic") && !Sounds("HubMusic") && ChannelsOf(Client()) == 2 && ChannelsOf(bo) == 2);
    CreateCommand<Transforms::Teleport>(Online.Server(), {{150, 16, 150}}, IdOf(Player("Bo")));

    bool isAllowed = false;
    using namespace Native;
    Permissions::Install(std::make_unique<AndroidPermissions>(AndroidSystem{
        [&](const char*) { return isAllowed; }, [](const char*, const auto& p_answered) { p_answered(); }}));
    Hold({EKey::U});
    EXPECT_TRUE(Client().network.Is<Voice::LocalPlayerMuted>()) << "the microphone was refused";
    Hold({EKey::V});
    WAIT(Online, Shows("Your microphone is off"));
    isAllowed = true;
    Hold({EKey::U});
    EXPECT_FALSE(Client().network.Is<Voice::LocalPlayerMuted>());
    Permissions::Install(std::make_unique<NotSupportedPlatformPermissions>());

    Service.Of(Client()).Say(TestVoice::Vowel(20).Samples);
    EXPECT_LT(PeakAt(bo), 0.001f) << "he is too far away";
    Hold({EKey::T}, 20);
    Engine::Feed::Press(EKey::MouseLeft);
    RunTicks(30);
    EXPECT_GT(PeakAt(bo), 0.05f);
    Stop("voice-raised");
    Engine::Feed::Release(EKey::MouseLeft);
    RunTicks(30);
    EXPECT_LT(PeakAt(bo), 0.001f);
    Hold({EKey::F}, 20);
    ExpectHeard({"ItemTake", "RadioOn", "RadioOff", "WeaponDraw"});

    Service.Of(Client()).Say(TestVoice::Vowel(5).Samples);
    Engine::Feed::Press(EKey::V);
    RunTicks(30);
    EXPECT_TRUE(Player().Has<Voice::WalkieTalkie::TransmittingWalkieTalkie>());
    EXPECT_TRUE(Shows("Ann"));
    Stop("voice-radio");
    Engine::Feed::Release(EKey::V);
    WAIT(Online, !Player().Has<Voice::WalkieTalkie::TransmittingWalkieTalkie>());
}

}
