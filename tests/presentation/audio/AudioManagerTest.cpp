/*
 * Plays sounds made from small recipes and checks how loud they are, when they start and end, and
 * who gets a voice. Many tests open a mix and render it by hand, so they need no sound card and
 * can measure the samples. RunFrame moves clips on and Render draws samples from the voices, so a
 * clip is given a frame before it is listened to. The last two tests run real speakers on SDL's
 * disk driver instead, where samples are taken in the background and the tests have to wait.
 */
#include "presentation/audio/AudioManager.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <cmath>
#include <deque>
#include <fstream>
#include <numeric>

#include "core/assets/AssetLoad.h"
#include "core/assets/ContentFile.h"
#include "engine/Provided.h"
#include "engine/devices/SoundCard.h"
#include "engine/sound/AudioListener.h"
#include "presentation/audio/SoundLibrary.h"
#include "tests/core/assets/TestContent.h"
#include "tests/engine/TestScene.h"
#include "tests/support/Patience.h"
#include "tests/support/TestFolder.h"

namespace Drovix::Audio {
namespace {

using Engine::RunFrame;

// Describes a tone of 440 Hz that lasts one second. The settings are followed by a comma, so they
// must not be empty, and they come without outer braces.
std::string Tone(const std::string& p_settings) {
    return "{" + p_settings + R"(, "Recipe": {"Length": 1, "Layers": [{"From": 440}]}})";
}

class Sounds : public Engine::TestScene {
protected:
    // Makes loads finish within the call, so tests can look at the result at once. It stands
    // before the content so that it is in force while the content is set up and until it is gone.
    const Replaced m_threads{AIOThreadPool::ThreadingDisabled, true};

    // Starts at zero, so negative samples never count and silence gives exactly 0.
    struct Loudness {
        float Left = 0, Right = 0;
    };
    /// The peaks that the two ears hear of a sound.
    static Loudness Hear(const char* p_key, Vector3 p_place) {
        const auto mix = Engine::SoundMix::Open();
        const auto clip = AudioManager::Play({p_key}, p_place);
        RunFrame(0.01);
        // Samples alternate between left and right, so a fifth of the rate in floats is a tenth of
        // a second of sound.
        std::vector<float> samples(Engine::SAMPLE_RATE / 5);
        mix->Render(samples);
        clip->Stop();
        Loudness heard;
        for (size_t i = 0; i < samples.size(); i += 2)
            heard = {std::max(heard.Left, samples[i]), std::max(heard.Right, samples[i + 1])};
        return heard;
    }

    // Counts sources below an object named "[Sound Assets]" in any scene; a sound attached to some
    // other object is not included.
    static std::ptrdiff_t Playing() {
        std::ptrdiff_t count = 0;
        for (const auto& scene : Engine::Scene::All())
            if (const Engine::Object* sounds = scene->FindObject("[Sound Assets]"))
                count +=
                    std::ranges::count_if(sounds->FindAllBelow<Engine::AudioSource>(), &Engine::AudioSource::IsPlaying);
        return count;
    }

