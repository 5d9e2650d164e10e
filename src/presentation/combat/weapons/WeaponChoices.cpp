/*
 * Remembers the settings that a player picked for each kind of weapon and brings the weapon in the
 * hand into line with them. A choice goes into a map and into the device's store. On each run the
 * applier looks it up, compares it with the weapon's present state through a Wish, and sends an
 * input if one is due. The weapon's own components are only read here.
 */
#include "presentation/combat/weapons/WeaponChoices.h"

#include "core/components/AssetComponents.h"
#include "core/device/KeyStore.h"
#include "core/systems/Scheduled.h"
#include "data/combat/Aiming.h"
#include "data/combat/AttackGate.h"
#include "data/combat/Weapons.h"
#include "net/inputs/InputService.h"
#include "net/inputs/Wish.h"
#include "presentation/combat/CombatViews.h"

namespace Drovix::Combat::Weapon {

using enum ERangeWeaponShootMode;

// Each value is also an index into Choices and m_wishes. A new choice needs a place here and a
// larger array in the header.
static constexpr std::array CHOICES{EChoice::AimAssist, EChoice::Autoshoot};

static const std::string& KindOf(const GameEntity& p_weapon) {
    // Static, because a reference to it is returned. Weapons without a template id all share this
    // one kind.
    static const std::string none;
    const auto* made = p_weapon.TryGet<Templates::EntityTemplateInstance>();
    return made && made->Id ? *made->Id : none;
}

static std::string KeyOf(const std::string& p_kind, EChoice p_choice) {
    // A kind "Rifle" gives "Weapon.Rifle.AimAssist". With another format, choices already on the
    // device would no longer be found.
    return "Weapon." + p_kind + "." + std::string(NameOf(p_choice));
}

bool CanHave(const GameEntity& p_weapon, EChoice p_choice) {
    if (p_choice == EChoice::AimAssist) return p_weapon.Has<AutoAttack::AutoAttackSettings>();
    // Without these settings, a weapon in this mode would never shoot.
    return p_weapon.Has<WeaponRangeShootMode>() && p_weapon.Has<HoldAttackSettings>();
}

bool IsOn(const GameEntity& p_weapon, EChoice p_choice) {
    if (p_choice == EChoice::AimAssist) return p_weapon.Is<AimAssistEnabled>();
    return p_weapon.GetOrDefault<WeaponRangeShootMode>().ShootMode == Hold;
}

WeaponChoices::Choices& WeaponChoices::Of(const std::string& p_kind) {
    // The store is read once per kind, when the entry is new. HasKey keeps "never chosen" apart
    // from a stored false. References into the map stay valid when further kinds are added.
    const auto [found, isNew] = m_byKind.try_emplace(p_kind);
    for (const EChoice choice : CHOICES)
        if (const std::string key = isNew ? KeyOf(p_kind, choice) : ""; isNew && SettingsStore::HasKey(key))
            found->second[size_t(choice)] = SettingsStoreExtension::GetBool(key, false);
    return found->second;
}

std::optional<bool> WeaponChoices::Find(const GameEntity& p_weapon, EChoice p_choice) {
    return Of(KindOf(p_weapon))[size_t(p_choice)];
}

void WeaponChoices::Set(const GameEntity& p_weapon, EChoice p_choice, bool p_isOn) {
    Of(KindOf(p_weapon))[size_t(p_choice)] = p_isOn;
    SettingsStoreExtension::SetBool(KeyOf(KindOf(p_weapon), p_choice), p_isOn);
}

/// A player gets a new weapon after each knock-out, with the settings of its template.
struct WeaponChoicesApplier : DrovSystem {
    void Execute() {
        GameEntity* weapon = CombatViews::LocalWeapon(Game());
        if (!weapon) return;
        for (const EChoice choice : CHOICES)
            if (CanHave(*weapon, choice)) Apply(*weapon, choice);
    }

private:
    void Apply(GameEntity& p_weapon, EChoice p_choice) {
        const auto wanted = Role().State<WeaponChoices>().Find(p_weapon, p_choice);
        Networking::Wish& wish = m_wishes[size_t(p_choice)];
        if (!wanted || !wish.MustSend(Role(), p_weapon, *wanted, IsOn(p_weapon, p_choice))) return;
        // ToggleAimAssist carries no target value, so it depends on the comparison above;
        // SwitchShootMode names the mode it wants.
        if (p_choice == EChoice::AimAssist)
            CreateInput<Input::ToggleAimAssist>(Role());
        else
            CreateInput<Input::SwitchShootMode>(Role(), {*wanted ? Hold : Release});
    }

    std::array<Networking::Wish, CHOICES.size()> m_wishes;
};

}

SCHEDULED(Combat::Weapon::WeaponChoicesApplier)
