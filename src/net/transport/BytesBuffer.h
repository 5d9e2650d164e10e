// Bytes in the order in which they are sent. The game's own numbers are big-endian.
#pragma once
#include <cstddef>
#include <cstdint>
#include <memory>
#include <ostream>
#include <span>

#include "engine/MemoryPool.h"

namespace Drovix::Networking {

struct ReturnBytes {
    size_t Size = 0;
    void operator()(uint8_t* p_memory) const { Engine::ReturnMemory(p_memory, Size); }
};

/// A buffer that grows when it is written, at least to twice its size. One owner at a time, any thread. Wrong calls
/// throw an exception that says what is wrong; reading outside of the written bytes throws std::out_of_range.
class BytesBuffer {
public:
    static constexpr int32_t MINIMUM_BUFFER_SIZE = 256;

    /// The capacity is 1 or more.
    explicit BytesBuffer(int32_t p_initialCapacity);
    BytesBuffer(BytesBuffer&& p_other) noexcept;
    BytesBuffer& operator=(BytesBuffer&& p_other) noexcept;

    /// The free room after the written bytes. It has at least p_sizeHint bytes; 0 asks for the usual room. Fill it,
    /// then call Advance. Valid until the next write.
    std::span<uint8_t> GetSpan(int32_t p_sizeHint = 0);
    void Advance(int32_t p_count);

    void WriteByte(uint8_t p_value) { *Room(1) = p_value; }
    void WriteUshort(uint16_t p_value);
    void WriteUint(uint32_t p_value);
    void WriteBlock(std::span<const uint8_t> p_bytes);

    uint8_t ReadByte(int32_t p_position) const { return ReadBlock(p_position, 1)[0]; }
    uint16_t ReadUshort(int32_t p_position) const;
    uint32_t ReadUint(int32_t p_position) const;
    /// A view, not a copy. It is valid until the next write.
    std::span<const uint8_t> ReadBlock(int32_t p_position, int32_t p_length) const;

    std::span<const uint8_t> OutputAsSpan() const;
    int32_t BytesWritten() const { return m_written; }
    /// All bytes that it has ever given to streams.
    int64_t BytesCommitted() const { return m_committed; }
    int32_t Capacity() const { return m_capacity; }

    /// Forgets the written bytes and keeps the room.
    void Clear();
    /// Gives the written bytes to the stream and clears.
    void CopyTo(std::ostream& p_stream);

    /// Gives the memory back. After that the buffer can only be disposed, assigned or destroyed.
    void Dispose();
    bool IsDisposed() const { return !m_buffer; }

private:
    uint8_t* Room(int32_t p_count);
    void Grow(int32_t p_sizeHint);
    void CheckNotDisposed() const;

    using Memory = std::unique_ptr<uint8_t[], ReturnBytes>;
    static Memory Rent(int32_t p_capacity);

    Memory m_buffer;
    int32_t m_capacity = 0;
    int32_t m_written = 0;
    int64_t m_committed = 0;
};

/// Big-endian numbers at the start of a view. std::out_of_range when it is too short.
uint16_t ReadUshort(std::span<const uint8_t> p_bytes);
uint32_t ReadUint(std::span<const uint8_t> p_bytes);

}
