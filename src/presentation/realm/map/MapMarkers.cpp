// The markers on the map: one for each landmark, the local player's arrow, and the ping.
#include "core/components/TransformComponents.h"
#include "core/localization/LocalizedText.h"
#include "data/ai/Arena.h"
#include "data/realm/Markers.h"
#include "data/realm/PointOfInterest.h"
#include "data/world/Teams.h"
#include "engine/tweens/AnimationSequence.h"
#include "presentation/combat/CombatViews.h"
#include "presentation/realm/WorldPointUtil.h"
#include "presentation/realm/map/MapFrame.h"
#include "presentation/ui/widgets/Signs.h"

namespace Drovix::Tracking::UI {

using Engine::AnimationSequence;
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
    MapElement& Element() const { return *m_element; }
    // The link is tested first, since only a linked view has an entity to ask. Landmarks that the
    // team has yet to identify are left out.
    bool CanBeSelected() const { return IsLinked() && Get().CanBeSelected && WorldPointUtil::IsIdentified(Entity()); }
    // Stops the opposite animation before it starts the new one, so that the two don't work on the
    // marker at the same time. Either sequence may be missing.
    void SetSelected(bool p_is) {
        if (auto* before = AnimationSequence::Of(Owner(), p_is ? "Unselected" : "Selected")) before->Kill();
        if (auto* now = AnimationSequence::Of(Owner(), p_is ? "Selected" : "Unselected")) now->Play();
    }

private:
    void Initialize() override {
        if (m_title) m_title->SetText(NameOf(Entity()));
    }

    void OnChanged(GameEntity&, const IdentifiedByLocalTeam&) override { UpdateVisuals(); }
    void OnRemoved(GameEntity&, Removed<IdentifiedByLocalTeam>) override { UpdateVisuals(); }

    // Runs when the identification comes and when it goes, because both change which look applies.
    // If there is no look, for example while the local player has no faction, the images stay as
    // they are.
    void UpdateVisuals() {
        const auto look = WorldPointUtil::TryGetVisuals(Role(), Entity());
        if (!look) return;
        SetImage(m_symbol, look->Icon, look->Color);
        SetImage(m_backing, look->Background, look->BackgroundColor);
    }
    static void SetImage(const OptionalPart<Engine::Image>& p_image, const SpriteReference& p_sprite, Color p_color) {
        if (!p_image) return;
        p_image->SetEnabled(static_cast<bool>(p_sprite));
        p_image->SetSprite(p_sprite);
        p_image->SetColor(p_color);
    }

    Part<MapElement> m_element{*this};
    OptionalPart<Engine::Label> m_title{*this, "Title"};
    OptionalPart<Engine::Image> m_symbol{*this, "Symbol"}, m_backing{*this, "Backing"};
};

class MapWorldPointPositionView final : public ViewOf<GameEntity> {
    // Stores a place without waiting for the first update, because Spawn goes on to call Adapt,
    // which places the element at once.
    void Initialize() override { OnUpdate(); }
    void OnUpdate() override {
        if (IsLinked() && m_element->IsShown()) m_element->SetWorldPosition(ShownPoseOf(Entity()).Position);
    }

    Part<MapElement> m_element{*this};
};

/// Shows the name of a landmark while the landmark has a parent.
class MapWorldPointNameView final : public ViewOf<GameEntity, Parent, IdentifiedByLocalTeam> {
    void OnChanged(GameEntity&, const Parent&) override { Write(); }
    void OnRemoved(GameEntity&, Removed<Parent>) override { Write(); }
    void OnChanged(GameEntity&, const IdentifiedByLocalTeam&) override { Write(); }
    void OnRemoved(GameEntity&, Removed<IdentifiedByLocalTeam>) override { Write(); }
    // The text depends on the parent and on the identification, so a change of either ends here.
    // Losing the parent clears the text.
    void Write() {
        const bool isTold = Entity().Has<Parent>() && WorldPointUtil::IsIdentified(Entity());
        m_carried->SetText(isTold ? NameOf(Entity()) : "");
    }

