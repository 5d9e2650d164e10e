#pragma once
#include <algorithm>
#include <utility>

namespace Drovix::DB {

/// The pause before another attempt, so that not all servers call a failing backend all the time.
class Backoff {
public:
    static constexpr double LONGEST = 30;

    /// In seconds: 0, 1, 2, 4 ... 30.
    double Next() { return std::exchange(m_seconds, std::clamp(2 * m_seconds, 1.0, LONGEST)); }
    void Reset() { m_seconds = 0; }

private:
    double m_seconds = 0;
};

}
