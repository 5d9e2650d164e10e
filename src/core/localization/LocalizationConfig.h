/*
 * Declares a unique component whose fields are terms and not finished texts: each still has to be
 * translated before a player sees it.
 */
#pragma once
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Values.h"

namespace Drovix::Localization {

/// Terms that several features show.
struct LocalizationConfigComponent {
    LocalizedString YesTerm;
    LocalizedString NoTerm;
    LocalizedString Success;
    LocalizedString Fail;
    LocalizedString DropItemTerm;
    LocalizedString ItemStoredTerm;
    LocalizedString LootSearchFail;
    LocalizedString LootSearchSuccess;
    LocalizedString LevelUp;
    LocalizedString Loading;
    LocalizedString BackToTown;
    LocalizedString VanBroken;
};
// A term added to the struct has to be named here too, or code that walks the fields misses it.
FIELDS(LocalizationConfigComponent, YesTerm, NoTerm, Success, Fail, DropItemTerm, ItemStoredTerm, LootSearchFail,
       LootSearchSuccess, LevelUp, Loading, BackToTown, VanBroken)
COMPONENT(LocalizationConfigComponent, .Config = {31}, .IsUnique = true)

}
