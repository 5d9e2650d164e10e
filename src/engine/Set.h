#pragma once
#include <algorithm>
#include <initializer_list>
#include <vector>

namespace Drovix {

/// A set that keeps the order in which its values came. It is for small sets, as in components.
template <class T>
class Set {
public:
    using value_type = T;

    Set() = default;
    Set(std::initializer_list<T> p_values) {
        for (const T& value : p_values) Add(value);
    }

    /// False when it was there already.
    bool Add(T p_value) {
        if (Contains(p_value)) return false;
        m_values.push_back(std::move(p_value));
        return true;
    }
    /// False when it was not there.
    bool Remove(const T& p_value) { return std::erase(m_values, p_value) > 0; }
    bool Contains(const T& p_value) const { return std::ranges::find(m_values, p_value) != m_values.end(); }
    void clear() { m_values.clear(); }

    size_t size() const { return m_values.size(); }
    bool empty() const { return m_values.empty(); }
    auto begin() const { return m_values.begin(); }
    auto end() const { return m_values.end(); }
    friend bool operator==(const Set&, const Set&) = default;

private:
    std::vector<T> m_values;
};

}
