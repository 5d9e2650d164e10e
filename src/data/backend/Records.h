// Backend records that the game keeps as components. Their fields are those of the messages of the same name.
#pragma once
#include <chrono>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "ecs/ComponentRow.h"
#include "engine/Fields.h"

namespace Drovix::Backend::UserAPI::V1 {

/// The levels of rights, from least to most. A feature compares the user's level with the one that it needs.
enum class EUserPerms : uint8_t { None, Public, User, Mod, Privileged, Server, Drovix, Admin };
VALUES(EUserPerms, None, Public, User, Mod, Privileged, Server, Drovix, Admin)

struct User {
    std::string Id;
    std::string DisplayName;
    std::string Perms;    ///< as the backend names it: ask GetPerms
    std::string Faction;  ///< empty before the user has one
    std::optional<std::chrono::system_clock::time_point> CreatedAt;
    std::optional<std::chrono::system_clock::time_point> UpdatedAt;

    /// None if Perms is not the name of a level.
    EUserPerms GetPerms() const;
};
FIELDS(User, Id, DisplayName, Perms, Faction, CreatedAt, UpdatedAt)
COMPONENT(User, .DB = {4}, .DBIO = {6})

}

namespace Drovix::Backend::AvatarAPI {

/// A piece of clothing in the catalogue.
struct Asset {
    std::string Id;
    int32_t DisplayIndex = 0;
    int32_t BodyType = 0;
    int32_t BodyPart = 0;
    int32_t BodyPartMask = 0;
    bool NpcOnly = false;
    int64_t Cost = 0;  ///< 0: free
    std::string DisplayName;
    int32_t Level = 0;
};
FIELDS(Asset, Id, DisplayIndex, BodyType, BodyPart, BodyPartMask, NpcOnly, Cost, DisplayName, Level)
COMPONENT(Asset, .DB = {2}, .DBIO = {2})

}

namespace Drovix::Backend::AvatarAPI::V1 {

struct Deformation {
    std::string Name;
    float Value = 0;
};
FIELDS(Deformation, Name, Value)

/// A piece of clothing that is worn, and its colour in the palette.
struct Customization {
    std::string AvatarAssetId;
    int32_t Color = 0;
};
FIELDS(Customization, AvatarAssetId, Color)

struct Avatar {
    std::string Id;
    int32_t BodyType = 0;
    int32_t SkinColor = 0;
    std::vector<Deformation> Deformations;
    std::vector<Customization> Customizations;
};
FIELDS(Avatar, Id, BodyType, SkinColor, Deformations, Customizations)
COMPONENT(Avatar, .DB = {3}, .DBIO = {3})

}
