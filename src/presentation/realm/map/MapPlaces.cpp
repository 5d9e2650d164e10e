// Moves the map between its two places: its overlay, while the local player holds the map, and the corner of the HUD.
#include "core/math/Vectors.h"
#include "core/systems/Scheduled.h"
#include "core/views/ParentView.h"
#include "core/views/SceneObjectExtension.h"
#include "data/ui/Hud.h"
#include "data/ui/Overlays.h"
#include "engine/Loop.h"
#include "presentation/combat/CombatViews.h"
#include "presentation/realm/map/MapFrame.h"
#include "presentation/ui/elements/Opening.h"
#include "presentation/ui/elements/ParentViews.h"
#include "presentation/ui/elements/UISpawner.h"

namespace Drovix::Tracking::UI {

using Drovix::UI::OverlayConfigComponent;
using Engine::RectTransform;

struct MapOverlayCreator final : Drovix::UI::UISpawner<&OverlayConfigComponent::Map> {
    void Adjust(UIEntity& p_overlay) override { p_overlay.Add<Drovix::UI::Displayable>({false}); }
};

struct MapUICreator final : Drovix::UI::UISpawner<&TrackingConfigComponent::MapUITemplate> {};

// Each run derives the map's place anew from the local item. Parent and MapUI are written
// together, and only when the place changes.
struct MapUIHandler : DrovSystem {
    void Execute() {
        UIEntity *overlay = UI().UniqueEntity<MapOverlay>(), *map = UI().UniqueEntity<MapUI>();
        if (!overlay || !map) return;
        const GameEntity* item = CombatViews::LocalItem(Game());
        const bool isHeld = item && item->Is<Map>();
        Drovix::UI::SetDisplayed(*overlay, isHeld);

        // If the HUD element isn't found, the map stays where it is until a later run finds it.
        const UIEntity* place = isHeld ? overlay : UI().Find<Indices::HudElement>(Drovix::UI::EHudElement::Minimap);
        if (!place || map->GetOrDefault<Parent>().Id == place->Get<Id>().Value) return;
        const auto& config = Config().Unique<TrackingConfigComponent>();
        map->Replace<Parent>({place->Get<Id>().Value});
        // The whole component is replaced, so members that aren't named take their defaults, not
        // the values of the former place. Changed config values arrive only with the next move.
        map->Replace(isHeld ? MapUI{.PointScale = 1, .TouchControls = true, .PointSelection = true, .TextureAlpha = 1}
                            : MapUI{.PointScale = config.MinimapIconScale,
                                    .PlayerCentric = true,
                                    .PlayerOriented = true,
                                    .TextureAlpha = config.MinimapTextureAlpha});
    }
};

struct MapParentSettings {
    Times::Duration AnimDuration{6};
};
FIELDS(MapParentSettings, AnimDuration)

/// The map flies to its new place, and grows or shrinks to fill it.
class MapParentView final : public Engine::ComponentWith<MapParentSettings, Views::AParentView<UIEntity>> {
    // Starts the flight that OnLateUpdate carries out. The start values are read after SetParent,
    // because the flight runs below the new parent. A call during a flight starts another from
    // where the map is then.
    void PutBelow(Engine::Object& p_parent) override {
        const auto* custom = p_parent.Find<Drovix::UI::CustomParent>();
        Owner().SetParent(custom ? &custom->ParentTransform() : &p_parent);
        Owner().SetLocalScale(ONE);
        SceneObjectExtension::SetLayer(Owner(), p_parent.Layer(), true);
        m_startPosition = m_rect->AnchoredPosition();
        m_startSize = m_rect->Size();
        m_startTime = Engine::GameTime();
        // This is the actual parent, which may be the custom transform. Without a RectTransform on
        // it, the map doesn't fly.
        m_target = Owner().Parent()->Find<RectTransform>();
    }

    // After a quarter of the duration, a width of 100 that goes to 300 is 150. The target's size
    // is read in each frame, so the map still fits a target that changes size during the flight.
    void OnLateUpdate() override {
        if (!m_startTime || !m_target) return;
        const double elapsed = Engine::GameTime() - *m_startTime, duration = Get().AnimDuration.Seconds();
        // A duration of zero takes the second branch, so nothing is divided by zero. That branch
        // gives exactly 1, which the test for the end needs.
        const float way = elapsed < duration ? elapsed / duration : 1;
        m_rect->SetAnchoredPosition(Lerp(m_startPosition, {}, way));
        m_rect->SetSize(Lerp(m_startSize, m_target->Size(), way));
        if (way == 1) m_startTime.reset();
    }

    Part<RectTransform> m_rect{*this};
    Engine::Ref<RectTransform> m_target;
    Vector2 m_startPosition, m_startSize;
    std::optional<double> m_startTime;  // none at rest
};

class MapOverlayView final : public Drovix::UI::ScreenView<> {
    void OnAwake() override {
        // Both buttons send the same input. The overlay closes through MapUIHandler, once the
        // local item is no longer a map.
        for (const char* exit : {"Back", "PutAway"}) SendOnClickOf<Holdables::Inputs::DropHoldable>(exit);
    }
};

/// The sign for north moves around the rim when the map turns.
class MinimapView final : public Drovix::UI::ScreenView<Drovix::UI::DisplayableView> {
    void OnLateUpdate() override {
        if (!IsVisibleSelf()) return;
        if (!m_map) m_map = Owner().FindBelow<MapControls>();  // the map comes later, and may be elsewhere for a while
        if (!m_map || !m_map->Owner().IsBelow(Owner())) return;
        // Read once, before the sign is first moved. A sign placed at (30, 40) gives a radius of
        // 50, and without rotation it then stands at (0, 50).
        if (!m_radius) m_radius = m_north->AnchoredPosition().Length();
        m_north->SetAnchoredPosition(Vector2Util::Rotate({0, *m_radius}, m_map->Rotation()));
    }

    Engine::Ref<MapControls> m_map;
    Part<RectTransform> m_north{*this, "North"};
    std::optional<float> m_radius;
};

}

SCHEDULED(Tracking::UI::MapOverlayCreator)
SCHEDULED(Tracking::UI::MapUICreator)
SCHEDULED(Tracking::UI::MapUIHandler)
LISTED(Tracking::UI::MapParentView)
LISTED(Tracking::UI::MapOverlayView)
LISTED(Tracking::UI::MinimapView)
