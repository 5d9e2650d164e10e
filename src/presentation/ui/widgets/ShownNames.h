// Names that must not lie on each other, such as those above the heads of a crowd.
#pragma once
#include <algorithm>
#include <utility>
#include <vector>

#include "engine/Loop.h"
#include "engine/Object.h"
#include "engine/ui/RectTransform.h"

namespace Drovix::UI {

/// On the object whose children carry the names: `Ensure<ShownNames>(*Owner().Parent())`. Each name asks in each frame
/// whether there is room, and only of those that show: a screen holds a few dozen, however large the crowd is.
class ShownNames final : public Engine::Component {
public:
    struct Name {
        const Engine::Component* Of;
        double Rank;  ///< the lowest shows
        Rect Place;   ///< on the screen
    };

    /// Whether none of a lower rank lay there in the last frame.
    bool HasRoomFor(const Name& p_name) {
        Turn();
        return std::ranges::none_of(m_shown, [&](const Name& p_other) {
            return p_other.Rank < p_name.Rank && p_other.Of != p_name.Of && p_other.Place.Overlaps(p_name.Place);
        });
    }
    /// It shows: others make room for it in the next frame.
    void Add(const Name& p_name) {
        Turn();
        m_next.push_back(p_name);
    }

private:
    void Turn() {
        if (std::exchange(m_frame, Engine::FrameCount()) == Engine::FrameCount()) return;
        std::swap(m_shown, m_next);
        m_next.clear();
    }

    std::vector<Name> m_shown, m_next;
    uint64_t m_frame = 0;
};

}
