#pragma once
#include "engine/Component.h"
#include "presentation/world/TeammateCards.h"

namespace Drovix::Cards::UI {

/// What somebody else has equipped. The children of its object are small cards, which show as many as they are.
class CardsEquippedTeammateView final : public Engine::Component, public ITeammateCards {
public:
    void SetCards(Contexts& p_client, std::span<const EquippedCard> p_cards) override;

private:
    std::vector<CardsEntity*> m_shown;
};

}