    Part<Engine::Label> m_carried{*this, "Carried"};
};

struct MapFactionPointSettings {
    Color DefaultColor, SameTeamColor;
};
FIELDS(MapFactionPointSettings, DefaultColor, SameTeamColor)

class MapFactionPoint final : public Drovix::UI::ScreenView<GameView<MapFactionPointSettings>> {
    void Initialize() override { OnUpdate(); }
    void OnUpdate() override {
        if (!IsLinked() || !m_element->IsShown()) return;
        if (const auto* name = Entity().TryGet<Players::PlayerName>(); name && name->Value != m_shown) {
            m_shown = name->Value;
            m_name->SetPlainText(View(m_shown));
        }
        const auto *team = Entity().TryGet<TeamRef>(), *own = OfLocalPlayer<TeamRef>();
        // Both teams must exist before their ids are compared, so two players without a team don't
        // count as mates.
        const bool isMate = team && own && team->TeamId == own->TeamId;
        m_dot->SetColor(isMate ? Get().SameTeamColor : Get().DefaultColor);
        // Of names that would cover each other, the sign shows one: that of a team mate, or else that of a place.
        m_sign->SetDistance(isMate ? -1.f : 1.f);
    }

    Part<Engine::Image> m_dot{*this, "Dot"};
    Part<Engine::Label> m_name{*this, "UserName"};
    Part<Drovix::UI::Sign> m_sign{*this, "UserName"};
    Part<MapElement> m_element{*this};
    Text m_shown;
};

struct MapSelectionSettings {
    float SelectionDistance = 0.1f;  ///< normalised
    float SelectionZoom = 2.5f;
};
FIELDS(MapSelectionSettings, SelectionDistance, SelectionZoom)

/// Selects the marker that is nearest to the middle of the map.
class MapPointSelection final : public AMapUIView<MapSelectionSettings> {
public:
    // The list doesn't own the markers. FindClosest drops those that were destroyed, so they need
    // not be removed by hand.
    void Add(MapWorldPointView& p_marker) { m_markers.emplace_back(p_marker); }
    // Only slides the map towards the marker. The marker becomes selected in OnUpdate, once it is
    // the closest one within reach of the reticle.
    void Select(const MapWorldPointView& p_marker) {
        if (Mode().PointSelection)
            Controls().MoveToNormalizedPosition(p_marker.Element().NormalizedPosition, Get().SelectionZoom);
    }

private:
    void OnChanged(UIEntity&, const MapUI& p_mode) override { m_reticleGroup->SetAlpha(p_mode.PointSelection); }

    void OnUpdate() override {
        MapWorldPointView* closest = Mode().PointSelection ? FindClosest() : nullptr;
        // Goes on only after a change, so that the animations of SetSelected start once and not in
        // every frame. Outside of point selection, closest is null, which deselects the last
        // marker. That one may have been destroyed meanwhile, hence the test before it is used.
        if (closest == m_selected.Get()) return;
        if (m_selected) m_selected->SetSelected(false);
        if (closest) closest->SetSelected(true);
        m_selected = closest;
    }

    MapWorldPointView* FindClosest() {
        std::erase_if(m_markers, [](const auto& p_marker) { return !p_marker; });
        const auto reticle = Controls().TryGetNormalizedPosition(Engine::CenterOf(m_reticle->WorldRect()));
        if (!reticle) return nullptr;
        MapWorldPointView* closest = nullptr;
        // Starts at the largest distance that counts, so markers farther away never win. With 0.1
        // and markers at 0.08, 0.05 and 0.05, the first is taken, the second replaces it, and the
        // third loses the tie to the one before it.
        float least = Get().SelectionDistance;
        for (const Engine::Ref<MapWorldPointView>& marker : m_markers) {
            const float distance = Distance(marker->Element().NormalizedPosition, *reticle);
            if (!marker->CanBeSelected() || distance > least || (closest && distance == least)) continue;
            closest = marker.Get();
            least = distance;
        }
        return closest;
    }

