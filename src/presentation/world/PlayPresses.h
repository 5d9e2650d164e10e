#pragma once
#include <cmath>

#include "core/systems/Contexts.h"

namespace Drovix::Episodes {

/// The presses of a button that says "Play" or "Cancel". Each of these buttons has it as a member.
class PlayPresses {
public:
    /// Puts the player's team into the waiting line or takes it out. p_since is the game time at which the button got
    /// its present text.
    void Press(Contexts& p_client, bool p_isPlay, double p_since);

private:
    /// The second of two hasty presses. "Play" and "Cancel" have the same key, so it would undo the first one.
    bool IsEcho() const;

    /// Friends who press "Play" together must both stay in the line, and those who press "Cancel" together must both
    /// leave it. The first one turns the button of the other into its opposite, when the other's finger is already on
    /// its way.
    bool HasFriendJustPressed(double p_since) const;

    /// The button changes only when the server has answered. From far away, a second "Cancel" would put the team into
    /// the line again.
    bool IsOnItsWay(double p_since) const;

    double m_pressedAt = -INFINITY;
};

}
