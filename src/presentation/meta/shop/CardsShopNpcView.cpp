// The shop-keeper in the hub.
#include "core/views/Listed.h"
#include "data/meta/Shop.h"
#include "net/inputs/InputService.h"
#include "presentation/world/NpcPins.h"

namespace Drovix::Cards {

class CardsShopNpcView final : public Engine::ComponentWith<Pins::NpcPinsSettings, Views::ObjectView<GameEntity>> {
    void Initialize() override {
        m_pins.Create(Role().uI, Get(), [&role = Role()] { role.Inputs->Create<Shop::Inputs::OpenShopMenu>(); });
        OnUpdate();
    }
    void OnUpdate() override { m_pins.Place(Owner()); }
    void OnUnlinked() override { m_pins.Destroy(); }

    Pins::NpcPins m_pins;
};

}

LISTED(Cards::CardsShopNpcView)
