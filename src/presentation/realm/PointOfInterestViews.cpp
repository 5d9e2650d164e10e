// The name of the point of interest in which the local player stands, and the pins that open its containers.
#include "core/base/JDebug.h"
#include "core/life/Destruction.h"
#include "core/localization/LocalizedText.h"
#include "core/systems/Scheduled.h"
#include "data/realm/PointOfInterest.h"
#include "data/ui/Overlays.h"
#include "engine/tweens/AnimationSequence.h"
#include "gameplay/common/Reach.h"
#include "gameplay/realm/PoIUtil.h"
#include "presentation/combat/CombatViews.h"
#include "presentation/ui/elements/Opening.h"
#include "presentation/ui/elements/UISpawner.h"
#include "presentation/ui/pins/OwnPin.h"
#include "presentation/ui/widgets/ScreenView.h"

namespace Drovix::PointOfInterest::UI {

using namespace CombatViews;
using Drovix::UI::GameEntityRef;
using Drovix::UI::OverlayConfigComponent;
using Localization::LocalizedText;

struct PoIOverlaySpawner final : Drovix::UI::PlayerUISpawner<&OverlayConfigComponent::PointOfInterest> {};

/// Writes only changes, because a replay runs this system again.
struct PoIOverlayVisibilityUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<LocalPlayer>();
    // Update dereferences the overlay without a test, so it must not run before the spawner's
    // overlay exists.
    bool IsReady() { return UI().Is<PoIOverlay>(); }

    void Update(GameEntity& p_player) {
        UIEntity& overlay = *UI().UniqueEntity<PoIOverlay>();
        if (!overlay.Has<Drovix::UI::Displayable>())
            return JDebug::LogError("Point of Interest Overlay has no Displayable component");
        // Present only while the player is in a place. It decides both which place the overlay
        // refers to and whether the overlay is displayed.
        const auto* range = p_player.TryGet<InPoIRange>();
        if (range)
            overlay.ReplaceIfDifferent<GameEntityRef>({range->PoIId});
        else
            overlay.TryRemove<GameEntityRef>();
        // The pointer serves as the flag: null hides the overlay.
        Drovix::UI::SetDisplayed(overlay, range);
    }
};

struct PoIOverlaySettings {
    AssetReference Sound;
};
FIELDS(PoIOverlaySettings, Sound)

class PoIOverlayView final : public Drovix::UI::ScreenView<GameView<PoIOverlaySettings, PoI>> {
    void OnChanged(GameEntity& p_place, const PoI& p_poi) override {
        // Ends the last banner. Otherwise a place without an announcement would show the rest of it.
        m_banner->Kill(true);
        // Without the config, or for a place without a quality, no banner is shown. The same holds
        // for a quality that ShowOverlayFor doesn't include.
        const auto* config = Role().config.TryUnique<PoIConfigComponent>();
        if (!config || !p_place.Has<PoIQuality>()) return;
        const EPoIQuality quality = p_place.Get<PoIQuality>().Value;
        if (!PoIUtil::IsCompatible(config->ShowOverlayFor, quality)) return;
        const PoIQualitySettings* settings = PoIUtil::FindSettings(*config, quality);
        m_placeName->SetText(LocalizedText(p_poi.Name).Text());
        // A quality without settings leaves its label empty, but the name is still announced.
        // Setting the empty text also clears what the last place left there.
        m_quality->SetText(settings ? LocalizedText(settings->QualityNameTerm).Text() : "");
        // Played last, so that the banner never starts with the texts of the place before.
        m_banner->Play();
        PlaySound(Get().Sound);
    }

    Part<Engine::AnimationSequence> m_banner{*this, "Banner"};
    Part<Engine::Label> m_placeName{*this, "PlaceName"};
    Part<Engine::Label> m_quality{*this, "Quality"};
};

/// A hit removes the pin for a moment, and with it the time for which the player has held it.
class PoILootContainerView final : public GameView<Pins::PinOwnerSettings> {
    void OnUpdate() override {
        // As long as one of these holds, the pin is destroyed and no new one is made. Once all are
        // over, the next frame creates a fresh pin, on which the hold starts from nothing.
        if (!CanUseThings(Player()) || Entity().Has<Loots::DroppedLoot>() ||
            Player()->Has<Combat::Damages::DamageTaken>())
            return m_pin.Destroy();
        // After the player has opened the container, no new pin may be made until the answer is
        // there. The code below also counts on a pin, which may be missing during the wait.
        if (m_pin.IsAwaitingAnswer()) return;
        if (!m_pin.Get()) CreatePin();
        UIEntity& pin = *m_pin.Get();
        // The time to hold belongs to each container, while the template is shared, so it is
        // copied to the pin. It is written only when it differs, as this runs every frame.
        const auto* container = Entity().TryGet<Loots::LootContainer>();
        // The pin's template, which adds the hold, arrives some ticks after the pin.
        if (container && pin.Has<Pins::PinHold>() &&
            pin.Get<Pins::PinHold>().HoldDuration != container->LootingDuration)
            pin.Change<Pins::PinHold>([&](Pins::PinHold& p_hold) { p_hold.HoldDuration = container->LootingDuration; });
    }

    void CreatePin() {
        // The action is stored on the pin's entity, which may outlive this view. The reference
        // turns null when the view is gone, and IsLinked makes sure that there is still an entity
        // whose Id can be read.
        m_pin.Follow(Role().uI, Get().PinTemplate, Entity(), m_pinAnchor->LocalPosition())
            .Add<Pins::PinHoldAction>({[view = Ref<PoILootContainerView>(this)] {
                if (view && view->IsLinked()) view->Open();
            }});
    }
    void Open() {
        // Marks the wait before the request is made, so that the next OnUpdate already stops early
        // and the player can't ask twice.
        m_pin.AwaitAnswer();
        CreateInput<Loots::Inputs::OpenLootContainer>(Role(), {Entity().Get<Id>().Value});
    }

    Part<Engine::Object> m_pinAnchor{*this, "PinAnchor"};
    Pins::OwnPin m_pin{*this};
};

}

SCHEDULED(PointOfInterest::UI::PoIOverlaySpawner)
SCHEDULED(PointOfInterest::UI::PoIOverlayVisibilityUpdater)
LISTED(PointOfInterest::UI::PoIOverlayView)
LISTED(PointOfInterest::UI::PoILootContainerView)