    // Beep falls silent beyond a distance of 40, and Tune sounds the same from everywhere. Motor
    // has two conditions on its user data, at least 0.5 and less than 2. Sour holds a note that
    // doesn't exist, H4. Song lasts six seconds, long enough to be treated differently from the
    // tones of one second.
    const Assets::TestContent m_content{{
        {"Beep", {"EngineSoundAsset", Tone(R"("Group": "Sfx", "Distances": {"Min": 2, "Max": 40})")}},
        {"Tune", {"EngineSoundAsset", Tone(R"("Group": "Music", "SpatialBlend": 0)")}},
        {"Motor", {"EngineSoundAsset", Tone(R"("UserDataPlayStopCondition": [
            {"Condition": "GreaterEqual", "Value": 0.5}, {"Condition": "Less", "Value": 2}],
            "UserDataPitchCurve": {"keys": [{"time": 0, "value": 1}, {"time": 1, "value": 2}]})")}},
        {"Sour", {"EngineSoundAsset", R"({"Recipe": {"Length": 2, "Tracks": [{"Layers": [{}], "Notes": "C4 H4"}]}})"}},
        {"Song", {"EngineSoundAsset", R"({"Recipe": {"Length": 6, "Layers": [{"From": 440}]}})"}},
        {"Recording", {"Ogg", Assets::ReadContentFile("tests/presentation/audio/LeftTone.ogg")}},
        {"Recorded", {"EngineSoundAsset", R"({"Clip": "Recording", "SpatialBlend": 0})"}},
        {"Fountain", {"Object", R"({"Components": {"PlaySoundOnEnable": {"SoundAsset": "Beep"}}})"}},
    }};
};

TEST_F(Sounds, AreHeardWhereTheyAre) {
    Engine::Object& ears = Engine::Object::Create("Ears");
    ears.Add<Engine::AudioListener>();
    const Loudness left = Hear("Beep", {-2, 0, 0}), right = Hear("Beep", {2, 0, 0});
    EXPECT_GT(left.Left, 3 * left.Right);
    EXPECT_GT(right.Right, 3 * right.Left);
    const float near = Hear("Beep", {0, 0, 2}).Left, far = Hear("Beep", {0, 0, 20}).Left;
    EXPECT_GT(far, 0.001f);
    EXPECT_LT(far, near / 4);
    // One step past the greatest distance of 40, nothing may be left.
    EXPECT_LT(Hear("Beep", {0, 0, 41}).Left, 1e-4f);
    const Loudness flat = Hear("Tune", {-500, 0, 0});
    EXPECT_GT(flat.Left, 0.1f);
    EXPECT_NEAR(flat.Left, flat.Right, 0.01f);

    ears.SetLocalRotation(Quaternion::FromEuler({0, 90, 0}));
    const Loudness turned = Hear("Beep", {0, 0, 2});
    EXPECT_GT(turned.Left, 3 * turned.Right) << "after a turn to the right, a sound from ahead comes from the left";
}

TEST_F(Sounds, OfACrowdFarAwayTakeNoVoiceFromOneNearby) {
    Engine::Object::Create("Ears").Add<Engine::AudioListener>();
    const auto mix = Engine::SoundMix::Open();
    // At a distance of 50 these are out of reach, so they must not use up the voices that the near
    // sound needs.
    for (int i = 0; i < 300; ++i) AudioManager::Play({"Beep"}, Vector3{0, 0, 50});
    EXPECT_GT(Hear("Beep", {0, 0, 2}).Left, 0.01f);
}

TEST_F(Sounds, OfACrowdNearbyLeaveVoicesForThePlayersOwn) {
    Engine::Object::Create("Ears").Add<Engine::AudioListener>();
    const auto mix = Engine::SoundMix::Open();
    // The steps are too quiet to be heard, but each takes a voice.
    const Replaced quiet(std::bind_front(&AudioManager::SetGroupVolume, EAudioGroupName::Sfx), 0.0f, -79);
    // The distances run from 39 down to 3 and start over, so each step is within the reach of 40
    // and counts as heard.
    for (int step = 0; step < 500; ++step) AudioManager::PlayIfHeard({"Beep"}, Vector3{0, 0, 39.0f - step % 37});
    const auto playing = Playing();
    // At 1.7 below the ears this is closer than any step of the crowd, so it has to get a voice
    // even after 500 others have asked.
    AudioManager::PlayIfHeard({"Beep"}, {0, -1.7f, 0});
    EXPECT_EQ(Playing(), playing + 1) << "the player's own step";
    EXPECT_GT(Hear("Tune", {}).Left, 0.1f);
}

TEST_F(Sounds, InALoopWaitForAFreeVoice) {
    const auto mix = Engine::SoundMix::Open();
    const auto silence = std::make_shared<const Engine::StoredSound>(Engine::SoundData{.Samples = {0, 0, 0, 0}});
    std::deque<Engine::Voice> crowd;
    // A looped voice doesn't end by itself, so one that has ended right after its creation found
    // no room. That is how the loop knows that the mix is full.
    while (crowd.empty() || !crowd.back().HasEnded())
        crowd.emplace_back(mix, silence, 0.0f, Engine::Voice::Values{.Loop = true});
    const auto fountain = AudioManager::Instantiate({"Tune"});
    fountain->SetLoop(true);
    fountain->Play();
    // The fountain finds no voice during these frames. Because it loops, it has to keep trying
    // instead of counting as finished.
    for (int frame = 0; frame < 5; ++frame) RunFrame(0.01);
    crowd.clear();
    std::vector<float> samples(Engine::SAMPLE_RATE / 5);
    mix->Render(samples);  // the voices of the crowd fade out
    // This frame lets the fountain take one of the voices that have just become free.
    RunFrame(0.01);
    mix->Render(samples);
    EXPECT_GT(std::ranges::max(samples), 0.1f);
}

TEST_F(Sounds, AreHeardAgainWhenOpenAlHasForgottenThem) {
    const auto mix = Engine::SoundMix::Open();
    const auto tone = [] {
        Engine::SoundData sound{.Samples = std::vector<float>(3 * Engine::SAMPLE_RATE, 0.5f)};
        return std::make_shared<const Engine::StoredSound>(sound);
    };
    // Its peak is 0.5 * 0.1 = 0.05, too low to pass the check for 0.2 in place of the sound under
    // test. It plays throughout, so its data must not be dropped to make room for others.
    const Engine::Voice song(mix, tone(), 0, {.Gain = 0.1f, .Loop = true});
    std::vector<std::shared_ptr<const Engine::StoredSound>> sounds;
    for (int i = 0; i < 20; ++i) sounds.push_back(tone());  // 6 MB
    // The second round is the point of the test: by then the other sounds have been through, and
    // one that was dropped has to be handed over again.
    for (int round = 0; round < 2; ++round) {
        for (const auto& sound : sounds) {
            const Engine::Voice voice(mix, sound, 0, {});
            std::vector<float> samples(Engine::SAMPLE_RATE / 10);
            mix->Render(samples);
            EXPECT_GT(std::ranges::max(samples), 0.2f);
        }
    }
    EXPECT_FALSE(song.HasEnded());
}

TEST_F(Sounds, BeginWhereTheyShouldWhenTheyAreLong) {
    const auto mix = Engine::SoundMix::Open();
    // The first 20 seconds are silent and the last 10 are not, so a voice that wrongly began at
    // the start would not be heard.
    Engine::SoundData song{.Samples = std::vector<float>(30 * Engine::SAMPLE_RATE)};
    std::fill(song.Samples.end() - 10 * Engine::SAMPLE_RATE, song.Samples.end(), 0.5f);
    Engine::Voice voice(mix, std::make_shared<const Engine::StoredSound>(song), 20.5f, {});
    std::vector<float> samples(Engine::SAMPLE_RATE / 10);
    const auto isHeard = [&] {
        mix->Render(samples);
        return std::ranges::max(samples) > 0.2f;
    };
    EXPECT_FLOAT_EQ(voice.Time(), 20.5f);
    // A long sound may need some pictures before it is heard, so it gets up to 20 tries.
    for (int picture = 0; picture < 20 && !isHeard(); ++picture) voice.Set({});
    EXPECT_TRUE(isHeard());
    // A render here takes 0.05 seconds. If the first try succeeds, the check above makes it two:
    // 20.5 + 0.1 = 20.6.
    EXPECT_NEAR(voice.Time(), 20.6f, 0.05f);
}

TEST_F(Sounds, ComeFromOggFilesWithBothChannels) {
    // The recording has its tone on the left channel, so swapped or merged channels would show
    // here.
    const Loudness heard = Hear("Recorded", {});
    EXPECT_NEAR(heard.Left, 0.5f, 0.1f);
    EXPECT_LT(heard.Right, 0.05f);
    EXPECT_FLOAT_EQ(AudioManager::Instantiate({"Recorded"})->Length(), 0.5f);
}

TEST_F(Sounds, FollowTheVolumeOfTheirGroupAndOfAll) {
    Engine::Object::Create("Ears").Add<Engine::AudioListener>();
    const float full = Hear("Tune", {}).Left;
    // The second number is the volume during the test, the first the one to go back to. They are
    // in decibels: -20 is a factor of 10^(-20/20) = 0.1, hence the tenth expected of Tune.
    const Replaced silent(std::bind_front(&AudioManager::SetGroupVolume, EAudioGroupName::Sfx), 0.0f, -80),
        quiet(std::bind_front(&AudioManager::SetGroupVolume, EAudioGroupName::Master), 0.0f, -20);
    EXPECT_LT(Hear("Beep", {}).Left, 1e-4f);
    EXPECT_NEAR(Hear("Tune", {}).Left, full / 10, 0.002f);
}

TEST_F(Sounds, AreNoLouderWhenStartedTwiceAtOnce) {
    const float once = Hear("Tune", {}).Left;
    // No frame runs between this start and the one inside Hear, so both fall into the same moment.
    // Added up, they would be twice as loud.
    const auto first = AudioManager::Play({"Tune"});
    EXPECT_NEAR(Hear("Tune", {}).Left, once, 0.01f);
}

TEST_F(Sounds, OfRobotsThatCallTogetherPlayOneAfterTheOther) {
    Engine::Object::Create("Ears").Add<Engine::AudioListener>();
    // This call is out of reach at 41, so it must not take a turn from the six that follow.
    AudioManager::PlayInTurn({"Beep"}, {0, 0, 41});
    for (int i = 0; i < 6; ++i) AudioManager::PlayInTurn({"Beep"}, {0, 0, 2});
    // The sound lasts for a second. Three of them start within the next two seconds, and the others are left out.
    for (const int expected : {1, 1, 1, 0}) {
        for (int frame = 0; frame < 5; ++frame) RunFrame(0.1);
        EXPECT_EQ(Playing(), expected);
        for (int frame = 0; frame < 5; ++frame) RunFrame(0.1);
    }
}

TEST_F(Sounds, ThatAreLongTakeMemoryOnlyWhileTheyPlay) {
    const Engine::SoundSlot& song = *SoundLibrary::Find("Song").Variants[0];
    EXPECT_FALSE(song.Data);
    // Playing twice shows that data let go after the first time is loaded again.
    for (int play = 0; play < 2; ++play) {
        const auto clip = AudioManager::Play({"Song"});
        RunFrame(0.1);
        EXPECT_TRUE(clip->IsPlaying());
        EXPECT_TRUE(clip->IsReadyToPlay());
        RunFrame(0.1);
        EXPECT_TRUE(song.Data);
        clip->Stop();
        // The data may stay for a few frames after the stop, but no longer than these three.
        for (int frame = 0; frame < 3; ++frame) RunFrame(0.1);
        EXPECT_FALSE(song.Data);
    }
}

TEST_F(Sounds, StopWithoutAClick) {
    const auto mix = Engine::SoundMix::Open();
    const auto clip = AudioManager::Play({"Tune"});
    RunFrame(0.01);
    // The sound stops at a crest of its wave, where a cut would be widest.
    std::vector<float> samples(2), before(2);
    // Renders one pair of samples at a time until the left one is at least 0.1 and no longer
    // rising. The limit of a tenth of a second covers 44 waves at 440 Hz, so a crest is found long
    // before it.
    for (int i = 0; i < Engine::SAMPLE_RATE / 10 && (samples[0] < 0.1f || samples[0] > before[0]); ++i) {
        before = samples;
        mix->Render(samples);
    }
    ASSERT_GT(samples[0], 0.1f);
    clip->Stop();
    std::vector<float> after(2048);
    mix->Render(after);
    // The first sample after the stop has to follow on from the crest. The sound then fades within
    // 1024 pairs, and the next buffer is silent.
    EXPECT_NEAR(after[0], samples[0], 0.05f);
    EXPECT_NEAR(after.back(), 0, 0.01f);
    mix->Render(after);
    EXPECT_LT(std::ranges::max(after), 0.001f);
}

TEST_F(Sounds, GoBackWhenTheyEndAndComeAgainAsNew) {
    auto first = AudioManager::Play({"Beep"}), tune = AudioManager::Play({"Tune"});
    const AudioClip* const used = first.get();
    // A clip in use must not be given out a second time.
    EXPECT_NE(AudioManager::Instantiate({"Beep"}), first);
    // Without these two settings the clip would end after its one second and go back by itself, as
    // the 1.5 seconds below are longer.
    first->ReleaseOnStop = false;
    first->SetLoop(true);
    first->SetVolume(0.2f);
    for (int frame = 0; frame < 15; ++frame) RunFrame(0.1);
    EXPECT_TRUE(tune->IsDestroyed()) << "music is not pooled";
    EXPECT_TRUE(first->IsPlaying());
    AudioManager::ReleaseAudioClip(first);

    auto again = AudioManager::Play({"Beep"});
    // The same object comes back from the pool, so the loop, volume and release settings changed
    // above must have been reset.
    EXPECT_EQ(again.get(), used);
    EXPECT_TRUE(again->ReleaseOnStop);
    EXPECT_FALSE(again->Loop());
    EXPECT_EQ(again->Volume(), 1);
    RunFrame(0.25);
    again->Pause();
    for (int frame = 0; frame < 15; ++frame) RunFrame(0.1);
    EXPECT_FLOAT_EQ(again->Time(), 0.25f) << "a paused one stays";
    // Releasing by hand a clip that releases itself is reported in the log.
    AudioManager::ReleaseAudioClip(again);
    EXPECT_TRUE(Log.Contains("Beep is an auto release clip."));
}

TEST_F(Sounds, EndWithWhatTheyAreAttachedTo) {
    Engine::Object& robot = Engine::Object::Create("Robot");
    const auto clip = AudioManager::Play({"Beep"}, robot);
    robot.Destroy();
    // Playing a clip whose object is gone must neither fail nor bring it back.
    clip->Play();
    RunFrame(0.1);
    EXPECT_TRUE(clip->IsDestroyed());
    EXPECT_FALSE(clip->IsPlaying());
    // The destroyed clip must not have stayed in the pool, or this call could receive it.
    EXPECT_TRUE(AudioManager::Play({"Beep"})->IsPlaying());
}

TEST_F(Sounds, AreStartedStoppedAndTunedByUserData) {
    const auto motor = AudioManager::Instantiate({"Motor"});
    // Both conditions must hold: 0 is below 0.5, 1 fits, 2 is no longer less than 2, and 0.5 just
    // fits.
    for (const auto& [value, plays] : {std::pair(0.0f, false), {1, true}, {2, false}, {0.5f, true}}) {
        motor->SetUserData(value);
        EXPECT_EQ(motor->IsPlaying(), plays) << value;
    }
    // The last value was 0.5, halfway along the curve from 1 to 2. Motor has no curve for its
    // volume, which therefore stays at 1.
    EXPECT_FLOAT_EQ(motor->Pitch(), 1.5f);
    EXPECT_EQ(motor->Volume(), 1);
}

TEST_F(Sounds, PlayWhileTheirObjectIsEnabled) {
    const auto load = Assets::GetOrLoadAssetAsync("Fountain");
    ASSERT_TRUE(load->IsDone());
    Engine::Object& fountain = load->Prefab()->Clone();
    for (const bool isOn : {true, false, true}) {
        fountain.SetActive(isOn);
        // These frames take 1.5 seconds, longer than the one second of Beep, so it is still
        // playing at the end only if it repeats.
        for (int frame = 0; frame < 15; ++frame) RunFrame(0.1);
        // The search includes inactive objects, since the fountain is switched off in the second
        // round.
        EXPECT_EQ(fountain.FindBelow<Engine::AudioSource>(Engine::ESearch::All)->IsPlaying(), isOn);
    }
}

TEST_F(Sounds, ThatAreBrokenSayWhereAndAreSilent) {
    // A broken recipe gives a silent clip and a message naming the file, the track and the note,
    // whereas decoding a broken Ogg file directly throws.
    const auto clip = AudioManager::Play({"Sour"});
    RunFrame(0.1);
    EXPECT_FALSE(clip->IsPlaying());
    EXPECT_TRUE(Log.Contains("Sour.json: Recipe.Tracks[0]: \"H4\" is no note"));
    EXPECT_THROW(Engine::DecodeOgg("OggS, but no more"), Engine::SoundError);
}

TEST_F(Sounds, OneWindOfALoopRisesWhileTheNextOneFalls) {
    const Engine::SoundLayer wind{.Wave = Engine::EWave::Noise, .Swell = 0.5f};
    for (const bool isStereo : {false, true}) {
        const auto sound = Engine::Synthesize(
            {.Length = 2, .IsLoop = true, .IsStereo = isStereo, .Rate = 24000, .Layers = {wind, wind}});
        const auto middle = sound.Samples.begin() + std::ssize(sound.Samples) / 2;
        const auto power = [](auto p_first, auto p_last) { return std::inner_product(p_first, p_last, p_first, 0.0); };
        // The power is the sum of the squared samples. Two equal layers keep it even across both
        // halves of the loop when one makes up for the other.
        EXPECT_NEAR(power(sound.Samples.begin(), middle) / power(middle, sound.Samples.end()), 1, 0.1);
    }
}

TEST_F(Sounds, HaveThePitchOfTheirNotes) {
    // The brackets unfold from the inside: [A4]*1 C#5 played twice, then A4, gives A4 C#5 A4 C#5
    // A4. At a tempo of 60 each note fills one second.
    const Engine::SoundData sound =
        Engine::Synthesize({.Length = 5, .Rate = 24000, .Tempo = 60, .Tracks = {{{{}}, "[[A4]*1 C#5]*2 A4", 0}}});
    // Counts how often the wave rises through zero in each second. That happens once per wave, so
    // the count is the frequency: 440 for A4 and 554 for C#5.
    int rises[5] = {};
    for (size_t i = 1; i < sound.Samples.size(); ++i)
        rises[i / 24000] += sound.Samples[i - 1] < 0 && sound.Samples[i] >= 0;
    for (int second = 0; second < 5; ++second) EXPECT_NEAR(rises[second], second % 2 ? 554 : 440, 2);
    EXPECT_THROW(Engine::Synthesize({.Length = 2, .Tracks = {{{{}}, "A4]*2", 0}}}), Engine::SoundError);
}

TEST_F(Sounds, AreHeardAsSoonAsThereIsASoundCard) {
    const TestFolder folder;  // newer versions of SDL refuse /dev/null
    // With a driver that doesn't exist the speakers can't open, which plays the part of a missing
    // sound card.
    const Replaced played(EnvironmentVariable{"SDL_DISKAUDIOFILE"}, folder / "played"),
        none(EnvironmentVariable{"SDL_AUDIODRIVER"}, "none of these");
    const auto wait = [] { std::this_thread::sleep_for(std::chrono::milliseconds(5)); };
    std::atomic<int> taken = 0;
    const Engine::Speakers speakers;
    EXPECT_FALSE(speakers.IsOpen());
    EXPECT_TRUE(Log.Contains("goes on without sound"));
    // Counts how often samples are taken from the mix, which has to go on without a card.
    const Engine::SoundFilter counter(Engine::SoundMix::Current(), [&](std::span<float>) { ++taken; });
    EXPECT_TRUE(StepUntil([&] { return taken > 1; }, wait)) << "or no sound would ever end";

    // Overrides the variable a second time. Locals are undone in reverse order, so the value from
    // before the test comes back last.
    const Replaced plugged(EnvironmentVariable{"SDL_AUDIODRIVER"}, "disk");
    EXPECT_TRUE(StepUntil([&] { return speakers.IsOpen(); }, wait));
    // Starts the count again, so that what was taken before the card appeared doesn't pass for
    // playback.
    taken = 0;
    EXPECT_TRUE(StepUntil([&] { return taken > 1; }, wait));
}

TEST_F(Sounds, ReachTheSoundCard) {
    // This driver of the sound card plays into one file and hears another.
    const std::vector<float> spoken{0.25f, -0.5f, 0.75f};
    const TestFolder folder;
    const std::string speech = folder / "speech";
    // The temporary stream closes at the end of this statement, so the three floats are in the
    // file before the microphone opens it.
    std::ofstream(speech).write(reinterpret_cast<const char*>(spoken.data()), 3 * sizeof(float));
    // The driver and its files must be set before the speakers and the microphone are created
    // below.
    const Replaced driver(EnvironmentVariable{"SDL_AUDIODRIVER"}, "disk"),
        played(EnvironmentVariable{"SDL_DISKAUDIOFILE"}, folder / "played"),
        heard(EnvironmentVariable{"SDL_DISKAUDIOFILEIN"}, speech);
    std::atomic<bool> isHeard = false;
    const Engine::Speakers speakers;
    Engine::Microphone microphone;
    ASSERT_TRUE(speakers.IsOpen());
    const Engine::SoundFilter listener(Engine::SoundMix::Current(), [&](std::span<float> p_samples) {
        if (std::ranges::max(p_samples) > 0.1f) isHeard = true;
    });
    AudioManager::Play({"Tune"});
    std::vector<float> recorded;
    // The frame takes no time but lets clips update; the pause gives the sound card's side real
    // time to work.
    const auto step = [&] {
        RunFrame(0);
        microphone.Read(recorded);
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    };
    EXPECT_TRUE(StepUntil([&] { return isHeard.load(); }, step));
    EXPECT_TRUE(StepUntil([&] { return recorded.size() >= spoken.size(); }, step));
    EXPECT_EQ(microphone.State(), Engine::Microphone::EState::Open);
    ASSERT_GE(recorded.size(), spoken.size());
    // Compares the first three samples, and whatever the microphone delivers after them is
    // ignored.
    EXPECT_TRUE(std::equal(spoken.begin(), spoken.end(), recorded.begin())) << "mono, at the rate of the mix";
}

}
}
