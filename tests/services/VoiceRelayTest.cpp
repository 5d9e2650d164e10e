#include "services/VoiceRelay.h"

#include <gtest/gtest.h>

#include <random>

namespace Drovix::Services {
namespace {

using namespace Voip;

constexpr int64_t NOW = 1000, LATER = 2000;

struct VoiceRelayTest : testing::Test {
    static Token TokenOf(const std::string& p_user, const std::string& p_channel = "") {
        return Token::Sign({p_user, p_channel, LATER}, "key");
    }
    static std::string Joining(const Token& p_login, const Token& p_channel) {
        return Seal(Presence{1, false, {{7, p_channel.ToText()}}}, p_login);
    }
    /// Whether that address is sent anything when Ann speaks.
    bool Hears(const Address& p_address) {
        Relay.Receive("ann", Joining(TokenOf("Ann"), TokenOf("Ann", "radio")), NOW);
        Sent.clear();
        Relay.Receive("ann", Seal(Spoken{0, {7}, "speech"}, TokenOf("Ann")), NOW);
        return Sent.contains(p_address);
    }

    std::set<Address> Sent;
    VoiceRelay Relay{"key", [this](const Address& p_to, std::string_view) { Sent.insert(p_to); }};
};

TEST_F(VoiceRelayTest, AdmitsOnlyWithValidTokensOfOneUser) {
    const std::pair<Token, Token> refused[] = {
        {Token::Sign({"A", "", LATER}, "another key"), TokenOf("A", "radio")},
        {Token::Sign({"B", "", NOW}, "key"), TokenOf("B", "radio")},
        {TokenOf("C"), Token::Sign({"C", "radio", LATER}, "another key")},
        {TokenOf("D"), Token::Sign({"D", "radio", NOW}, "key")},
        {TokenOf("E"), TokenOf("Ann", "radio")},
        {TokenOf("F"), TokenOf("F", "hub")},
        {TokenOf("G", "radio"), TokenOf("G", "radio")},
    };
    for (const auto& [login, channel] : refused) {
        Relay.Receive(login.Claims.User, Joining(login, channel), NOW);
        EXPECT_FALSE(Hears(login.Claims.User)) << login.Claims.User;
    }
    const std::string genuine = Joining(TokenOf("Bo"), TokenOf("Bo", "radio"));
    Relay.Receive("bo", genuine, NOW);
    Relay.Receive("who recorded it", genuine, NOW);
    EXPECT_TRUE(Hears("bo"));
    EXPECT_FALSE(Hears("who recorded it"));
}

TEST_F(VoiceRelayTest, AnswersNothingThatWasTamperedWith) {
    std::minstd_rand chance;
    for (int i = 0; i < 2000; ++i) {
        std::string datagram = Joining(TokenOf("Bo"), TokenOf("Bo", "radio"));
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
