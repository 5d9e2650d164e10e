/*
 * Encodes values as MessagePack into memory that the writer grows, and decodes them from bytes
 * that the reader only borrows. The header handles the short cases inline; the functions here take
 * the longer forms, wrong kinds and bytes that run out. The reading functions ask Need before they
 * touch a byte. The first failure moves the cursor to the end, so that later reads find nothing
 * and a caller may check once.
 */
#include "core/types/MessagePack.h"

#include <algorithm>

namespace Drovix {

using Detail::PutBigEndian;

// Doubling keeps the copying cheap over many writes. With 250 of 256 bytes used and 10 wanted, the
// new size is max(256, 260, 512) = 512. A span from Bytes is invalid afterwards.
void MessagePackWriter::Grow(size_t p_size) {
    const size_t used = static_cast<size_t>(m_next - m_begin.get());
    const size_t size = std::max<size_t>({256, used + p_size, 2 * static_cast<size_t>(m_end - m_begin.get())});
    std::unique_ptr<uint8_t[]> larger(new uint8_t[size]);
    if (used > 0) std::memcpy(larger.get(), m_begin.get(), used);
    m_begin = std::move(larger);
    m_next = m_begin.get() + used;
    m_end = m_begin.get() + size;
}

void MessagePackWriter::Raw(const void* p_bytes, size_t p_size) {
    // An empty view may have a null pointer, which memcpy must not get even for zero bytes.
    if (p_size == 0) return;
    std::memcpy(Room(p_size), p_bytes, p_size);
    m_next += p_size;
}

void MessagePackWriter::LongInt(uint64_t p_value) {
    if (p_value <= 0xff)
        CodeAnd(0xcc, static_cast<uint8_t>(p_value));
    else if (p_value <= 0xffff)
        CodeAnd(0xcd, static_cast<uint16_t>(p_value));
    else if (p_value <= 0xffffffff)
        CodeAnd(0xce, static_cast<uint32_t>(p_value));
    else
        CodeAnd(0xcf, p_value);
}

// The numbers from -1 to -32 are their own code, 0xff down to 0xe0. Below that the casts keep the
// low bytes of the two's complement: -33 becomes d0 df.
void MessagePackWriter::NegativeInt(int64_t p_value) {
    if (p_value >= -32)
        Byte(static_cast<uint8_t>(p_value));
    else if (p_value >= INT8_MIN)
        CodeAnd(0xd0, static_cast<uint8_t>(p_value));
    else if (p_value >= INT16_MIN)
        CodeAnd(0xd1, static_cast<uint16_t>(p_value));
    else if (p_value >= INT32_MIN)
        CodeAnd(0xd2, static_cast<uint32_t>(p_value));
    else
        CodeAnd(0xd3, static_cast<uint64_t>(p_value));
}

// Relies on the code of the 32-bit form being one above that of the 16-bit form, as with 0xdc and
// 0xdd for arrays.
void MessagePackWriter::LongHeader(uint8_t p_code16, size_t p_count) {
    if (p_count <= 0xffff)
        CodeAnd(p_code16, static_cast<uint16_t>(p_count));
    else
        CodeAnd(static_cast<uint8_t>(p_code16 + 1), static_cast<uint32_t>(p_count));
}

void MessagePackWriter::String(std::string_view p_text) {
    if (p_text.size() < 32)
        Byte(static_cast<uint8_t>(0xa0 | p_text.size()));
    else if (p_text.size() <= 0xff)
        CodeAnd(0xd9, static_cast<uint8_t>(p_text.size()));
    else
        LongHeader(0xda, p_text.size());
    Raw(p_text.data(), p_text.size());
}

void MessagePackWriter::Binary(std::span<const uint8_t> p_bytes) {
    if (p_bytes.size() <= 0xff)
        CodeAnd(0xc4, static_cast<uint8_t>(p_bytes.size()));
    else
        LongHeader(0xc5, p_bytes.size());
    Raw(p_bytes.data(), p_bytes.size());
}

static constexpr const char* TOO_SHORT = "the bytes end inside a value";
static constexpr const char* WRONG_KIND = "a value of another kind than expected";
static constexpr const char* OUT_OF_RANGE = "a number too large for its place";

// Only the first error is kept, since later ones may merely follow from it. The place is saved
// before the cursor jumps to the end, otherwise Position would lose it.
void MessagePackReader::Fail(const char* p_error) {
    if (m_error) return;
    m_error = p_error;
    m_failed = m_next;
    m_next = m_end;
}

bool MessagePackReader::Need(size_t p_size) {
    // Compares sizes instead of moving the pointer, because a size from the message could carry it
    // far past the end.
    if (static_cast<size_t>(m_end - m_next) >= p_size) return true;
    Fail(TOO_SHORT);
    return false;
}

template <class T>
T MessagePackReader::Take() {
    if (!Need(sizeof(T))) return 0;
    T value;
    if constexpr (sizeof(T) == 1)
        value = static_cast<T>(*m_next);
    else
        value = static_cast<T>(Detail::BigEndian<std::make_unsigned_t<T>>(m_next));
    m_next += sizeof(T);
    return value;
}

std::span<const uint8_t> MessagePackReader::TakeBytes(size_t p_size) {
    if (!Need(p_size)) return {};
    const std::span<const uint8_t> bytes(m_next, p_size);
    m_next += p_size;
    return bytes;
}

bool MessagePackReader::Bool() {
    if (!Need(1)) return false;
    // The cursor stays on the code until the kind is known to fit, so that Position gives the
    // start of the wrong value.
    if (*m_next != 0xc2 && *m_next != 0xc3) {
        Fail(WRONG_KIND);
        return false;
    }
    return *m_next++ == 0xc3;
}

/// The two's complement of a number from p_min to p_max.
uint64_t MessagePackReader::LongInt(int64_t p_min, uint64_t p_max) {
    if (!Need(1)) return 0;
    const uint8_t* start = m_next;
    const uint8_t code = *m_next++;
    // Signed forms may hold numbers that aren't negative: FixedInt32 writes 5 as d2 00 00 00 05.
    // These are moved over to value below, so that one upper bound serves both forms.
    int64_t negative = 0;
    uint64_t value = 0;
    // clang-format off
    switch (code) {
        case 0xcc: value = Take<uint8_t>(); break;
        case 0xcd: value = Take<uint16_t>(); break;
        case 0xce: value = Take<uint32_t>(); break;
        case 0xcf: value = Take<uint64_t>(); break;
        case 0xd0: negative = Take<int8_t>(); break;
        case 0xd1: negative = Take<int16_t>(); break;
        case 0xd2: negative = Take<int32_t>(); break;
        case 0xd3: negative = Take<int64_t>(); break;
        default:
            if (code < 0x80) {
                value = code;
            } else if (code >= 0xe0) {
                negative = static_cast<int8_t>(code);
            } else {
                m_next = start;
                Fail(WRONG_KIND);
                return 0;
            }
    }
    // clang-format on
    if (negative >= 0) value |= static_cast<uint64_t>(negative);
    // For an unsigned type p_min is 0, so negative numbers are refused. When Take ran out of
    // bytes, its 0 passes here and the first error stands.
    if (negative < 0 ? negative >= p_min : value <= p_max)
        return negative < 0 ? static_cast<uint64_t>(negative) : value;
    m_next = start;
    Fail(OUT_OF_RANGE);
    return 0;
}

double MessagePackReader::Double() {
    if (!Need(1)) return 0;
    if (*m_next == 0xca || *m_next == 0xcb) {
        const bool isSingle = *m_next++ == 0xca;
        return isSingle ? static_cast<double>(std::bit_cast<float>(Take<uint32_t>()))
                        : std::bit_cast<double>(Take<uint64_t>());
    }
    // Must be read before LongInt moves on, because the result is bare bits and only the code
    // tells their meaning: all 64 bits set are -1 after 0xff, but the largest uint64 after 0xcf.
    const bool isSigned = *m_next >= 0xd0;
    const uint64_t value = LongInt(INT64_MIN, UINT64_MAX);
    return isSigned ? static_cast<double>(static_cast<int64_t>(value)) : static_cast<double>(value);
}

float MessagePackReader::LongFloat() { return static_cast<float>(Double()); }

std::string_view MessagePackReader::String() {
    if (!Need(1)) return {};
    const uint8_t code = *m_next;
    size_t size = 0;
    if ((code & 0xe0) == 0xa0) {
        ++m_next;
        size = code & 0x1f;
    } else if (code >= 0xd9 && code <= 0xdb) {
        ++m_next;
        size = code == 0xd9 ? Take<uint8_t>() : code == 0xda ? Take<uint16_t>() : Take<uint32_t>();
    } else {
        Fail(WRONG_KIND);
        return {};
    }
    // The text isn't copied: the view points into the reader's bytes and lives no longer than they
    // do.
    const std::span<const uint8_t> bytes = TakeBytes(size);
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

std::span<const uint8_t> MessagePackReader::Binary() {
    if (!Need(1)) return {};
    const uint8_t code = *m_next;
    if (code < 0xc4 || code > 0xc6) {
        const std::string_view text = String();
        return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
    }
    ++m_next;
    return TakeBytes(code == 0xc4 ? Take<uint8_t>() : code == 0xc5 ? Take<uint16_t>() : Take<uint32_t>());
}

size_t MessagePackReader::LongHeader(uint8_t p_short, uint8_t p_code16, size_t p_perElement) {
    if (!Need(1)) return 0;
    const uint8_t code = *m_next;
    size_t count = 0;
    if ((code & 0xf0) == p_short) {
        ++m_next;
        count = code & 0x0f;
    } else if (code == p_code16 || code == p_code16 + 1) {
        ++m_next;
        count = code == p_code16 ? Take<uint16_t>() : Take<uint32_t>();
    } else {
        Fail(WRONG_KIND);
        return 0;
    }
    // An array element takes at least one byte and a map entry two, so a count that the rest can't
    // hold fails before a caller reserves memory for it. A map of 3 needs 6 bytes.
    return Need(count * p_perElement) ? count : 0;
}

/// Skips one value, but not the values inside it. Returns their number, or -1 for a value that can't hold any.
int64_t MessagePackReader::SkipOne() {
    if (!Need(1)) return -1;
    const uint8_t code = *m_next++;
    if (code < 0x80 || code >= 0xe0) return -1;
    // Each entry of a map is a key and a value, so 0x83 gives 6.
    if (code < 0x90) return 2 * (code & 0x0f);
    if (code < 0xa0) return code & 0x0f;
    if (code < 0xc0) return TakeBytes(code & 0x1f), -1;
    switch (code) {
        case 0xc0:
        case 0xc2:
        case 0xc3:
            return -1;
        case 0xc4:
        case 0xd9:
            return TakeBytes(Take<uint8_t>()), -1;
        case 0xc5:
        case 0xda:
            return TakeBytes(Take<uint16_t>()), -1;
        case 0xc6:
        case 0xdb:
            return TakeBytes(Take<uint32_t>()), -1;
        case 0xc7:  // extensions: a size, a kind, the bytes
            return TakeBytes(size_t{1} + Take<uint8_t>()), -1;
        case 0xc8:
            return TakeBytes(size_t{1} + Take<uint16_t>()), -1;
        case 0xc9:
            return TakeBytes(size_t{1} + Take<uint32_t>()), -1;
        case 0xcc:
        case 0xd0:
            return TakeBytes(1), -1;
        case 0xcd:
        case 0xd1:
            return TakeBytes(2), -1;
        case 0xca:
        case 0xce:
        case 0xd2:
            return TakeBytes(4), -1;
        case 0xcb:
        case 0xcf:
        case 0xd3:
            return TakeBytes(8), -1;
        case 0xd4:
        case 0xd5:
        case 0xd6:
        case 0xd7:
        case 0xd8:
            // The size doubles from code to code, and one byte for the kind is added: 0xd6 skips 1
            // + 4 bytes.
            return TakeBytes(1 + (size_t{1} << (code - 0xd4))), -1;
        case 0xdc:
            return Take<uint16_t>();
        case 0xdd:
            return Take<uint32_t>();
        case 0xde:
            return 2 * int64_t{Take<uint16_t>()};
        case 0xdf:
            return 2 * int64_t{Take<uint32_t>()};
        // Only 0xc1 arrives here, a code that MessagePack never uses.
        default:
            Fail(WRONG_KIND);
            return -1;
    }
}

void MessagePackReader::Skip(size_t p_count) {
    // The number of values that are still to come on each level. There is no recursion, because a peer could nest so
    // deeply that the stack is used up.
    int64_t left[MAX_NESTING + 1];
    // For the bytes 92 01 02 and a count of 1, level 0 drops to 0, level 1 starts at 2 and is left
    // at 0, then level 0 is left too and the loop ends.
    left[0] = static_cast<int64_t>(p_count);
    int level = 0;
    while (level >= 0 && !Failed()) {
        if (left[level]-- == 0) {
            --level;
            continue;
        }
        const int64_t inner = SkipOne();
        // Below 0 is a plain value. An empty container gives 0 and still opens a level, which the
        // next turn closes.
        if (inner < 0) continue;
        // The last place of the array is at MAX_NESTING, so one more level would write past it.
        if (level == MAX_NESTING) return Fail("values nested too deeply");
        left[++level] = inner;
    }
}

}
