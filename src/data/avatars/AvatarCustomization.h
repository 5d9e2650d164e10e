// The mode in which players change their look. Edits stay on the client until the player accepts them.
#pragma once
#include <cstdint>
#include <vector>

#include "data/avatars/Avatars.h"
#include "data/avatars/BodyParts.h"
#include "engine/Fields.h"
#include "engine/Text.h"
#include "engine/Values.h"

namespace Drovix::Avatars::Custo {

struct InAvatarCustomization {};
FIELDS(InAvatarCustomization)

struct CustoRotationSet {
    float Angle = 0;  ///< degrees
    bool NeedsUpdate = false;
};
FIELDS(CustoRotationSet, Angle, NeedsUpdate)

/// On the light of the mode.
struct CustoLighting {};
FIELDS(CustoLighting)

/// On the sun while it shines as that light.
struct CopyCustoLighting {
    bool Applied = false;
};
FIELDS(CopyCustoLighting, Applied)

struct CustoCameraZoomed {};
FIELDS(CustoCameraZoomed)

/// To all clients: this avatar's record has changed.
struct AvatarChanged {
    Text AvatarId;
};
FIELDS(AvatarChanged, AvatarId)

IN_BACKUP(InAvatarCustomization, CustoRotationSet, CustoLighting, CopyCustoLighting, CustoCameraZoomed)

}

namespace Drovix::Avatars::Custo::Inputs {

struct OpenAvatarCustomization {};
FIELDS(OpenAvatarCustomization)

struct ExitAvatarCustomization {};
FIELDS(ExitAvatarCustomization)

struct RotateAvatarInCusto {
    float Direction = 0;  ///< 1 or -1
};
FIELDS(RotateAvatarInCusto, Direction)

struct SaveAvatar {
    std::vector<uint8_t> AvatarData;  ///< the backend's avatar record, encoded
};
FIELDS(SaveAvatar, AvatarData)

struct SetAvatarItem {
    Avatars::Customization Customization;
};
FIELDS(SetAvatarItem, Customization)

struct SetAvatarColor {
    EBodyPart BodyPart = EBodyPart::Top;
    int32_t ColorIndex = 0;
};
FIELDS(SetAvatarColor, BodyPart, ColorIndex)

struct SetAvatarDeformation {
    Custo::Deformation Deformation;
};
FIELDS(SetAvatarDeformation, Deformation)

struct SetAvatarDeformationCollection {
    std::vector<Deformation> Deformations;
};
FIELDS(SetAvatarDeformationCollection, Deformations)

}

namespace Drovix::Avatars::Custo::UI {

struct AvatarCustoMenu {};
FIELDS(AvatarCustoMenu)

struct CustoMenu {};
FIELDS(CustoMenu)

/// What the menu shows.
struct CustoCategory {
    EBodyPart Category = EBodyPart::Top;
};
FIELDS(CustoCategory, Category)

struct CustoMenuZoomed {};
FIELDS(CustoMenuZoomed)

struct SelectCustoCategory {
    EBodyPart Category = EBodyPart::Top;
};
FIELDS(SelectCustoCategory, Category)

struct ToggleCustoMenuZoom {
    bool ZoomedIn = false;
};
FIELDS(ToggleCustoMenuZoom, ZoomedIn)

/// Where the camera looks for some categories.
struct CustoCategoryStaging {
    std::vector<EBodyPart> Categories;
    float HeightOffset = 0;  ///< above the avatar's feet
    float FieldOfView = 0;   ///< degrees
};
FIELDS(CustoCategoryStaging, Categories, HeightOffset, FieldOfView)

struct CustoMenuConfigComponent {
    std::vector<AssetReference> DeformationPresets;
    std::vector<AssetReference> Pages;
    CustoCategoryStaging FullBodyStaging;  ///< also for a category that has none of its own
    std::vector<CustoCategoryStaging> Staging;
    AssetReference LightingTemplate;
    float DefaultAvatarRotationAngle = 0;  ///< degrees, as the next
    float AvatarRotationSpeed = 0;
};
FIELDS(CustoMenuConfigComponent, DeformationPresets, Pages, FullBodyStaging, Staging, LightingTemplate,
       DefaultAvatarRotationAngle, AvatarRotationSpeed)

}
