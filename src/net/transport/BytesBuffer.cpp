/*
 * Appends bytes to rented memory and reads them back by position. Writes reserve their place
 * through Room, which lets Grow find the memory and then moves m_written. GetSpan and Advance
 * split these two steps, so that the caller can fill the room in between. Reads by position go
 * through ReadBlock, which shows nothing beyond m_written. A null m_buffer marks a buffer that was
 * disposed or moved from; its capacity and written count are then 0.
 */
#include "net/transport/BytesBuffer.h"

#include <algorithm>
#include <cstring>
#include <limits>
#include <stdexcept>
#include <string>
#include <utility>

namespace Drovix::Networking {

namespace {

void CheckLength(std::span<const uint8_t> p_bytes, size_t p_needed) {
    if (p_bytes.size() < p_needed)
        throw std::out_of_range("A number of " + std::to_string(p_needed) + " bytes in a view of " +
                                std::to_string(p_bytes.size()));
}

}

BytesBuffer::Memory BytesBuffer::Rent(int32_t p_capacity) {
    const auto size = static_cast<size_t>(p_capacity);
    // The deleter remembers the size, because ReturnMemory needs it and m_capacity may have
    // changed by then.
    return {static_cast<uint8_t*>(Engine::TakeMemory(size)), ReturnBytes{size}};
}

uint16_t ReadUshort(std::span<const uint8_t> p_bytes) {
    CheckLength(p_bytes, 2);
    return static_cast<uint16_t>(p_bytes[0] << 8 | p_bytes[1]);
}

uint32_t ReadUint(std::span<const uint8_t> p_bytes) {
    CheckLength(p_bytes, 4);
    // Each high byte becomes a uint32_t before its shift. As a plain int, a first byte of 0x80 or
    // more would be shifted into the sign.
    return uint32_t{p_bytes[0]} << 24 | uint32_t{p_bytes[1]} << 16 | uint32_t{p_bytes[2]} << 8 | p_bytes[3];
}

BytesBuffer::BytesBuffer(int32_t p_initialCapacity) : m_capacity(p_initialCapacity) {
    // This comes before Rent, which would turn a negative capacity into a huge size_t.
    if (p_initialCapacity < 1)
        throw std::invalid_argument("p_initialCapacity is " + std::to_string(p_initialCapacity) +
                                    ", must be 1 or more");
    m_buffer = Rent(p_initialCapacity);
}

BytesBuffer::BytesBuffer(BytesBuffer&& p_other) noexcept
    : m_buffer(std::move(p_other.m_buffer)),
      m_capacity(std::exchange(p_other.m_capacity, 0)),
      m_written(std::exchange(p_other.m_written, 0)),
      m_committed(std::exchange(p_other.m_committed, 0)) {}

BytesBuffer& BytesBuffer::operator=(BytesBuffer&& p_other) noexcept {
    // This returns the old memory of this buffer, with the size that its own deleter holds.
    m_buffer = std::move(p_other.m_buffer);
    m_capacity = std::exchange(p_other.m_capacity, 0);
    m_written = std::exchange(p_other.m_written, 0);
    m_committed = std::exchange(p_other.m_committed, 0);
    return *this;
}

std::span<uint8_t> BytesBuffer::GetSpan(int32_t p_sizeHint) {
    CheckNotDisposed();
    if (p_sizeHint < 0) throw std::invalid_argument("sizeHint is " + std::to_string(p_sizeHint));
    // Without a hint there are at least 256 free bytes, so the span is never empty.
    Grow(p_sizeHint == 0 ? MINIMUM_BUFFER_SIZE : p_sizeHint);
    return {m_buffer.get() + m_written, static_cast<size_t>(m_capacity - m_written)};
}

void BytesBuffer::Advance(int32_t p_count) {
    CheckNotDisposed();
    if (p_count < 0) throw std::invalid_argument("count is " + std::to_string(p_count));
    // Comparing with the free room avoids the sum m_written + p_count, which could overflow.
    if (p_count > m_capacity - m_written) throw std::logic_error("Cannot advance past the end of the buffer.");
    m_written += p_count;
}

void BytesBuffer::WriteUshort(uint16_t p_value) {
    uint8_t* const room = Room(2);
    room[0] = static_cast<uint8_t>(p_value >> 8);
    room[1] = static_cast<uint8_t>(p_value);
}

void BytesBuffer::WriteUint(uint32_t p_value) {
    uint8_t* const room = Room(4);
    // The highest byte goes first: 0x01020304 is written as 1, 2, 3, 4.
    for (int i = 0; i < 4; ++i) room[i] = static_cast<uint8_t>(p_value >> (24 - 8 * i));
}

void BytesBuffer::WriteBlock(std::span<const uint8_t> p_bytes) {
    // Room takes an int32_t, so a larger size has to be refused before the cast.
    if (p_bytes.size() > std::numeric_limits<int32_t>::max())
        throw std::overflow_error("A block of " + std::to_string(p_bytes.size()) + " bytes");
    uint8_t* const room = Room(static_cast<int32_t>(p_bytes.size()));
    // An empty span may have a null pointer, which memcpy must not get even for 0 bytes.
    if (!p_bytes.empty()) std::memcpy(room, p_bytes.data(), p_bytes.size());
}

// ReadBlock has already checked the length against the written bytes, so the free functions don't
// throw here.
uint16_t BytesBuffer::ReadUshort(int32_t p_position) const { return Networking::ReadUshort(ReadBlock(p_position, 2)); }
uint32_t BytesBuffer::ReadUint(int32_t p_position) const { return Networking::ReadUint(ReadBlock(p_position, 4)); }

std::span<const uint8_t> BytesBuffer::ReadBlock(int32_t p_position, int32_t p_length) const {
    // The position is checked before it is subtracted, and no sum can overflow. With 10 bytes
    // written, 2 bytes at 8 are allowed and 3 are not; 0 bytes at 10 give an empty view.
    if (p_position < 0 || p_length < 0 || p_position > m_written || p_length > m_written - p_position)
        throw std::out_of_range(std::to_string(p_length) + " bytes at " + std::to_string(p_position) +
                                " of a buffer with " + std::to_string(m_written));
    return {m_buffer.get() + p_position, static_cast<size_t>(p_length)};
}

std::span<const uint8_t> BytesBuffer::OutputAsSpan() const {
    CheckNotDisposed();
    return {m_buffer.get(), static_cast<size_t>(m_written)};
}

void BytesBuffer::Clear() {
    CheckNotDisposed();
    std::fill_n(m_buffer.get(), m_written, uint8_t{0});
    m_written = 0;
}

void BytesBuffer::CopyTo(std::ostream& p_stream) {
    const std::span<const uint8_t> bytes = OutputAsSpan();
    // When the stream fails, the exception leaves the written bytes and the count of committed
    // ones as they were.
    if (!p_stream.write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size())))
        throw std::runtime_error("The stream did not take " + std::to_string(m_written) + " bytes");
    // This has to come before Clear, which sets m_written to 0.
    m_committed += m_written;
    Clear();
}

