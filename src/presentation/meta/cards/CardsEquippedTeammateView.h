#pragma once
#include <functional>

#include "engine/Part.h"
#include "engine/ui/Layout.h"
#include "presentation/world/TeammateCards.h"

namespace Drovix::Cards::UI {

/// The cards that a player has chosen in a match: the piece "EquippedCards". Upgrades are a number on the card that
/// they upgrade, because they would look like the same card twice. The more cards there are, the smaller they get, so
/// that all can be seen.
class CardRow {
public:
    /// Null while the entity doesn't exist.
    using EntityOf = std::function<CardsEntity*(const EquippedCard&)>;
    struct Chosen {
        CardsEntity* Base = nullptr;
        int32_t Count = 0;  ///< with its upgrades
    };

    /// p_room names the element that the cards may fill.
    CardRow(Engine::Component& p_view, const std::string& p_room)
        : m_room(p_view, p_room), m_cards(p_view, "ChosenCards"), m_model(p_view, "SmallCard") {}

    /// Call it in each frame, because the entity of a card may come later than the card. It does nothing when nothing
    /// has changed.
    void Show(Contexts& p_client, std::span<const EquippedCard> p_cards, const EntityOf& p_entityOf);
    /// Call it when the room may have another size.
    void Fit();

private:
    Engine::Part<Engine::RectTransform> m_room;
    Engine::Part<Engine::LayoutGroup> m_cards;
    Engine::Part<Engine::Object> m_model;  // the first child, and inactive
    std::vector<EquippedCard> m_equipped;
    ptrdiff_t m_missing = -1;  // cards without an entity; -1 before the first call
    int32_t m_count = 0;
    Vector2 m_fitted;  // the room for which the cards have their size
};

/// Shows the equipped cards of another player.
class CardsEquippedTeammateView final : public Engine::Component, public ITeammateCards {
public:
    void SetCards(Contexts& p_client, std::span<const EquippedCard> p_cards) override;

private:
    CardRow m_row{*this, "."};
};

}
