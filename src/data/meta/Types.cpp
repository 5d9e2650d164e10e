/*
 * Enters the meta data types in the type table that the caller passes in. Each namespace has its
 * own file-local AddTypes, which names its types as template arguments of Add, and AddMetaTypes
 * calls these functions one after another. The table is the only state they share. The lists are
 * kept by hand: a new struct gets into the table from here only when its name is added to one of
 * them.
 */
#include "data/meta/Types.h"

#include "core/types/TypeTable.h"
#include "data/meta/Abilities.h"
#include "data/meta/Bank.h"
#include "data/meta/CardEffects.h"
#include "data/meta/CardInputs.h"
#include "data/meta/Cards.h"
#include "data/meta/CardsConfig.h"
#include "data/meta/CardsUI.h"
#include "data/meta/Leveling.h"
#include "data/meta/Loots.h"
#include "data/meta/Modifiers.h"
#include "data/meta/Progression.h"
#include "data/meta/RestoredModifier.h"
#include "data/meta/Shop.h"

namespace Drovix {

namespace Modifiers {
static void AddTypes(TypeTable& p_types) {
    // SavedModifier is no component, but it is listed too, as the element type of
    // ModifiersWhenSaved.
    p_types.Add<Modifier, ModifierOrder, SavedModifier, ModifiersWhenSaved, RestoredModifier>();
}
}

namespace Abilities {
static void AddTypes(TypeTable& p_types) {
    // The two inputs at the end are declared directly in Abilities, so they need no Inputs prefix.
    p_types.Add<PlayerAbilities, PlayerAbility, Ability, AbilityActivated, AbilityCanceled, AbilityInCooldown, Grenade,
                Supershoot, ActivateAbility, CancelAbility>();
    p_types.Add<UI::AbilitiesOverlay>();
}
}

namespace Bank {
static void AddTypes(TypeTable& p_types) {
    p_types.Add<UserWallet>();
    p_types.Add<Inputs::AddMoney>();
}
}

namespace Cards::Effects {
// Cards::AddTypes does not call this function, so AddMetaTypes has to call both.
static void AddTypes(TypeTable& p_types) {
    p_types
        .Add<AdditionalLootModifier, CurrentHealthModifier, HeadshotDamageDisableModifier, HealthModifier,
             HealthRegenerationDelayModifier, HealthRegenerationDisableModifier, HealthRegenerationSpeedModifier,
             InstantReviveRateModifier, LootMultiplierModifier, MoveSpeedModifier, ReceivedDamageModifier,
             ReceivedDamagePartModifier, ReloadSpeedModifier, RevivedHealthRestorationModifier,
             ReviveHealthRestorationModifier, ReviveSpeedModifier, RotationSpeedModifier, WeaponAimingSpeedModifier,
             WeaponAimingZoomModifier, WeaponAttackFrequencyModifier, WeaponDamageCriticalRateModifier,
             WeaponDamageModifier, WeaponDamagePartModifier, WeaponInventoryModifier, WeaponMagazineCapacityModifier>();
}
}

namespace Cards {
static void AddTypes(TypeTable& p_types) {
    // CardAdded belongs in this list although it is a UI component, because it is declared in
    // Cards itself and not in Cards::UI.
    p_types.Add<CardInstance, EquippedCard, BoosterCard, CardsCollection, CardsDeck, CardsEquipped, ExplorationCards,
                Card, CardOwner, CardEquipped, CardUpgrade, CardEffects, CardEffect, CardEffectDuration,
                CardUpgradeEffect, CardEffectConditionOK, CardEffectCanBeEnabled, CardEffectEnabled, CardCategoryConfig,
                CardRarityConfig, CardsConfigComponent, BoosterSlotBucket, BoosterSlot, Booster, CardAdded>();
    p_types.Add<Conditions::Always, Conditions::DamageTaken, Conditions::DayTimeCheck, Conditions::HealthCheck,
                Conditions::Revived, Conditions::SuccessfulHit, Conditions::TeamSize>();
    p_types.Add<Inputs::AddCardToDeck, Inputs::RemoveCardFromDeck, Inputs::ReplaceCardInDeck, Inputs::SelectCard,
                Inputs::CardAcquired, Inputs::BoosterUnpacked, Inputs::AdminGiveBooster,
                Inputs::AdminShowBoosterUnpacking>();
    p_types.Add<UI::CardArt, UI::CardsBoosterOverlay, UI::CardsCollectionMenu, UI::CardSelectionMenu>();
    // These are the inputs of Cards::UI::Inputs, a different namespace from the Cards::Inputs
    // above, so the UI prefix must stay.
    p_types.Add<UI::Inputs::OpenCardsCollectionMenu, UI::Inputs::OpenCardSelectionMenu,
                UI::Inputs::CloseCardsBoosterOverlay, UI::Inputs::CloseCardAcquired>();
}
}

namespace Leveling {
static void AddTypes(TypeTable& p_types) {
    // A place in this list does not mean that a type is sent: AddPlayerExperience is here as well
    // as PlayerExperiencePointsAdded.
    p_types.Add<PlayerExperience, XpGiver, KnockedOutXpGiven, LevelUp, AddPlayerExperience, PlayerExperiencePointsAdded,
                ExperienceReasonConfig, LevelingConfigComponent>();
}
}

namespace Loots {
static void AddTypes(TypeTable& p_types) {
    // Parts are listed beside the components that hold them, down to the innermost:
    // DropChanceForTier, then DropChancesForTiers, then LootContainer.
    p_types.Add<DropChanceForTier, DropChancesForTiers, LootContainer, LootContainerRarity, DropLoot, DroppedLoot,
                LootCooldownTimer, Loot, LootCreationOrigin, AdditionalLootTier, LootInfos, LootInfosBackup, LootReward,
                LootTierConfig, LootContainerForRarity, LootConfigComponent>();
    p_types.Add<Inputs::OpenLootContainer, Inputs::PickLoot>();
}
}

namespace Progression {
static void AddTypes(TypeTable& p_types) {
    // UserProgression is the component here; the index of the same name is in Drovix::Indices and
    // is not meant.
    p_types.Add<UserProgression, PreviousUserProgression, AdventurePass, RewardMoney, RewardAvatarAsset, RewardCard,
                RewardBooster, Reward>();
    p_types.Add<Inputs::ClaimReward, Inputs::ShowReward, Inputs::OpenAdventurePassMenu,
                Inputs::CloseGettingRewardOverlay>();
    p_types.Add<UI::AdventurePassMenu, UI::GettingRewardOverlay>();
}
}

namespace Shop {
static void AddTypes(TypeTable& p_types) {
    // Card means Shop::Card, the item on the shelf, because the enclosing namespace is searched
    // first. ShopItem is only an alias for a variant, so its three alternatives are listed
    // instead.
    p_types.Add<Card, BoosterPack, Outfit>();
    p_types.Add<Inputs::OpenShopMenu, Inputs::CloseShopMenu, Inputs::BuyFromDailyOffers, Inputs::BuyFromBoosterPacks,
                Inputs::BuyFromOutfitDeals>();
    p_types.Add<UI::ShopMenu, UI::DailyOffers, UI::BoosterPacks, UI::OutfitDeals>();
}
}

// A new namespace needs a call here besides its own AddTypes; without the call the code still
// compiles, at most with a warning about an unused function, and its types stay out of the table.
void AddMetaTypes(TypeTable& p_types) {
    Modifiers::AddTypes(p_types);
    Abilities::AddTypes(p_types);
    Bank::AddTypes(p_types);
    Cards::Effects::AddTypes(p_types);
    // Adds CardInstance, which LevelUp and RewardBooster hold, before the calls for Leveling and
    // Progression.
    Cards::AddTypes(p_types);
    Leveling::AddTypes(p_types);
    Loots::AddTypes(p_types);
    Progression::AddTypes(p_types);
    Shop::AddTypes(p_types);
}

}
