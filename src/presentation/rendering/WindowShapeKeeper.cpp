#include "core/device/WindowMemory.h"
#include "core/systems/Scheduled.h"
#include "engine/Clock.h"

namespace Drovix::Rendering {

/// Keeps the shape of the window when the player has finished changing it.
struct WindowShapeKeeper : DrovSystem {
    static constexpr double REST_SECONDS = 1;

    void Initialize() {
        m_shape = m_kept = Engine::Display::Shape();
        if (!Engine::Display::HasWindow()) return;
        // The player may have changed these two while the game loaded. The size may differ because the screen is
        // smaller.
        const Engine::Display::WindowShape before = WindowMemory::Read();
        m_kept.IsMaximised = before.IsMaximised;
        m_kept.IsFullScreen = before.IsFullScreen;
    }

    void Execute() {
        const double now = Engine::SecondsSinceStart();
        if (const auto shape = Engine::Display::Shape(); shape != m_shape) {
            m_shape = shape;
            m_restsAt = now + REST_SECONDS;
        }
        if (now >= m_restsAt) Keep();
    }

    /// The window may have changed since the last tick, which can be long ago while the game loads.
    void TearDown() {
        m_shape = Engine::Display::Shape();
        Keep();
    }

private:
    void Keep() {
        if (m_shape != m_kept) WindowMemory::Write(m_kept = m_shape);
    }

    Engine::Display::WindowShape m_shape, m_kept;
    double m_restsAt = 0;
};

}

SCHEDULED(Rendering::WindowShapeKeeper)
