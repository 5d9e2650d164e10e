#include "presentation/ui/widgets/Signs.h"

#include <algorithm>
#include <tuple>

#include "core/views/Listed.h"
#include "engine/Loop.h"
#include "engine/input/Screen.h"

namespace Drovix::UI {

using namespace Engine;

/// A sign that has come or gone stays so for this time. People pass each other all the time, and a crowd would blink.
static constexpr double CALM_SECONDS = 1.2;

static Rect Around(const Rect& p_one, const Rect& p_other) {
    const float x = std::min(p_one.X, p_other.X), y = std::min(p_one.Y, p_other.Y);
    return {x, y, std::max(p_one.XMax(), p_other.XMax()) - x, std::max(p_one.YMax(), p_other.YMax()) - y};
}

static Rect Picture() { return RectAt({}, Screen::Size()); }

/// The places that are taken in this picture, the most important first.
class Places {
public:
    struct Taken {
        Rect Area;
        ERank Rank;
        const Sign* Of;
        std::optional<bool> IsSeen = {};  // most of them are never in anybody's way
    };

    void Update() {
        m_signs.clear();
        Sign::ForEachShown([&](Sign& p_sign) {
            if (p_sign.Yields() && p_sign.WantsPlace()) Add(p_sign);
        });
        if (m_signs.empty()) return;  // mostly in menus, which have hundreds of buttons
        Sign::ForEachShown([&](Sign& p_sign) {
            if (!p_sign.Yields()) Add(p_sign);
        });
        std::ranges::sort(m_signs, {}, [](const Waiting& p_one) { return std::tie(p_one.Rank, p_one.Distance); });
        m_taken.clear();
        for (const Waiting& next : m_signs) next.Of->TakePlace(*this);
    }

    void Take(const Rect& p_area, const Sign& p_sign) {
        if (p_area.Width > 0 && p_area.Height > 0 && p_area.Overlaps(Picture()))
            m_taken.push_back({p_area, p_sign.m_rank, &p_sign});
    }
    /// The most important place in that area, of the ranks from p_first to p_last. Null when the area is free.
    const Taken* Find(const Rect& p_area, const Sign& p_asking, ERank p_first, ERank p_last = ERank::Detail) const {
        constexpr float TOUCH = 0.5f;  // pixels
        const Rect area = Grown(p_area, -TOUCH);
        for (Taken& taken : m_taken) {
            if (taken.Rank > p_last) return nullptr;
            if (taken.Rank < p_first || !taken.Area.Overlaps(area)) continue;
            if (!taken.IsSeen) taken.IsSeen = taken.Of->Yields() || IsVisible(taken.Of->Owner());
            if (*taken.IsSeen && !AreOfOne(*taken.Of, p_asking)) return &taken;
        }
        return nullptr;
    }
    /// The middle of the place that is the nearest to p_home, on the screen, and free of other signs there.
    std::optional<Vector2> NearestFree(Vector2 p_home, Vector2 p_size, Vector2 p_lastWay, const Sign& p_asking) const;

private:
    struct Waiting {
        ERank Rank;
        float Distance;
        Sign* Of;
    };

    /// A window has no quarrel with the texts in it.
    static bool AreOfOne(const Sign& p_one, const Sign& p_other) {
        return p_one.Owner().IsBelow(p_other.Owner()) || p_other.Owner().IsBelow(p_one.Owner());
    }
    void Add(Sign& p_sign) {
        // All distances change when the player runs, so one that is there stays until another is clearly nearer.
        constexpr float CLEARLY = 0.5f, NEWEST_FIRST = 1000;  // metres
        const float ahead = p_sign.IsNew() ? NEWEST_FIRST : p_sign.m_hasRoom ? CLEARLY : 0;
        m_signs.push_back({p_sign.m_rank, p_sign.m_distance - ahead, &p_sign});
    }

