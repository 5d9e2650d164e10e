// Menus that fill the screen, one at a time, with a way back; and what players see of the headquarters.
#pragma once
#include <cstdint>

#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Text.h"
#include "engine/Values.h"

namespace Drovix::UI {

struct Menu {
    bool KeepsInHistory = false;  ///< the menu comes back when the one that opened after it closes
    Text Name;
};
FIELDS(Menu, KeepsInHistory, Name)
COMPONENT(Menu, .UI = {182})

struct MenuHistory {
    int32_t Index = 0;  ///< the menu with the highest one is current
};
FIELDS(MenuHistory, Index)
COMPONENT(MenuHistory, .UI = {183})

struct CurrentMenu {};
FIELDS(CurrentMenu)
COMPONENT(CurrentMenu, .UI = {153}, .IsUnique = true)

struct SettingsMenu {};
FIELDS(SettingsMenu)
COMPONENT(SettingsMenu, .UI = {.Number = 195, .Changed = 259}, .IsUnique = true)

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
COMPONENT(MenuConfigComponent, .Config = {54}, .IsUnique = true)

}

namespace Drovix::UI::Inputs {

struct OpenSettingsMenu {};
FIELDS(OpenSettingsMenu)
COMPONENT(OpenSettingsMenu, .Commands = {172})

}

namespace Drovix::HQ::UI {

/// The buttons of the headquarters. They exist while the local player is there.
struct HQOverlay {};
FIELDS(HQOverlay)
COMPONENT(HQOverlay, .UI = {73}, .IsUnique = true)

struct ProfileMenu {};
FIELDS(ProfileMenu)
COMPONENT(ProfileMenu, .UI = {.Number = 74, .Changed = 256}, .IsUnique = true)

struct SocialMenu {};
FIELDS(SocialMenu)
COMPONENT(SocialMenu, .UI = {.Number = 75, .Changed = 260}, .IsUnique = true)

/// Stands on a player whose shop button has a badge.
struct NewCardsInShop {};
FIELDS(NewCardsInShop)
COMPONENT(NewCardsInShop, .Game = {367}, .InBackup = true)

}

namespace Drovix::HQ::UI::Inputs {

struct OpenProfileMenu {};
FIELDS(OpenProfileMenu)
COMPONENT(OpenProfileMenu, .Commands = {108})

struct OpenSocialMenu {};
FIELDS(OpenSocialMenu)
COMPONENT(OpenSocialMenu, .Commands = {109})

}
