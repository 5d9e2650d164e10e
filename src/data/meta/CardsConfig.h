// The designers' settings for cards and boosters.
#pragma once
#include <cstdint>
#include <vector>

#include "core/math/ColorPalette.h"
#include "data/meta/Cards.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Math.h"
#include "engine/Values.h"

namespace Drovix::Cards {

struct CardCategoryConfig {
    // Empty braces give the enumerator whose value is 0, whatever its name; the rarity below
    // starts from a named None instead.
    ECardCategory Category{};
    LocalizedString LocalizedName;
    SpriteReference IconRef;
    Color IconBackgroundColor;
};
FIELDS(CardCategoryConfig, Category, LocalizedName, IconRef, IconBackgroundColor)

struct CardRarityConfig {
    ECardRarity Rarity = ECardRarity::None;
    SpriteReference BorderSprite;
    LocalizedString LocalizedName;
    // Qualified because the member bears the type's own name: a plain Color would change its
    // meaning within the struct, which compilers may reject.
    Drovix::Color Color;
    int32_t DefaultPrice = 0;
};
FIELDS(CardRarityConfig, Rarity, BorderSprite, LocalizedName, Color, DefaultPrice)

struct CardsConfigComponent {
    // Both counts are single bytes, so neither can go above 255.
    uint8_t CardsInShop = 0;
    uint8_t DeckSize = 0;
    std::vector<CardCategoryConfig> Categories;
    std::vector<CardRarityConfig> Rarities;
    std::vector<ObjectReference> DefaultDeck;  ///< the cards with which players start
};
FIELDS(CardsConfigComponent, CardsInShop, DeckSize, Categories, Rarities, DefaultDeck)
COMPONENT(CardsConfigComponent, .Config = {15}, .IsUnique = true)

struct BoosterSlotBucket {
    ECardRarity CardRarity = ECardRarity::None;
    ObjectReference CardTemplate;
    // Counts only in relation to the other weights of its slot: 3 beside 1 means 75 and 25
    // percent, just as 30 beside 10 does.
    int32_t Weight = 0;
};
FIELDS(BoosterSlotBucket, CardRarity, CardTemplate, Weight)

/// One card, drawn by weight.
struct BoosterSlot {
    std::vector<BoosterSlotBucket> Buckets;
};
FIELDS(BoosterSlot, Buckets)

/// An asset whose key is the backend's booster id. The backend draws the cards.
struct Booster {
    LocalizedString Title;
    LocalizedString Content;
    ColorPalette Color;
    int32_t Price = 0;
    // Each slot stands for one card, so three slots make a booster of three.
    std::vector<BoosterSlot> Slots;
};
FIELDS(Booster, Title, Content, Color, Price, Slots)

}
