#pragma once
#include <vector>

#include "core/base/JDebug.h"
#include "core/math/Random.h"

namespace Drovix::Loots {

/// Draws an entry from a table of tiers or rarities, by their weights. If all weights are 0, it logs an error and
/// returns the first entry.
template <class TEntry, class TWeight>
TEntry DrawByWeight(const std::vector<TEntry>& p_table, TWeight TEntry::*p_weight) {
    int32_t total = 0;
    for (const TEntry& entry : p_table) total += entry.*p_weight;
    int32_t left = Random::Integer(1, total + 1);
    for (const TEntry& entry : p_table)
        if ((left -= entry.*p_weight) <= 0) return entry;
    JDebug::LogError("Loot drops are all set to 0. Please check Challenges Difficulty Settings in challenges config.");
    return p_table.empty() ? TEntry{} : p_table.front();
}

/// From 1 to 100.
inline int32_t RollPercent() { return Random::Integer(1, 101); }
/// True in p_percent + 1 of a hundred cases: a roll of 100 always succeeds.
inline bool Succeeds(auto p_percent) { return RollPercent() >= 100 - p_percent; }

}
