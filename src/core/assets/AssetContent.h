// The contents of authored files, as constant data that a worker has read.
#pragma once
#include <memory>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "core/assets/Catalogues.h"
#include "ecs/Component.h"
#include "engine/Math.h"
#include "engine/Text.h"

namespace Drovix::Engine {
struct Blackboard;
struct ComponentType;
struct Pixels;
struct RenderMesh;
struct SpritePicture;
struct TreeDesign;
}

namespace Drovix::Assets {

/// {"Lifetime": {"Duration": {"Ticks": 90}}, "Position": {}}: the components by name. A name may begin with as much of
/// the namespace as it takes to tell it from others.
struct EntityTemplateContent {
    std::vector<AnyComponent> Components;
};

/// The values of an object besides its components and children.
struct ObjectValues {
    Text Name;      ///< without one it is named as its template, or the root as the asset
    Text Template;  ///< the key of an object template that it is a copy of; one of the asset's dependencies
    std::string Tag;
    std::string Layer;
    bool IsActive = true;
    Vector3 Position;  ///< in its parent, like the next two. The pose of a template is applied on top of them
    Vector3 Rotation;  ///< in degrees around each axis
    Vector3 Scale = ONE;
};
FIELDS(ObjectValues, Name, Template, Tag, Layer, IsActive, Position, Rotation, Scale)

/// {"Layer": "Obstacles", "Components": {"BoxCollider": {}}, "Children": [{"Name": "Lid"}]}: the values above, the
/// settings of each component, for several of one type as a list, and objects below it.
struct ObjectContent {
    ObjectValues Values;
    std::vector<std::pair<const Engine::ComponentType*, AnyComponent>> Components;
    std::vector<ObjectContent> Children;
};

/// A scene is a list of such objects.
struct SceneContent {
    std::vector<ObjectContent> Roots;
};

/// Any described value is an AnyComponent, a text is as it stands in the file.
using AssetContent = std::variant<std::monostate, AnyComponent, EntityTemplateContent, ObjectContent, SceneContent,
                                  std::string, std::shared_ptr<const Engine::RenderMesh>,
                                  std::shared_ptr<const Engine::Pixels>, std::shared_ptr<const Engine::SpritePicture>,
                                  std::shared_ptr<const Engine::TreeDesign>, std::shared_ptr<const Engine::Blackboard>>;

/// A reader of assets gets this in addition to the bytes of the file.
struct AssetRequest {
    const CatalogueEntry& Entry;
    const Catalogues& Others;
    std::string_view Part;  ///< the part of the key that stands in brackets
};

/// Adds a type of assets whose reader needs a later folder of src/. The reader throws a JsonError for a broken file.
/// Call it before anything is loaded.
void AddAssetType(std::string_view p_type, AssetContent (*p_read)(const std::string& p_text, const AssetRequest&));
bool IsAssetType(std::string_view p_type);

/// Throws a ContentError. Any thread.
AssetContent ReadAsset(const CatalogueEntry& p_entry, const Catalogues& p_catalogues = AllCatalogues(),
                       std::string_view p_part = {});

}
