// The bytes of a snapshot, after the tag 0 of its datagram. Numbers are MessagePack.
//
//     payload    array of 1 + n: extension 98 with the n sizes, then n pieces of the body, each an LZ4 block (bin 32)
//     body       tick, reference tick (0: a full snapshot), number of entities (always five bytes), the entities
//     entity     its id less the one before, for each component by ascending number its data key and body, then 0
#pragma once
#include <optional>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>

#include "core/types/MessagePack.h"
#include "data/replication/SnapshotMessage.h"
#include "net/transport/Packet.h"

namespace Drovix::Serialization::Binary {

inline constexpr uint8_t SNAPSHOT_TAG = 0;
/// Limits the memory that a message can fill: an entity of two bytes in it takes a hundred bytes in memory.
inline constexpr int32_t MAX_ENTITIES = 1 << 16;

/// The data key and the body of a Game component. Valid until the thread's next call.
std::string_view EncodeComponent(ComponentNumber p_number, const AnyComponent& p_value);

/// Builds a snapshot from encoded components. Keeps its memory for the next one.
class SnapshotWriter {
public:
    void Begin(uint32_t p_tick, uint32_t p_refTick, size_t p_entities);
    /// Entities must come by ascending id.
    void BeginEntity(uint32_t p_id);
    void Add(std::string_view p_component) { m_body.append(p_component); }
    void EndEntity() { m_body.push_back(0); }
    /// Returns the datagram. None when it can't be made, which is logged.
    std::optional<Networking::Packet> End();

private:
    void AddInt(uint32_t p_value);

    std::string m_body;
    MessagePackWriter m_numbers;
    uint32_t m_previousId = 0;
};

/// Writes a snapshot from a message that has a context.
std::optional<Networking::Packet> WriteSnapshot(const Networking::Inputs::SnapshotInputMessage& p_message);

struct SnapshotError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

/// The largest bodies, decompressed. The whole state of a server with 100 players has 60 KB, and what a player owns has
/// less than 1 MB. A hostile server could send a few bytes that become so many that a phone has no memory left. But a
/// relay also gets the cards of all players: 33 MB when 90 players own 5,000 each.
inline constexpr size_t MAX_BODY_SIZE = 4 << 20, MAX_BODY_SIZE_FOR_RELAY = 38 << 20;

/// Reads a snapshot from any bytes, on any thread. Every entity and component gets the tick of the message. None for a
/// nil message, and for a broken body, which is logged. Throws a SnapshotError when the container around the body is
/// broken.
std::optional<Networking::Inputs::SnapshotInputMessage> ReadSnapshot(std::span<const uint8_t> p_payload,
                                                                     size_t p_maxBodySize = MAX_BODY_SIZE);

struct SnapshotTicks {
    uint32_t Tick = 0, RefTick = 0;
};
/// Reads only the ticks, for programs that acknowledge snapshots without a game of their own. Throws a SnapshotError.
SnapshotTicks ReadSnapshotTicks(std::span<const uint8_t> p_payload);

}
