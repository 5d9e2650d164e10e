#pragma once
#include <span>

#include "core/systems/Contexts.h"
#include "data/meta/Cards.h"

namespace Drovix::Cards::UI {

/// Shows the equipped cards of another player.
class ITeammateCards {
public:
    virtual ~ITeammateCards() = default;
    /// The call is cheap while the cards stay the same.
    virtual void SetCards(Contexts& p_client, std::span<const EquippedCard> p_cards) = 0;
};

}
