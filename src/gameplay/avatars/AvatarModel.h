// What can be done with the description of a look. Main thread only.
#pragma once
#include "data/avatars/Items.h"

namespace Drovix::Avatars {

/// Takes off what covers any of the same parts, and puts it on last.
void AddOrReplace(Avatar& p_avatar, const Customization& p_customization);
/// The same, in the colour of the item that was worn there, if the new one has so many.
void AddOrReplace(Avatar& p_avatar, const std::shared_ptr<const Item>& p_item);
void AddOrReplaceDeformation(Avatar& p_avatar, const Custo::Deformation& p_deformation);
/// Null when it wears nothing of that body part.
const Customization* FindItem(const Avatar& p_avatar, EBodyPart p_part);

/// The patch, with what it leaves open from the base. The palette of the skin is always the base's.
Avatar Merge(const Avatar& p_base, const Avatar& p_patch);

/// An item that the content lacks is left out, with an error in the log.
Avatar ToAvatar(const AuthoredAvatar& p_authored);

/// Every region active, and shown.
inline constexpr BodyMask BARE_SKIN{{true}, {true}, {true}, {true}, {true}};
/// Takes the regions that are active in the other one.
void MergeWith(BodyMask& p_mask, const BodyMask& p_other);

}
