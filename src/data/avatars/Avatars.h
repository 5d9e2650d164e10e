// The looks of characters, and the entities that show them.
#pragma once
#include <cstdint>
#include <memory>
#include <vector>

#include "core/math/ColorPalette.h"
#include "data/backend/RecordCache.h"
#include "ecs/ComponentRow.h"
#include "ecs/IndexRow.h"
#include "engine/Fields.h"
#include "engine/Text.h"
#include "engine/Values.h"

namespace Drovix::Avatars {

/// Something to wear: Items.h.
class Item;

struct ItemTier {
    int32_t Cost = 0;
    int32_t MinLevelToUnlock = 1;
};
FIELDS(ItemTier, Cost, MinLevelToUnlock)

/// An item that an avatar wears, with its colour.
struct Customization {
    std::shared_ptr<const Item> Asset;
    int32_t ColorIndex = 0;  ///< in the item's palette
};
FIELDS(Customization, Asset, ColorIndex)

}

namespace Drovix::Avatars::Custo {

struct Deformation {
    Text Key;  ///< the name of a blend shape of the body
    float Value = 0;
};
FIELDS(Deformation, Key, Value)

/// A shape of the body that players can choose in the customization menu.
struct AvatarDeformationPreset {
    SpriteReference IconRef;
    std::vector<Deformation> Deformations = {{"Feminine"}, {"Masculine"}};
};
FIELDS(AvatarDeformationPreset, IconRef, Deformations)

}

namespace Drovix::Avatars {

struct Avatar {
    Text Id = "";  ///< the backend's; empty for one that was never saved
    Drovix::ColorPalette ColorPalette;
    int32_t SkinColorInColorpalette = -1;  ///< -1: not chosen
    std::vector<Customization> Items;
    std::vector<Custo::Deformation> Deformations;
};
FIELDS(Avatar, Id, ColorPalette, SkinColorInColorpalette, Items, Deformations)

struct AvatarId {
    Text DBId;
};
FIELDS(AvatarId, DBId)
COMPONENT(AvatarId, .Game = {176}, .Key = 83, .InBackup = true)

/// The avatar's look. Each client loads it from the record that AvatarId names.
struct AvatarHolder {
    Avatars::Avatar Avatar;
};
FIELDS(AvatarHolder, Avatar)
COMPONENT(AvatarHolder, .Game = {.Number = 175, .Changed = 39, .Removed = 40}, .InBackup = true)

struct AvatarLoading {};
FIELDS(AvatarLoading)
COMPONENT(AvatarLoading, .Game = {177}, .InBackup = true)

/// The backend was asked for the record; it is asked once.
struct AvatarReadRequestSent {};
FIELDS(AvatarReadRequestSent)
COMPONENT(AvatarReadRequestSent, .Game = {178})

/// The local player sees its own body from inside.
struct FirstPersonAvatar {};
FIELDS(FirstPersonAvatar)
COMPONENT(FirstPersonAvatar, .Game = {.Number = 186, .Changed = 88, .Removed = 89}, .InBackup = true)

/// The parts of the body that turn with the player's view.
enum class EAvatarRotation : int32_t { Body = 0, BodyAndNeck = 1, Neck = 3, None = 4 };
VALUES(EAvatarRotation, Body, BodyAndNeck, Neck, None)

struct AvatarRotation {
    EAvatarRotation RotationType = EAvatarRotation::Body;
};
FIELDS(AvatarRotation, RotationType)
COMPONENT(AvatarRotation, .Game = {.Number = 179, .Changed = 44}, .Key = 84, .InBackup = true)

/// The entity's Motion is computed from its positions.
struct ComputeMotion {};
FIELDS(ComputeMotion)
COMPONENT(ComputeMotion, .Game = {180}, .InBackup = true)

/// A Customization as content writes it.
struct NamedCustomization {
    std::string Asset;
    int32_t ColorIndex = 0;
};
FIELDS(NamedCustomization, Asset, ColorIndex)

/// An Avatar as content writes it. AvatarModel.h turns it into an Avatar.
struct AuthoredAvatar {
    Drovix::ColorPalette ColorPalette;
    int32_t SkinColorInColorpalette = -1;
    std::vector<NamedCustomization> Items;
    std::vector<Custo::Deformation> Deformations;
};
FIELDS(AuthoredAvatar, ColorPalette, SkinColorInColorpalette, Items, Deformations)

struct AvatarConfigComponent {
    AuthoredAvatar DefaultAvatar;  ///< every player's avatar is put on top of it
    AssetReference FirstPersonBody;
};
FIELDS(AvatarConfigComponent, DefaultAvatar, FirstPersonBody)
COMPONENT(AvatarConfigComponent, .Config = {10}, .IsUnique = true)

}

namespace Drovix::Indices {

struct AvatarId : Many<&Avatars::AvatarId::DBId, In::Game> {};

}
