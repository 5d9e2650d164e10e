// The buttons of a weapon's overlay and of its settings. They only send inputs.
#include "data/body/Controls.h"
#include "data/combat/Aiming.h"
#include "data/combat/AttackGate.h"
#include "data/combat/Attacks.h"
#include "data/combat/Blocking.h"
#include "data/combat/Health.h"
#include "presentation/combat/Controls.h"
#include "presentation/combat/HeldButton.h"
#include "presentation/combat/weapons/WeaponChoices.h"

namespace Drovix::Combat::Weapon {

using namespace CombatViews;
using enum ERangeWeaponShootMode;

// A weapon without a shoot mode is in none of them, so the answer is false for every p_mode.
static bool IsInMode(const GameEntity& p_weapon, ERangeWeaponShootMode p_mode) {
    return p_weapon.Has<WeaponRangeShootMode>() && p_weapon.Get<WeaponRangeShootMode>().ShootMode == p_mode;
}

class AttackInputView final : public ViewOf<UIEntity> {
    void OnAwake() override { Listen(m_attack->OnClick, this, &AttackInputView::Attack); }
    void Attack() {
        if (Player() && !Player()->Is<Controls::Frozen>()) RequestAttack(Role(), LocalWeapon(Game()));
    }

    Part<DrovButtonBase> m_attack{*this, "Attack"};
};

class ReloadInputView final : public ViewOf<UIEntity> {
    void OnAwake() override { Listen(m_reload->OnClick, this, &ReloadInputView::Reload); }
    void Reload() { CreateInput<Input::Reload>(Role()); }

    void OnUpdate() override {
        const GameEntity* weapon = IsLinked() ? LocalWeapon(Game()) : nullptr;
        // The button is offered when the weapon has a magazine that differs from its capacity and
        // is not already reloading. With a capacity of 30 it shows at 29 and hides at 30.
        const bool makesSense = weapon && weapon->Has<AutoAttack::AutoAttackSettings>() &&
                                weapon->Has<WeaponMagazine>() && weapon->Has<WeaponMagazineCapacity>() &&
                                !weapon->Has<WeaponReloading>() &&
                                weapon->Get<WeaponMagazine>().Current != weapon->Get<WeaponMagazineCapacity>().Value;
        // Called with false as well when the view is unlinked or the hand is empty, so no stale
        // button remains.
        m_reloadGroup->Display(makesSense);
    }

    Part<DrovButtonBase> m_reload{*this, "Reload"};
    Part<CanvasGroup> m_reloadGroup{*this, "Reload"};
};

/// Shows the button that cancels a shot. The button for the shot listens to it.
class WeaponRangeCancelShotView final : public ViewOf<GameEntity> {
    void OnUpdate() override {
        // A reload hides the button even if the weapon still waits for the release.
        const bool isDrawn = IsLinked() && Entity().Is<WeaponRangeWaitingRelease>() && IsInMode(Entity(), Release) &&
                             !Entity().Has<WeaponReloading>();
        m_cancelGroup->Display(isDrawn);
    }

    Part<CanvasGroup> m_cancelGroup{*this, "Cancel"};
};

/// A press starts to charge, and its release makes the strike. A press during the cool-down waits for its end.
class ChargeInputView final : public ViewOf<UIEntity> {
    void OnAwake() override {
        // The same step runs on a button event and on each update. The event gives a quick answer;
        // the update catches what changes without the finger, such as the end of a cool-down.
        m_charge.Connect([this] { FollowButton(); });
    }
    void OnUnlinked() override { m_charge.Stop(); }
    void OnUpdate() override { FollowButton(); }

    void FollowButton() {
        GameEntity* weapon = IsLinked() ? LocalWeapon(Game()) : nullptr;
        // During the cool-down a held button returns before WhatToSend is asked, so a later update
        // can still start the charge from the same press. Once the finger is up, this check no
        // longer stops the call. The test is for the next tick, not the current one.
        if (!weapon || (m_charge.IsHeld() && WeaponUtil::IsCoolingDown(*weapon, Now() + 1))) return;
        // Whether a charge is running is read from the weapon's component, not from what this view
        // last sent.
        switch (m_charge.WhatToSend(Role(), *weapon, weapon->Has<WeaponCharging>())) {
            case HeldButton::EInput::None:
                return;
            case HeldButton::EInput::Start:
                return CreateInput<Input::Charging>(Role());
            case HeldButton::EInput::Finish:
                return CreateInput<Input::Attack>(Role());
            case HeldButton::EInput::Cancel:
                return CreateInput<Input::CancelWeaponRangeCharging>(Role());
        }
    }

    HeldButton m_charge{*this, "Charge"};
};

struct BlockButtonSettings {
    // Parts of full health, from 0 to 1. The almost empty value must be the smaller one, because
    // it is tested first and would otherwise hide the other colour.
    float HalfEmptyValue = 0.5f, AlmostEmptyValue = 0.25f;
    Color HalfEmptyColor{1, 0.65f, 0, 1}, AlmostEmptyColor{0.8f, 0, 0, 1};
};
FIELDS(BlockButtonSettings, HalfEmptyValue, AlmostEmptyValue, HalfEmptyColor, AlmostEmptyColor)

class BlockInputView final : public GameView<BlockButtonSettings> {
    void OnAwake() override {
        m_block.Connect([this] { FollowButton(); });
    }
    void OnUnlinked() override { m_block.Stop(); }
    void FollowButton() {
        if (!IsLinked()) return;
        const auto input = m_block.WhatToSend(Role(), Entity(), WeaponUtil::IsBlocking(&Entity()));
        // Blocking has one input with a flag: Start sends true, and both Finish and Cancel send
        // false.
        if (input != HeldButton::EInput::None)
            CreateInput<Input::Blocking>(Role(), {input == HeldButton::EInput::Start});
    }

