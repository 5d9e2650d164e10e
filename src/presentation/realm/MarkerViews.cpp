// The button for pings, and the pin that shows a ping.
#include "gameplay/social/MarkersUtil.h"
#include "presentation/combat/CombatViews.h"
#include "presentation/ui/pins/OwnPin.h"
#include "presentation/ui/widgets/ScreenView.h"

namespace Drovix::Markers {

using namespace CombatViews;

// The button is locked while the player's last ping is still in its cooldown.
class CreateMarkerView final : public UI::ScreenView<ViewOf<GameEntity, MarkersCreator>> {
    void OnAwake() override { SendOnClickOf<CreateMarker>("Ping"); }
    void OnChanged(GameEntity&, const MarkersCreator& p_pings) override {
        const auto& config = Role().config.Unique<MarkersConfigComponent>();
        m_ping->SetInteractable(!MarkersUtil::IsInCooldown(config, Now(), p_pings.LastCreationTicks));
    }
    // Without the component there is no last ping to measure from, so a lock set by OnChanged is
    // lifted here.
    void OnRemoved(GameEntity&, Removed<MarkersCreator>) override { m_ping->SetInteractable(true); }

    Part<Drovix::UI::DrovButtonBase> m_ping{*this, "Ping"};
};

class MarkerView final : public GameView<Pins::PinOwnerSettings> {
    // Set up once, since the pin then follows the entity by itself. The anchor's local position is
    // the offset from the entity, so the prefab decides where the pin floats.
    void Initialize() override { m_pin.Follow(Role().uI, Get().PinTemplate, Entity(), m_pinAnchor->LocalPosition()); }

    Part<Engine::Object> m_pinAnchor{*this, "PinAnchor"};
    Pins::OwnPin m_pin{*this};
};

}

LISTED(Markers::CreateMarkerView)
LISTED(Markers::MarkerView)
