// Menus that fill the screen, one at a time, with a way back; and what players see of the headquarters.
#pragma once
#include <cstdint>

#include "engine/Fields.h"
#include "engine/Text.h"
#include "engine/Values.h"

namespace Drovix::UI {

struct Menu {
    bool KeepsInHistory = false;  ///< comes back when the menu opened after it closes
    Text Name;
};
FIELDS(Menu, KeepsInHistory, Name)

struct MenuHistory {
    int32_t Index = 0;  ///< the menu with the highest one is current
};
FIELDS(MenuHistory, Index)

struct CurrentMenu {};
FIELDS(CurrentMenu)

struct SettingsMenu {};
FIELDS(SettingsMenu)

/// Templates.
struct MenuConfigComponent {
    AssetReference AvatarCustomization;
    AssetReference ControlsSettings;
    AssetReference Polaroid;
    AssetReference Team;
    AssetReference UserReport;
    AssetReference TeamResearch;
    AssetReference ChangeName;
    AssetReference CardsCollection;
    AssetReference Settings;
    AssetReference Profile;
    AssetReference Social;
    AssetReference CardSelectionMenu;
    AssetReference Shop;
    AssetReference AdventurePass;
};
FIELDS(MenuConfigComponent, AvatarCustomization, ControlsSettings, Polaroid, Team, UserReport, TeamResearch, ChangeName,
       CardsCollection, Settings, Profile, Social, CardSelectionMenu, Shop, AdventurePass)

}

namespace Drovix::UI::Inputs {

struct OpenSettingsMenu {};
FIELDS(OpenSettingsMenu)

}

namespace Drovix::HQ::UI {

/// The buttons of the headquarters. There while the local player is.
struct HQOverlay {};
FIELDS(HQOverlay)

struct ProfileMenu {};
FIELDS(ProfileMenu)

struct SocialMenu {};
FIELDS(SocialMenu)

/// On a player: the shop button has a badge.
struct NewCardsInShop {};
FIELDS(NewCardsInShop)

IN_BACKUP(NewCardsInShop)

}

namespace Drovix::HQ::UI::Inputs {

struct OpenProfileMenu {};
FIELDS(OpenProfileMenu)

struct OpenSocialMenu {};
FIELDS(OpenSocialMenu)

}
