/*
 * Finds the range of a letter in a table and adds the distance given there. The overloads for
 * texts do this letter by letter; the one for UTF-8 decodes before and encodes after it.
 */
#include "engine/ui/text/LowerCase.h"

#include <algorithm>
#include <cstdint>

#include "engine/ui/text/Markup.h"

namespace Drovix::Engine {
namespace {

struct Capitals {
    char32_t First, Last;
    int32_t ToSmall;  ///< 1: each small letter follows its capital
};
// The first range that fits is used, so ranges must not overlap. 0x3c2 is a small letter already,
// the sigma at the end of a word: it becomes the common 0x3c3, so that both forms compare equal.
constexpr Capitals CAPITALS[] = {
    {U'A', U'Z', 32},        {0xc0, 0xd6, 32},    {0xd8, 0xde, 32},   {0x100, 0x12e, 1},    {0x130, 0x130, -199},
    {0x132, 0x136, 1},       {0x139, 0x147, 1},   {0x14a, 0x176, 1},  {0x178, 0x178, -121}, {0x179, 0x17d, 1},
    {0x18f, 0x18f, 202},     {0x1a0, 0x1a4, 1},   {0x1af, 0x1af, 1},  {0x1cd, 0x1db, 1},    {0x1de, 0x1ee, 1},
    {0x1f8, 0x21e, 1},       {0x386, 0x386, 38},  {0x388, 0x38a, 37}, {0x38c, 0x38c, 64},   {0x38e, 0x38f, 63},
    {0x391, 0x3ab, 32},      {0x3c2, 0x3c2, 1},   {0x400, 0x40f, 80}, {0x410, 0x42f, 32},   {0x460, 0x480, 1},
    {0x48a, 0x4be, 1},       {0x4c0, 0x4c0, 15},  {0x4c1, 0x4cd, 1},  {0x4d0, 0x52e, 1},    {0x1e00, 0x1e94, 1},
    {0x1e9e, 0x1e9e, -7615}, {0x1ea0, 0x1efe, 1},
};

}

char32_t LowerCase(char32_t p_letter) {
    const auto kind = std::ranges::find_if(
        CAPITALS, [&](Capitals p_one) { return p_letter >= p_one.First && p_letter <= p_one.Last; });
    // In alternating ranges, an odd distance from First means a small letter: 0x100 becomes 0x101,
    // which stays as it is.
    if (kind == std::end(CAPITALS) || (kind->ToSmall == 1 && (p_letter - kind->First) % 2 == 1)) return p_letter;
    return p_letter + kind->ToSmall;
}

std::u32string LowerCase(std::u32string p_text) {
    for (char32_t& letter : p_text) letter = LowerCase(letter);
    return p_text;
}

// The number of bytes may change: 0x130 takes two, its small letter 0x69 one.
std::string LowerCase(std::string_view p_text) { return EncodeUtf8(LowerCase(DecodeUtf8(p_text))); }

}
