// The player's choices for each kind of weapon, as the device keeps them. Main thread only.
#pragma once
#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <string>

#include "core/systems/Contexts.h"
#include "engine/Fields.h"

namespace Drovix::Combat::Weapon {

/// The names of the rows in the menu.
enum class EChoice : uint8_t { AimAssist, Autoshoot };
VALUES(EChoice, AimAssist, Autoshoot)

/// True when the choice makes a difference to the weapon.
bool CanHave(const GameEntity& p_weapon, EChoice p_choice);
/// True when the weapon has the choice now.
bool IsOn(const GameEntity& p_weapon, EChoice p_choice);

/// A client has it as its State. A system applies the choices to each new weapon of the player.
class WeaponChoices {
public:
    /// None when the player has never chosen: the weapon stays as it is made.
    std::optional<bool> Find(const GameEntity& p_weapon, EChoice p_choice);
    void Set(const GameEntity& p_weapon, EChoice p_choice, bool p_isOn);

private:
    using Choices = std::array<std::optional<bool>, 2>;
    Choices& Of(const std::string& p_kind);

    std::map<std::string, Choices> m_byKind;
};

}
