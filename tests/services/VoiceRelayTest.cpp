/*
 * Checks a relay that passes speech between users whose signed tokens say who they are and which
 * channel they may use. Most tests call the relay directly: Join sends presences, HearersOf sends
 * speech, and the relay hands its answers to Deliver, which notes the receivers and picks up the
 * proof for the next presence. User names serve as addresses, and the time is an argument, so
 * nothing has to wait. The last test goes over real UDP.
 */
#include "services/VoiceRelay.h"

#include <gtest/gtest.h>

#include <functional>
#include <random>

namespace Drovix::Services {
namespace {

using namespace Voip;

constexpr int64_t NOW = 100'000, LATER = 200'000;

struct VoiceRelayTest : testing::Test {
    // A token with an empty channel is a login, and one that names a channel is a right.
    static Token Login(const std::string& p_user, int64_t p_expires = LATER) {
        return Token::Sign({p_user, "", p_expires}, "key");
    }
    static Token Right(const std::string& p_user, Voip::Rights p_rights = {.MaySpeak = true},
                       int64_t p_expires = NOW + Voip::Rights::SECONDS, const std::string& p_channel = "radio") {
        return Token::Sign({p_user, p_channel, p_expires, p_rights}, "key");
    }
    /// The user joins as a client does: the first presence brings the proof for the second.
    void Join(const Token& p_login, const Token& p_right, int64_t p_now = NOW, Vector3 p_position = {}) {
        OwnLogin = p_login;
        for (int i = 0; i < 2; ++i) {
            // In the first round, Proof may still be that of the user who joined before. The
            // relay's answer replaces it before Receive returns, so the second round has the right
            // one.
            Datagram = Seal(Presence{++Counter, false, {{7, p_right.ToText(), p_position}}, Proof}, p_login);
            Relay.Receive(p_login.Claims.User, Datagram, p_now);
        }
    }
    void Deliver(const Address& p_to, std::string_view p_datagram) {
        Sent.insert(p_to);
        BytesSent += p_datagram.size();
        // Datagrams for others don't open with this signature, so only a roster for the joining
        // user changes the proof.
        const std::optional<Packet> packet = Open(p_datagram, OwnLogin.Signature);
        const auto* roster = packet ? std::get_if<Roster>(&*packet) : nullptr;
        if (roster && roster->SeatId == 0) Proof = roster->Proof;
    }
    /// The users who get what this one says.
    std::set<Address> HearersOf(const std::string& p_user, int64_t p_now = NOW,
                                const std::string& p_speech = "speech") {
        Sent.clear();
        // This seal fits users who joined with a login that ends at LATER. With another end the
        // signature differs, and the relay would not take the speech as theirs.
        Relay.Receive(p_user, Seal(Spoken{0, {7}, p_speech}, Login(p_user)), p_now);
        return Sent;
    }

