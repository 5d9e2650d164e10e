#pragma once
#include <bit>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace Drovix::Serialization {

/// The place of an entity in a mirror. There are no gaps between places, and an entity keeps its place as long as it
/// lives.
using Place = uint32_t;
inline constexpr Place NO_PLACE = UINT32_MAX;

/// Calls p_visit with the number of each set bit in the word. It counts as if p_word words stood before this one.
inline void ForEachBit(uint64_t p_bits, size_t p_word, auto&& p_visit) {
    for (; p_bits != 0; p_bits &= p_bits - 1) p_visit(static_cast<uint32_t>(p_word * 64 + std::countr_zero(p_bits)));
}

/// A set of entities in a mirror, with one bit for each. 250 bytes say which of 2,000 entities a client sees.
struct PlaceSet {
    std::vector<uint64_t> Words;

    uint64_t Word(size_t p_word) const { return p_word < Words.size() ? Words[p_word] : 0; }
    bool Has(Place p_place) const { return Word(p_place / 64) >> p_place % 64 & 1; }
    void Set(Place p_place, bool p_value = true) {
        if (p_place / 64 >= Words.size()) Words.resize(p_place / 64 + 1);
        uint64_t& word = Words[p_place / 64];
        word = (word & ~(uint64_t{1} << p_place % 64)) | uint64_t{p_value} << p_place % 64;
    }
};

}
