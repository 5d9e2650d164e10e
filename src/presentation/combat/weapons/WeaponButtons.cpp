// The buttons of a weapon's overlay and of its settings. They only send inputs.
#include "data/body/Controls.h"
#include "data/combat/Aiming.h"
#include "data/combat/AttackGate.h"
#include "data/combat/Attacks.h"
#include "data/combat/Blocking.h"
#include "data/combat/Health.h"
#include "engine/input/Input.h"
#include "presentation/combat/Controls.h"
#include "presentation/combat/weapons/WeaponChoices.h"
#include "presentation/ui/elements/Displayables.h"

namespace Drovix::Combat::Weapon {

using namespace CombatViews;
using enum ERangeWeaponShootMode;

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
        const bool makesSense = weapon && weapon->Has<AutoAttack::AutoAttackSettings>() &&
                                weapon->Has<WeaponMagazine>() && weapon->Has<WeaponMagazineCapacity>() &&
                                !weapon->Has<WeaponReloading>() &&
                                weapon->Get<WeaponMagazine>().Current != weapon->Get<WeaponMagazineCapacity>().Value;
        m_reloadGroup->Display(makesSense);
    }

    Part<DrovButtonBase> m_reload{*this, "Reload"};
    Part<CanvasGroup> m_reloadGroup{*this, "Reload"};
};

class WeaponRangeCancelShotView final : public ViewOf<GameEntity> {
    void OnAwake() override { Listen(m_cancel->OnClick, this, &WeaponRangeCancelShotView::CancelShot); }
    void CancelShot() { CreateInput<Input::CancelWeaponRangeCharging>(Role()); }

    void OnUpdate() override {
        const bool isDrawn = IsLinked() && Entity().Is<WeaponRangeWaitingRelease>() && IsInMode(Entity(), Release) &&
                             !Entity().Has<WeaponReloading>();
        m_cancelGroup->Display(isDrawn);
    }

    Part<DrovButtonBase> m_cancel{*this, "Cancel"};
    Part<CanvasGroup> m_cancelGroup{*this, "Cancel"};
};

/// A press starts to charge, and its release makes the strike. A press during the cool-down waits for its end.
class ChargeInputView final : public ViewOf<UIEntity> {
    void OnAwake() override {
        Listen(m_charge->OnFingerDown, this, &ChargeInputView::StartCharging);
        Listen(m_charge->OnFingerUp, this, &ChargeInputView::StopCharging);
    }

    void StartCharging() {
        m_isHeld = true;
        Charge();
    }
    void OnUpdate() override {
        if (!IsLinked()) return;
        // A key or another finger may open a menu meanwhile. Nobody can aim behind it.
        if (m_isHeld && Drovix::UI::IsMenuOpen(Role().uI)) return LowerWeapon();
        if (m_isHeld && !m_isCharging) return Charge();
        // When an input was lost, the server still holds the weapon as it was before.
        const GameEntity* weapon = LocalWeapon(Game());
        if (!weapon || weapon->Has<WeaponCharging>() == m_isHeld || !m_askedTick) return;
        if (Now() < *m_askedTick + ROUND_TRIP) return;
        if (m_isHeld) return Charge();
        m_askedTick = Now();
        CreateInput<Input::CancelWeaponRangeCharging>(Role());
    }
    void OnUnlinked() override {
        m_isHeld = m_isCharging = false;
        m_askedTick.reset();
    }
    void Charge() {
        const GameEntity* weapon = IsLinked() ? LocalWeapon(Game()) : nullptr;
        // The weapon knows of its last strike only after the next tick, which will also take the input.
        m_isCharging = weapon && Now() != m_lastAttackTick && !WeaponUtil::IsCoolingDown(*weapon, Now() + 1);
        if (!m_isCharging) return;
        m_askedTick = Now();
        CreateInput<Input::Charging>(Role());
    }

    void LowerWeapon() {
        m_isHeld = false;
        if (std::exchange(m_isCharging, false)) CreateInput<Input::CancelWeaponRangeCharging>(Role());
    }

    void StopCharging() {
        // Another window has taken the focus, so nobody has let go of the button.
        if (!Engine::Input::HasFocus()) return LowerWeapon();
        m_isHeld = false;
        if (!std::exchange(m_isCharging, false) || !LocalWeapon(Game())) return;
        m_askedTick = m_lastAttackTick = Now();
        CreateInput<Input::Attack>(Role());
    }

    Part<DrovButtonBase> m_charge{*this, "Charge"};
    uint32_t m_lastAttackTick = 0;
    std::optional<uint32_t> m_askedTick;
    bool m_isHeld = false, m_isCharging = false;
};

struct BlockButtonSettings {
    float HalfEmptyValue = 0.5f, AlmostEmptyValue = 0.25f;
    Color HalfEmptyColor{1, 0.65f, 0, 1}, AlmostEmptyColor{0.8f, 0, 0, 1};
};
FIELDS(BlockButtonSettings, HalfEmptyValue, AlmostEmptyValue, HalfEmptyColor, AlmostEmptyColor)

class BlockInputView final : public GameView<BlockButtonSettings> {
    void OnAwake() override {
        Listen(m_block->OnFingerDown, this, &BlockInputView::StartBlocking);
        Listen(m_block->OnFingerUp, this, &BlockInputView::StopBlocking);
    }
    void StartBlocking() { Ask(true); }
    void StopBlocking() { Ask(false); }
    void Ask(bool p_blocks) {
        m_isHeld = p_blocks;
        m_askedTick = Now();
        CreateInput<Input::Blocking>(Role(), {p_blocks});
    }

    void OnUpdate() override {
        if (!IsLinked()) return;
        // When the last input was lost, the weapon would go on blocking until it breaks.
        if (!m_isHeld && WeaponUtil::IsBlocking(&Entity()) && Now() - m_askedTick >= ROUND_TRIP) Ask(false);
        if (!Entity().Has<Damages::CurrentHealth>()) return;
        const float left = Entity().Get<Damages::CurrentHealth>().Value / 100;
        m_blockHealth->SetFillAmount(left);
        m_blockHealth->SetColor(left <= Get().AlmostEmptyValue ? Get().AlmostEmptyColor
                                : left <= Get().HalfEmptyValue ? Get().HalfEmptyColor
                                                               : Engine::WHITE);
    }

    Part<Image> m_blockHealth{*this, "BlockHealth"};
    Part<DrovButtonBase> m_block{*this, "Block"};
    bool m_isHeld = false;
    uint32_t m_askedTick = 0;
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
        if (Weapon()) Role().template State<WeaponChoices>().Set(*Weapon(), CHOICE, IS_ON);
    }
    void OnUpdate() final {
        const GameEntity* weapon = Weapon();
        m_row->SetActive(weapon);
        if (!weapon) return;
        m_off->UpdateState(!IsOn(*weapon, CHOICE));
        m_on->UpdateState(IsOn(*weapon, CHOICE));
    }

    const GameEntity* Weapon() const {
        const GameEntity* weapon = IsLinked() ? LocalWeapon(Game()) : nullptr;
        return weapon && CanHave(*weapon, CHOICE) ? weapon : nullptr;
    }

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
