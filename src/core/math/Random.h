// All random numbers of the game come from one source, so that a test can repeat them. Main thread only.
//
//     Random::Seed(7);
//     const Vector2 offset = 2 * Random::InsideUnitCircle();
//     ListUtil::Shuffle(deck);
//     SpawnPoint& point = ListExtension::Random(points);
#pragma once
#include <cstdint>
#include <ranges>
#include <stdexcept>

#include "engine/Math.h"

namespace Drovix::Random {

/// After it, the same seed gives the same numbers on every machine. A process that never calls it gets other numbers in
/// each run.
void Seed(uint64_t p_seed);

uint64_t Bits();
/// From p_min up to p_max - 1; p_min when there is nothing in between.
int32_t Integer(int32_t p_min, int64_t p_max);
/// Both bounds can come out.
float Float(float p_min, float p_max);
/// From 0 up to the last float before 1.
float Fraction();
Vector2 InsideUnitCircle();

}

namespace Drovix::ListExtension {

/// An element of a list or an array, each as likely. std::out_of_range when there is none.
template <std::ranges::random_access_range TList>
decltype(auto) Random(TList&& p_list) {
    const auto count = std::ranges::ssize(p_list);
    if (count == 0) throw std::out_of_range("a random element of an empty list");
    return std::ranges::begin(p_list)[Drovix::Random::Integer(0, count)];
}

}

namespace Drovix::EnumerableExt {

/// An element of any sequence; an empty value when there is none.
template <std::ranges::forward_range TSequence>
std::ranges::range_value_t<TSequence> RandomElement(const TSequence& p_sequence) {
    const auto count = std::ranges::distance(p_sequence);
    if (count == 0) return {};
    return *std::ranges::next(std::ranges::begin(p_sequence), Drovix::Random::Integer(0, count));
}

}

namespace Drovix::ListUtil {

/// Every order is equally likely.
template <std::ranges::random_access_range TList>
void Shuffle(TList& p_list) {
    const auto first = std::ranges::begin(p_list);
    for (auto n = std::ranges::ssize(p_list); n > 1; --n)
        std::ranges::iter_swap(first + Random::Integer(0, n), first + (n - 1));
}

}
