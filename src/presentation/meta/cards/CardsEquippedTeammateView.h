#pragma once
#include "engine/Component.h"
#include "presentation/world/TeammateCards.h"

namespace Drovix::Cards::UI {

/// Shows the equipped cards of another player. The children of its object are small cards, and each can show one.
class CardsEquippedTeammateView final : public Engine::Component, public ITeammateCards {
public:
    void SetCards(Contexts& p_client, std::span<const EquippedCard> p_cards) override;

private:
    std::vector<CardsEntity*> m_shown;
};

}
