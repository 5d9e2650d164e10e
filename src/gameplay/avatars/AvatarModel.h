// Functions for the description of a look. Main thread only.
#pragma once
#include "data/avatars/Items.h"

namespace Drovix::Avatars {

/// Removes the items that cover one of the same parts, and adds the new one at the end.
void AddOrReplace(Avatar& p_avatar, const Customization& p_customization);
/// Does the same. The new item gets the colour of the old one, if its palette has so many colours.
void AddOrReplace(Avatar& p_avatar, const std::shared_ptr<const Item>& p_item);
void AddOrReplaceDeformation(Avatar& p_avatar, const Custo::Deformation& p_deformation);
/// The item on a body part; null when there is none.
const Customization* FindItem(const Avatar& p_avatar, EBodyPart p_part);

/// Returns p_patch, with everything that it doesn't set taken from p_base. The palette of the skin always comes from
/// p_base.
Avatar Merge(const Avatar& p_base, const Avatar& p_patch);

/// An item that the content lacks is left out, with an error in the log.
Avatar ToAvatar(const AuthoredAvatar& p_authored);

/// Every region of the skin is active and visible.
inline constexpr BodyMask BARE_SKIN{{true}, {true}, {true}, {true}, {true}};
/// Copies the regions that are active in p_other.
void MergeWith(BodyMask& p_mask, const BodyMask& p_other);

}
