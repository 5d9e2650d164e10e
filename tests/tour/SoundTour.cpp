/*
 * Plays a session with a second client, Bo, and checks which sounds play, who hears whose voice
 * and what a refused microphone does. A second test, disabled by default, measures how far single
 * sounds stand out in the mix. Voice is judged by the samples that Service keeps for each client
 * in Played, which is emptied before a measurement. The mix test renders one block per tick and
 * notes the frame in which each sound starts, so that it can later compare the sound alone with
 * the whole mix at those frames.
 */
#include <fstream>
#include <iostream>

#include "core/assets/AssetsExtensions.h"
#include "core/device/DeviceFile.h"
#include "core/device/Permissions.h"
#include "engine/sound/AudioListener.h"
#include "engine/sound/AudioSource.h"
#include "engine/sound/SoundFigures.h"
#include "presentation/audio/AudioSettings.h"
#include "presentation/audio/recording/CameraRecording.h"
#include "tests/gameplay/ai/Newcomer.h"
#include "tests/tour/VoiceTour.h"

namespace Drovix {

using namespace Audio;
using Engine::EKey;

class SoundTour : public VoiceTour {
protected:
    // Finds a sound by the Guid of its asset, and only among entities that have all three
    // components. A sound that is wanted but has no view instance yet doesn't count.
    bool Sounds(const std::string& p_key) {
        for (const GameEntity& place :
             Client().game.GetGroup(AllOf<SoundAssetRef, AudioPlaying, Views::ViewPrefabInstance>()))
            if (place.Get<SoundAssetRef>().Value.Guid == p_key) return true;
        return false;
    }
    /// How loud somebody's speakers are in the next second.
    float PeakAt(Contexts& p_client) {
        // Played still holds what was heard earlier, so it is emptied first and the peak covers
        // just these 30 ticks. The maximum needs at least one sample to exist by then. It is the
        // highest signed value, which is enough for a wave that swings to both sides.
        Service.Of(p_client).Played.clear();
        RunTicks(30);
        return std::ranges::max(Service.Of(p_client).Played);
    }
    static size_t ChannelsOf(Contexts& p_client) {
        return p_client.network.GetGroup(AllOf<Voice::VoiceChannel>()).size();
    }
    // Each client has its own channel entities, so both have to reach the count. Callers wrap this
    // in ASSERT_NO_FATAL_FAILURE, because a fatal failure in a helper doesn't end the test by
    // itself.
    void AwaitChannels(Contexts& p_bo, size_t p_count) {
        for (Contexts* client : {&p_bo, &Client()}) WAIT(Online, ChannelsOf(*client) == p_count) << ChannelsOf(*client);
    }
};

TEST_F(SoundTour, SettingsSpeakersAndARecording) {
    Contexts& bo = AddCompanion("Bo");
    ASSERT_NO_FATAL_FAILURE(Arrive());
    for (const char* sound : {"HubMusic", "HubAmbience", "FountainSplash"}) WAIT(Online, Sounds(sound)) << sound;
    Hold({EKey::Escape});
    WAIT(Online, Engine::FindTouchable("Audio").has_value());
    Tap("Audio");
    // The first tap shows that the stored setting goes off. The second one turns voice chat on
    // again for the voice checks below.
    Tap("VoiceChat");
    EXPECT_FALSE(LoadAudioSettings(Client().config.Unique<AudioConfigComponent>()).VoiceChatActivated);
    Tap("VoiceChat");
    Stop("settings-audio");
    Hold({EKey::Escape});
    Tap("Back");

    ASSERT_NO_FATAL_FAILURE(AwaitChannels(bo, 1));
    Place(Player(), ANNS_PLACE, 0);
    Place(Player("Bo"), ANNS_PLACE + Vector3{0.5f, 0, 4}, 180);
    CreateInput<Voice::Inputs::VoiceLocalMute>(bo, {Online.IdOf("Bo"), false});
    Service.Of(bo).Say(TestVoice::Vowel(20).Samples);
    RunTicks(30);
    EXPECT_TRUE(
        Client().game.Find<Indices::PlayerByUser>(Online.IdOf("Bo"))->Get<Voice::VoiceChatParticipant>().IsSpeaking);
    Stop("voice-nearby");

    Hold({EKey::Escape});
    WAIT(Online, Engine::FindTouchable("Video").has_value());
    Tap("Video");
    // A named object, so that it lives until the end of the test and the settings hold while the
    // recording runs.
    const Replaced settings(Recording::RecordingSettings::Instance(),
                            {.CaptureDimension = 512, .CaptureFrameRate = 10, .CaptureUI = true});
    Tap("Start");
    Stop("recording");
    Tap("Stop");
    WAIT(Online, Shows("Start"));
    const auto pictures = std::filesystem::canonical("/proc/self/exe").parent_path() / "pictures";
    // Takes the first entry that the iteration yields. The order isn't defined, so the copy is
    // certain to be this recording only while the folder holds no other.
    copy_file(*std::filesystem::directory_iterator(DeviceFolders::Current->Videos / "Marrow Vale"),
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
    WAIT(Online, Sounds("MatchMusic"));
    WAIT(Online, !Sounds("HubMusic"));
    ASSERT_NO_FATAL_FAILURE(AwaitChannels(bo, 2));
    // Moves Bo away from Ann on the server, so that the checks of the raised voice below begin
    // with him out of earshot.
    CreateCommand<Transforms::Teleport>(Online.Server(), {{150, 16, 150}}, IdOf(Player("Bo")));

    {
        bool isAllowed = false;
        // The first function reads isAllowed by reference, the second answers a request at once
        // without changing it. So the refusal lasts until isAllowed is set below, and the next
        // press of U gets the microphone.
        const Native::AndroidSystem asking{[&](const char*) { return isAllowed; },
                                           [](const char*, const auto& p_answered) { p_answered(); }};
        const Replaced phone(Native::Permissions::OfPlatform, std::make_shared<Native::AndroidPermissions>(asking));
        Hold({EKey::U});
        EXPECT_TRUE(Client().network.Is<Voice::LocalPlayerMuted>()) << "the microphone was refused";
        Hold({EKey::V});
        WAIT(Online, Shows("Your microphone is off"));
        isAllowed = true;
        Hold({EKey::U});
        EXPECT_FALSE(Client().network.Is<Voice::LocalPlayerMuted>());
    }

    Service.Of(Client()).Say(TestVoice::Vowel(20).Samples);
    EXPECT_LT(PeakAt(bo), 0.001f) << "he is too far away";
    Hold({EKey::T}, 20);
    // Pressed and released by separate calls, because the button has to stay down while PeakAt
    // runs its own 30 ticks.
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

/// Run this after a change of sounds. It writes what Ann hears in two minutes of a match into pictures/match.wav, and
/// how that looks into match.png. Then it prints how much louder the mix is with a sound than without it. In a real mix
/// that is a little more, because the music and wind of Bo's client are heard too.
class MixTour : public SoundTour {
protected:
    static constexpr size_t BLOCK = Engine::SAMPLE_RATE / 30;  // samples of each ear in a tick

    // One noted start of a sound. Frame counts pairs of samples since the recording began, so its
    // first sample in m_heard is at 2 * Frame. Gain joins the volume, the output's gain and the
    // rolloff at Distance, all taken at the start and kept for the whole sound.
    struct Start {
        std::string Sound;
        std::shared_ptr<const Engine::StoredSound> Data;
        size_t Frame = 0;
        float Distance = 0, Gain = 1;
    };

    // Splits every wait into single ticks, so that each tick gets exactly one block of the mix.
    // Starts are noted before the block is appended, and so a sound that begins in this tick gets
    // the frame at which the block begins. The mix is rendered without a recording too, but then
    // the block is dropped.
    void RunTicks(int p_ticks) override {
        for (; p_ticks > 0; --p_ticks) {
            SoundTour::RunTicks(1);
            if (m_isRecording) NoteStarts();
            std::vector<float> block(2 * BLOCK);
            m_mix->Render(block);
            if (m_isRecording) m_heard.Samples.insert(m_heard.Samples.end(), block.begin(), block.end());
        }
    }
    /// Notes the sounds that have a place, since these are what a player listens for.
    void NoteStarts() {
        const Vector3 ears = Engine::AudioListener::Current()->Owner().WorldPosition();
        std::map<const Engine::AudioSource*, float> playing;
        for (const auto& scene : Engine::Scene::All()) {
            Engine::Object* sounds = scene->FindObject("[Sound Assets]");
            if (!sounds) continue;
            for (Engine::AudioSource* source : sounds->FindAllBelow<Engine::AudioSource>()) {
                const float distance = Distance(source->Owner().WorldPosition(), ears);
                if (!source->IsPlaying() || !source->IsLoaded() || source->Loop || source->SpatialBlend < 1 ||
                    distance > source->MaxDistance)
                    continue;
                const float time = source->Time();
                const auto before = m_playing.find(source);
                // A source has started if it wasn't noted in the tick before, or if its time
                // hasn't moved forward since, because then it was played anew. From 0.30 to 0.33
                // seconds the same sound goes on; from 0.30 to 0.05 it is a new start.
                if (before == m_playing.end() || before->second >= time) {
                    const Start start{source->Owner().Name().substr(std::string("EngineSound - ").size()),
                                      source->Clip->Data, m_heard.Samples.size() / 2, distance,
                                      source->Volume * source->Output->Gain() * source->Rolloff->Evaluate(distance)};
                    // The twin is stopped before this tick's block is rendered, so that it doesn't
                    // double the sound in m_heard.
                    if (IsOfTheOtherClient(start)) {
                        source->Stop();
                        continue;
                    }
                    m_starts.push_back(start);
                }
                playing[source] = time;
            }
        }
        // Replacing the whole map forgets the sources that no longer play. The old pointers are
        // just compared as keys, so it doesn't matter if a source is gone by now.
        m_playing = std::move(playing);
    }
    /// The client of Bo, who talks, is in the same process and plays the same sounds.
    bool IsOfTheOtherClient(const Start& p_start) const {
        // Two starts are twins if they have the same sound, nearly the same distance and less than
        // three ticks between them. After a start in tick 100, one in tick 102 is a twin and one
        // in tick 103 is not.
        return std::ranges::any_of(m_starts, [&](const Start& p_one) {
            return p_one.Sound == p_start.Sound && p_one.Frame + 3 * BLOCK > p_start.Frame &&
                   std::abs(p_one.Distance - p_start.Distance) < 0.5f;
        });
    }

    /// The robot attacks, so that there are warnings to hear.
    void AddRobot() {
        GameEntity& robot =
            AddEntityTemplateInstance(Online.Server().game.CreateEntity(), AssetReference{"MeleeRobot2"});
        const Quaternion heading = Player().Get<Transforms::Rotation>().Value;
        // Nine units ahead of the player and turned by 180 degrees against her heading, so that it
        // faces her.
        robot.Add<Transforms::Position>({PlaceOf(Player()) + heading * FORWARD * 9});
        robot.Add<Transforms::Rotation>({heading * Quaternion::FromEuler({0, 180, 0})});
    }

    // Start and count are in frames and are multiplied by the channels here. The range isn't
    // checked, so callers have to keep it within the samples.
    static float LoudnessOf(const std::vector<float>& p_samples, size_t p_frame, size_t p_count, int32_t p_channels) {
        const auto first = p_samples.begin() + static_cast<std::ptrdiff_t>(p_channels * p_frame);
        const auto last = first + static_cast<std::ptrdiff_t>(p_channels * p_count);
        return Engine::LoudnessOf({.Channels = p_channels, .Samples = {first, last}},
                                  static_cast<float>(p_count) / Engine::SAMPLE_RATE);
    }
    /// How much louder the mix is with that sound, in decibels, in the tenth of a second in which it can be heard best.
    float RiseBy(const Start& p_start) const {
        constexpr size_t SLICE = 3 * BLOCK;
        // Decibels can't be subtracted, but energies can. If the mix has an energy of 4 and the
        // sound alone has 3, the rest is 1, and the sound raises the mix fourfold, which is about
        // 6 dB.
        const auto energy = [](float p_decibels) { return std::pow(10.0, p_decibels / 10); };
        std::vector<float> own(p_start.Data->Samples.begin(), p_start.Data->Samples.end());
        // Brings the stored samples to the scale of m_heard and makes them as loud as they were at
        // the ears.
        for (float& sample : own) sample *= p_start.Gain / 32768;
        // Fills up with silence to whole slices, so that the end of the sound is measured too: 2.5
        // slices become 3. A length of exactly 2 also becomes 3, and the silent slice can't raise
        // the maximum.
        own.resize((own.size() / SLICE + 1) * SLICE);
        double most = 1;
        for (size_t at = 0; at + SLICE <= own.size(); at += SLICE) {
            // A sound that outlasts the recording is compared only as far as the recording goes.
            if (2 * (p_start.Frame + at + SLICE) > m_heard.Samples.size()) break;
            const double all = energy(LoudnessOf(m_heard.Samples, p_start.Frame + at, SLICE, 2));
            const double rest = all - energy(LoudnessOf(own, at, SLICE, 1));
            // The estimate of the sound alone can exceed the mix, which would make the rest zero
            // or negative. The floor of a hundredth prevents that and limits the rise to 20 dB. As
            // most begins at 1, the result is never below 0 dB.
            most = std::max(most, all / std::max(rest, all / 100));
        }
        return static_cast<float>(10 * std::log10(most));
    }
    void AddRises() {
        for (const Start& start : m_starts) {
            // Everything whose name starts with Robot shares one entry. A Footstep at 5 m goes to
            // "Footstep, 3 to 14 m", and the test looks its entries up by exactly such keys, so a
            // change of these texts has to be made there too.
            const std::string sound = start.Sound.starts_with("Robot") ? "Warnings of robots" : start.Sound;
            const char* place = start.Distance < 3 ? ", own" : start.Distance < 14 ? ", 3 to 14 m" : ", further away";
            m_rises[sound + place].push_back(RiseBy(start));
        }
    }

    const std::shared_ptr<Engine::SoundMix> m_mix = Engine::SoundMix::Open();
    bool m_isRecording = false;
    Engine::SoundData m_heard{.Channels = 2};
    std::vector<Start> m_starts;
    std::map<std::string, std::vector<float>> m_rises;  // in decibels
    std::map<const Engine::AudioSource*, float> m_playing;
};

TEST_F(MixTour, DISABLED_TwoMinutesOfAMatch) {
    Contexts& bo = AddCompanion("Bo");
    ASSERT_NO_FATAL_FAILURE(Arrive());
    CreateInput<Voice::Inputs::VoiceLocalMute>(bo, {Online.IdOf("Bo"), false});
    CreateInput<Teams::Inputs::InvitePlayer>(bo, {Online.IdOf("Ann")});
    WAIT(Online, Shows("Join the team of Bo?"));
    RunTicks(10);
    Hold({EKey::Y});
    ASSERT_NO_FATAL_FAILURE(EnterMatch());
    ASSERT_NO_FATAL_FAILURE(AwaitChannels(bo, 2));
    Newcomer ann(Client(), 1), companion(bo, 2);
    // Recording and the emptied Played begin at the same tick, so that the same index means the
    // same moment in both. The comparison of voice and mix and the sum at the end rely on that.
    m_isRecording = true;
    Service.Of(Client()).Played.clear();
    for (int tick = 0; tick < 120 * 30; ++tick) {
        ann.Play();
        companion.Play();
        // Bo says something every ten seconds.
        if (tick % 300 == 0) Service.Of(bo).Say(TestVoice::Vowel(2).Samples);
        // True in the first 60 ticks of every 300, which is two seconds from the moment he begins
        // to speak.
        CreateInput<Voice::WalkieTalkie::SetWalkieTalkieTransmission>(bo, {tick % 300 < 60});
        if (tick % 300 == 100) AddRobot();
        RunTicks(1);
    }
    const std::vector<float>& voice = Service.Of(Client()).Played;
    constexpr size_t WINDOW = 12 * BLOCK;  // 0.4 seconds
    // Windows in which the voice is at -50 dB or less are left out, since his pauses would
    // otherwise pull the median down. The shorter of the two recordings sets the end.
    for (size_t frame = 0; 2 * (frame + WINDOW) <= std::min(voice.size(), m_heard.Samples.size()); frame += WINDOW)
        if (const float loudness = LoudnessOf(voice, frame, WINDOW, 2); loudness > -50)
            m_rises["Voice, beside all else"].push_back(loudness - LoudnessOf(m_heard.Samples, frame, WINDOW, 2));
    AddRises();
    for (auto& [sound, rises] : m_rises) {
        std::ranges::sort(rises);
        // Each list was created by adding a value, so it isn't empty, and after sorting the middle
        // element is the median.
        std::cout << sound << ": " << rises.size() << " times, " << rises[rises.size() / 2] << " dB\n";
    }
    for (const char* sound : {"Footstep, 3 to 14 m", "Warnings of robots, 3 to 14 m", "Voice, beside all else"}) {
        // This has to come before the operator[] below, which would add an empty list for a
        // missing key, and that has no middle element.
        ASSERT_TRUE(m_rises.contains(sound)) << sound;
        EXPECT_GT(m_rises[sound][m_rises[sound].size() / 2], 2) << sound << " can't be heard";
    }
    // The voice is mixed in only after all measurements, because they compare against a mix
    // without it.
    for (size_t i = 0; i < std::min(voice.size(), m_heard.Samples.size()); ++i) m_heard.Samples[i] += voice[i];
    const auto pictures = std::filesystem::canonical("/proc/self/exe").parent_path() / "pictures";
    Engine::SavePng(Engine::Spectrogram(m_heard), pictures / "match.png");
    std::ofstream(pictures / "match.wav", std::ios::binary) << Engine::EncodeWav(m_heard);
}

}
