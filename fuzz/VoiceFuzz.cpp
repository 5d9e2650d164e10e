// Datagrams of the voice service: from strangers, and from somebody who has logged in and seals what he likes.
#include <sodium.h>

#include "engine/voice/VoiceCodec.h"
#include "engine/voice/VoicePackets.h"

using namespace Drovix::Voip;

static std::string Sealed(std::string_view p_body, const Signature& p_key) {
    constexpr size_t START = 1, NONCE = crypto_secretbox_NONCEBYTES, MAC = crypto_secretbox_MACBYTES;
    std::string datagram(START + NONCE + MAC + p_body.size(), 0);
    auto* nonce = reinterpret_cast<uint8_t*>(datagram.data()) + START;
    crypto_secretbox_easy(nonce + NONCE, reinterpret_cast<const uint8_t*>(p_body.data()), p_body.size(), nonce,
                          p_key.data());
    return datagram;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* p_data, size_t p_size) {
    static const Token LOGIN = Token::Sign({"user", "", 1}, "key");
    static JitterBuffer speaker;
    static uint32_t s_sequence = 0;
    const std::string_view input(reinterpret_cast<const char*>(p_data), p_size);
    (void)ClaimsOf(input);
    (void)Claims::Parse(input);
    (void)Token::Parse(input);
    (void)Open(input, LOGIN.Signature);
    const std::optional<Packet> packet = Open(Sealed(input, LOGIN.Signature), LOGIN.Signature);
    if (packet) (void)Open(Seal(*packet, LOGIN), LOGIN.Signature);

    // Speech may be any bytes, and the sequence numbers jump.
    speaker.Push(s_sequence += p_size > 0 ? p_data[0] % 4 : 1, std::string(input));
    if (packet && std::holds_alternative<Heard>(*packet)) speaker.Push(std::get<Heard>(*packet).Sequence, "");
    Frame frame{};
    speaker.Pull(frame);
    return 0;
}
