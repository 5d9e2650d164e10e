/*
 * Tests voice chat from end to end with a voice service inside the test: one client speaks,
 * another one's output is collected, and its loudness tells whether the voice came through. Match
 * and service have separate clocks that must advance together for sound to flow. The fixture opens
 * a session, sets factions and waits for channels before any test speaks. Other tests ask the
 * server for signed tokens, break the service or the network, and look at the notices, logs and
 * channels that result.
 */
#include "core/device/DeviceFile.h"
#include "core/device/KeyStore.h"
#include "data/audio/Sounds.h"
#include "data/ui/Notifications.h"
#include "data/world/Moderation.h"
#include "presentation/audio/voice/TokenRequest.h"
#include "presentation/audio/voice/VoiceSystem.h"
#include "tests/TestEpisode.h"
#include "tests/TestHands.h"
#include "tests/TestVoice.h"

namespace Drovix::Audio::Voice {
namespace {

// Samples per second for one ear; stereo buffers hold twice as many values.
constexpr size_t SECOND = Engine::SAMPLE_RATE;

/// The loudness in one ear, from a sample on.
float Level(std::span<const float> p_stereo, size_t p_from, size_t p_count, size_t p_ear = 0) {
    // Root mean square, so a steady tone of amplitude 0.5 that only flips its sign gives 0.5.
    // Values are interleaved, hence 2 * i + p_ear, and the buffer must hold at least 2 * (p_from +
    // p_count) of them.
    float energy = 0;
    for (size_t i = p_from; i < p_from + p_count; ++i) energy += p_stereo[2 * i + p_ear] * p_stereo[2 * i + p_ear];
    return std::sqrt(energy / static_cast<float>(p_count));
}
// Measures from 0.25 s to 0.75 s, which leaves out the delay at the start and the fading end. The
// buffer must therefore hold at least 0.75 s.
float Level(std::span<const float> p_stereo) { return Level(p_stereo, SECOND / 4, SECOND / 2); }

/// The first two players are fixers, the third is one of the occult.
struct VoiceChat : testing::Test {
    // Channels depend on the open session and on the factions, so both are set first. All
    // microphones begin closed, and only the first player's is opened here.
    void SetUp() override {
        Match.Server().game.ReplaceUnique<TimedSessions::TimedSession>({TimedSessions::ETimedSessionState::Open, {}});
        for (int i = 0; i < 3; ++i) SetFaction(Match.Server(), TestPlayers::NameOf(i), i < 2 ? "fixers" : "occult");
        ASSERT_TRUE(AwaitChannels(1)) << Match.Errors();
        Place(1, {0, 0.1f, 3});
        Place(2, {0, 0.1f, -3});
        EXPECT_EQ(Service.Of(Match.Client(0)).OpenMicrophones, 0);
        Mute(0, 0, false);
    }

    void Run(int p_ticks) {
        // One service tick follows each match tick. Running the match alone would let game time
        // pass without the service moving any sound.
        for (; p_ticks > 0; --p_ticks) Match.RunTicks(1), Service.RunTick();
    }
    size_t ChannelsOf(int p_client) { return Match.Client(p_client).network.GetGroup(AllOf<VoiceChannel>()).size(); }
    // Waits for the clients in turn, up to 3000 ticks each, and names the first one that does not
    // get there. Only the match is ticked here, not the service.
    testing::AssertionResult AwaitChannels(size_t p_count) {
        for (const int client : {0, 1, 2})
            if (!Match.RunUntil([&] { return ChannelsOf(client) == p_count; }, 3000))
                return testing::AssertionFailure() << "client " << client << " has " << ChannelsOf(client);
        return testing::AssertionSuccess();
    }
    void Place(int p_client, Vector3 p_place) {
        CreateCommand<Transforms::Teleport>(Match.Server(), {p_place}, IdOf(Players.OnServer(p_client)));
        // The teleport happens on the server; these ticks carry the new place to the clients and
        // the voice service.
        Run(20);
    }
    std::string ServiceTime() { return Match.Client(0).network.Unique<VoiceSession>().Session->ServiceTime(); }
    // With the same index twice a player switches the own microphone; otherwise p_client stops
    // hearing p_whom.
    void Mute(int p_client, int p_whom, bool p_isMuted) {
        CreateInput<Inputs::VoiceLocalMute>(Match.Client(p_client), {TestPlayers::NameOf(p_whom), p_isMuted});
        Run(5);
    }

