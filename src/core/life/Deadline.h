#pragma once
#include "engine/Clock.h"
#include "engine/Loop.h"

namespace Drovix {

/// The end of the wait for an answer of another machine. The real clock and the game's must both have reached it: on a
/// busy machine, many seconds pass in a few ticks, and a test makes many ticks in a moment.
class Deadline {
public:
    explicit Deadline(double p_seconds)
        : m_real(Engine::SecondsSinceStart() + p_seconds), m_ofGame(Engine::GameTime() + p_seconds) {}

    bool HasPassed() const { return Engine::SecondsSinceStart() >= m_real && Engine::GameTime() >= m_ofGame; }

private:
    double m_real, m_ofGame;
};

}