    void OnUpdate() override {
        // Comes before the check for health, so that the button also works for an entity without
        // health.
        FollowButton();
        if (!IsLinked()) return;
        if (!Entity().Has<Damages::CurrentHealth>()) return;
        // Full health is 100. With the default settings, 60 gives 0.6 and white, 40 gives 0.4 and
        // the half empty colour, and 20 gives 0.2 and the almost empty one. A value exactly on a
        // limit takes the colour of that limit.
        const float left = Entity().Get<Damages::CurrentHealth>().Value / 100;
        m_blockHealth->SetFillAmount(left);
        m_blockHealth->SetColor(left <= Get().AlmostEmptyValue ? Get().AlmostEmptyColor
                                : left <= Get().HalfEmptyValue ? Get().HalfEmptyColor
                                                               : Engine::WHITE);
    }

    Part<Image> m_blockHealth{*this, "BlockHealth"};
    HeldButton m_block{*this, "Block"};
};

struct WeaponButtonSettings {
    EWeaponType WeaponType = EWeaponType::Range;
    std::map<std::string, SpriteReference> Icons;  ///< for each weapon that a player can have
};
FIELDS(WeaponButtonSettings, WeaponType, Icons)

class WeaponBtnView final : public UIView<WeaponButtonSettings> {
    void OnAwake() override { Listen(m_weapon->OnClick, this, &WeaponBtnView::Equip); }

    /// A weapon of this type that is already in the hand stays there: the server would give it back at once.
    void Equip() {
        if (!Player()) return;
        const EWeaponType type = Get().WeaponType;
        const GameEntity* weapon = LocalWeapon(Game());
        // For Any, whatever weapon is in the hand will do. Melee and Range are told apart by their
        // components.
        const bool isHeld =
            weapon && (type == EWeaponType::Any || (type == EWeaponType::Melee && weapon->Has<WeaponMelee>()) ||
                       (type == EWeaponType::Range && weapon->Has<WeaponRange>()));
        if (!isHeld) CreateInput<Input::EquipWeapon>(Role(), {type});
    }

    void OnUpdate() override {
        if (!Player() || !Player()->Has<WeaponInventory>()) return;
        const auto& weapons = Player()->Get<WeaponInventory>().Weapons;
        const auto owned = weapons.find(Get().WeaponType);
        if (owned == weapons.end() || owned->second == m_shown) return;
        // Stored before the icon is sought, so the search runs once per change of weapon, even if
        // no icon is found.
        m_shown = owned->second;
        if (const auto icon = Get().Icons.find(m_shown.RuntimeKey().value_or("")); icon != Get().Icons.end())
            m_weaponIcon->SetSprite(icon->second);
    }

    Part<Image> m_weaponIcon{*this, "Weapon/Icon"};
    Part<DrovButtonBase> m_weapon{*this, "Weapon"};
    ObjectReference m_shown;
};

/// A row with the choices "Off" and "On". The setting belongs to the weapon, so the row is visible only for weapons
/// that can have it.
template <EChoice CHOICE>
class WeaponSettingView : public ViewOf<UIEntity> {
    void OnAwake() final {
        Listen(m_off->OnClick, this, &WeaponSettingView::Choose<false>);
        Listen(m_on->OnClick, this, &WeaponSettingView::Choose<true>);
    }
    template <bool IS_ON>
    void Choose() {
        // The weapon is looked up again at the click, since it may have changed after the row was
        // drawn. The choice is only stored here; WeaponChoicesApplier sends the input.
        if (Weapon()) Role().template State<WeaponChoices>().Set(*Weapon(), CHOICE, IS_ON);
    }
    void OnUpdate() final {
        const GameEntity* weapon = Weapon();
        m_row->SetActive(weapon);
        if (!weapon) return;
        // The toggles show the weapon's state and not the stored choice, so they change when the
        // weapon does, not at the tap.
        m_off->UpdateState(!IsOn(*weapon, CHOICE));
        m_on->UpdateState(IsOn(*weapon, CHOICE));
    }

    const GameEntity* Weapon() const {
        const GameEntity* weapon = IsLinked() ? LocalWeapon(Game()) : nullptr;
        return weapon && CanHave(*weapon, CHOICE) ? weapon : nullptr;
    }

    // The name of the enumerator is the name of the row, which gives paths such as
    // "AimAssist/Off". Renaming an enumerator changes these paths and also the key under which the
    // choice is stored.
    static inline const std::string ROW{NameOf(CHOICE)};
    Part<Object> m_row{*this, ROW};
    Part<DrovButtonToggle> m_off{*this, ROW + "/Off"}, m_on{*this, ROW + "/On"};
};

struct AimAssistSettingsView final : WeaponSettingView<EChoice::AimAssist> {};
struct AutoshootSettingsView final : WeaponSettingView<EChoice::Autoshoot> {};

}

LISTED(Combat::Weapon::AttackInputView)
LISTED(Combat::Weapon::ReloadInputView)
LISTED(Combat::Weapon::WeaponRangeCancelShotView)
LISTED(Combat::Weapon::ChargeInputView)
LISTED(Combat::Weapon::BlockInputView)
LISTED(Combat::Weapon::WeaponBtnView)
LISTED(Combat::Weapon::AimAssistSettingsView)
LISTED(Combat::Weapon::AutoshootSettingsView)