    /// The first player speaks a WAV file; gives what another one plays from its first sample on.
    std::vector<float> HeardBy(int p_client, float p_seconds = 1) {
        const auto file = DeviceFolders::Current->Data / "speech.wav";
        WriteDeviceFile(file, Engine::EncodeWav(TestVoice::Vowel(p_seconds)));
        const std::string wav = ReadDeviceFile(file).value();
        std::vector<float> speech;
        // Skips the 44 bytes of the WAV header and joins two bytes, low one first. The masks
        // matter because char may be signed: without them a low byte of 0x80 or more would
        // overwrite the high one.
        for (size_t i = 44; i < wav.size(); i += 2)
            speech.push_back(Voip::FromSample(static_cast<int16_t>((wav[i] & 255) | (wav[i + 1] & 255) << 8)));
        Service.Of(Match.Client(0)).Say(speech);
        // Cleared after the speech is queued and before any tick, so an index in the result
        // measures the time since speaking began.
        Service.Of(Match.Client(p_client)).Played.clear();
        // 30 ticks are one second of speech, and 25 more let the delayed end arrive.
        Run(static_cast<int>(30 * p_seconds) + 25);
        return Service.Of(Match.Client(p_client)).Played;
    }

    // Declared before the players, so the service is there when the clients start and outlives
    // them. Match refers into Players and must stay below it.
    TestVoice Service;
    TestPlayers Players{3};
    TestMatch& Match = Players.Match;
};

TEST_F(VoiceChat, AVoiceIsSoonThereFromItsSideAndFainterWithDistance) {
    const std::vector<float> near = HeardBy(1);
    EXPECT_NEAR(Level(near), 0.16f, 0.04f);
    const auto first = std::ranges::find_if(near, [](float p_sample) { return std::abs(p_sample) > 0.05f; });
    // Halved because the iterator counts the values of both ears.
    const float delay = static_cast<float>(first - near.begin()) / 2 / SECOND;
    RecordProperty("delay", std::to_string(delay));
    EXPECT_LT(delay, 0.12f) << "two sound cards and the way must fit into what is left of 200 ms";

    Place(1, {0, 0.1f, 20});
    EXPECT_NEAR(Level(HeardBy(1)) / Level(near), 0.25f, 0.05f);
    Place(1, {4, 0.1f, 0});
    const std::vector<float> beside = HeardBy(1);
    // The speaker is now off to one side, so the ear turned to it must get more than twice the
    // level of the other.
    EXPECT_GT(Level(beside, SECOND / 4, SECOND / 2, 0), 2 * Level(beside, SECOND / 4, SECOND / 2, 1));
    Place(1, {0, 0.1f, 45});
    EXPECT_EQ(Level(HeardBy(1)), 0);
    EXPECT_EQ(Match.Errors(), "");
}

// Goes through each reason for silence in turn: another faction, the listener's mute, the
// speaker's own mute and a moderator's. Hearing the voice again after the listener's mute shows
// that the silence came from it.
TEST_F(VoiceChat, IsSilentForTheOtherFactionAndUnderEachMute) {
    EXPECT_EQ(Level(HeardBy(2)), 0);
    Mute(1, 0, true);
    EXPECT_EQ(Level(HeardBy(1)), 0);
    EXPECT_TRUE(TestPlayers::Find(Match.Client(1), 0)->Get<VoiceChatParticipant>().IsLocalMuted);
    Mute(1, 0, false);
    EXPECT_GT(Level(HeardBy(1)), 0.1f);

    Mute(0, 0, true);
    EXPECT_EQ(Service.Of(Match.Client(0)).OpenMicrophones, 0);
    EXPECT_EQ(Level(HeardBy(1)), 0);
    Mute(0, 0, false);
    Players.OnServer(0).Set<Moderation::ForceMuted>(true);
    Run(15);
    EXPECT_EQ(Level(HeardBy(1)), 0);
    EXPECT_STREQ(WhyMicrophoneIsOff(Match.Client(0)), "Settings.MutedByModerator");
}

TEST_F(VoiceChat, TheDeviceRemembersForEachPlayerWhomThatOneHasMuted) {
    Mute(1, 0, true);
    SettingsStore::SetString("Voice.MutedUsers", "eve\n");  // by an earlier version, for the whole device
    // A second match on the same device, with the same player names, has to find what the first
    // one stored. The old device-wide list goes to the first player and must not show up for the
    // second.
    TestPlayers next(2);
    const auto mutesOf = [&](int p_client) { return next.Match.Client(p_client).network.Unique<LocalMutes>().UserIds; };
    EXPECT_EQ(mutesOf(0), Set<Text>({"eve"})) << "the first player has muted nobody else";
    EXPECT_EQ(mutesOf(1), Set<Text>({TestPlayers::NameOf(0)}));
}

TEST_F(VoiceChat, WithoutAMicrophoneThePlayerIsToldStillHearsAndIsHeardWhenThereIsOneAgain) {
    const auto notices = [&](int p_client) {
        return Match.Client(p_client).uI.GetGroup(AllOf<Drovix::UI::Notifications::Notification>()).size();
    };
    Service.Of(Match.Client(1)).HasMicrophone = false;
    // Opening the microphone without having one gives a single notice, and listening goes on.
    Mute(1, 1, false);
    EXPECT_EQ(notices(1), 1u);
    EXPECT_TRUE(WhyMicrophoneIsOff(Match.Client(1)));
    EXPECT_GT(Level(HeardBy(1)), 0.1f);

    // Here the microphone disappears while it is open, and the voice must return without the
    // player pressing anything once there is one again.
    Service.Of(Match.Client(0)).HasMicrophone = false;
    Run(5);
    EXPECT_EQ(notices(0), 1u);
    EXPECT_TRUE(WhyMicrophoneIsOff(Match.Client(0)));
    Service.Of(Match.Client(0)).HasMicrophone = true;
    EXPECT_GT(Level(HeardBy(1)), 0.1f);
    EXPECT_FALSE(WhyMicrophoneIsOff(Match.Client(0)));
    EXPECT_EQ(Match.Errors(), "");
}

TEST_F(VoiceChat, TheMicrophonesButtonSaysWhetherThePlayerIsHeard) {
    Contexts& client = Match.Client(0);
    CreateInput<Inputs::VoiceLocalMute>(client, {TestPlayers::NameOf(0), true});
    // Stops at the very first tick on which the button shows off, since the microphone must be
    // closed by then and not some ticks later. Mute() would run five ticks and hide such a delay.
    for (int ticks = 0; ticks < 5 && !WhyMicrophoneIsOff(client); ++ticks) Run(1);
    EXPECT_EQ(Service.Of(Match.Client(0)).OpenMicrophones, 0) << "heard although the button shows it as off";
    // Not yet known whether there is a microphone: the player is not muted, but the button must
    // not claim that anybody hears it.
    Service.Of(Match.Client(0)).HasMicrophone = std::nullopt;
    Mute(0, 0, false);
    EXPECT_FALSE(client.network.Is<LocalPlayerMuted>());
    EXPECT_TRUE(WhyMicrophoneIsOff(client));
    Service.Of(Match.Client(0)).HasMicrophone = true;
    Run(1);
    EXPECT_FALSE(WhyMicrophoneIsOff(client));
    EXPECT_GT(Level(HeardBy(1)), 0.1f);
}

TEST_F(VoiceChat, StaysContinuousWhenOnePacketInTwentyIsLost) {
    Service.LosesOneIn = 20;
    const std::vector<float> heard = HeardBy(1, 6);
    // Looks at each 20 ms on its own, because an average over six seconds would hide a short gap.
    // The extra ticks in HeardBy supply the samples the last window needs.
    for (size_t from = SECOND / 4; from < 6 * SECOND; from += SECOND / 50)
        ASSERT_GT(Level(heard, from, SECOND / 50), 0.04f) << "a gap after " << from * 1000 / SECOND << " ms";
}

TEST_F(VoiceChat, TheRadioCarriesFarWhileHeldAndIsFilteredAlsoAfterARejoin) {
    using namespace WalkieTalkie;
    // Mean step between neighbouring samples of one ear, divided by the loudness. The division
    // makes a faint and a loud voice comparable, so only a changed spectrum alters the result.
    const auto sharpness = [](const std::vector<float>& p_stereo) {
        std::vector<float> steps(p_stereo.size());
        for (size_t i = 2; i < steps.size(); ++i) steps[i] = p_stereo[i] - p_stereo[i - 2];
        return Level(steps) / Level(p_stereo);
    };
    const float plain = sharpness(HeardBy(1));
    StartEpisode(Match);
    ASSERT_TRUE(AwaitChannels(2)) << Match.Errors();
    // Far beyond the reach of the plain voice, so anything heard from here on must come over the
    // radio.
    Place(1, {0, 0.1f, 200});
    EXPECT_EQ(Level(HeardBy(1)), 0);
    const auto listen = [&](bool p_isOn) {
        Match.Client(1).game.ReplaceUnique<AudioSettingsComponent>(
            {.VoiceChatActivated = true, .WalkieTalkieActivated = p_isOn});
    };
    // Leaves and rejoins the radio channel, so the filter has to be applied to the new channel
    // too.
    listen(false);
    ASSERT_TRUE(Match.RunUntil([&] { return ChannelsOf(1) == 1; }));
    listen(true);
    ASSERT_TRUE(AwaitChannels(2));

    // The test sends the input itself: the button would take it back at once, since nobody holds it.
    CreateInput<SetWalkieTalkieTransmission>(Match.Client(0), {true});
    TestHands::PutAway(Match.Client(0));
    Run(15);
    const std::vector<float> radio = HeardBy(1);
    EXPECT_GT(Level(radio), 0.03f);
    EXPECT_GT(sharpness(radio), 1.5f * plain);
    EXPECT_EQ(Level(HeardBy(2)), 0);
}

TEST_F(VoiceChat, TheServerSignsOnlyForTheSendersUserAndChannels) {
    const auto channelOf = [&](int p_client) {
        return (*Match.Client(p_client).network.GetGroup(AllOf<VoiceChannel>()).begin())
            .Get<VoiceChannel>()
            .ChannelName;
    };
    const std::string time = ServiceTime();
    const auto isSigned = [&](int p_user, Text p_channel, const std::string& p_time) {
        // A refusal also gives an answer, only without a token. Waiting for the answer keeps a
        // slow reply from passing as a refusal.
        TokenRequest request(Match.Client(0), TestPlayers::NameOf(p_user), std::move(p_channel), p_time);
        EXPECT_TRUE(Match.RunUntil([&] { return request.Poll() != nullptr; })) << "a refusal is an answer too";
        return request.Poll() && request.Poll()->Token.has_value();
    };
    EXPECT_TRUE(isSigned(0, channelOf(0), time));
    EXPECT_FALSE(isSigned(0, channelOf(2), time));
    EXPECT_FALSE(isSigned(1, channelOf(0), time));
    EXPECT_FALSE(isSigned(1, {}, time));
    const std::string later = std::to_string(std::time(nullptr) + 3600);
    // No time at all, a bare one an hour ahead, and a genuine text whose last characters are
    // replaced by that later time. The server must accept only a time text left as the service
    // gave it.
    for (const std::string& forged : {std::string(), later, time.substr(0, time.size() - later.size()) + later})
        EXPECT_FALSE(isSigned(0, channelOf(0), forged)) << forged;
}

TEST_F(VoiceChat, TheServerSignsWhatThePlayerMayDoNowAndWhereItIs) {
    const Text channel =
        (*Match.Client(0).network.GetGroup(AllOf<VoiceChannel>()).begin()).Get<VoiceChannel>().ChannelName;
    // Asks anew on each call, so the result shows the rights of this moment. It is empty when the
    // server refuses, and each token must expire 60 s after the service's time.
    const auto rights = [&]() -> std::optional<Voip::Rights> {
        const std::string time = ServiceTime();
        TokenRequest request(Match.Client(0), TestPlayers::NameOf(0), channel, time);
        if (!Match.RunUntil([&] { return request.Poll() != nullptr; }) || !request.Poll()->Token) return std::nullopt;
        const auto claims = Voip::Token::Parse(*request.Poll()->Token).value().Claims;
        EXPECT_EQ(claims.Expires, Voip::ReadTime(time, TestVoice::KEY).value() + 60);
        return claims.Rights;
    };
    Place(0, {7, 0.1f, 5});
    ASSERT_TRUE(rights());
    EXPECT_TRUE(rights()->MaySpeak);
    EXPECT_GT(rights()->Range, 0);
    EXPECT_LT(Distance(rights()->Place, {7, 0.1f, 5}), 1);
    // A muted player still gets a token, but without the right to speak; a banned one gets none.
    Players.OnServer(0).Set<Moderation::ForceMuted>(true);
    EXPECT_FALSE(rights()->MaySpeak);
    Players.OnServer(0).Set<Moderation::Banned>(true);
    EXPECT_FALSE(rights());
}

TEST_F(VoiceChat, ATeleportAndTheEndOfAMuteRenewTheRightsAtOnce) {
    Players.OnServer(0).Set<Moderation::ForceMuted>(true);
    Run(15);
    EXPECT_EQ(Level(HeardBy(1)), 0);
    Players.OnServer(0).Set<Moderation::ForceMuted>(false);
    // Only the 40 ticks of these two moves lie between the end of the mute and the speech, far
    // less than the 60 s a token lasts. Waiting for expiry would leave the speaker silent or at
    // the old place.
    for (const int player : {0, 1}) Place(player, {300, 0.1f, 2.0f * static_cast<float>(player)});
    EXPECT_GT(Level(HeardBy(1)), 0.1f);
    EXPECT_EQ(Match.Errors(), "");
}

TEST_F(VoiceChat, ComesBackAfterAnOutageWithGrowingPausesAndEndsWithItsSwitch) {
    Service.IsAbsent = true;
    ASSERT_TRUE(AwaitChannels(0));
    std::array<size_t, 2> notices{};
    for (int second = 0; second < 40; ++second) {
        Run(30);
        for (int client : {0, 1})
            notices[client] =
                std::max(notices[client],
                         Match.Client(client).uI.GetGroup(AllOf<Drovix::UI::Notifications::Notification>()).size());
    }
    const auto isFailure = [](const Engine::LogLine& p_line) {
        return p_line.Text.find("Voice Login Error") != std::string::npos;
    };
    const auto failures = std::ranges::count_if(Match.Log.Lines(), isFailure);
    // Three clients with two to four attempts each in about 40 s. A fixed pause of 5 s would make
    // some eight attempts each, 24 in all, and fail.
    EXPECT_GE(failures, 3 * 2);
    EXPECT_LE(failures, 3 * 4);
    EXPECT_EQ(notices[0], 1u);
    EXPECT_EQ(notices[1], 0u) << "a player without a microphone needs no news of it";
    Service.IsAbsent = false;
    ASSERT_TRUE(AwaitChannels(1));
    Run(20);
    EXPECT_GT(Level(HeardBy(1)), 0.1f);

    Match.Client(1).game.ReplaceUnique<AudioSettingsComponent>({.VoiceChatActivated = false});
    Run(2);
    EXPECT_FALSE(Match.Client(1).network.HasUnique<VoiceClient>());
    EXPECT_EQ(ChannelsOf(1), 0u);
}

TEST_F(VoiceChat, ARefusedChannelDoesNotHoldUpTheNextOne) {
    SetFaction(Match.Server(), TestPlayers::NameOf(0), "occult");
    ASSERT_TRUE(Match.RunUntil([&] { return ChannelsOf(0) == 0; }));
    SetFaction(Match.Server(), TestPlayers::NameOf(0), "fixers");
    // Only 20 ticks are allowed, so a refused request must not make the next channel wait for a
    // retry pause.
    EXPECT_TRUE(Match.RunUntil([&] { return ChannelsOf(0) == 1; }, 20));
    // Shows that a refusal really happened; otherwise the test could pass without meeting its
    // case.
    EXPECT_TRUE(Match.Log.Contains("_world: Refused"));
}

TEST_F(VoiceChat, NobodySpeaksWithTheLoginOfTheUserBefore) {
    NetworkEntity& client = *Match.Client(0).network.UniqueEntity<VoiceClient>();
    const auto before = client.Get<VoiceClient>().Client->GetLoginSession("before");
    // Signed with the service's own key and valid for ten minutes, so the service has no reason to
    // reject this login. The client itself must notice that the name is not its player's.
    before->BeginLogin("test:1", Voip::Token::Sign({"before", "", std::time(nullptr) + 600}, TestVoice::KEY).ToText());
    client.Replace<VoiceSession>({{"", "before", ""}, before});
    Run(90);
    EXPECT_EQ(client.Get<VoiceSession>().AccountId.Name, TestPlayers::NameOf(0));
    EXPECT_GT(Level(HeardBy(1)), 0.1f);
}

TEST_F(VoiceChat, WhereUdpIsBlockedAlsoOneWhoOnlyListensReadsWhyEverybodyIsSilent) {
    Match.Wires.BlocksUdp = Service.IsAbsent = true;
    // Logging in afresh makes the client meet the blocked network from the start. Its microphone
    // is closed, and yet it must get the notice, unlike in a plain outage.
    Match.Disconnect(1);
    Run(30);
    Players.LogIn(1);
    using Drovix::UI::Notifications::NotificationText;
    const auto news = Match.Client(1).uI.GetGroup(AllOf<NotificationText>());
    ASSERT_TRUE(Match.RunUntil([&] { return !news.empty(); }, 900));
    EXPECT_TRUE(View((*news.begin()).Get<NotificationText>().Value).starts_with("This network lets no UDP through"));
}

TEST(VoiceRadioFilter, HoldsAnOvershootAtFullScale) {
    // A low-pass filter overshoots after a sudden step. Stored in 16 bits without a limit, 33000
    // would wrap round to -32536, which the check for negative values catches.
    std::vector<int16_t> step(200, 32767);
    VoiceRadioFilter(EFilterType::LowPass, 2000).RadioFilter(step);
    EXPECT_GE(std::ranges::min(step), 0);
    EXPECT_EQ(std::ranges::max(step), 32767);
}

}
}