    Part<Engine::RectTransform> m_reticle{*this, "Reticle"};
    Part<Engine::CanvasGroup> m_reticleGroup{*this, "Reticle"};
    std::vector<Engine::Ref<MapWorldPointView>> m_markers;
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
    // Asked for new points, and again for those that have a marker, so while the map is shown a
    // marker disappears once the answer turns false.
    virtual bool IncludePoint(const GameEntity& /*p_point*/, const GameEntity& /*p_viewer*/) const { return true; }

private:
    void Initialize() final { m_points = Game().GetGroup(AllOf<WorldPoint, T>()); }
    void OnChanged(UIEntity&, const MapUI&) final {
        for (const auto& [id, marker] : m_spawnedPoints) Adapt(*marker.Root);
    }

    void OnUpdate() final {
        const GameEntity* viewer = this->Controls().IsShown() ? Player() : nullptr;
        // While the map is hidden, or the viewer lacks a team or faction, the markers stay as they
        // are: none is added or removed.
        if (!viewer || !viewer->Has<TeamRef>() || !viewer->Has<FactionRef>()) return;
        std::erase_if(m_spawnedPoints, [&](const auto& p_spawned) {
            // An entity that has ended leaves its view without a link, so point is null and the
            // marker goes. A living one must still be in the group, since it can lose T or
            // WorldPoint.
            const auto* point = static_cast<const GameEntity*>(p_spawned.second.View->LinkedEntity());
            if (point && m_points.Contains(*point) && IsWanted(*point, *viewer)) return false;
            p_spawned.second.Root->Destroy();
            return true;
        });
        for (GameEntity& point : m_points)
            if (!m_spawnedPoints.contains(point.Get<Id>().Value) && IsWanted(point, *viewer))
                m_spawnedPoints.emplace(point.Get<Id>().Value, Spawn(point));
    }
    /// A friend who is still in the village would stand in a corner of the map.
    bool IsWanted(const GameEntity& p_point, const GameEntity& p_viewer) const {
        return this->Bounds().Shows(GetWorldPosition(&p_point)) && IncludePoint(p_point, p_viewer);
    }

    // Both pointers lead into the marker's own object, so an entry must be erased together with
    // the Destroy of its Root, as OnUpdate does.
    struct Marker {
        Object* Root;
        const Views::AObjectView* View;  // any of its views: all show the landmark until it ends
    };

    // The copy comes from an inactive part, so it has to be activated. Adapt comes last, after the
    // views are linked and a place is stored. The prefab needs a MapElement and a
    // MapWorldPointPositionView, as both are used without a test.
    Marker Spawn(GameEntity& p_point) {
        Object& marker = m_pointPrefab->Clone(m_pointPrefab->Parent(), "Marker");
        marker.SetSiblingIndex(m_pointPrefab->SiblingIndex() + 1);
        marker.SetActive(true);
        for (auto* view : marker.FindAll<Views::AObjectView>()) view->Link(Role(), &p_point);
        // The button is part of the marker, so the captured reference lasts as long as the button.
        // A prefab with "Focus" must also have a MapWorldPointView.
        if (auto* focus = FindPart<Drovix::UI::DrovButtonBase>(marker, "Focus"))
            focus->OnClick.Always([this, &marker] { m_selection->Select(*marker.Find<MapWorldPointView>()); });
        if (auto* point = marker.Find<MapWorldPointView>()) m_selection->Add(*point);
        Adapt(marker);
        return {&marker, marker.Find<MapWorldPointPositionView>()};
    }

    void Adapt(Object& p_marker) const {
        auto& element = *p_marker.Find<MapElement>();
        element.ScaleFactor = Mode().PointScale;
        // Snapping needs both the setting and the minimap. When the mode changes, OnChanged comes
        // through here again and takes it back.
        element.Put(&MapElementSettings::SnapToBorder, Get().SnapsOnMinimap && Mode().PlayerCentric);
        // On the minimap, texts would be too small to read, and a finger on a button could not look around.
        if (Object* details = FindPart(p_marker, "Details")) details->SetActive(Mode().PointSelection);
        element.Place();
    }

