#pragma once
#include <cmath>

#include "engine/Loop.h"

namespace Drovix::Episodes {

/// Friends who press "Play" together must both stay in the line, and those who press "Cancel" together must both leave
/// it. The first one turns the button of the other into its opposite, when the other's finger is already on its way.
/// Each of these buttons has it as a member.
class PlayPresses {
public:
    /// The player has pressed the button.
    void Note() { m_pressedAt = Engine::GameTime(); }
    /// p_since is the game time at which the button got its present text. When this is true, it must do nothing.
    bool HasFriendJustPressed(double p_since) const {
        constexpr double TO_NOTICE = 1, TO_ARRIVE = 2;  // seconds
        return Engine::GameTime() < p_since + TO_NOTICE && p_since > m_pressedAt + TO_ARRIVE;
    }

private:
    double m_pressedAt = -INFINITY;
};

}
