// Clothes and other things that avatars wear. The catalogue has each item at its address,
// "Avatar/DbItems/<name>.asset".
#pragma once
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "data/avatars/Avatars.h"
#include "data/avatars/BodyParts.h"

namespace Drovix::Avatars {

/// The first two kinds have a mesh that is merged into the body's mesh. The others paint pieces that the body has
/// already.
enum class EItemKind : uint8_t { MergeableCustoAsset, Head, Eye, EyeBrows, Lips, ShortHair, ShortBeard };
VALUES(EItemKind, MergeableCustoAsset, Head, Eye, EyeBrows, Lips, ShortHair, ShortBeard)

/// Properties of an item's material that take the colour and the texture of a body part. An empty name takes none.
struct ColorableData {
    EBodyPart BodyPart = EBodyPart::Top;
    std::string ColorPropertyName = "_BaseColor";
    std::string TexturePropertyName;
};
FIELDS(ColorableData, BodyPart, ColorPropertyName, TexturePropertyName)

/// The file of an item.
struct ItemAsset {
    EItemKind Kind = EItemKind::MergeableCustoAsset;
    LocalizedString DisplayName;
    SpriteReference IconRef;
    bool NpcOnly = false;
    ItemTier Tier;
    AssetReference Palette;

    EBodyPart PartCategory = EBodyPart::Top;  ///< of a MergeableCustoAsset; the other kinds have their own
    std::optional<EBodyPartFlag> PartMask;    ///< without one, it covers its body part only
    AssetReference Mesh;                      ///< a model whose bones are named as the body's
    AssetReference Material;
    std::vector<ColorableData> Colorables;  ///< without any, an item with a palette takes the colour of its body part
    std::optional<Avatars::BodyMask> BodyMask;

    PictureReference Texture;
    AssetReference Left, Right;  ///< the models of an Eye
};
FIELDS(ItemAsset, Kind, DisplayName, IconRef, NpcOnly, Tier, Palette, PartCategory, PartMask, Mesh, Material,
       Colorables, BodyMask, Texture, Left, Right)

namespace BodyPart {

constexpr EBodyPartFlag ToBodyPartFlag(EBodyPart p_part) {
    return static_cast<EBodyPartFlag>(1u << (static_cast<uint32_t>(p_part) & 31));
}
constexpr bool Meet(EBodyPartFlag p_left, EBodyPartFlag p_right) {
    return (static_cast<int32_t>(p_left) & static_cast<int32_t>(p_right)) != 0;
}
template <class... TFlags>
constexpr bool MeetsAny(EBodyPartFlag p_flags, TFlags... p_others) {
    return (Meet(p_flags, p_others) || ...);
}
constexpr bool IsOnBody(EBodyPartFlag p_flags) {
    using enum EBodyPartFlag;
    return MeetsAny(p_flags, Top, Pant, Shoes, Head);
}
constexpr bool IsOnHead(EBodyPartFlag p_flags) {
    using enum EBodyPartFlag;
    return MeetsAny(p_flags, Hair, Nose, EyeBrows, Glasses, Beard);
}
constexpr bool IsFaceDetail(EBodyPartFlag p_flags) {
    using enum EBodyPartFlag;
    return MeetsAny(p_flags, Nose, EyeBrows, Eyes, Piercing, Lips);
}

}

class Item {
public:
    Item(std::string p_name, ItemAsset p_asset, std::optional<ColorPalette> p_palette = {});

    /// The item of that name from the content. Everybody shares it until the program ends. Its file is tiny and is read
    /// at once, but its models are not loaded. Null when no catalogue lists it, and when it is broken, which the log
    /// then says. The name may come from any peer, because it is only used as a key. Main thread only.
    static std::shared_ptr<const Item> Named(std::string_view p_name);
    /// The names of all items in the catalogues.
    static std::vector<std::string> AllNames();
    static std::string AddressOf(std::string_view p_name);

    EBodyPart BodyPart() const;
    /// The parts of the body that the item covers. No two items of an avatar share a bit.
    EBodyPartFlag BodyPartMask() const;
    /// The body part whose colour it sets; None when it sets none.
    EBodyPart ColorablePart() const;
    bool IsMergeable() const { return Asset.Kind == EItemKind::MergeableCustoAsset || Asset.Kind == EItemKind::Head; }
    /// The keys of the models, and of a picture of hair, that must be loaded before it can be worn.
    std::vector<std::string> Models() const;

    std::string Name;  ///< also its id in the backend
    ItemAsset Asset;
    std::optional<ColorPalette> Palette;
};

}
