#pragma once
#include <concepts>
#include <cstdint>
#include <optional>
#include <utility>

#include "core/loop/GameUpdate.h"
#include "engine/Math.h"

namespace Drovix::Views {

/// A value that changes in ticks, for a view that shows it in each picture: on its way between the last two ticks.
template <class T>
class BetweenTicks {
public:
    T Show(uint32_t p_tick, T p_value) {
        // A view that was hidden begins at the present value. Otherwise a sign would flash where it was last seen.
        constexpr uint32_t LONG_AGO = 5;  // ticks
        if (m_tick && p_tick - *m_tick > LONG_AGO) m_now.reset();
        if (std::exchange(m_tick, p_tick) != p_tick)
            m_before = std::exchange(m_now, p_value).value_or(p_value);
        else if (*m_now != p_value)
            m_before = m_now = p_value;  // it changes in each picture already
        const float share = GameUpdate::Instance()->ShownShare();
        if constexpr (std::same_as<T, Quaternion>)
            return share < 1 ? Slerp(*m_before, p_value, share) : p_value;
        else
            return Lerp(*m_before, p_value, share);
    }

private:
    std::optional<uint32_t> m_tick;
    std::optional<T> m_before, m_now;
};

}
