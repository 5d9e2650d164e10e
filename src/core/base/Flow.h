// Limits for what others send or cause.
#pragma once
#include <algorithm>
#include <cstdint>
#include <unordered_map>
#include <utility>

namespace Drovix {

/// A sender may send AtOnce in one moment, for example after a stall, but on average only ASecond in a second. AtOnce
/// is at most what 30 seconds allow, because a sender who is silent for so long is forgotten.
struct Pace {
    double AtOnce;
    double ASecond;
};

/// Counts how much has come from one sender. For one thread at a time. Times are in seconds.
class Flow {
public:
    /// False when that is too much now. Then it doesn't count.
    [[nodiscard]] bool TryAdd(double p_amount, Pace p_pace, double p_now) {
        m_level = std::max(m_level - (p_now - std::exchange(m_time, p_now)) * p_pace.ASecond, 0.0);
        if (m_level + p_amount > p_pace.AtOnce) return false;
        m_level += p_amount;
        return true;
    }
    double LastTime() const { return m_time; }

private:
    double m_level = 0;
    double m_time = 0;
};

/// Counts the same for many senders. Each of them has a number.
class Flows {
public:
    [[nodiscard]] bool TryAdd(uint64_t p_sender, double p_amount, Pace p_pace, double p_now) {
        if (m_bySender.size() >= m_many) ForgetSilent(p_now);
        return m_bySender[p_sender].TryAdd(p_amount, p_pace, p_now);
    }

private:
    void ForgetSilent(double p_now) {
        constexpr double SECONDS_KEPT = 30;
        constexpr size_t ALWAYS_KEPT = 1000;
        std::erase_if(m_bySender,
                      [&](const auto& p_entry) { return p_now - p_entry.second.LastTime() > SECONDS_KEPT; });
        m_many = std::max(ALWAYS_KEPT, 2 * m_bySender.size());
    }

    std::unordered_map<uint64_t, Flow> m_bySender;
    size_t m_many = 1000;
};

}
