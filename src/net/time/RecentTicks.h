#pragma once
#include <algorithm>
#include <array>
#include <cstdint>
#include <functional>

namespace Drovix::Networking::Time {

/// The last measurements of a delay that changes, in ticks.
template <size_t SIZE>
class RecentTicks {
public:
    void Note(int32_t p_ticks) {
        m_values[m_next] = p_ticks;
        m_next = (m_next + 1) % SIZE;
        m_count = std::min(m_count + 1, SIZE);
    }
    bool IsEmpty() const { return m_count == 0; }
    int32_t& Newest() { return m_values[(m_next + SIZE - 1) % SIZE]; }
    int32_t Newest() const { return m_values[(m_next + SIZE - 1) % SIZE]; }

    /// The value that p_larger of the measurements exceed. Needs at least one measurement.
    int32_t ExceptLargest(size_t p_larger) const {
        std::array<int32_t, SIZE> sorted = m_values;
        const auto place = sorted.begin() + std::min(p_larger, m_count - 1);
        std::nth_element(sorted.begin(), place, sorted.begin() + m_count, std::greater());
        return *place;
    }
    int32_t Median() const { return ExceptLargest(m_count / 2); }
    size_t Count() const { return m_count; }

private:
    std::array<int32_t, SIZE> m_values{};
    size_t m_next = 0, m_count = 0;
};

}
