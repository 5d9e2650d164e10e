/*
 * Finds wearable items by name and tells which parts of the body they cover, which part takes the
 * colour and which assets show them. A name becomes a catalogue key, the asset and its palette are
 * read from there, and the finished Item is kept for the rest of the run and shared as const.
 * Later requests for that name get the same object.
 */
#include "data/avatars/Items.h"

#include <map>

#include "core/assets/AssetContent.h"
#include "core/base/JDebug.h"

namespace Drovix::Avatars {

static constexpr std::string_view FOLDER = "Avatar/DbItems/", ENDING = ".asset";

// Throws if the key is unknown or the content has another type; Read turns that into a log entry
// and a null.
template <class T>
static T ReadValue(const std::string& p_key) {
    const Assets::CatalogueEntry* entry = Assets::AllCatalogues().Find(p_key);
    if (!entry) throw std::runtime_error("no catalogue has \"" + p_key + "\"");
    const Assets::AssetContent content = Assets::ReadAsset(*entry);
    const auto* value = std::get_if<AnyComponent>(&content);
    if (!value || !value->Is<T>()) throw std::runtime_error("\"" + p_key + "\" is of type " + entry->Type);
    return value->As<T>();
}

// All or nothing: a palette that can't be read makes the whole item null, not an item without
// colours.
static std::shared_ptr<const Item> Read(std::string_view p_name) {
    try {
        ItemAsset asset = ReadValue<ItemAsset>(Item::AddressOf(p_name));
        std::optional<ColorPalette> palette;
        if (asset.Palette) palette = ReadValue<ColorPalette>(*asset.Palette.RuntimeKey());
        return std::make_shared<Item>(std::string(p_name), std::move(asset), std::move(palette));
    } catch (const std::exception& error) {
        JDebug::LogError("Item \"" + std::string(p_name) + "\": " + error.what());
        return nullptr;
    }
}

Item::Item(std::string p_name, ItemAsset p_asset, std::optional<ColorPalette> p_palette)
    : Name(std::move(p_name)), Asset(std::move(p_asset)), Palette(std::move(p_palette)) {
    // A mergeable item with a palette but no colourable parts is coloured on its own part: if that
    // is Shoes, ColorablePart gives Shoes. Without a palette it gives None.
    if (IsMergeable() && Palette && Asset.Colorables.empty()) Asset.Colorables.push_back({BodyPart()});
}

std::shared_ptr<const Item> Item::Named(std::string_view p_name) {
    static std::map<std::string, std::shared_ptr<const Item>, std::less<>> items;
    // A null from a failed read is kept too, so a broken item is read and logged once. A name that
    // no catalogue has is not kept.
    if (const auto known = items.find(p_name); known != items.end()) return known->second;
    if (!Assets::AllCatalogues().All().contains(AddressOf(p_name))) return nullptr;
    return items[std::string(p_name)] = Read(p_name);
}

std::vector<std::string> Item::AllNames() {
    std::vector<std::string> names;
    // Undoes AddressOf: "Avatar/DbItems/Cap.asset" has 24 characters, less 15 and 6 leaves the 3
    // of "Cap". Nothing is read, so a name here may still give null in Named.
    for (const auto& [key, entry] : Assets::AllCatalogues().All())
        if (key.starts_with(FOLDER) && key.ends_with(ENDING))
            names.push_back(key.substr(FOLDER.size(), key.size() - FOLDER.size() - ENDING.size()));
    return names;
}

std::string Item::AddressOf(std::string_view p_name) { return std::string(FOLDER).append(p_name).append(ENDING); }

EBodyPart Item::BodyPart() const {
    switch (Asset.Kind) {
        case EItemKind::Head:
            return EBodyPart::Head;
        case EItemKind::Eye:
            return EBodyPart::Eyes;
        case EItemKind::EyeBrows:
            return EBodyPart::Eyebrows;
        case EItemKind::Lips:
            return EBodyPart::Lips;
        case EItemKind::ShortHair:
            return EBodyPart::Hair;
        case EItemKind::ShortBeard:
            return EBodyPart::Beard;
        default:
            return Asset.PartCategory;
    }
}

EBodyPartFlag Item::BodyPartMask() const {
    const bool isFree = Asset.Kind == EItemKind::MergeableCustoAsset;
    // Before "::" only namespaces and types are looked up, so the first BodyPart isn't the method.
    // An own mask counts for MergeableCustoAsset alone; Hair, number 3, otherwise gives bit 3,
    // which is 8.
    return isFree && Asset.PartMask ? *Asset.PartMask : BodyPart::ToBodyPartFlag(BodyPart());
}

EBodyPart Item::ColorablePart() const {
    if (!IsMergeable()) return BodyPart();
    return Asset.Colorables.empty() ? EBodyPart::None : Asset.Colorables.front().BodyPart;
}

std::vector<std::string> Item::Models() const {
    std::vector<std::string> keys;
    // References that are not set are skipped, as their key can't be dereferenced.
    for (const AssetReference* model : {&Asset.Mesh, &Asset.Left, &Asset.Right})
        if (*model) keys.push_back(*model->RuntimeKey());
    // The figure that stands for somebody who is far away is painted once, with the pixels of the hair.
    if (Asset.Kind == EItemKind::ShortHair && Asset.Texture) keys.push_back(*Asset.Texture.RuntimeKey());
    return keys;
}

}
