// A swap station shows its weapon. Players with another weapon also see a pin that they can hold to swap.
#include "core/assets/AssetSlot.h"
#include "core/views/SceneObjectExtension.h"
#include "gameplay/common/Reach.h"
#include "net/inputs/InputService.h"
#include "presentation/combat/CombatViews.h"
#include "presentation/ui/pins/OwnPin.h"

namespace Drovix::Combat::Weapon {

using namespace CombatViews;
using Input::WeaponSwapper;

struct WeaponSwapSettings {
    AssetReference PinTemplate, SwapSound;
};
FIELDS(WeaponSwapSettings, PinTemplate, SwapSound)

class WeaponSwapView final : public GameView<WeaponSwapSettings> {
    void Initialize() override {
        // Clears the anchor first, so that the model loaded below does not stand inside an older
        // one.
        SceneObjectExtension::DestroyChildren(*m_modelAnchor);
        // The model arrives in a callback. Without a prefab, the anchor stays empty.
        m_model.Want(Entity().Get<WeaponSwapper>().WeaponModelRef, [this](Assets::AssetLoad& p_model) {
            if (p_model.Prefab()) p_model.Prefab()->Clone(m_modelAnchor.Get(), "WeaponModel");
        });
    }

    void OnUpdate() override {
        if (!CanUseThings(Player()) || IsOwnedBy(*Player())) return m_pin.Destroy();
        // The pin is placed once, when it is made, and not moved later. After Swap no second one
        // is made while the answer is awaited.
        if (m_pin.Get() || m_pin.IsAwaitingAnswer()) return;
        UIEntity& pin = m_pin.Create(Role().uI, Get().PinTemplate);
        Pins::MovePin(pin, m_pinAnchor->WorldPosition());
        pin.Add<Pins::PinHoldAction>({[view = Ref<WeaponSwapView>(this)] {
            if (view && view->IsLinked()) view->Swap();
        }});
    }

    // Only the ranged slot is compared, so a player without an inventory, or with nothing but a
    // melee weapon, does not count as an owner.
    bool IsOwnedBy(const GameEntity& p_player) const {
        if (!p_player.Has<WeaponInventory>()) return false;
        const auto& weapons = p_player.Get<WeaponInventory>().Weapons;
        const auto ranged = weapons.find(EWeaponType::Range);
        return ranged != weapons.end() && ranged->second == Entity().Get<WeaponSwapper>().WeaponRef;
    }

    void Swap() {
        // The wait is set before the input goes out, and the sound does not wait for the answer.
        // When the swap shows in the inventory, IsOwnedBy turns true and OnUpdate removes the pin.
        m_pin.AwaitAnswer();
        PlaySound(Get().SwapSound);
        CreateInput<Input::WeaponSwap>(Role(), {Entity().Get<WeaponSwapper>().WeaponRef});
    }

    Part<Object> m_modelAnchor{*this, "ModelAnchor"};
    Part<Object> m_pinAnchor{*this, "PinAnchor"};
    Views::UntilUnlinked<Assets::AssetSlot> m_model{*this};
    Pins::OwnPin m_pin{*this};
};

}

LISTED(Combat::Weapon::WeaponSwapView)
