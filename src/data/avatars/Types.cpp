/*
 * Passes the avatar types to a TypeTable in a single function, so that a caller needs only Types.h
 * and none of the headers that define them. Each block names one namespace and makes one Add call
 * with the types listed from it.
 */
#include "data/avatars/Types.h"

#include "core/types/TypeTable.h"
#include "data/avatars/Animation.h"
#include "data/avatars/AvatarCustomization.h"
#include "data/avatars/Avatars.h"
#include "data/avatars/BodyParts.h"
#include "data/avatars/Items.h"

namespace Drovix {

// The braces end each using-directive before the next begins. Without them the directives would
// add up, and a short name that two of these namespaces declare would become ambiguous.
void AddAvatarTypes(TypeTable& p_types) {
    {
        using namespace Animations;
        p_types.Add<CharacterAttackState, CharacterWeaponPose, Motion>();
    }
    {
        using namespace Avatars;
        // ColorableData is not listed, though ItemAsset holds a vector of it.
        p_types.Add<ActiveFloat, BodyMask, ItemTier, ItemAsset, Customization, Avatar, AvatarId, AvatarHolder,
                    AvatarLoading, AvatarReadRequestSent, FirstPersonAvatar, AvatarRotation, ComputeMotion,
                    AvatarConfigComponent>();
    }
    {
        using namespace Avatars::Animation;
        p_types.Add<AvatarPose, WantsToStand, AvatarHoldingMap, AvatarCustomIdle, Emote, ChangeAvatarPose,
                    ChangeAvatarHoldingMap, PlayEmote, EmoteAsset>();
    }
    {
        using namespace Avatars::Custo;
        p_types.Add<Deformation, AvatarDeformationPreset, InAvatarCustomization, CustoRotationSet, CustoLighting,
                    CopyCustoLighting, CustoCameraZoomed, AvatarChanged>();
    }
    {
        using namespace Avatars::Custo::Inputs;
        p_types.Add<OpenAvatarCustomization, ExitAvatarCustomization, RotateAvatarInCusto, SaveAvatar, SetAvatarItem,
                    SetAvatarColor, SetAvatarDeformation, SetAvatarDeformationCollection>();
    }
    {
        using namespace Avatars::Custo::UI;
        p_types.Add<AvatarCustoMenu, CustoMenu, CustoCategory, CustoMenuZoomed, SelectCustoCategory,
                    ToggleCustoMenuZoom, CustoCategoryStaging, CustoMenuConfigComponent>();
    }
}

}
