// Keeps names from covering each other, such as those above the heads of a crowd.
#pragma once
#include <algorithm>
#include <utility>
#include <vector>

#include "engine/Loop.h"
#include "engine/Object.h"
#include "engine/ui/RectTransform.h"

namespace Drovix::UI {

/// Stands on the object whose children have the names. In each frame, each name asks whether it has room. It is
/// compared only with the names that are visible, so a large crowd costs little.
class ShownNames final : public Engine::Component {
public:
    struct Name {
        const Engine::Component* Of;
        double Rank;  ///< of two names at the same place, the one with the lower rank is visible
        Rect Place;   ///< on the screen
    };

    /// True when no name with a lower rank was visible at that place in the last frame.
    bool HasRoomFor(const Name& p_name) {
        Turn();
        return std::ranges::none_of(m_shown, [&](const Name& p_other) {
            return p_other.Of != p_name.Of && p_other.Place.Overlaps(p_name.Place) &&
                   p_other.Rank < RankAmongShown(p_name);
        });
    }
    /// True for a name that was added in the last frame.
    bool HasPlace(const Name& p_name) {
        Turn();
        return std::ranges::find(m_shown, p_name.Of, &Name::Of) != m_shown.end();
    }
    /// Call it for a name that is visible: the others make room for it in the next frame.
    void Add(const Name& p_name) {
        Turn();
        m_next.push_back(p_name);
    }

private:
    /// Ranks are mostly distances, which all change when the player runs. So only those of the same frame are compared,
    /// and a name takes the place of another one only when it is clearly nearer.
    double RankAmongShown(const Name& p_name) const {
        constexpr double CLEARLY = 0.5;
        const auto own = std::ranges::find(m_shown, p_name.Of, &Name::Of);
        return own == m_shown.end() ? p_name.Rank + CLEARLY : own->Rank;
    }
    void Turn() {
        if (std::exchange(m_frame, Engine::FrameCount()) == Engine::FrameCount()) return;
        std::swap(m_shown, m_next);
        m_next.clear();
    }

    std::vector<Name> m_shown, m_next;
    uint64_t m_frame = 0;
};

/// A member of a view that has a name: the ShownNames of its siblings.
class NamesBeside {
public:
    explicit NamesBeside(const Engine::Component& p_view) : m_view(p_view) {}
    /// The object must have a parent.
    ShownNames* operator->() {
        Engine::Object& parent = *m_view.Owner().Parent();
        if (!m_names || &m_names->Owner() != &parent) m_names = Engine::Ensure<ShownNames>(parent);
        return m_names.Get();
    }

    /// In a crowd, names meet all the time. So that they don't blink, a name that had to make way stays hidden until it
    /// has had room for a second.
    bool HaveRoomFor(ShownNames::Name p_name) {
        // The others' places are those of the last frame, and a quick turn moves all names far in one frame.
        const Rect before = std::exchange(m_place, p_name.Place);
        if (std::exchange(m_askedIn, Engine::FrameCount()) + 1 == Engine::FrameCount()) p_name.Place = before;
        if (!(*this)->HasRoomFor(p_name)) MakeWay();
        return Engine::GameTime() >= m_returnsAt;
    }
    /// The name disappears for another reason, such as a post in front of it.
    void MakeWay() { m_returnsAt = Engine::GameTime() + CALM_SECONDS; }
    /// True in the first second of a name.
    bool IsNew() const { return Engine::GameTime() < m_cameAt + CALM_SECONDS; }
    /// Call it in each frame for a name that has room. It is false in the first frame, in which the others make way.
    /// They also make way in the first second. With p_isCalm, the name then stays even if another new one comes into
    /// its way.
    bool Admit(ShownNames::Name p_name, bool p_isCalm = false) {
        constexpr double NEWEST_FIRST = 100, BEFORE_ALL_NEW = -500;  // metres
        const bool hasPlace = (*this)->HasPlace(p_name);
        if (!hasPlace) m_cameAt = Engine::GameTime();
        if (IsNew()) p_name.Rank = hasPlace && p_isCalm ? BEFORE_ALL_NEW : p_name.Rank - NEWEST_FIRST;
        (*this)->Add(p_name);
        return hasPlace;
    }
    /// Calls HaveRoomFor and Admit. Call it in each frame: the name may be visible while it is true.
    bool MayShow(const ShownNames::Name& p_name) { return HaveRoomFor(p_name) && Admit(p_name); }

private:
    static constexpr double CALM_SECONDS = 1.1;  // a second, and some frames

    const Engine::Component& m_view;
    double m_cameAt = 0, m_returnsAt = 0;
    Rect m_place;
    uint64_t m_askedIn = 0;
    Engine::Ref<ShownNames> m_names;
};

}
