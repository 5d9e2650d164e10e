// Updates the overlay of the local player's item, and decides which tools have a model on this client.
#include "core/components/ViewComponents.h"
#include "core/systems/Scheduled.h"
#include "data/combat/CombatUI.h"
#include "data/realm/Tracking.h"
#include "data/ui/Overlays.h"
#include "presentation/combat/CombatViews.h"
#include "presentation/ui/elements/Displayables.h"
#include "presentation/ui/elements/UISpawner.h"

namespace Drovix::Holdables {

using Drovix::UI::GameEntityRef;
using Drovix::UI::OverlayConfigComponent;
using Players::LocalPlayer;
using UI::HideHoldableOverlay;
using UI::HoldableOverlay;
using Views::ShouldLoadView;

struct HoldableOverlaySpawner final : Drovix::UI::PlayerUISpawner<&OverlayConfigComponent::Holdable> {};

struct HoldableOverlayDisplayer : DrovSystem {
    static constexpr auto Whom = AllOf<HoldableOverlay>();
    void Initialize() { m_hiders = UI().GetGroup(AllOf<HideHoldableOverlay, Drovix::UI::Displayable>()); }

    void Update(UIEntity& p_overlay) {
        const GameEntity* item = CombatViews::LocalItem(Game());
        const bool holds = item && item->Has<Holdable>();
        bool shows = holds;
        for (const UIEntity& hider : m_hiders) shows = shows && !Drovix::UI::IsDisplayed(&hider);
        Drovix::UI::SetDisplayed(p_overlay, shows);
        // A hidden overlay must still hear that the trigger is released, or the weapon would go on firing.
        if (holds)
            p_overlay.ReplaceIfDifferent<GameEntityRef>({item->Get<Id>().Value});
        else
            p_overlay.TryRemove<GameEntityRef>();
    }

private:
    GroupOf<In::UI> m_hiders;
};

struct HoldableToolVisibilityUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<HoldableTool, HoldableToolOwner>();
    void Update(GameEntity& p_tool) { p_tool.Set<ShouldLoadView>(p_tool.Has<HoldableOwner>()); }
};

/// The player who holds the map sees the map's overlay instead of the model.
struct HoldableMapVisibilityUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<Tracking::Map, HoldableOwner>();
    void Update(GameEntity& p_map) { p_map.Set<ShouldLoadView>(!CombatViews::IsHeldByLocalPlayer(Game(), p_map)); }
};

}

SCHEDULED(Holdables::HoldableOverlaySpawner)
SCHEDULED(Holdables::HoldableOverlayDisplayer)
SCHEDULED(Holdables::HoldableToolVisibilityUpdater)
SCHEDULED(Holdables::HoldableMapVisibilityUpdater)
