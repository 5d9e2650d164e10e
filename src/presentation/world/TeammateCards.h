#pragma once
#include <span>

#include "core/systems/Contexts.h"
#include "data/meta/Cards.h"

namespace Drovix::Cards::UI {

/// Shows what somebody else has equipped.
class ITeammateCards {
public:
    virtual ~ITeammateCards() = default;
    /// Cheap while they stay the same.
    virtual void SetCards(Contexts& p_client, std::span<const EquippedCard> p_cards) = 0;
};

}
