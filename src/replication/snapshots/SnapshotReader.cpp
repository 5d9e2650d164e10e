/*
 * Turns a payload into a message in two stages. BodyOf removes the container, inflating LZ4 pieces
 * into memory that the caller owns, or passes an uncompressed payload through. BodyReader then
 * reads the body from front to back and builds the entities. Errors in the container reach the
 * caller as SnapshotError, while ReadSnapshot catches those of the body, logs them and returns
 * none.
 */
#include <lz4.h>

#include <algorithm>

#include "core/base/JDebug.h"
#include "replication/SyncComponents.h"
#include "replication/snapshots/SnapshotFormat.h"

namespace Drovix::Serialization::Binary {

using namespace Networking::Snapshots;
using Bytes = std::span<const uint8_t>;
using Networking::Inputs::SnapshotInputMessage;

namespace {

// 98 holds only the sizes, and the blocks follow it as array elements. 99 holds one size and its
// block together.
constexpr uint8_t BLOCK_ARRAY = 98, SINGLE_BLOCK = 99;

struct Extension {
    uint8_t Type;
    size_t Size;  ///< as declared
    Bytes Rest;   ///< from its data to the end of the payload
};

/// None when the bytes begin with something else.
std::optional<Extension> ReadExtensionHeader(Bytes p_bytes) {
    const uint8_t code = p_bytes.empty() ? 0 : p_bytes[0];
    const bool isFixed = code >= 0xd4 && code <= 0xd8;
    if (!isFixed && (code < 0xc7 || code > 0xc9)) return std::nullopt;
    // Code 0xc8 has two size bytes, so 01 2c gives 300 below. Code 0xd6 has none, and means 4
    // bytes of data.
    const size_t digits = isFixed ? 0 : size_t{1} << (code - 0xc7);
    // The 2 are the code and the type byte. Without this check, the spans below could reach past
    // the end.
    if (p_bytes.size() < digits + 2) throw SnapshotError("A snapshot ends in its first header");
    size_t size = isFixed ? size_t{1} << (code - 0xd4) : 0;
    for (const uint8_t digit : p_bytes.subspan(1, digits)) size = size << 8 | digit;
    return Extension{p_bytes[digits + 1], size, p_bytes.subspan(digits + 2)};
}

void Check(const MessagePackReader& p_reader) {
    if (p_reader.Failed())
        throw SnapshotError("The container of a snapshot is broken: " + std::string(p_reader.Error()));
}

void Inflate(Bytes p_block, size_t p_size, size_t p_maxBodySize, std::vector<uint8_t>& p_body) {
    constexpr size_t BEST_RATIO = 255;  // of LZ4
    // Checked before memory is reserved: a block of 100 bytes can declare 25,500 at most, and all
    // pieces together must stay within the limit. With the limits in SnapshotFormat.h, the size
    // also fits LZ4's int.
    if (p_size == 0 || p_size > p_block.size() * BEST_RATIO || p_body.size() + p_size > p_maxBodySize)
        throw SnapshotError("A snapshot declares a piece of " + std::to_string(p_size) + " bytes");
    p_body.resize(p_body.size() + p_size);
    const int size = static_cast<int>(p_size);
    // Taken after the resize, which may move the memory. A piece of 300 bytes after 1,000 others
    // starts at 1,300 - 300.
    char* to = reinterpret_cast<char*>(p_body.data() + p_body.size() - p_size);
    // LZ4 returns a negative number for a malformed block, and fewer bytes when the block holds
    // less than declared. Both are refused.
    if (LZ4_decompress_safe(reinterpret_cast<const char*>(p_block.data()), to, static_cast<int>(p_block.size()),
                            size) != size)
        throw SnapshotError("A piece of a snapshot is no LZ4 block of " + std::to_string(p_size) + " bytes");
}

// Two readers walk the same bytes: one stays at the sizes, the other first skips them to reach the
// blocks. So each size meets its block without a list in between.
void InflateBlockArray(Bytes p_bytes, size_t p_pieces, size_t p_maxBodySize, std::vector<uint8_t>& p_body) {
    MessagePackReader sizes(p_bytes), blocks(p_bytes);
    // Stopping at a failure keeps a huge declared count from spinning here; the Check below then
    // throws.
    for (size_t i = 0; i < p_pieces && !blocks.Failed(); ++i) blocks.Int<uint32_t>();
    for (size_t i = 0; i < p_pieces; ++i) {
        const Bytes block = blocks.Binary();
        Check(blocks);
        Inflate(block, sizes.Int<uint32_t>(), p_maxBodySize, p_body);
    }
}

void InflateSingleBlock(const Extension& p_extension, size_t p_maxBodySize, std::vector<uint8_t>& p_body) {
    // Must come before first(), which requires that many bytes.
    if (p_extension.Size > p_extension.Rest.size()) throw SnapshotError("A snapshot ends inside its block");
    const Bytes data = p_extension.Rest.first(p_extension.Size);
    MessagePackReader reader(data);
    const auto size = reader.Int<uint32_t>();
    Check(reader);
    Inflate(data.subspan(reader.Position()), size, p_maxBodySize, p_body);
}

/// The decompressed body, or the payload itself when it isn't compressed.
Bytes BodyOf(Bytes p_payload, size_t p_maxBodySize, std::vector<uint8_t>& p_memory) {
    if (const auto extension = ReadExtensionHeader(p_payload); extension && extension->Type == SINGLE_BLOCK) {
        InflateSingleBlock(*extension, p_maxBodySize, p_memory);
        // A view into p_memory, so the caller must keep that until the body is read.
        return p_memory;
    }
    const uint8_t code = p_payload.empty() ? 0 : p_payload[0];
    // Only a MessagePack array can hold the block array. Anything else is taken as a plain body.
    if ((code & 0xf0) != 0x90 && code != 0xdc && code != 0xdd) return p_payload;
    MessagePackReader reader(p_payload);
    const size_t elements = reader.ArrayHeader();
    Check(reader);
    const auto extension = ReadExtensionHeader(p_payload.subspan(reader.Position()));
    // The first element is the extension, so an array of 3 has 2 blocks. An empty array is ruled
    // out before 1 is subtracted.
    if (elements == 0 || !extension || extension->Type != BLOCK_ARRAY) return p_payload;
    InflateBlockArray(extension->Rest, elements - 1, p_maxBodySize, p_memory);
    return p_memory;
}

// Serves one Read. The tick must be read before the entities, because each of them and their
// components are stamped with it.
class BodyReader {
public:
    explicit BodyReader(Bytes p_body) : m_reader(p_body), m_size(p_body.size()) {}

