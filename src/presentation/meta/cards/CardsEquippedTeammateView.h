#pragma once
#include <functional>

#include "engine/Part.h"
#include "engine/ui/Layout.h"
#include "presentation/world/TeammateCards.h"

namespace Drovix::Cards::UI {

/// The cards that a player has chosen in a match: the piece "EquippedCards". Upgrades are a number on the card that
/// they upgrade, because they would look like the same card twice. Cards that don't fit beside each other lie on each
/// other, as in a hand, so that none seems to be lost.
class CardRow {
public:
    /// Null while the entity doesn't exist.
    using EntityOf = std::function<CardsEntity*(const EquippedCard&)>;
    struct Chosen {
        CardsEntity* Base = nullptr;
        int32_t Count = 0;  ///< with its upgrades
    };

    CardRow(Engine::Component& p_view, const std::string& p_row)
        : m_row(p_view, p_row),
          m_layout(p_view, p_row),
          m_rect(p_view, p_row),
          m_model(p_view, p_row == "." ? "SmallCard" : p_row + "/SmallCard") {}

    /// Call it in each frame, because the entity of a card may come later than the card. It does nothing when nothing
    /// has changed.
    void Show(Contexts& p_client, std::span<const EquippedCard> p_cards, const EntityOf& p_entityOf);
    /// Call it when the row may have another size.
    void Fan() const;

private:
    Engine::Part<Engine::Object> m_row;
    Engine::Part<Engine::LayoutGroup> m_layout;
    Engine::Part<Engine::RectTransform> m_rect, m_model;  // the model is the first child, and inactive
    std::vector<EquippedCard> m_cards;
    ptrdiff_t m_missing = -1;  // cards without an entity; -1 before the first call
    size_t m_count = 0;
};

/// Shows the equipped cards of another player.
class CardsEquippedTeammateView final : public Engine::Component, public ITeammateCards {
public:
    void SetCards(Contexts& p_client, std::span<const EquippedCard> p_cards) override;

private:
    CardRow m_row{*this, "."};
};

}
