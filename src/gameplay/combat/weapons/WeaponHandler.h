#pragma once
#include "gameplay/combat/CombatUtility.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Combat::Weapon {

/// Handles an input for the weapon in the player's hands. Inputs of frozen or unarmed players are dropped.
template <class T>
class AWeaponHandler : public CommandHandler<T, HandlerOptions{.NeedCommandTarget = true}> {
protected:
    virtual void HandleFor(GameEntity& p_weapon, const T& p_input) = 0;

    void Handle(const T& p_input, const Command& p_command) override {
        if (GameEntity* weapon = WeaponUtil::GetCommandedWeapon(this->Game(), p_command.Target()))
            HandleFor(*weapon, p_input);
    }
};

}
