// The shop-keeper in the hub.
#include "core/views/Listed.h"
#include "data/meta/Shop.h"
#include "net/inputs/InputService.h"
#include "presentation/ui/widgets/View.h"
#include "presentation/world/NpcPins.h"

namespace Drovix::Cards {

// Gives the shop-keeper pins that send the input for opening the shop, and places them once on
// creation and again in each frame, so that they follow him.
class CardsShopNpcView final : public GameView<Pins::NpcPinsSettings> {
    void Initialize() override {
        m_pins.Create(Role().uI, Get(), [&role = Role()] { CreateInput<Shop::Inputs::OpenShopMenu>(role); });
        OnUpdate();
    }
    void OnUpdate() override { m_pins.Place(); }

    Pins::NpcPins m_pins{*this};
};

}

LISTED(Cards::CardsShopNpcView)