    uint32_t Counter = 0;
    Token OwnLogin;
    std::string Datagram, Proof;
    std::set<Address> Sent;
    size_t BytesSent = 0;
    VoiceRelay Relay{"key", std::bind_front(&VoiceRelayTest::Deliver, this)};
};

TEST_F(VoiceRelayTest, AdmitsOnlyWithValidTokensOfOneUser) {
    Join(Login("Ann"), Right("Ann"));
    // Each pair is wrong in one way. B and D end at NOW, which is already too late. F has a right
    // for another channel under the same number 7, and G shows a right where a login belongs.
    const std::pair<Token, Token> refused[] = {
        {Token::Sign({"A", "", LATER}, "another key"), Right("A")},
        {Login("B", NOW), Right("B")},
        {Login("C"), Token::Sign({"C", "radio", LATER}, "another key")},
        {Login("D"), Right("D", {}, NOW)},
        {Login("E"), Right("Ann")},
        {Login("F"), Right("F", {}, NOW + 60, "hub")},
        {Right("G"), Right("G")},
    };
    for (const auto& [login, right] : refused) {
        Join(login, right);
        EXPECT_FALSE(HearersOf("Ann").contains(login.Claims.User)) << login.Claims.User;
    }
    Join(Login("Bo"), Right("Bo"));
    // Bo's second presence holds a valid proof, but it was given to his address, so the copy
    // neither adds a receiver nor moves him.
    Relay.Receive("who recorded it", Datagram, NOW);
    EXPECT_EQ(HearersOf("Ann"), std::set<Address>{"Bo"});
}

TEST_F(VoiceRelayTest, NobodyCanHaveVoicesSentToAnotherAddress) {
    Join(Login("Ann"), Right("Ann"));
    Join(Login("Bo"), Right("Bo"));
    const std::string forged = Seal(Presence{++Counter, false, {{7, Right("Bo").ToText()}}}, Login("Bo"));
    BytesSent = 0;
    Relay.Receive("victim", forged, NOW);
    // The answer to an address without proof is smaller than the question, so a false sender
    // address multiplies no traffic.
    EXPECT_LT(BytesSent, forged.size());
    Relay.Receive("victim", Seal(Presence{++Counter, false, {{7, Right("Bo").ToText()}}, "guess"}, Login("Bo")), NOW);
    EXPECT_EQ(HearersOf("Ann"), std::set<Address>{"Bo"});
}

TEST_F(VoiceRelayTest, AFloodOfSpeechIsNotForwarded) {
    Join(Login("Ann"), Right("Ann"));
    Join(Login("Bo"), Right("Bo"));
    int forwarded = 0;
    // All packets come in the same second and Bo is the one hearer, so the sum counts the packets
    // that passed.
    for (int packet = 0; packet < 1000; ++packet) forwarded += static_cast<int>(HearersOf("Ann").size());
    EXPECT_GE(forwarded, 100) << "a second of speech may come late";
    EXPECT_LE(forwarded, 200);
    EXPECT_EQ(HearersOf("Ann", NOW + 1), std::set<Address>{"Bo"});
    EXPECT_EQ(HearersOf("Ann", NOW + 1, std::string(MOST_OPUS_BYTES + 1, ' ')), std::set<Address>{}) << "too large";
}

TEST_F(VoiceRelayTest, InACrowdEachHearsTheNearest) {
    const Voip::Rights nearby{.MaySpeak = true, .Range = 40};
    Join(Login("Ann"), Right("Ann", nearby));
    const auto nameAt = [](int p_metres) { return "User" + std::to_string(p_metres); };
    for (int metres = 1; metres <= 14; ++metres)
        Join(Login(nameAt(metres)), Right(nameAt(metres), nearby), NOW, {static_cast<float>(metres), 0, 0});
    // The farthest speaks first, so each is the nearest of those who have spoken and gets through.
    // In the next round all 14 are speaking, and Ann gets the nearest 12, without those at 13 and
    // 14 metres.
    for (int metres = 14; metres > 0; --metres) EXPECT_TRUE(HearersOf(nameAt(metres)).contains("Ann")) << metres;
    for (int metres = 14; metres > 0; --metres)
        EXPECT_EQ(HearersOf(nameAt(metres)).contains("Ann"), metres <= 12) << metres;
    EXPECT_TRUE(HearersOf("User14", NOW + 2).contains("Ann")) << "the others are silent";
}

TEST_F(VoiceRelayTest, ARightEndsAfterAMinuteAlsoForThoseWhoAreInAndKeepQuietAboutIt) {
    Join(Login("Ann"), Right("Ann"));
    Join(Login("Bo"), Right("Bo"));
    Join(Login("Mute"), Right("Mute", {.MaySpeak = false}));
    EXPECT_TRUE(HearersOf("Mute").empty());
    EXPECT_EQ(HearersOf("Ann"), (std::set<Address>{"Bo", "Mute"}));

    // Only Bo's rights are renewed. The others go on with what they have.
    for (int64_t now = NOW; now <= NOW + 55; now += 5) {
        Join(Login("Bo"), Right("Bo", {.MaySpeak = true}, now + 60), now);
        Join(Login("Ann"), Right("Ann"), now);
    }
    // Mute has sent nothing since NOW and is gone before the right ends. Ann's right ends at NOW +
    // 60, when she can neither speak nor listen, while Bo's last one is good until NOW + 115.
    EXPECT_EQ(HearersOf("Ann", NOW + 59), std::set<Address>{"Bo"});
    EXPECT_TRUE(HearersOf("Ann", NOW + 60).empty());
    EXPECT_TRUE(HearersOf("Bo", NOW + 60).empty());
    Join(Login("Ann"), Right("Ann"), NOW + 61);
    EXPECT_TRUE(HearersOf("Ann", NOW + 61).empty());
}

TEST_F(VoiceRelayTest, RightsEndAlsoInAChannelWhereNobodyHasValidOnes) {
    const auto joinAndSpeak = [this](int64_t p_now) {
        for (const char* user : {"Ann", "Bo"}) Join(Login(user), Right(user), p_now);
        return HearersOf("Ann", p_now);
    };
    EXPECT_EQ(joinAndSpeak(NOW), std::set<Address>{"Bo"});
    for (int64_t now = NOW + 5; now < NOW + 60; now += 5) EXPECT_EQ(joinAndSpeak(now), std::set<Address>{"Bo"});
    // Both keep sending the same rights, which end at NOW + 60, so from here on no valid right is
    // left in the channel.
    for (int64_t now = NOW + 60; now < NOW + 300; now += 5) EXPECT_TRUE(joinAndSpeak(now).empty()) << now - NOW;
    EXPECT_TRUE(joinAndSpeak(NOW + 3600).empty()) << "after both were away, nobody remembers the channel";
}

TEST_F(VoiceRelayTest, APlayerWhoHasLeftIsForgottenAlsoWhenTheClockIsSetBack) {
    Join(Login("Ann"), Right("Ann"));
    Join(Login("Bo"), Right("Bo"));
    constexpr int64_t BEFORE = NOW - 3600;
    Join(Login("Ann"), Right("Ann"), BEFORE);
    // Bo was last seen at NOW, 3600 seconds ahead of this clock. His age is negative, and a mere
    // comparison would take him for present for another hour.
    EXPECT_TRUE(HearersOf("Ann", BEFORE).empty());
}

TEST_F(VoiceRelayTest, AClientMayTellAPlaceOnlyNearTheOneThatTheServerSaw) {
    const auto near = [](float p_x) { return Voip::Rights{.MaySpeak = true, .Range = 40, .Place = {p_x, 0, 0}}; };
    Join(Login("Ann"), Right("Ann", near(0)), NOW, {10, 0, 0});
    // Bo says 10, but the server saw him at 100. That is 90 metres off, so his word doesn't count.
    Join(Login("Bo"), Right("Bo", near(100)), NOW, {10, 0, 0});
    EXPECT_TRUE(HearersOf("Bo").empty()) << "he says that he stands beside her";
    EXPECT_TRUE(HearersOf("Ann").empty());
    // Cyd is 10 metres from the place in the right and is believed. From 45 it is 35 metres to
    // Ann, within the range of 40; from 55 it would be 45.
    Join(Login("Cyd"), Right("Cyd", near(55)), NOW, {45, 0, 0});
    EXPECT_EQ(HearersOf("Ann"), std::set<Address>{"Cyd"});
}

TEST_F(VoiceRelayTest, TheLastLoginCountsWhateverTheClocksOfTheServersSay) {
    for (const int64_t lead : {0, -3000, 5000}) {
        Join(Login("Bo"), Right("Bo"));
        const std::string ann = "Ann" + std::to_string(lead);
        // The second login ends 1 or 3001 seconds before the first, or 4999 after it. So the end
        // can't tell which is newer, and the order of arrival must.
        const Token first = Login(ann, LATER), second = Login(ann, LATER + lead - 1);
        Join(first, Right(ann));
        Join(second, Right(ann));
        EXPECT_TRUE(HearersOf("Bo").contains(ann)) << lead;
        Sent.clear();
        Join(first, Right(ann));
        EXPECT_TRUE(Sent.empty()) << "an old login never comes back";
        Join(first, Right(ann, {.MaySpeak = true}, NOW + 120), NOW + 60);
        EXPECT_TRUE(Sent.empty()) << "also not when the newer one has been silent for long";
    }
}

TEST_F(VoiceRelayTest, AnswersNothingThatWasTamperedWith) {
    std::minstd_rand chance;
    for (int i = 0; i < 2000; ++i) {
        std::string datagram = Seal(Presence{1, false, {{7, Right("Bo").ToText()}}}, Login("Bo"));
        // XOR with 1 to 255 changes the byte in any case. Every second datagram is then also cut,
        // by at least one byte and perhaps to nothing.
        datagram[chance() % datagram.size()] ^= static_cast<char>(1 + chance() % 255);
        if (i % 2) datagram.resize(chance() % datagram.size());
        Relay.Receive("bo", datagram, NOW);
    }
    EXPECT_TRUE(Sent.empty());
}

TEST(VoiceHost, AnswersALoginOverUdp) {
    const VoiceHost host("127.0.0.1:0", "key");
    const Address address = UdpSocket::Resolve("127.0.0.1:" + std::to_string(host.Port()));
    const UdpSocket client(address);
    const Token login = Token::Sign({"Ann", "", std::time(nullptr) + 3600}, "key");
    client.Send(address, Seal(Presence{1}, login));
    const auto answer = client.Receive(30'000);
    ASSERT_TRUE(answer);
    EXPECT_TRUE(std::get<Roster>(Open(answer->Bytes, login.Signature).value()).IsAdmitted);
}

}
}
