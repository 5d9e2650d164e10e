// Opens and closes the card screens.
#include "core/base/JDebug.h"
#include "core/systems/Scheduled.h"
#include "data/body/Players.h"
#include "data/meta/CardInputs.h"
#include "data/meta/CardsUI.h"
#include "data/meta/Leveling.h"
#include "data/meta/Shop.h"
#include "data/ui/Overlays.h"
#include "presentation/meta/cards/Reveal.h"
#include "presentation/ui/elements/Opening.h"
#include "presentation/ui/elements/UISpawner.h"

namespace Drovix::Cards::UI {

using namespace Inputs;
using Cards::Inputs::BoosterUnpacked;
using Cards::Inputs::CardAcquired;
using Drovix::UI::MenuConfigComponent;
using Drovix::UI::OverlayConfigComponent;
using Drovix::UI::SetDisplayed;
using Shop::UI::ShopMenu;

// Opens the menu only if there is none. The tab is set in both cases, so for an open menu the
// command just changes the tab.
struct OpenCardsCollectionMenuHandler : CommandHandler<OpenCardsCollectionMenu> {
    void Handle(const OpenCardsCollectionMenu& p_open, const Command&) override {
        UIEntity* menu = UI().UniqueEntity<CardsCollectionMenu>();
        if (!menu)
            menu =
                &AddEntityTemplateInstance(UI().CreateEntity(), Config().Unique<MenuConfigComponent>().CardsCollection);
        menu->Replace<CardsCollectionMenu>({p_open.Tab});
    }
};

// Marks the open shop with the acquired card. Without a shop the command has no effect, and
// further cards are dropped until CloseCardAcquired takes the mark away.
struct CardAcquiredHandler : CommandHandler<CardAcquired> {
    void Handle(const CardAcquired& p_card, const Command&) override {
        UIEntity* shop = UI().UniqueEntity<ShopMenu>();
        if (shop && !shop->Has<CardAdded>()) shop->Add<CardAdded>({p_card.TemplateId});
    }
};

struct CloseCardAcquiredHandler : CommandHandler<CloseCardAcquired> {
    void Handle(const CloseCardAcquired&, const Command&) override {
        UIEntity* shop = UI().UniqueEntity<ShopMenu>();
        if (shop) shop->TryRemove<CardAdded>();
    }
};

// Needs a pending level-up, because CardSelectionMenuCloser would destroy the menu again without
// it. A second command changes nothing while the menu is open.
struct OpenCardSelectionMenuHandler : CommandHandler<OpenCardSelectionMenu> {
    void Handle(const OpenCardSelectionMenu&, const Command&) override {
        const GameEntity* player = LocalPlayerOf(Game());
        if (!player || UI().Is<CardSelectionMenu>()) return;
        if (!player->Has<Leveling::LevelUp>()) return JDebug::LogError("Local player has no pending level up");
        Drovix::UI::Open<CardSelectionMenu>(UI(), Config().Unique<MenuConfigComponent>().CardSelectionMenu);
    }
};

/// This system doesn't use "back", which would close the menu on top, whichever that is.
struct CardSelectionMenuCloser : DrovSystem {
    static constexpr auto Whom = AllOf<CardSelectionMenu>();
    void Update(UIEntity& p_menu) {
        const GameEntity* player = LocalPlayerOf(Game());
        // This also covers a local player who is gone: the menu has nothing to offer then.
        if (!player || !player->Has<Leveling::LevelUp>()) p_menu.Set<Destroyed>(true);
    }
};

struct CardsBoosterOverlaySpawner final : Drovix::UI::UISpawner<&OverlayConfigComponent::CardsBooster> {};

/// Opens only one menu at a time, because the client's own input is repeated in each replay of its tick.
struct BoosterUnpackedHandler : CommandHandler<BoosterUnpacked> {
    // Handle uses the overlay without a null check, so it depends on this.
    bool IsReady() override { return UI().HasUnique<CardsBoosterOverlay>(); }
    void Handle(const BoosterUnpacked& p_booster, const Command&) override {
        UIEntity& overlay = *UI().UniqueEntity<CardsBoosterOverlay>();
        // An empty BoosterId means that the overlay is free. The first run of the command fills
        // it, so a replay of the same command stops here.
        if (!IsEmpty(overlay.Get<CardsBoosterOverlay>().BoosterId) || !MayReveal(Game())) return;
        // An empty id would leave the overlay marked as free, and without cards there would be
        // nothing to reveal.
        if (IsEmpty(p_booster.BoosterId) || p_booster.CardInstances.empty()) return;
        overlay.Replace<CardsBoosterOverlay>({p_booster.BoosterId, p_booster.CardInstances});
        SetDisplayed(overlay, true);
    }
};

struct CloseCardsBoosterOverlayHandler : CommandHandler<CloseCardsBoosterOverlay> {
    bool IsReady() override { return UI().HasUnique<CardsBoosterOverlay>(); }
    void Handle(const CloseCardsBoosterOverlay&, const Command&) override {
        // A replayed close must not empty the overlay again, because it may show the next booster
        // by now.
        if (Role().IsReplaying) return;
        UIEntity& overlay = *UI().UniqueEntity<CardsBoosterOverlay>();
        // The empty value also makes the overlay free for the next booster.
        overlay.Replace<CardsBoosterOverlay>({});
        SetDisplayed(overlay, false);
    }
};

}

SCHEDULED(Cards::UI::OpenCardsCollectionMenuHandler)
SCHEDULED(Cards::UI::CardAcquiredHandler)
SCHEDULED(Cards::UI::CloseCardAcquiredHandler)
SCHEDULED(Cards::UI::OpenCardSelectionMenuHandler)
SCHEDULED(Cards::UI::CardSelectionMenuCloser)
SCHEDULED(Cards::UI::CardsBoosterOverlaySpawner)
SCHEDULED(Cards::UI::BoosterUnpackedHandler)
SCHEDULED(Cards::UI::CloseCardsBoosterOverlayHandler)
