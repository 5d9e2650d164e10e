#pragma once
#include <algorithm>
#include <cstdint>
#include <map>
#include <stdexcept>
#include <utility>

namespace Drovix::Collections {

/// A queue by key, the smallest first; equal keys in the order in which they came.
template <class TKey, class TValue>
class SortedList {
public:
    int32_t Count() const { return static_cast<int32_t>(m_items.size()); }
    void Add(TKey p_key, TValue p_value) { m_items.emplace(std::move(p_key), std::move(p_value)); }
    /// Removes only the first item with that key. Returns how many were removed.
    int32_t Remove(const TKey& p_key) {
        const auto first = m_items.lower_bound(p_key);
        if (first == m_items.end() || p_key < first->first) return 0;
        m_items.erase(first);
        return 1;
    }
    void Clear() { m_items.clear(); }

    // These three throw std::out_of_range when the list is empty.
    TValue Pop() { return std::move(m_items.extract(First()).mapped()); }
    const TValue& Peek() const { return First()->second; }
    const TKey& PeekKey() const { return First()->first; }

    bool ContainsKey(const TKey& p_key) const { return m_items.contains(p_key); }
    bool ContainsValue(const TValue& p_value) const {
        return std::ranges::any_of(m_items, [&](const auto& p_item) { return p_item.second == p_value; });
    }

    auto begin() const { return m_items.begin(); }  ///< for (const auto& [key, value] : list)
    auto end() const { return m_items.end(); }

private:
    auto First() const { return m_items.empty() ? throw std::out_of_range("SortedList is empty") : m_items.begin(); }

    std::multimap<TKey, TValue> m_items;
};

}
