// The markers on the map: one for each landmark, the local player's arrow, and the ping.
#include "backend/users/UserDBUtil.h"
#include "core/components/TransformComponents.h"
#include "core/localization/LocalizedText.h"
#include "data/ai/Arena.h"
#include "data/realm/Markers.h"
#include "data/realm/PointOfInterest.h"
#include "data/world/Teams.h"
#include "data/world/Users.h"
#include "engine/tweens/AnimationSequence.h"
#include "presentation/realm/WorldPointUtil.h"
#include "presentation/realm/map/MapFrame.h"

namespace Drovix::Tracking::UI {

using CombatViews::GameView;
using CombatViews::ViewOf;
using Engine::AnimationSequence;
using Engine::FindPart;
using Engine::Object;
using Factions::FactionRef;
using Teams::TeamRef;
using WorldTransformComputer::GetWorldPosition;

static std::string NameOf(const GameEntity& p_point) {
    return p_point.Has<WorldPoint>() ? Localization::LocalizedText(p_point.Get<WorldPoint>().Name).Text() : "";
}

struct MapWorldPointSettings {
    bool CanBeSelected = false;
};
FIELDS(MapWorldPointSettings, CanBeSelected)

/// A marker can have the parts "Symbol", "Backing", "Title" and "Focus".
class MapWorldPointView final : public GameView<MapWorldPointSettings, IdentifiedByLocalTeam> {
public:
    MapElement& Element() const { return *Owner().Find<MapElement>(); }
    bool CanBeSelected() const { return IsLinked() && Get().CanBeSelected && WorldPointUtil::IsIdentified(Entity()); }
    void SetSelected(bool p_is) {
        if (auto* before = AnimationSequence::Of(Owner(), p_is ? "Unselected" : "Selected")) before->Kill();
        if (auto* now = AnimationSequence::Of(Owner(), p_is ? "Selected" : "Unselected")) now->Play();
    }

private:
    void Initialize() override {
        if (auto* title = FindPart<Engine::Label>(Owner(), "Title")) title->SetText(NameOf(Entity()));
    }
    void OnChanged(GameEntity&, const IdentifiedByLocalTeam&) override { UpdateVisuals(); }
    void OnRemoved(GameEntity&, Removed<IdentifiedByLocalTeam>) override { UpdateVisuals(); }

    void UpdateVisuals() {
        const auto look = WorldPointUtil::TryGetVisuals(Role(), Entity());
        if (!look) return;
        SetImage("Symbol", look->Icon, look->Color);
        SetImage("Backing", look->Background, look->BackgroundColor);
    }
    void SetImage(const char* p_part, const SpriteReference& p_sprite, Color p_color) {
        auto* image = FindPart<Engine::Image>(Owner(), p_part);
        if (!image) return;
        image->SetEnabled(static_cast<bool>(p_sprite));
        image->SetSprite(p_sprite);
        image->SetColor(p_color);
    }
};

class MapWorldPointPositionView final : public ViewOf<GameEntity> {
    void Initialize() override { OnUpdate(); }
    void OnUpdate() override {
        if (IsLinked()) Owner().Find<MapElement>()->SetWorldPosition(GetWorldPosition(&Entity()));
    }
};

/// Shows the name of a landmark while the landmark has a parent.
class MapWorldPointNameView final : public ViewOf<GameEntity, Parent> {
    void OnChanged(GameEntity& p_point, const Parent&) override { Write(NameOf(p_point)); }
    void OnRemoved(GameEntity&, Removed<Parent>) override { Write(""); }
    void Write(const std::string& p_text) { Engine::Named<Engine::Label>(Owner(), "Carried").SetText(p_text); }
};

struct MapFactionPointSettings {
    Color DefaultColor, SameTeamColor;
};
FIELDS(MapFactionPointSettings, DefaultColor, SameTeamColor)

/// If names would cover each other, only one is shown, preferably the name of a team mate. When the player zooms in,
/// there is room for more names.
class MapFactionPoint final : public Drovix::UI::ScreenView<GameView<MapFactionPointSettings>> {
    void OnUpdate() override {
        if (!IsLinked()) return;
        const auto* user = Entity().TryGet<Users::UserRef>();
        const auto* record =
            user && user->UserID != m_userId ? DB::UserDBUtil::Find(Role().dB, View(user->UserID)) : nullptr;
        if (record) {
            m_userId = user->UserID;
            Label("UserName").SetPlainText(record->DisplayName);
        }
        const auto *team = Entity().TryGet<TeamRef>(), *own = OfLocalPlayer<TeamRef>();
        m_isMate = team && own && team->TeamId == own->TeamId;
        Part<Engine::Image>("Dot").SetColor(m_isMate ? Get().SameTeamColor : Get().DefaultColor);
        Label("UserName").SetEnabled(!IsBehindName());
    }

