// Updates the overlay of the local player's weapon, and narrows the field of view while it aims.
#include "core/assets/AssetsExtensions.h"
#include "core/components/NetworkComponents.h"
#include "core/systems/Scheduled.h"
#include "data/body/Cameras.h"
#include "data/cinematics/Cinematics.h"
#include "data/combat/Aiming.h"
#include "data/combat/AttackGate.h"
#include "data/combat/CombatUI.h"
#include "data/ui/Elements.h"
#include "presentation/combat/CombatViews.h"
#include "presentation/ui/elements/Displayables.h"

namespace Drovix::Combat::Weapon {

using Cameras::CustomFoV;
using Cameras::FoVModifier;
using Combat::UI::WeaponOverlay;
using Drovix::UI::GameEntityRef;
using Holdables::UI::HoldableOverlay;
using Networking::Snapshots::Authority;

// Destroys and creates the overlay so that it fits the weapon in the hand. An overlay that no
// longer fits is marked in one run, and its successor is made in a later run, when UniqueEntity
// finds none.
struct WeaponOverlayDisplayer : DrovSystem {
    void Initialize() { m_held = Game().GetGroup(AllOf<WeaponCustomOverlay, Holdables::HoldableOwner, Authority>()); }

    void Execute() {
        // With two weapons there is no clear overlay to choose, so the present one is left as it
        // is.
        if (m_held.size() > 1) return JDebug::LogError("Local player holds multiple weapons?!");
        const GameEntity* player = LocalPlayerOf(Game());
        const bool isWatching = player && player->Has<Cinematics::CinematicRef>();
        // A cinematic counts as an empty hand, so the overlay goes while it lasts and is made anew
        // afterwards.
        const GameEntity* weapon = m_held.empty() || isWatching ? nullptr : &*m_held.begin();
        UIEntity* overlay = UI().UniqueEntity<WeaponOverlay>();
        if (overlay && !(weapon && Shows(*overlay, *weapon))) overlay->Set<Destroyed>(true);
        // Everything that hides the button to fire also hides the number of shots.
        if (overlay) Drovix::UI::SetDisplayed(*overlay, Drovix::UI::IsDisplayed(UI().UniqueEntity<HoldableOverlay>()));
        if (overlay || !weapon) return;
        overlay = &AddEntityTemplateInstance(UI().CreateEntity(), weapon->Get<WeaponCustomOverlay>().Overlay);
        overlay->Set<WeaponOverlay>(true);
        overlay->Add<GameEntityRef>({weapon->Get<Id>().Value});
        overlay->Add<Drovix::UI::Displayable>({true});
    }

private:
    // Compares the overlay's template as well as the weapon's id, so a weapon whose own overlay
    // changes gets a new one.
    static bool Shows(const UIEntity& p_overlay, const GameEntity& p_weapon) {
        return p_overlay.Get<GameEntityRef>().EntityId == p_weapon.Get<Id>().Value &&
               p_overlay.Get<Templates::EntityTemplateInstance>().Id ==
                   p_weapon.Get<WeaponCustomOverlay>().Overlay.RuntimeKey();
    }

    GroupOf<In::Game> m_held;
};

struct WeaponAimingFovApplier : DrovSystem {
    // NoneOf FoVModifier makes this run once per aiming. A change of CustomFoV in the meantime has
    // no effect until the weapon aims anew.
    static constexpr auto Whom = AllOf<WeaponRange, WeaponAiming, CustomFoV, Authority>().NoneOf<FoVModifier>();
    void Update(GameEntity& p_weapon) {
        const auto [degrees, duration, priority] = p_weapon.Get<CustomFoV>();
        p_weapon.Add<FoVModifier>({degrees, duration, priority});
    }
};

struct WeaponAimingFovRemover : DrovSystem {
    // Authority is not asked for here, so the modifier also goes from a weapon that lost it while
    // aiming, once the aiming ends.
    static constexpr auto Whom = AllOf<WeaponRange, CustomFoV, FoVModifier>().NoneOf<WeaponAiming>();
    void Update(GameEntity& p_weapon) { p_weapon.Remove<FoVModifier>(); }
};

struct WeaponAttackedAdder : DrovSystem {
    static constexpr auto Whom = AllOf<WeaponOverlay>();
    void Update(UIEntity& p_overlay) {
        // The flag is set to the weapon's present state on each run, so it is also cleared when
        // the attack is over. Without a weapon in the hand it stays as it is.
        if (const GameEntity* weapon = CombatViews::LocalWeapon(Game()))
            p_overlay.Set<WeaponAttacked>(weapon->Is<WeaponAttack>());
    }
};

}

SCHEDULED(Combat::Weapon::WeaponOverlayDisplayer)
SCHEDULED(Combat::Weapon::WeaponAimingFovApplier)
SCHEDULED(Combat::Weapon::WeaponAimingFovRemover)
SCHEDULED(Combat::Weapon::WeaponAttackedAdder)
