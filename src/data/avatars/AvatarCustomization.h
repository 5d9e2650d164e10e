// The mode in which players change their look. Edits stay on the client until the player accepts them.
#pragma once
#include <cstdint>
#include <vector>

#include "core/types/InputContract.h"
#include "data/avatars/Avatars.h"
#include "data/avatars/BodyParts.h"
#include "ecs/ComponentRow.h"
#include "engine/Fields.h"
#include "engine/Text.h"
#include "engine/Values.h"

namespace Drovix::Avatars::Custo {

// Empty on purpose: whether the component is there is the whole state.
struct InAvatarCustomization {};
FIELDS(InAvatarCustomization)
COMPONENT(InAvatarCustomization, .Game = {.Number = 185, .Changed = 597, .Removed = 598}, .Key = 214, .InBackup = true)

struct CustoRotationSet {
    float Angle = 0;  ///< degrees
    bool NeedsUpdate = false;
};
// This list repeats the struct's members, so a member that is added, renamed or removed has to be
// changed here as well.
FIELDS(CustoRotationSet, Angle, NeedsUpdate)
COMPONENT(CustoRotationSet, .Game = {184}, .Key = 213, .InBackup = true)

/// Stands on the light of the customization mode.
struct CustoLighting {};
FIELDS(CustoLighting)
COMPONENT(CustoLighting, .Game = {183}, .IsUnique = true, .InBackup = true)

/// Stands on the sun while it shines as that light.
struct CopyCustoLighting {
    // Kept apart from the component's presence: a new one starts as not applied.
    bool Applied = false;
};
FIELDS(CopyCustoLighting, Applied)
COMPONENT(CopyCustoLighting, .Game = {181}, .InBackup = true)

struct CustoCameraZoomed {};
// The mark for the camera, kept with the game's components. The menu has a mark of its own,
// CustoMenuZoomed, among those of the UI.
FIELDS(CustoCameraZoomed)
COMPONENT(CustoCameraZoomed, .Game = {182}, .InBackup = true)

/// Tells all clients that this avatar's record has changed.
struct AvatarChanged {
    // Only the id travels, not the look, so a receiver has to get the record itself.
    Text AvatarId;
};
FIELDS(AvatarChanged, AvatarId)
COMPONENT(AvatarChanged, .Commands = {16}, .Key = 212)
INPUT(AvatarChanged, .From = Server, .MustArrive = true)

}

namespace Drovix::Avatars::Custo::Inputs {

struct OpenAvatarCustomization {};
FIELDS(OpenAvatarCustomization)
COMPONENT(OpenAvatarCustomization, .Commands = {18}, .Key = 342)
INPUT(OpenAvatarCustomization, .From = Player, .PerTick = 4, .Bytes = 16, .MustArrive = true)

struct ExitAvatarCustomization {};
FIELDS(ExitAvatarCustomization)
COMPONENT(ExitAvatarCustomization, .Commands = {17}, .Key = 341)
INPUT(ExitAvatarCustomization, .From = Player, .PerTick = 4, .Bytes = 16, .MustArrive = true)

struct RotateAvatarInCusto {
    // A sense of turning, not an angle. Unlike opening and leaving the mode, this input isn't
    // marked MustArrive.
    float Direction = 0;  ///< 1 or -1
};
FIELDS(RotateAvatarInCusto, Direction)
COMPONENT(RotateAvatarInCusto, .Commands = {19}, .Key = 343)
INPUT(RotateAvatarInCusto, .From = Player, .PerTick = 8, .Bytes = 16)

struct SaveAvatar {
    // The whole record travels in one message, hence 4096 bytes in the contract below where the
    // other inputs of this mode have 16. A record that grows must still fit. The contract also
    // sets one a tick and a pause of 15 ticks.
    std::vector<uint8_t> AvatarData;  ///< the backend's avatar record, encoded
};
FIELDS(SaveAvatar, AvatarData)
COMPONENT(SaveAvatar, .Commands = {20}, .Key = 344)
INPUT(SaveAvatar, .From = Player, .PerTick = 1, .Bytes = 4096, .PauseTicks = 15, .MustArrive = true)

struct SetAvatarItem {
    // The type is written with its namespace because the member bears the same name; without it
    // the name would change its meaning inside the struct. The value points to a loaded Item, so
    // it means something only within this process.
    Avatars::Customization Customization;
};
FIELDS(SetAvatarItem, Customization)
COMPONENT(SetAvatarItem, .Commands = {24})

struct SetAvatarColor {
    // Names a part of the body and no item, unlike SetAvatarItem, whose item brings its own part.
    EBodyPart BodyPart = EBodyPart::Top;
    int32_t ColorIndex = 0;
};
FIELDS(SetAvatarColor, BodyPart, ColorIndex)
COMPONENT(SetAvatarColor, .Commands = {21})

struct SetAvatarDeformation {
    // One blend shape, named by its key. The namespace is needed for the same reason as in
    // SetAvatarItem.
    Custo::Deformation Deformation;
};
FIELDS(SetAvatarDeformation, Deformation)
COMPONENT(SetAvatarDeformation, .Commands = {22})

struct SetAvatarDeformationCollection {
    // Has the same type as the list in AvatarDeformationPreset, so one command can carry a whole
    // preset.
    std::vector<Deformation> Deformations;
};
FIELDS(SetAvatarDeformationCollection, Deformations)
COMPONENT(SetAvatarDeformationCollection, .Commands = {23})

}

namespace Drovix::Avatars::Custo::UI {

struct AvatarCustoMenu {};
FIELDS(AvatarCustoMenu)
COMPONENT(AvatarCustoMenu, .UI = {36}, .IsUnique = true)

struct CustoMenu {};
// Not unique, unlike AvatarCustoMenu, so don't count on there being a single one.
FIELDS(CustoMenu)
COMPONENT(CustoMenu, .UI = {.Number = 38, .Changed = 24})

/// The category that the menu shows.
struct CustoCategory {
    // Not always a place on the body: EBodyPart::Deformation is a category too, though no item
    // covers it.
    EBodyPart Category = EBodyPart::Top;
};
FIELDS(CustoCategory, Category)
COMPONENT(CustoCategory, .UI = {.Number = 37, .Changed = 23})

struct CustoMenuZoomed {};
FIELDS(CustoMenuZoomed)
COMPONENT(CustoMenuZoomed, .UI = {.Number = 39, .Changed = 25, .Removed = 26})

struct SelectCustoCategory {
    EBodyPart Category = EBodyPart::Top;
};
FIELDS(SelectCustoCategory, Category)
COMPONENT(SelectCustoCategory, .Commands = {25})

struct ToggleCustoMenuZoom {
    // The state that is wanted, not a request to switch: sending true twice asks for the same zoom
    // twice.
    bool ZoomedIn = false;
};
FIELDS(ToggleCustoMenuZoom, ZoomedIn)
COMPONENT(ToggleCustoMenuZoom, .Commands = {26})

/// The camera's place and view for some categories.
struct CustoCategoryStaging {
    // One staging can serve several categories, for example Hair, Eyes and Nose with the same view
    // of the face.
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
COMPONENT(CustoMenuConfigComponent, .Config = {11}, .IsUnique = true)

}
