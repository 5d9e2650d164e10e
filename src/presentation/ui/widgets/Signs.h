// Decides what has room on the screen. Whatever wants a place for itself has a Sign: a button, a name over a head, a
// notice. In each picture, when everything has moved, the most important sign takes its place first. One whose place is
// taken moves aside, or is faint or hidden, as its settings say. No view needs to know of that. Main thread only.
#pragma once
#include "engine/render/Enlisted.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"

namespace Drovix::UI {

class Places;

/// The first ones take their places first. Of two signs with the same rank, the nearer one does.
enum class ERank : uint8_t {
    // These stand on the screen. A sign that moves goes out of their way.
    Hud,       ///< buttons and bars
    Question,  ///< waits for an answer, and never moves while one can see it
    Advice,
    News,
    // These stand over the world.
    Usable,  ///< a thing that the player can use now
    Thing,
    Name,
    Bar,
    Sight,  ///< where the player shoots
    Place,
    Detail  ///< a text that belongs to another sign
};
VALUES(ERank, Hud, Question, Advice, News, Usable, Thing, Name, Bar, Sight, Place, Detail)

struct SignSettings {
    ERank Rank = ERank::Hud;
    bool Moves = false;             ///< to the nearest place that no sign on the screen has taken
    float Covered = 1;              ///< its opacity where another sign is. 0 hides it
    std::vector<std::string> With;  ///< parts that stick out of it. Those that it doesn't have do no harm
};
FIELDS(SignSettings, Rank, Moves, Covered, With)

/// Takes the rectangle of its element, or that of its letters.
class Sign final : public Engine::Authored<SignSettings, Engine::Enlisted<Sign>> {
public:
    /// For what changes while the game runs.
    void SetRank(ERank p_rank) { m_rank = p_rank; }
    void SetDistance(float p_distance) { m_distance = p_distance; }
    /// False while it is faint or hidden, because other signs are there.
    bool HasRoom() const { return m_hasRoom; }
    /// True in the second after it has come.
    bool IsNew() const;

private:
    friend class Places;
    void OnAwake() override;
    void OnEnable() override;

    /// False for one that keeps its place and its look, whatever else is there.
    bool Yields() const { return Get().Moves || Get().Covered < 1; }
    /// False while others hide the element.
    bool WantsPlace() const;
    Rect Area() const;
    Rect AreaWithParts() const;

    void TakePlace(Places& p_places);
    /// Returns false when there is no free place, and while a question fades before it moves.
    bool MoveAside(const Places& p_places, bool p_isBack);
    bool FindsRoom(const Places& p_places, const Rect& p_area);
    void Fade(float p_to, bool p_isBack);

    Part<Engine::RectTransform> m_rect{*this};
    OptionalPart<Engine::Label> m_letters{*this};
    std::vector<Engine::Ref<Engine::RectTransform>> m_with;
    Engine::Ref<Engine::CanvasGroup> m_group;  // only of one that yields
    ERank m_rank = ERank::Hud;
    float m_distance = 0;

    uint64_t m_frame = 0;  // the last one in which it wanted a place
    bool m_hasRoom = false;
    double m_staysUntil = 0;  // with or without room, so that it doesn't blink

    Vector2 m_center;  // where it is now, in pixels
};

}