    bool IsBehindName() const {
        return std::ranges::any_of(Owner().Parent()->Children(), [this](const Object* p_other) {
            const auto* other = p_other->Find<MapFactionPoint>();
            return other && other->IsLinked() && other->Rank() < Rank() && other->Label("UserName").IsEnabled() &&
                   other->NameRect().Overlaps(NameRect());
        });
    }
    std::pair<bool, uint32_t> Rank() const { return {!m_isMate, Entity().Get<Id>().Value}; }
    /// The area of the name on the screen, as wide as its letters.
    Rect NameRect() const {
        const Engine::Label& name = Label("UserName");
        const Rect whole = Part<Engine::RectTransform>("UserName").WorldRect();
        const float width = std::min(whole.Width, name.Preferred(0) * name.Owner().WorldScale().X);
        return {whole.X + (whole.Width - width) / 2, whole.Y, width, whole.Height};
    }

    Text m_userId;
    bool m_isMate = false;
};

struct MapSelectionSettings {
    float SelectionDistance = 0.1f;  ///< normalised
    float SelectionZoom = 2.5f;
};
FIELDS(MapSelectionSettings, SelectionDistance, SelectionZoom)

/// Selects the marker that is nearest to the middle of the map.
class MapPointSelection final : public AMapUIView<MapSelectionSettings> {
public:
    void Select(const MapWorldPointView& p_marker) {
        if (Mode().PointSelection)
            Controls().MoveToNormalizedPosition(p_marker.Element().NormalizedPosition, Get().SelectionZoom);
    }

private:
    void OnChanged(UIEntity&, const MapUI& p_mode) override { Group("Reticle").SetAlpha(p_mode.PointSelection); }

    void OnUpdate() override {
        MapWorldPointView* closest = Mode().PointSelection ? FindClosest() : nullptr;
        if (closest == m_selected.Get()) return;
        if (m_selected) m_selected->SetSelected(false);
        if (closest) closest->SetSelected(true);
        m_selected = closest;
    }

    MapWorldPointView* FindClosest() const {
        const auto reticle =
            Controls().TryGetNormalizedPosition(Engine::CenterOf(Part<Engine::RectTransform>("Reticle").WorldRect()));
        if (!reticle) return nullptr;
        MapWorldPointView* closest = nullptr;
        float least = Get().SelectionDistance;
        for (auto* marker : Owner().FindAllBelow<MapWorldPointView>()) {
            const float distance = Distance(marker->Element().NormalizedPosition, *reticle);
            if (!marker->CanBeSelected() || distance > least || (closest && distance == least)) continue;
            closest = marker;
            least = distance;
        }
        return closest;
    }

    Engine::Ref<MapWorldPointView> m_selected;
};

struct MapWorldPointsSettings {
    PartName PointPrefab;         ///< an inactive part; its copies become its siblings
    bool SnapsOnMinimap = false;  ///< markers outside of the minimap stay on its rim
    float MinDistance = 50;       ///< only for players: nearer players have no marker
};
FIELDS(MapWorldPointsSettings, PointPrefab, SnapsOnMinimap, MinDistance)

/// Keeps a marker for each landmark that has T.
template <class T>
class MapWorldPoints : public AMapUIView<MapWorldPointsSettings> {
protected:
    virtual bool IncludePoint(const GameEntity& /*p_point*/, const GameEntity& /*p_viewer*/) const { return true; }

private:
    void Initialize() final { m_points = Game().GetGroup(AllOf<WorldPoint, T>()); }
    void OnChanged(UIEntity&, const MapUI&) final {
        for (const auto& [id, marker] : m_spawnedPoints) Adapt(*marker);
    }

    void OnUpdate() final {
        const GameEntity* viewer = Player();
        if (!viewer || !viewer->Has<TeamRef>() || !viewer->Has<FactionRef>()) return;
        std::erase_if(m_spawnedPoints, [&](const auto& p_spawned) {
            const auto* point = Views::EntityBehind<GameEntity>(*p_spawned.second);
            if (point && m_points.Contains(*point) && IncludePoint(*point, *viewer)) return false;
            p_spawned.second->Destroy();
            return true;
        });
        for (GameEntity& point : m_points)
            if (!m_spawnedPoints.contains(point.Get<Id>().Value) && IncludePoint(point, *viewer))
                m_spawnedPoints.emplace(point.Get<Id>().Value, &Spawn(point));
    }