    std::optional<SnapshotInputMessage> Read() {
        if (m_reader.TryNil()) return std::nullopt;
        SnapshotInputMessage message;
        m_tick = message.NetworkTick = m_reader.Int<uint32_t>();
        message.SnapshotRefTick = m_reader.Int<uint32_t>();
        // A nil here leaves Data null, and the message still counts as read.
        if (!m_reader.TryNil()) message.Data = ReadContext();
        if (m_reader.Failed()) throw SnapshotError(std::string(m_reader.Error()));
        return message;
    }

private:
    std::shared_ptr<SerializableContext> ReadContext() {
        auto context = std::make_shared<SerializableContext>();
        context->IncludePrivateComponents = true;
        // The size of the decompressed body. ReceivedSnapshots adds these up to limit what it
        // keeps.
        context->ReceivedBytes = m_size;
        auto& entities = context->Entities;
        const auto count = m_reader.Int<int32_t>();
        if (count < 0 || count > MAX_ENTITIES) throw SnapshotError(std::to_string(count) + " entities");
        // Only the first nil is logged, so a bad message can't fill the log with thousands of
        // lines.
        int32_t nils = 0;
        for (int32_t i = 0; i < count && !m_reader.Failed(); ++i) {
            // Ids 5, 9 and 12 arrive as 5, 4 and 3. A nil is left out and doesn't move the base
            // for the next id.
            if (!m_reader.TryNil())
                entities.push_back(ReadEntity(entities.empty() ? 0 : entities.back()->Id));
            else if (++nils == 1)
                JDebug::LogError("Error in SerializableContext Deserialize : Entity is null");
        }
        // Read sees the same failure and throws, so half a context never gets out.
        if (m_reader.Failed()) return nullptr;
        // The sum of ids can wrap around in 32 bits, so the order isn't certain. Once sorted,
        // equal ids are neighbours, which the search for twins needs.
        if (!std::ranges::is_sorted(entities, {}, &SerializableEntity::Id))
            std::ranges::sort(entities, {}, &SerializableEntity::Id);
        if (const auto twin = std::ranges::adjacent_find(entities, {}, &SerializableEntity::Id); twin != entities.end())
            throw SnapshotError("Entity " + std::to_string((*twin)->Id) + " already exists");
        return context;
    }

    std::shared_ptr<SerializableEntity> ReadEntity(uint32_t p_previousId) {
        auto entity = std::make_shared<SerializableEntity>();
        entity->Id = p_previousId + m_reader.Int<uint32_t>();
        entity->ModificationTick = entity->WholeTick = m_tick;
        while (true) {
            if (m_reader.TryNil()) continue;
            const auto key = m_reader.Int<uint16_t>();  // 0 also after a failure
            // The 0 after a failure ends the loop too. So does a key with nothing behind it.
            if (key == 0 || m_reader.IsAtEnd()) return entity;
            ReadComponent(key, *entity);
        }
    }

    void ReadComponent(uint16_t p_key, SerializableEntity& p_entity) {
        const TypeRecord* type = AllTypes().FindKey(p_key);
        // An unknown key costs only its own component: the value is skipped and reading goes on.
        if (!type) return m_reader.Skip();
        AnyComponent value = type->Read<EForm::Snapshot>(m_reader);
        if (!value) return;
        const ComponentNumber number = m_sync.NumberOfKey(p_key);
        // A known type that isn't a Game component rejects the whole body.
        if (number == NO_NUMBER) throw SnapshotError(std::string(type->Class) + " is no component of Game");
        p_entity.Put(number, std::move(value), m_tick);
    }

    const SyncComponents& m_sync = SyncComponents::OfGame();
    MessagePackReader m_reader;
    const size_t m_size;
    uint32_t m_tick = 0;
};

}

std::optional<SnapshotInputMessage> ReadSnapshot(Bytes p_payload, size_t p_maxBodySize) {
    std::vector<uint8_t> memory;
    // Outside the try, so container errors and an empty body reach the caller.
    const Bytes body = BodyOf(p_payload, p_maxBodySize, memory);
    if (body.empty()) throw SnapshotError("A snapshot is empty");
    try {
        return BodyReader(body).Read();
    } catch (const SnapshotError& error) {
        JDebug::LogError(std::string("SnapshotInputMessage Deserialize Exception msg : ") + error.what());
        return std::nullopt;
    }
}

SnapshotTicks ReadSnapshotTicks(Bytes p_payload) {
    std::vector<uint8_t> memory;
    // The whole body is inflated, but only its first two numbers are read and checked. Damage in
    // the entities goes unnoticed here.
    MessagePackReader reader(BodyOf(p_payload, MAX_BODY_SIZE, memory));
    SnapshotTicks ticks;
    ticks.Tick = reader.Int<uint32_t>();
    ticks.RefTick = reader.Int<uint32_t>();
    Check(reader);
    return ticks;
}

}
