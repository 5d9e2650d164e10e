/*
 * Turns a snapshot into one MessagePack array with LZ4-compressed pieces. WriteSnapshot drives the
 * writer: Begin puts the ticks and the entity count into m_body, each entity then adds its id and
 * components, and End cuts the body into pieces and compresses each by itself. Several steps share
 * m_numbers as a scratch buffer, so its bytes must be used before the next step clears it.
 */
#include <lz4.h>
#include <lz4hc.h>

#include "replication/SyncComponents.h"
#include "replication/snapshots/SnapshotFormat.h"

namespace Drovix::Serialization::Binary {

using Networking::BytesBuffer;
using Networking::Packet;
using Networking::Snapshots::SyncComponents;

// The view points into the writer's own buffer, so it is valid only until that writer is cleared
// or written to again.
static std::string_view TextOf(const MessagePackWriter& p_writer) {
    return {reinterpret_cast<const char*>(p_writer.Bytes().data()), p_writer.Bytes().size()};
}

// The next call on the same thread overwrites the result, so use it up before encoding another
// component.
std::string_view EncodeComponent(ComponentNumber p_number, const AnyComponent& p_value) {
    thread_local MessagePackWriter writer;
    const TypeRecord& type = *SyncComponents::OfGame().Types[p_number];
    writer.Clear();
    writer.Int(type.Key);
    type.Write<EForm::Snapshot>(writer, p_value);
    return TextOf(writer);
}

// The count goes in front of the entities, so exactly p_entities calls of BeginEntity must follow.
void SnapshotWriter::Begin(uint32_t p_tick, uint32_t p_refTick, size_t p_entities) {
    m_numbers.Clear();
    m_numbers.Int(p_tick);
    m_numbers.Int(p_refTick);
    m_numbers.FixedInt32(static_cast<int32_t>(p_entities));
    m_body = TextOf(m_numbers);
    m_previousId = 0;
}

// Writes the distance from the previous id: 1000, 1003 and 1010 become 1000, 3 and 7. This needs
// ascending ids to stay small, as a lower id after a higher one wraps around to a huge number.
void SnapshotWriter::BeginEntity(uint32_t p_id) { AddInt(p_id - std::exchange(m_previousId, p_id)); }

void SnapshotWriter::AddInt(uint32_t p_value) {
    // MessagePack stores 0 to 127 as the byte itself, so these need no detour through the scratch
    // buffer.
    if (p_value < 0x80) return m_body.push_back(static_cast<char>(p_value));
    m_numbers.Clear();
    m_numbers.Int(p_value);
    m_body.append(TextOf(m_numbers));
}

// A body of 40000 bytes gives pieces of 4096, 32768 and 3136 bytes. End relies on getting the same
// cuts in each of its passes.
static void ForEachPiece(std::string_view p_body, auto&& p_visit) {
    constexpr size_t FIRST_PIECE = 4096, LATER_PIECES = 32768;
    for (size_t at = 0, size = FIRST_PIECE; at < p_body.size(); at += std::exchange(size, LATER_PIECES))
        p_visit(p_body.substr(at, size));
}

static void WriteExtensionHeader(BytesBuffer& p_to, size_t p_size) {
    constexpr uint8_t BLOCK_ARRAY = 98;
    // MessagePack has short headers for 1, 2, 4, 8 and 16 bytes: a size of 4 gives 0xd6. A size of
    // 9 needs 0xc7 and a length byte.
    if (p_size <= 16 && std::has_single_bit(p_size)) {
        p_to.WriteByte(static_cast<uint8_t>(0xd4 + std::countr_zero(p_size)));
    } else if (p_size <= UINT8_MAX) {
        p_to.WriteByte(0xc7);
        p_to.WriteByte(static_cast<uint8_t>(p_size));
    } else if (p_size <= UINT16_MAX) {
        p_to.WriteByte(0xc8);
        p_to.WriteUshort(static_cast<uint16_t>(p_size));
    } else {
        p_to.WriteByte(0xc9);
        p_to.WriteUint(static_cast<uint32_t>(p_size));
    }
    p_to.WriteByte(BLOCK_ARRAY);
}

/// Each delta of a match should fit into one datagram. For these, a thorough search makes the bytes 5 % smaller, and
/// takes only some microseconds. For the large snapshots of a crowd, it would take as long as all other steps together.
static int Compress(std::string_view p_piece, char* p_to, int p_bound) {
    constexpr int LARGEST_FOR_ONE_DATAGRAM = 2500;
    const int size = static_cast<int>(p_piece.size());
    if (size > LARGEST_FOR_ONE_DATAGRAM) return LZ4_compress_default(p_piece.data(), p_to, size, p_bound);
    thread_local const std::unique_ptr<LZ4_streamHC_t, int (*)(LZ4_streamHC_t*)> search(LZ4_createStreamHC(),
                                                                                        &LZ4_freeStreamHC);
    // The stream outlives the call. Without the reset, a piece could refer back to the one before
    // it and couldn't be decompressed alone.
    LZ4_resetStreamHC_fast(search.get(), LZ4HC_CLEVEL_MIN);
    return LZ4_compress_HC_continue(search.get(), p_piece.data(), p_to, size, p_bound);
}

static void WritePiece(BytesBuffer& p_to, std::string_view p_piece) {
    constexpr int HEADER = 5;
    // This is LZ4's worst case, so even a piece that doesn't shrink fits.
    const int bound = LZ4_compressBound(static_cast<int>(p_piece.size()));
    uint8_t* room = p_to.GetSpan(HEADER + bound).data();
    const int written = Compress(p_piece, reinterpret_cast<char*>(room + HEADER), bound);
    // The compressed size is known only now, so the header has the fixed five-byte form, whatever
    // the size.
    room[0] = 0xc6;
    Drovix::Detail::PutBigEndian(room + 1, static_cast<uint32_t>(written));
    p_to.Advance(HEADER + written);
}

std::optional<Packet> SnapshotWriter::End() {
    return Packet::Create(SNAPSHOT_TAG, [this](BytesBuffer& p_to) {
        size_t pieces = 0;
        ForEachPiece(m_body, [&](std::string_view) { ++pieces; });
        m_numbers.Clear();
        m_numbers.ArrayHeader(1 + pieces);
        p_to.WriteBlock(m_numbers.Bytes());

        m_numbers.Clear();
        // These are the sizes before compression; each piece's own header holds the compressed
        // one.
        ForEachPiece(m_body, [&](std::string_view p_piece) { m_numbers.Int(p_piece.size()); });
        WriteExtensionHeader(p_to, m_numbers.Bytes().size());
        p_to.WriteBlock(m_numbers.Bytes());
        ForEachPiece(m_body, [&](std::string_view p_piece) { WritePiece(p_to, p_piece); });
    });
}

std::optional<Packet> WriteSnapshot(const Networking::Inputs::SnapshotInputMessage& p_message) {
    const SyncComponents& sync = SyncComponents::OfGame();
    const auto& sent = p_message.Data->IncludePrivateComponents ? sync.All : sync.Public;
    SnapshotWriter writer;
    writer.Begin(p_message.NetworkTick, p_message.SnapshotRefTick, p_message.Data->Entities.size());
    for (const auto& entity : p_message.Data->Entities) {
        writer.BeginEntity(entity->Id);
        // An entity is written even if all its components are skipped, because Begin has already
        // counted it.
        for (const SerializableComponent& component : entity->Components)
            if (component.Value && sent[component.Number])
                writer.Add(EncodeComponent(component.Number, component.Value));
        writer.EndEntity();
    }
    return writer.End();
}

}