    Object& Spawn(GameEntity& p_point) {
        const Object& prefab = Part(Get().PointPrefab);
        Object& marker = prefab.Clone(prefab.Parent(), "Marker");
        marker.SetSiblingIndex(prefab.SiblingIndex() + 1);
        marker.SetActive(true);
        for (auto* view : marker.FindAll<Views::AObjectView>()) view->Link(Role(), &p_point);
        if (auto* focus = FindPart<Drovix::UI::DrovButtonBase>(marker, "Focus"))
            focus->OnClick += [this, &marker] {
                Owner().template Find<MapPointSelection>()->Select(*marker.Find<MapWorldPointView>());
            };
        Adapt(marker);
        return marker;
    }

    void Adapt(Object& p_marker) const {
        auto& element = *p_marker.Find<MapElement>();
        element.ScaleFactor = Mode().PointScale;
        element.Put(&MapElementSettings::SnapToBorder, Get().SnapsOnMinimap && Mode().PlayerCentric);
        // On the minimap, texts would be too small to read, and a finger on a button could not look around.
        if (Object* details = FindPart(p_marker, "Details")) details->SetActive(Mode().PointSelection);
    }

    GroupOf<In::Game> m_points;
    std::map<uint32_t, Object*> m_spawnedPoints;
};

class MapCoreWorldPoints final : public MapWorldPoints<Arena::Core> {};
class MapTurretWorldPoints final : public MapWorldPoints<Arena::Turret> {};
class MapPoiWorldPoints final : public MapWorldPoints<PointOfInterest::UI::PoiWorldPoint> {};
class MapHighschool final : public MapWorldPoints<Highschool> {};

class MapFactionPoints final : public MapWorldPoints<Players::Player> {
    bool IncludePoint(const GameEntity& p_point, const GameEntity& p_viewer) const override {
        return CombatViews::AreOfOneFaction(p_point, p_viewer) &&
               Distance(GetWorldPosition(&p_point), GetWorldPosition(&p_viewer)) > Get().MinDistance;
    }
};

struct MapPlayerSettings {
    PartName Element = "Own";
};
FIELDS(MapPlayerSettings, Element)

class MapPlayerPosition final : public AMapUIView<MapPlayerSettings> {
    void Initialize() override { m_element = &Part<MapElement>(Get().Element); }
    void OnUpdate() override {
        if (!IsLinked()) return;
        m_element->Owner().SetActive(Player());
        if (!Player()) return;
        m_element->ScaleFactor = Mode().PointScale;
        m_element->SetWorldPosition(GetWorldPosition(Player()));
        m_element->SetRotation(YawOf(*Player()));
    }

    MapElement* m_element = nullptr;
};

struct MapAreaSettings {
    PartName Element = "PingArea";
    float WorldRadius = 10;
};
FIELDS(MapAreaSettings, Element, WorldRadius)

class MapMarkerArea final : public AMapUIView<MapAreaSettings> {
    void Initialize() override {
        m_element = &Part<MapElement>(Get().Element);
        m_markers = Game().GetGroup(AllOf<Markers::Marker, Transforms::Position>());
    }
    void OnChanged(UIEntity&, const MapUI& p_mode) override {
        m_element->Put(&MapElementSettings::SnapToBorder, p_mode.PlayerCentric);
    }

    void OnUpdate() override {
        if (!IsLinked()) return;
        const GameEntity* marker = m_markers.size() == 1 ? &*m_markers.begin() : nullptr;
        // The marker's animations start when it becomes active, so activate it again for a new ping.
        if (const uint32_t id = marker ? marker->Get<Id>().Value : 0; std::exchange(m_currentId, id) != id)
            m_element->Owner().SetActive(false);
        if (!marker) return;
        m_element->Owner().SetActive(true);
        m_element->SetWorldPosition(GetWorldPosition(marker));
        const float size =
            Controls().GetUISizeFromNormalized(Bounds().GetNormalizedLength(2 * Get().WorldRadius)) * Controls().Zoom();
        m_element->Owner().Find<Engine::RectTransform>()->SetSizeDelta({size, size});
    }

    MapElement* m_element = nullptr;
    GroupOf<In::Game> m_markers;
    uint32_t m_currentId = 0;
};

}

LISTED(Tracking::UI::MapWorldPointView)
LISTED(Tracking::UI::MapWorldPointPositionView)
LISTED(Tracking::UI::MapWorldPointNameView)
LISTED(Tracking::UI::MapFactionPoint)
LISTED(Tracking::UI::MapPointSelection)
LISTED(Tracking::UI::MapCoreWorldPoints)
LISTED(Tracking::UI::MapTurretWorldPoints)
LISTED(Tracking::UI::MapPoiWorldPoints)
LISTED(Tracking::UI::MapHighschool)
LISTED(Tracking::UI::MapFactionPoints)
LISTED(Tracking::UI::MapPlayerPosition)
LISTED(Tracking::UI::MapMarkerArea)
