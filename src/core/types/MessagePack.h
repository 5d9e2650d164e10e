// The bytes of inputs and snapshots: MessagePack, in the shortest form of each value.
#pragma once
#include <bit>
#include <concepts>
#include <cstdint>
#include <cstring>
#include <limits>
#include <memory>
#include <span>
#include <string_view>
#include <utility>

namespace Drovix {

namespace Detail {
inline uint8_t* PutBigEndian(uint8_t* p_to, std::unsigned_integral auto p_value) {
    if constexpr (sizeof(p_value) == 4) p_value = __builtin_bswap32(p_value);
    if constexpr (sizeof(p_value) == 8) p_value = __builtin_bswap64(p_value);
    if constexpr (sizeof(p_value) == 2) p_value = __builtin_bswap16(p_value);
    std::memcpy(p_to, &p_value, sizeof(p_value));
    return p_to + sizeof(p_value);
}
template <std::unsigned_integral T>
T BigEndian(const uint8_t* p_from) {
    T value;
    std::memcpy(&value, p_from, sizeof(value));
    if constexpr (sizeof(T) == 2) value = __builtin_bswap16(value);
    if constexpr (sizeof(T) == 4) value = __builtin_bswap32(value);
    if constexpr (sizeof(T) == 8) value = __builtin_bswap64(value);
    return value;
}
}

/// Writes values one after the other into its own memory. Clear keeps that memory for the next message.
class MessagePackWriter {
public:
    MessagePackWriter() = default;
    MessagePackWriter(const MessagePackWriter&) = delete;
    MessagePackWriter& operator=(const MessagePackWriter&) = delete;

    /// Holds until the next write.
    std::span<const uint8_t> Bytes() const { return {m_begin.get(), m_next}; }
    void Clear() { m_next = m_begin.get(); }

    void Nil() { Byte(0xc0); }
    void Bool(bool p_value) { Byte(p_value ? 0xc3 : 0xc2); }
    void Int(std::integral auto p_value) {
        if (std::cmp_greater_equal(p_value, 0) && std::cmp_less(p_value, 0x80))
            Byte(static_cast<uint8_t>(p_value));
        else if (std::cmp_less(p_value, 0))
            NegativeInt(static_cast<int64_t>(p_value));
        else
            LongInt(static_cast<uint64_t>(p_value));
    }
    /// Five bytes, however small the value is.
    void FixedInt32(int32_t p_value) { CodeAnd(0xd2, static_cast<uint32_t>(p_value)); }
    void Float(float p_value) { CodeAnd(0xca, std::bit_cast<uint32_t>(p_value)); }
    void Double(double p_value) { CodeAnd(0xcb, std::bit_cast<uint64_t>(p_value)); }
    void String(std::string_view p_text);
    void Binary(std::span<const uint8_t> p_bytes);
    void ArrayHeader(size_t p_count) {
        if (p_count < 16)
            Byte(static_cast<uint8_t>(0x90 | p_count));
        else
            LongHeader(0xdc, p_count);
    }
    void MapHeader(size_t p_count) {
        if (p_count < 16)
            Byte(static_cast<uint8_t>(0x80 | p_count));
        else
            LongHeader(0xde, p_count);
    }

private:
    uint8_t* Room(size_t p_size) {
        if (static_cast<size_t>(m_end - m_next) < p_size) Grow(p_size);
        return m_next;
    }
    void Byte(uint8_t p_byte) {
        *Room(1) = p_byte;
        ++m_next;
    }
    void CodeAnd(uint8_t p_code, std::unsigned_integral auto p_value) {
        uint8_t* to = Room(1 + sizeof(p_value));
        *to = p_code;
        m_next = Detail::PutBigEndian(to + 1, p_value);
    }
    void LongInt(uint64_t p_value);
    void NegativeInt(int64_t p_value);
    void LongHeader(uint8_t p_code16, size_t p_count);
    void Raw(const void* p_bytes, size_t p_size);
    void Grow(size_t p_size);

    std::unique_ptr<uint8_t[]> m_begin;
    uint8_t* m_next = nullptr;
    uint8_t* m_end = nullptr;
};

/// Reads what a peer sent. After the first value of a wrong kind, all later values read as 0 or empty. So it is enough
/// to ask once, at the end of a message, whether the reader has failed.
class MessagePackReader {
public:
    /// Real messages nest no deeper than ten levels.
    static constexpr int MAX_NESTING = 64;

    explicit MessagePackReader(std::span<const uint8_t> p_bytes)
        : m_begin(p_bytes.data()), m_next(m_begin), m_end(m_begin + p_bytes.size()) {}

    bool Failed() const { return m_error != nullptr; }
    /// The first error; empty when there was none.
    std::string_view Error() const { return m_error ? m_error : std::string_view(); }
    /// The place in the bytes of the next value, or of the value that failed.
    size_t Position() const { return static_cast<size_t>((m_error ? m_failed : m_next) - m_begin); }
    bool IsAtEnd() const { return m_next == m_end; }
    /// Marks the reader as failed, for values that can be read but make no sense. The text must live as long as the
    /// program.
    void Fail(const char* p_error);

    /// Takes the next value when it is nil.
    bool TryNil() {
        if (m_next == m_end || *m_next != 0xc0) return false;
        ++m_next;
        return true;
    }
    bool Bool();
    template <std::integral T>
    T Int() {
        if (m_next != m_end && *m_next < 0x80) return static_cast<T>(*m_next++);
        using Limits = std::numeric_limits<T>;
        return static_cast<T>(LongInt(static_cast<int64_t>(Limits::min()), static_cast<uint64_t>(Limits::max())));
    }
    float Float() {
        if (m_end - m_next < 5 || *m_next != 0xca) return LongFloat();
        const uint32_t bits = Detail::BigEndian<uint32_t>(m_next + 1);
        m_next += 5;
        return std::bit_cast<float>(bits);
    }
    double Double();
    /// Fails for nil, so call TryNil first where a text may be absent. The text may hold any bytes: a peer may send
    /// what is no UTF-8.
    std::string_view String();
    std::span<const uint8_t> Binary();
    /// The number of elements, which is never larger than the number of bytes left.
    size_t ArrayHeader() {
        if (m_next != m_end && (*m_next & 0xf0) == 0x90 && (*m_next & 0x0f) < m_end - m_next) return *m_next++ & 0x0f;
        return LongHeader(0x90, 0xdc, 1);
    }
    size_t MapHeader() { return LongHeader(0x80, 0xde, 2); }
    /// Skips the next values of any kind, with everything inside them.
    void Skip(size_t p_count = 1);

private:
    uint64_t LongInt(int64_t p_min, uint64_t p_max);
    float LongFloat();
    size_t LongHeader(uint8_t p_short, uint8_t p_code16, size_t p_perElement);
    /// False when fewer bytes are left.
    bool Need(size_t p_size);
    template <class T>
    T Take();
    std::span<const uint8_t> TakeBytes(size_t p_size);
    int64_t SkipOne();

    const uint8_t* m_begin;
    const uint8_t* m_next;
    const uint8_t* m_end;
    const uint8_t* m_failed = nullptr;
    const char* m_error = nullptr;
};

}
