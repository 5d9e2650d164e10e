/*
 * Changes and combines looks under the rule that a newly worn item displaces whatever covers one
 * of its body parts. CoversSameAs is that test, shared by AddOrReplace and Merge; it compares
 * whole masks, while FindItem looks only at an item's own BodyPart. Deformations are matched by
 * their key instead.
 */
#include "gameplay/avatars/AvatarModel.h"

#include <algorithm>

#include "core/base/JDebug.h"

namespace Drovix::Avatars {

using Custo::Deformation;

static auto CoversSameAs(const Customization& p_one) {
    return [mask = p_one.Asset ? p_one.Asset->BodyPartMask() : EBodyPartFlag::None](const Customization& p_other) {
        return p_other.Asset && BodyPart::Meet(mask, p_other.Asset->BodyPartMask());
    };
}

void AddOrReplace(Avatar& p_avatar, const Customization& p_customization) {
    const Customization added = p_customization;  // a copy: the item may be one of those that are removed
    std::erase_if(p_avatar.Items, CoversSameAs(added));
    p_avatar.Items.push_back(added);
}

void AddOrReplace(Avatar& p_avatar, const std::shared_ptr<const Item>& p_item) {
    const Customization* worn = FindItem(p_avatar, p_item->BodyPart());
    // The cast turns a negative index into a huge number, which fails the test too. With a palette
    // of 4 colours, index 3 is kept and 4 becomes 0.
    const bool keepsColor = worn && p_item->Palette && static_cast<size_t>(worn->ColorIndex) < p_item->Palette->Count();
    AddOrReplace(p_avatar, Customization{p_item, keepsColor ? worn->ColorIndex : 0});
}

void AddOrReplaceDeformation(Avatar& p_avatar, const Deformation& p_deformation) {
    const auto known = std::ranges::find(p_avatar.Deformations, p_deformation.Key, &Deformation::Key);
    if (known != p_avatar.Deformations.end())
        *known = p_deformation;
    else
        p_avatar.Deformations.push_back(p_deformation);
}

const Customization* FindItem(const Avatar& p_avatar, EBodyPart p_part) {
    const auto found = std::ranges::find_if(
        p_avatar.Items, [&](const Customization& p_one) { return p_one.Asset && p_one.Asset->BodyPart() == p_part; });
    return found != p_avatar.Items.end() ? &*found : nullptr;
}

Avatar Merge(const Avatar& p_base, const Avatar& p_patch) {
    Avatar merged = p_base;
    merged.Id = IsEmpty(p_patch.Id) ? p_base.Id.value_or("") : *p_patch.Id;
    // A negative index means that the patch sets no skin colour; 0 is a real one.
    if (p_patch.SkinColorInColorpalette >= 0) merged.SkinColorInColorpalette = p_patch.SkinColorInColorpalette;
    merged.Items = p_patch.Items;
    // Items of the patch win: if it has an overall that covers chest and legs, the shirt and
    // trousers of the base are dropped, but its shoes stay.
    for (const Customization& item : p_base.Items)
        if (std::ranges::none_of(merged.Items, CoversSameAs(item))) merged.Items.push_back(item);
    for (const Deformation& patch : p_patch.Deformations) {
        // This reaches every entry with the key, while the call below changes only the first, or
        // adds the key if it is missing.
        for (Deformation& known : merged.Deformations)
            if (known.Key == patch.Key) known.Value = patch.Value;
        AddOrReplaceDeformation(merged, patch);
    }
    return merged;
}

Avatar ToAvatar(const AuthoredAvatar& p_authored) {
    Avatar avatar{"", p_authored.ColorPalette, p_authored.SkinColorInColorpalette, {}, p_authored.Deformations};
    for (const auto& [name, color] : p_authored.Items) {
        if (auto item = Item::Named(name))
            avatar.Items.push_back({std::move(item), color});
        else
            JDebug::LogError("An avatar of the content wears \"" + name + "\", which is no item");
    }
    return avatar;
}

void MergeWith(BodyMask& p_mask, const BodyMask& p_other) {
    // An inactive region of p_other changes nothing, so merging can't switch a region off.
    VisitFields(&p_mask, [&](const char*, ActiveFloat BodyMask::*p_region) {
        if ((p_other.*p_region).Active) p_mask.*p_region = p_other.*p_region;
    });
}

}
