#include "net/transport/UdpDatagrams.h"

#include <cstddef>
#include <cstring>

#include "net/transport/AddressProof.h"
#include "net/transport/BytesBuffer.h"

namespace Drovix::Networking::Udp {

namespace {

constexpr size_t NUMBER_SIZE = sizeof(uint32_t);

/// The bytes after the header: the connection's number, then commands. Empty when there is no room for a number.
std::span<const uint8_t> BodyOf(std::span<const uint8_t> p_datagram) {
    if (p_datagram.size() < sizeof(ENetProtocolHeader)) return {};
    const bool hasTime = ReadUshort(p_datagram) & ENET_PROTOCOL_HEADER_FLAG_SENT_TIME;
    const std::span<const uint8_t> body =
        p_datagram.subspan(hasTime ? sizeof(ENetProtocolHeader) : offsetof(ENetProtocolHeader, sentTime));
    return body.size() < NUMBER_SIZE ? std::span<const uint8_t>() : body;
}

std::span<const uint8_t> CommandsOf(std::span<const uint8_t> p_datagram) {
    const std::span<const uint8_t> body = BodyOf(p_datagram);
    return body.empty() ? body : body.subspan(NUMBER_SIZE);
}

}

uint32_t ReadConnectionNumber(std::span<const uint8_t> p_datagram) {
    const std::span<const uint8_t> body = BodyOf(p_datagram);
    uint32_t number = 0;
    if (!body.empty()) std::memcpy(&number, body.data(), NUMBER_SIZE);
    return number;
}

void UseConnectionNumbers(ENetHost& p_host) {
    // The library has room for a checksum. It puts the connection's number there, and then asks for the sum. The number
    // itself costs nothing, and the network checks what it carries anyway.
    p_host.checksum = [](const ENetBuffer* p_buffers, size_t) -> enet_uint32 {
        return ReadConnectionNumber({static_cast<const uint8_t*>(p_buffers->data), p_buffers->dataLength});
    };
}

std::optional<uint16_t> ReadSender(std::span<const uint8_t> p_datagram) {
    if (p_datagram.size() < sizeof(ENetProtocolHeader)) return std::nullopt;
    const uint16_t sender = ReadUshort(p_datagram) & ENET_PROTOCOL_MAXIMUM_PEER_ID;
    return sender == ENET_PROTOCOL_MAXIMUM_PEER_ID ? std::nullopt : std::optional(sender);
}

std::optional<ConnectRequest> ReadConnectRequest(std::span<const uint8_t> p_datagram) {
    const std::span<const uint8_t> command = CommandsOf(p_datagram);
    if (command.size() < sizeof(ENetProtocolConnect)) return std::nullopt;
    if ((command[0] & ENET_PROTOCOL_COMMAND_MASK) != ENET_PROTOCOL_COMMAND_CONNECT) return std::nullopt;
    const uint32_t data = ReadUint(command.subspan(offsetof(ENetProtocolConnect, data)));
    ConnectRequest request{TypeIn(data), data, 0};
    if (request.Type > EClientType::Server) return std::nullopt;
    std::memcpy(&request.ConnectId, &command[offsetof(ENetProtocolConnect, connectID)], sizeof request.ConnectId);
    return request;
}

std::optional<int> CountMessages(std::span<const uint8_t> p_datagram, uint16_t p_lastMessage, int p_mostAhead) {
    std::span<const uint8_t> rest = CommandsOf(p_datagram);
    int messages = 0;
    // The library never sends more at once. For each acknowledgement it walks through all that it has sent, so somebody
    // who sends thousands of them could keep it busy.
    for (int room = ENET_PROTOCOL_MAXIMUM_PACKET_COMMANDS; !rest.empty(); --room) {
        if (room == 0) return std::nullopt;
        const uint8_t kind = rest[0] & ENET_PROTOCOL_COMMAND_MASK;
        size_t size = enet_protocol_command_size(kind);
        if (size == 0 || rest.size() < size) return std::nullopt;
        switch (kind) {
            case ENET_PROTOCOL_COMMAND_SEND_RELIABLE: {
                const uint16_t number =
                    ReadUshort(rest.subspan(offsetof(ENetProtocolCommandHeader, reliableSequenceNumber)));
                // Numbers begin again at 0 after the largest one. Messages up to p_lastMessage are repetitions, which
                // the library drops.
                const auto ahead = static_cast<int16_t>(number - p_lastMessage);
                if (ahead > p_mostAhead) return std::nullopt;
                size += ReadUshort(rest.subspan(offsetof(ENetProtocolSendReliable, dataLength)));
                ++messages;
                break;
            }
            case ENET_PROTOCOL_COMMAND_SEND_UNSEQUENCED:
                size += ReadUshort(rest.subspan(offsetof(ENetProtocolSendUnsequenced, dataLength)));
                ++messages;
                break;
            // Our programs never send these: they split large datagrams themselves, and their unreliable ones have no
            // order.
            case ENET_PROTOCOL_COMMAND_SEND_UNRELIABLE:
            case ENET_PROTOCOL_COMMAND_SEND_FRAGMENT:
            case ENET_PROTOCOL_COMMAND_SEND_UNRELIABLE_FRAGMENT:
                return std::nullopt;
        }
        if (rest.size() < size) return std::nullopt;
        rest = rest.subspan(size);
    }
    return messages;
}

}