void BytesBuffer::Dispose() {
    m_buffer.reset();
    m_capacity = 0;
    m_written = 0;
}

uint8_t* BytesBuffer::Room(int32_t p_count) {
    CheckNotDisposed();
    // Grow may throw, so m_written moves only afterwards, and a failed write adds nothing.
    Grow(p_count);
    uint8_t* const room = m_buffer.get() + m_written;
    m_written += p_count;
    return room;
}

void BytesBuffer::Grow(int32_t p_sizeHint) {
    if (m_capacity - m_written >= p_sizeHint) return;
    // The sum is made in 64 bits, so that the limit can be checked before the cast. A full buffer
    // of 256 bytes grows to 512 for a hint of 100, and to 1256 for a hint of 1000.
    const int64_t capacity = int64_t{m_capacity} + std::max(p_sizeHint, m_capacity);
    if (capacity > std::numeric_limits<int32_t>::max())
        throw std::overflow_error("A buffer of " + std::to_string(capacity) + " bytes");
    Memory larger = Rent(static_cast<int32_t>(capacity));
    std::memcpy(larger.get(), m_buffer.get(), m_written);
    m_buffer = std::move(larger);
    m_capacity = static_cast<int32_t>(capacity);
}

void BytesBuffer::CheckNotDisposed() const {
    if (!m_buffer) throw std::logic_error("BytesBuffer is disposed");
}

}