    Part<Object> m_pointPrefab{*this, &Settings::PointPrefab};
    Part<MapPointSelection> m_selection{*this};
    GroupOf<In::Game> m_points;
    std::map<uint32_t, Marker> m_spawnedPoints;
};

// These kinds differ only in T. As separate classes, they can each be given their own prefab and
// snapping.
class MapCoreWorldPoints final : public MapWorldPoints<Arena::Core> {};
class MapTurretWorldPoints final : public MapWorldPoints<Arena::Turret> {};
class MapPoiWorldPoints final : public MapWorldPoints<PointOfInterest::UI::PoiWorldPoint> {};
class MapHighschool final : public MapWorldPoints<Highschool> {};

class MapFactionPoints final : public MapWorldPoints<Players::Player> {
    bool IncludePoint(const GameEntity& p_point, const GameEntity& p_viewer) const override {
        // The local player is at distance 0 from itself, so with a MinDistance of 0 or more it
        // gets no marker here; MapPlayerPosition shows it instead. With 50, a friend at exactly 50
        // m has none either, and one at 51 m does.
        return CombatViews::AreOfOneFaction(p_point, p_viewer) &&
               Distance(GetWorldPosition(&p_point), GetWorldPosition(&p_viewer)) > Get().MinDistance;
    }
};

struct MapPlayerSettings {
    PartName Element = "Own";
};
FIELDS(MapPlayerSettings, Element)

class MapPlayerPosition final : public AMapUIView<MapPlayerSettings> {
    void OnLateUpdate() override {  // see MapCenterOnPlayer
        if (!IsLinked()) return;
        m_element->Owner().SetActive(Player());
        if (!Player()) return;
        m_element->ScaleFactor = Mode().PointScale;
        // The same pose that MapCenterOnPlayer uses for the map, so the arrow and the map move
        // together between ticks.
        const auto [place, rotation] = ShownPoseOf(*Player());
        m_element->SetWorldPosition(place);
        // On a map that turns with the player, a yaw of 90 gives the frame 90 and the arrow -90,
        // so the arrow points up. ControlRotation must be off for this element, or Place would
        // replace the turn.
        m_element->SetRotation(rotation.EulerAngles().Y);
    }

    Part<MapElement> m_element{*this, &Settings::Element};
};

struct MapAreaSettings {
    PartName Element = "PingArea";
    float WorldRadius = 10;
};
FIELDS(MapAreaSettings, Element, WorldRadius)

class MapMarkerArea final : public AMapUIView<MapAreaSettings> {
    void Initialize() override { m_markers = Game().GetGroup(AllOf<Markers::Marker, Transforms::Position>()); }
    void OnChanged(UIEntity&, const MapUI& p_mode) override {
        m_element->Put(&MapElementSettings::SnapToBorder, p_mode.PlayerCentric);
    }

    void OnUpdate() override {
        if (!IsLinked()) return;
        // The ping is shown only if there is exactly one marker. With none or several, the id
        // below becomes 0, which stands for no ping and switches the element off.
        const GameEntity* marker = m_markers.size() == 1 ? &*m_markers.begin() : nullptr;
        // The marker's animations start when it becomes active, so activate it again for a new ping.
        if (const uint32_t id = marker ? marker->Get<Id>().Value : 0; std::exchange(m_currentId, id) != id)
            m_element->Owner().SetActive(false);
        if (!marker) return;
        m_element->Owner().SetActive(true);
        m_element->SetWorldPosition(GetWorldPosition(marker));
        m_element->Place();
        // Place undoes the sheet's zoom for the element, so the size must include it. With a
        // radius of 10 m, a map that is 400 m wide and 400 units in size, and zoom 2, this is 20 /
        // 400 * 400 * 2 = 40.
        const float size =
            Controls().GetUISizeFromNormalized(Bounds().GetNormalizedLength(2 * Get().WorldRadius)) * Controls().Zoom();
        m_place->SetSizeDelta({size, size});
    }

    Part<MapElement> m_element{*this, &Settings::Element};
    Part<Engine::RectTransform> m_place{*this, &Settings::Element};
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
