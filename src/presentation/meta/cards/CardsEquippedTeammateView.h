#pragma once
#include <span>

#include "core/systems/Contexts.h"
#include "data/meta/Cards.h"
#include "engine/Component.h"

namespace Drovix::Cards::UI {

/// What somebody else has equipped. The children of its object are small cards, which show as many as they are.
class CardsEquippedTeammateView final : public Engine::Component {
public:
    /// Cheap while they stay the same.
    void SetCards(Contexts& p_client, std::span<const EquippedCard> p_cards);

private:
    std::vector<CardsEntity*> m_shown;
};

}
