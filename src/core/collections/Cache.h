#pragma once
#include <functional>
#include <utility>

namespace Drovix {

/// A value computed when it is first read. T can be empty, as a pointer or an optional: an empty value is not kept.
template <class T>
class Cache {
public:
    explicit Cache(std::function<T()> p_valueSetter) : m_valueSetter(std::move(p_valueSetter)) {}

    const T& Value() {
        if (!m_value) m_value = m_valueSetter();
        return m_value;
    }
    void Reset() { m_value = T(); }

private:
    const std::function<T()> m_valueSetter;
    T m_value{};
};

}
