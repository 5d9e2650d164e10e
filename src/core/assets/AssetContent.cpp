/*
 * Turns the text of an authored file into constant content, with the reader chosen by the asset's
 * type. ReadAsset reads the file and looks the type up in s_types; a type not found there is taken
 * as the name of a described value and read straight from JSON. A reader judges its own file, then
 * Checked compares the result with other assets. Problems travel as JsonError, gather their place
 * in At on the way out, and ReadAsset adds the file. s_types is used without a lock, so it must be
 * complete before workers read.
 */
#include "core/assets/AssetContent.h"

#include <algorithm>

#include "core/assets/ArtAssets.h"
#include "core/assets/ContentFile.h"
#include "core/assets/ContentJson.h"
#include "core/assets/SceneComponents.h"
#include "core/assets/ScreenContent.h"
#include "core/components/Components.h"
#include "core/types/TypeTable.h"
#include "engine/Layers.h"
#include "engine/art/ArtError.h"

namespace Drovix::Assets {
namespace {

/// Puts the place before what is wrong there.
template <class TRead>
auto At(const std::string& p_place, TRead&& p_read) {
    // Calls nest, so the places add up from the outside in: a broken collider in the first child
    // is reported as "Children[0]: Components: BoxCollider: ...". Anything but a JsonError passes
    // through unchanged.
    try {
        return p_read();
    } catch (const JsonError& error) {
        throw JsonError(p_place + ": " + error.what());
    }
}

void CheckKind(const ContentJson& p_json, ContentJson::value_t p_kind, const char* p_expected) {
    if (p_json.type() != p_kind) throw JsonError(std::string("is ") + p_json.type_name() + ", must be " + p_expected);
}

/// "Times.Lifetime" ends "Drovix.Times.Lifetime".
bool IsEndOf(std::string_view p_name, std::string_view p_class) {
    // The sign before the match must be a dot, or "imes.Lifetime" would fit too. In the example
    // the lengths are 21 and 14, so index 6 is looked at, the dot after "Drovix". Equal lengths
    // are accepted first, because the index would wrap below zero.
    return p_class.ends_with(p_name) &&
           (p_class.size() == p_name.size() || p_class[p_class.size() - p_name.size() - 1] == '.');
}

// Searches each context by the last part of the name, then compares the whole name with the class.
// It throws when two different types fit, so the result never depends on the order of the
// contexts.
const TypeRecord& ComponentNamed(std::string_view p_name) {
    const TypeRecord* found = nullptr;
    for (const std::string_view context : {"Game", "UI", "Cards", "Network"}) {
        // Without a dot rfind gives npos, and npos + 1 is 0, so the whole name is looked up.
        // "Times.Lifetime" is looked up as "Lifetime".
        const TypeRecord* type = AllTypes().Of(context).Find(p_name.substr(p_name.rfind('.') + 1));
        // Contexts may share a type. Finding the same record again is no ambiguity.
        if (!type || type == found || !IsEndOf(p_name, type->Class)) continue;
        if (found)
            throw JsonError("may be " + std::string(found->Class) + " or " + std::string(type->Class) +
                            ": write more of the name");
        found = type;
    }
    if (!found) throw JsonError("no entity can have a component of that name");
    return *found;
}

/// Finds a component that a template may have. The components in the list below are written by the systems of every
/// role: from a template they would be there twice, or refer to nothing.
const TypeRecord& AuthoredComponentNamed(std::string_view p_name) {
    constexpr std::string_view OF_THE_PROGRAM[] = {"Id",
                                                   "Tick",
                                                   "LocalTick",
                                                   "ServerTick",
                                                   "Time",
                                                   "FramerateInfo",
                                                   "PrefabAsset",
                                                   "PrefabAssetRequest",
                                                   "SceneAssetRequest",
                                                   "EntityTemplateLoading",
                                                   "EntityTemplatePrefab",
                                                   "ViewPrefabLoading",
                                                   "ViewPrefabInstance",
                                                   "ViewSceneInstance"};
    const TypeRecord& type = ComponentNamed(p_name);
    // Compares the name of the type that was found, not the text in the file, so a longer spelling
    // with the namespace gets the same answer.
    if (std::ranges::count(OF_THE_PROGRAM, type.Name) > 0) throw JsonError("only the program may give that component");
    return type;
}

AssetContent ReadEntityTemplate(const std::string& p_text, const AssetRequest&) {
    const ContentJson json = ParseContent(p_text);
    CheckKind(json, ContentJson::value_t::object, "an object with a member for each component");
    EntityTemplateContent content;
    for (const auto& [name, value] : json.items())
        content.Components.push_back(At(name, [&] { return AuthoredComponentNamed(name).FromJson(value.dump()); }));
    return content;
}

void ReadComponents(const ContentJson& p_json, ObjectContent& p_object) {
    CheckKind(p_json, ContentJson::value_t::object, "an object with a member for each type");
    for (const auto& [name, value] : p_json.items()) {
        const Engine::ComponentType* type = Engine::ComponentTypes::Find(name);
        // A type without settings is refused like an unknown name, because AssetLoad::Create needs
        // the settings record of each component listed here.
        const TypeRecord* settings = type ? SettingsOf(*type) : nullptr;
        if (!settings)
            throw JsonError(name + ": no scene component has that name (new views need a row in app/views/)");
        // A single value is wrapped in a list, so one component and several take the same path. An
        // empty list adds none.
        for (const ContentJson& one : value.is_array() ? value : ContentJson::array({value}))
            p_object.Components.emplace_back(type, At(name, [&] { return settings->FromJson(one.dump()); }));
    }
}

// Takes the JSON by value because it uses it up: Components and Children are removed first, and
// what is left is read as the ObjectValues. Children get the same catalogue entry, so a template
// at any depth is checked against the dependencies of the one asset.
ObjectContent ReadTree(ContentJson p_json, const CatalogueEntry& p_asset) {
    CheckKind(p_json, ContentJson::value_t::object, "an object");
    const auto take = [&](const char* p_member) {
        // A missing member and one written as null both come out as null, and both are skipped
        // below.
        ContentJson taken = p_json.contains(p_member) ? std::move(p_json[p_member]) : ContentJson();
        p_json.erase(p_member);
        return taken;
    };
    ObjectContent object;
    if (const ContentJson components = take("Components"); !components.is_null())
        At("Components", [&] { ReadComponents(components, object); });
    if (const ContentJson children = take("Children"); !children.is_null()) {
        At("Children", [&] { CheckKind(children, ContentJson::value_t::array, "a list of objects"); });
        for (const ContentJson& child : children)
            object.Children.push_back(At("Children[" + std::to_string(object.Children.size()) + "]",
                                         [&] { return ReadTree(child, p_asset); }));
    }
    ReadJson(InfoOf<ObjectValues>(), &object.Values, p_json.dump());
    // The binding must name every field of ObjectValues, in their order. A field added there stops
    // this from compiling until it is added here.
    const auto& [name, original, tag, layer, isActive, position, rotation, scale] = object.Values;
    if (!layer.empty() && Engine::LayerNamed(layer) < 0) throw JsonError("Layer: no layer is named \"" + layer + "\"");
    // AssetLoad::Create finds the template among the loaded dependencies and relies on it being
    // there. Keys are compared whole, with any part in brackets.
    if (original && std::ranges::find(p_asset.Dependencies, *original) == p_asset.Dependencies.end())
        throw JsonError("Template: \"" + *original + "\" must be among the dependencies in the catalogue");
    return object;
}

AssetContent ReadObject(const std::string& p_text, const AssetRequest& p_asset) {
    return ReadTree(ParseContent(p_text), p_asset.Entry);
}

// What ExpandScreen returns is read as an ordinary object tree, so a screen becomes an
// ObjectContent and is later built into a prefab like any object.
AssetContent ReadScreen(const std::string& p_text, const AssetRequest& p_asset) {
    return ReadTree(ExpandScreen(ParseContent(p_text)), p_asset.Entry);
}

AssetContent ReadScene(const std::string& p_text, const AssetRequest& p_asset) {
    const ContentJson json = ParseContent(p_text);
    CheckKind(json, ContentJson::value_t::array, "a list of objects");
    SceneContent scene;
    // The size before the push is the index of the root, so an error in the first one begins with
    // "[0]".
    for (const ContentJson& root : json)
        scene.Roots.push_back(
            At("[" + std::to_string(scene.Roots.size()) + "]", [&] { return ReadTree(root, p_asset.Entry); }));
    return scene;
}

AssetContent ReadMaterial(const std::string& p_text, const AssetRequest&) {
    // The parsed JSON is not used, so this call counts only for what it throws. The settings are
    // read from the text itself.
    ParseContent(p_text);
    return AllTypes().Find("Drovix.Engine.MaterialSettings")->FromJson(p_text);
}

struct AssetTypeRow {
    std::string_view Name;
    AssetContent (*Read)(const std::string& p_text, const AssetRequest& p_asset);
};
// Searched from the front by exact name, so a row added under a name that is already here is never
// reached.
std::vector<AssetTypeRow> s_types = {
    {"Animation", ReadAnimation},
    {"ArtPalette", ReadArtPalette},
    {"EntityTemplate", ReadEntityTemplate},
    {"Landscape", ReadLandscape},
    {"Material", ReadMaterial},
    {"Model", ReadModel},
    {"Object", ReadObject},
    {"Picture", ReadPicture},
    {"Scene", ReadScene},
    {"Screen", ReadScreen},
    {"Sprite", ReadSprite},
    {"Ogg", [](const std::string& p_bytes, const AssetRequest&) -> AssetContent { return p_bytes; }},
    {"Text", [](const std::string& p_text, const AssetRequest&) -> AssetContent { return p_text; }},
};

// A name with a dot is looked up as a full class name, one without a dot by its short name with
// "Config".
const TypeRecord* ValueTypeNamed(std::string_view p_name) {
    return p_name.find('.') != p_name.npos ? AllTypes().Find(p_name) : AllTypes().FindNamed(p_name, "Config");
}

// Goes down the whole tree, since a child may be a copy of a template as well. A key that no
// catalogue has passes here; AssetLoader logs it when it loads the dependencies.
void CheckTemplates(const ObjectContent& p_object, const Catalogues& p_catalogues) {
    const CatalogueEntry* original = p_object.Values.Template ? p_catalogues.Find(*p_object.Values.Template) : nullptr;
    if (original && (original->Type == "Scene" || original->Type == "EntityTemplate" || original->Type == "Text" ||
                     ValueTypeNamed(original->Type)))
        throw JsonError("Template: \"" + *p_object.Values.Template + "\" is of type " + original->Type +
                        ", must be Object");
    for (const ObjectContent& child : p_object.Children) CheckTemplates(child, p_catalogues);
}

/// Follows what a template creates, and what that creates. p_way holds the files that led here.
void CheckCreations(const EntityTemplateContent& p_template, const Catalogues& p_catalogues,
                    std::vector<std::string> p_way) {
    for (const AnyComponent& component : p_template.Components) {
        if (!component.Is<CreateEntities>()) continue;
        for (const AssetReference& reference : component.As<CreateEntities>().Templates) {
            const CatalogueEntry* created = p_catalogues.Find(reference.RuntimeKey().value_or(""));
            if (!created || created->Type != "EntityTemplate") continue;
            // p_way starts with the file being read. If A creates B and B creates A, the way is
            // {A, B} when A comes up again, and this throws where the recursion would not end.
            if (std::ranges::count(p_way, created->File) > 0)
                throw JsonError("CreateEntities.Templates: \"" + *reference.Guid + "\" creates itself, without end");
            // Uses the plain reader and not ReadAsset, which would begin a new way at the created
            // template and so miss a loop that leads back here.
            const AssetContent content = At(created->File, [&] {
                return ReadEntityTemplate(ReadContentFile(created->File), {*created, p_catalogues});
            });
            p_way.push_back(created->File);
            CheckCreations(std::get<EntityTemplateContent>(content), p_catalogues, p_way);
            // Only the current path counts. Two templates may both create a third one, which would
            // look like a loop if its file stayed in the list.
            p_way.pop_back();
        }
    }
}

/// Checks what can only be judged together with other assets.
AssetContent Checked(AssetContent p_content, const CatalogueEntry& p_entry, const Catalogues& p_catalogues) {
    if (const auto* entity = std::get_if<EntityTemplateContent>(&p_content))
        CheckCreations(*entity, p_catalogues, {p_entry.File});
    else if (const auto* object = std::get_if<ObjectContent>(&p_content))
        CheckTemplates(*object, p_catalogues);
    else if (const auto* scene = std::get_if<SceneContent>(&p_content))
        for (const ObjectContent& root : scene->Roots) CheckTemplates(root, p_catalogues);
    return p_content;
}

}

// Stores the view and not a copy of the name, so the text behind p_type must last as long as types
// are looked up. A string literal does.
void AddAssetType(std::string_view p_type, AssetContent (*p_read)(const std::string&, const AssetRequest&)) {
    s_types.push_back({p_type, p_read});
}

// Follows the same two steps as ReadAsset, so CheckCatalogues can report an unreadable type before
// any file of it is opened.
bool IsAssetType(std::string_view p_type) {
    return std::ranges::find(s_types, p_type, &AssetTypeRow::Name) != s_types.end() || ValueTypeNamed(p_type);
}

AssetContent ReadAsset(const CatalogueEntry& p_entry, const Catalogues& p_catalogues, std::string_view p_part) {
    const std::string text = ReadContentFile(p_entry.File);
    try {
        const auto type = std::ranges::find(s_types, p_entry.Type, &AssetTypeRow::Name);
        if (type != s_types.end())
            return Checked(type->Read(text, {p_entry, p_catalogues, p_part}), p_entry, p_catalogues);
        const TypeRecord* valueType = ValueTypeNamed(p_entry.Type);
        if (!valueType) throw JsonError("nothing is of type \"" + p_entry.Type + "\"");
        ParseContent(text);
        return valueType->FromJson(text);
    } catch (const JsonError& error) {
        RaiseIn(p_entry.File, error.what());
    } catch (const Engine::ArtError& error) {
        RaiseIn(p_entry.File, error.what());
    }
}

}