    std::vector<Waiting> m_signs;  // both keep their memory
    mutable std::vector<Taken> m_taken;
};

std::optional<Vector2> Places::NearestFree(Vector2 p_home, Vector2 p_size, Vector2 p_lastWay,
                                           const Sign& p_asking) const {
    constexpr size_t MOST = 100;
    const Vector2 half = p_size / 2, screen = Engine::Screen::Size();
    const auto inSight = [&](Vector2 p_place) {
        return Vector2{Clamp(p_place.X, half.X, std::max(screen.X - half.X, half.X)),
                       Clamp(p_place.Y, half.Y, std::max(screen.Y - half.Y, half.Y))};
    };
    // Near the middle of an obstacle, a sign would jump from one side to the other.
    const auto cost = [&](Vector2 p_place) {
        return Distance(p_place, p_home) + Distance(p_place, p_home + p_lastWay) / 4;
    };
    PooledVector<Vector2> places{inSight(p_home)};
    for (size_t next = 0; next < std::min(places.size(), MOST); ++next) {
        std::iter_swap(places.begin() + next, std::ranges::min_element(places.begin() + next, places.end(), {}, cost));
        const Vector2 place = places[next];
        const Taken* other = Find(RectAt(place - half, p_size), p_asking, ERank::Hud, ERank::News);
        if (!other) return place;
        const Rect& area = other->Area;
        for (const Vector2 beside : {Vector2{area.X - half.X, place.Y},
                                     {area.XMax() + half.X, place.Y},
                                     {place.X, area.Y - half.Y},
                                     {place.X, area.YMax() + half.Y}})
            if (inSight(beside) == beside && std::ranges::count(places, beside) == 0) places.push_back(beside);
    }
    return std::nullopt;
}

void Sign::OnAwake() {
    m_rank = Get().Rank;
    for (const std::string& name : Get().With)
        if (auto* part = FindPart<RectTransform>(Owner(), name)) m_with.emplace_back(*part);
    if (Yields()) m_group = Ensure<CanvasGroup>(Owner());
}

void Sign::OnEnable() {
    Enlisted::OnEnable();
    static auto& places = *new Places;
    [[maybe_unused]] static const bool isConnected = (OnCanvasesUpdated.Always([] { places.Update(); }), true);
}

bool Sign::WantsPlace() const {
    const Object* parent = Owner().Parent();
    return m_group->IsVisible() && m_rect->Size().X > 0 && parent && IsVisible(*parent);
}

bool Sign::IsNew() const { return m_hasRoom && GameTime() < m_staysUntil; }

/// Most texts are shorter than their rectangle.
static Rect AreaOf(const RectTransform& p_element, const Label* p_letters) {
    const Rect whole = p_element.WorldRect();
    if (!p_letters) return whole;
    const float width = std::min(whole.Width, p_letters->Preferred(0) * p_element.Owner().WorldScale().X);
    return {CenterOf(whole).X - width / 2, whole.Y, width, whole.Height};
}

Rect Sign::Area() const { return AreaOf(*m_rect, Yields() ? m_letters.Get() : nullptr); }

Rect Sign::AreaWithParts() const {
    Rect all = Area();
    for (const Ref<RectTransform>& part : m_with)
        if (part && Engine::IsVisible(part->Owner())) all = Around(all, AreaOf(*part, part->Owner().Find<Label>()));
    return all;
}

void Sign::TakePlace(Places& p_places) {
    if (!Yields()) return p_places.Take(AreaWithParts(), *this);
    const bool isBack = std::exchange(m_frame, FrameCount()) + 1 != FrameCount();
    if (isBack) m_hasRoom = false, m_staysUntil = 0;
    const bool isAtPlace = !Get().Moves || MoveAside(p_places, isBack);
    const Rect area = Area();
    if (!area.Overlaps(Picture())) {
        m_frame = 0;  // when one sees it again, it is back
        m_hasRoom = false;
        return;
    }
    const bool isShown = isAtPlace && (Get().Covered >= 1 || FindsRoom(p_places, area));
    if (isShown) p_places.Take(area, *this);
    Fade(isShown ? 1 : m_rank == ERank::Question ? 0 : Get().Covered, isBack);
}

bool Sign::MoveAside(const Places& p_places, bool p_isBack) {
    const Rect area = AreaWithParts();
    const float scale = Owner().Parent()->WorldScale().X;
    const Vector2 way = m_rect->Shift() * scale, home = CenterOf(area) - way;
    const bool isAsking = m_rank == ERank::Question && !p_isBack;
    const Vector2 wanted = isAsking ? m_center : home;
    // A sign beside the picture stays there. But a thing or a place above or below the picture is seen at its edge.
    const bool isSeenAtEdge = m_rank > ERank::News && m_rank != ERank::Name;
    const bool isInPicture = Picture().Contains({home.X, isSeenAtEdge ? 0 : home.Y});
    const std::optional<Vector2> free =
        isInPicture ? p_places.NearestFree(wanted, SizeOf(area), isAsking ? Vector2{} : way, *this) : home;
    const Vector2 next = free.value_or(wanted);
    const bool mustFade = isAsking && next != wanted && m_group->Presence() > 0;
    m_center = mustFade ? wanted : next;
    m_rect->SetShift((m_center - home) / scale);
    return !mustFade && (free || isAsking);
}

bool Sign::FindsRoom(const Places& p_places, const Rect& p_area) {
    // People walk, so a name that comes needs more room than one that stays. It would often have to go again at once.
    const Vector2 more = m_rank == ERank::Name && !m_hasRoom ? SizeOf(p_area) / 2 : Vector2{};
    const Rect area = RectAt(MinOf(p_area) - more, SizeOf(p_area) + more * 2);
    const Places::Taken* other = p_places.Find(area, *this, Get().Moves ? ERank::Usable : ERank::Hud);
    const bool hadRoom = m_hasRoom, canBlink = m_rank > ERank::Usable;
    // Signs over the world are calm among each other. But one behind a button or beside the picture hides at once.
    const bool isHidden = !Picture().Contains(CenterOf(p_area)) || (other && other->Rank <= ERank::News);
    if (!canBlink || isHidden || GameTime() >= m_staysUntil) m_hasRoom = !isHidden && !other;
    // Behind a person who runs to and fro, a name waits until the person is gone.
    const bool isBehind = !m_hasRoom && other && other->Rank > ERank::News;
    if (m_hasRoom != hadRoom || isBehind) m_staysUntil = GameTime() + CALM_SECONDS;
    return m_hasRoom;
}

void Sign::Fade(float p_to, bool p_isBack) {
    constexpr float SECONDS = 0.12f;  // it goes at once, because another sign is there
    const float next = m_group->Presence() + FrameSeconds() / SECONDS;
    m_group->SetPresence(p_isBack ? p_to : std::min(p_to, next));
}

}

LISTED(UI::Sign)
