#include "presentation/combat/weapons/WeaponChoices.h"

#include "core/components/AssetComponents.h"
#include "core/device/KeyStore.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/Scheduled.h"
#include "data/combat/Aiming.h"
#include "data/combat/AttackGate.h"
#include "data/combat/Weapons.h"
#include "data/replication/Snapshots.h"
#include "net/inputs/InputService.h"
#include "presentation/combat/CombatViews.h"

namespace Drovix::Combat::Weapon {

using enum ERangeWeaponShootMode;

static constexpr std::array CHOICES{EChoice::AimAssist, EChoice::Autoshoot};

static const std::string& KindOf(const GameEntity& p_weapon) {
    static const std::string none;
    const auto* made = p_weapon.TryGet<Templates::EntityTemplateInstance>();
    return made && made->Id ? *made->Id : none;
}

static std::string KeyOf(const std::string& p_kind, EChoice p_choice) {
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
    using LastSnapshotAppliedTick = Networking::Snapshots::LastSnapshotAppliedTick;
    static constexpr uint32_t PATIENCE = 30;  // ticks until it asks again
    static constexpr uint32_t PERIOD = 90;    // ticks after which others may change the setting, such as a tester

    void Execute() {
        GameEntity* weapon = CombatViews::LocalWeapon(Game());
        if (!weapon) return;
        for (const EChoice choice : CHOICES)
            if (CanHave(*weapon, choice)) Apply(*weapon, choice);
    }

private:
    /// After a lost connection the weapon has the same id, but is another entity. The last request may have been lost.
    struct Request {
        EntityHandle<GameEntity> Weapon;
        std::optional<bool> Wanted;
        uint32_t Start = 0, Next = 0;  // ticks
    };

    void Apply(GameEntity& p_weapon, EChoice p_choice) {
        const auto wanted = Role().State<WeaponChoices>().Find(p_weapon, p_choice);
        const uint32_t now = TimeHelpers::Now(Role());
        Request& request = m_requests[size_t(p_choice)];
        if (request.Weapon.Get() != &p_weapon || request.Wanted != wanted)
            request = {EntityHandle(p_weapon), wanted, now, now};
        // While the server is silent, nobody knows whether it has heard the request.
        constexpr uint32_t SILENCE = 30;
        if (now > Game().UniqueOrDefault<LastSnapshotAppliedTick>().Value + SILENCE) request.Start = now;
        if (!wanted || *wanted == IsOn(p_weapon, p_choice) || now < request.Next || now > request.Start + PERIOD)
            return;
        request.Next = now + PATIENCE;
        if (p_choice == EChoice::AimAssist)
            CreateInput<Input::ToggleAimAssist>(Role());
        else
            CreateInput<Input::SwitchShootMode>(Role(), {*wanted ? Hold : Release});
    }

    std::array<Request, CHOICES.size()> m_requests;
};

}

SCHEDULED(Combat::Weapon::WeaponChoicesApplier)
