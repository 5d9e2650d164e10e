/*
 * Turns the text or bytes of content files into meshes, pixels, sprites, animation controllers and
 * terrain objects. Each reader parses its own file, and those that need a palette, models or other
 * animations fetch them by key from the catalogues of the request. Two stores outlast a single
 * read, each behind its own mutex: one keeps controllers by file, the other lets pieces of terrain
 * share a ground that is still in use. An animation therefore has to be read before its controller
 * can be found, and ControllerNamed starts that read itself when the store has none.
 */
#include "core/assets/ArtAssets.h"

#include <cstdio>
#include <mutex>
#include <tuple>

#include "core/assets/ContentFile.h"
#include "core/assets/ContentJson.h"
#include "core/assets/SceneComponents.h"
#include "engine/animation/AnimationFile.h"
#include "engine/art/ImageFiles.h"
#include "engine/art/Terrain.h"
#include "engine/ui/Sprite.h"

namespace Drovix::Assets {
namespace {

using namespace Engine;

// Serves as both the key and the type of the palette's catalogue entry.
constexpr const char* PALETTE = "ArtPalette";

template <class T>
T Parse(const std::string& p_text) {
    ParseContent(p_text);
    return FromJson<T>(p_text);
}

// A key that exists with another type is refused like a missing one. A ContentError of the file
// leaves here as an ArtError with the same text.
template <class T>
T ReadNamed(const Catalogues& p_catalogues, const std::string& p_key, std::string_view p_type) {
    const CatalogueEntry* entry = p_catalogues.Find(p_key);
    if (!entry || entry->Type != p_type)
        throw ArtError("no catalogue has \"" + p_key + "\" of type " + std::string(p_type));
    try {
        return ReadContentFile<T>(entry->File);
    } catch (const ContentError& error) {
        throw ArtError(error.what());
    }
}

// The name is only looked up at run time, so T must be exactly the settings type registered for
// it; otherwise this throws before the object is changed.
template <class T>
void AddComponent(ObjectContent& p_object, std::string_view p_name, T p_settings) {
    const Engine::ComponentType* type = ComponentTypes::Find(p_name);
    if (!type || type->Settings != typeid(T))
        throw ArtError("no scene object can have a component \"" + std::string(p_name) + "\" as it is given here");
    p_object.Components.emplace_back(type, MakeComponent(std::move(p_settings)));
}

/// The controllers that were built, by their files. Animators need them in the middle of a frame, and can't wait for a
/// worker.
class BuiltControllers {
public:
    static BuiltControllers& Instance() {
        // Never deleted, so threads that still run while the process ends can go on using it.
        static auto& all = *new BuiltControllers;
        return all;
    }
    std::shared_ptr<const AnimatorController> Find(const std::string& p_file) {
        const std::lock_guard lock(m_mutex);
        // An unknown file gets an empty entry and yields null. Even this lookup can therefore
        // change the map, and needs the lock.
        return m_byFile[p_file];
    }
    void Keep(const std::string& p_file, std::shared_ptr<const AnimatorController> p_controller) {
        const std::lock_guard lock(m_mutex);
        m_byFile[p_file] = std::move(p_controller);
    }

private:
    std::mutex m_mutex;
    std::map<std::string, std::shared_ptr<const AnimatorController>> m_byFile;
};

/// A tile has the same ground from near and from afar, and both are loaded in a match. This returns the one that is
/// there already.
std::shared_ptr<const RenderMesh> SharedGround(const std::tuple<std::string, int32_t, int32_t>& p_tile,
                                               std::shared_ptr<const RenderMesh> p_built) {
    static std::mutex s_mutex;
    // Weak pointers: the map alone keeps no mesh in memory. Once the last user of a ground is
    // gone, the next piece built for that tile takes its place.
    static auto& known = *new std::map<std::tuple<std::string, int32_t, int32_t>, std::weak_ptr<const RenderMesh>>;
    const std::lock_guard lock(s_mutex);
    std::weak_ptr<const RenderMesh>& ground = known[p_tile];
    if (auto shared = ground.lock()) return shared;
    ground = p_built;
    return p_built;
}

}

ArtLibrary ArtLibraryOf(const Catalogues& p_catalogues) {
    return {{ReadNamed<decltype(Palette::Colors)>(p_catalogues, PALETTE, PALETTE)},
            [&p_catalogues, models = std::map<std::string, Model>()](const std::string& p_key) mutable -> const Model& {
                if (const auto found = models.find(p_key); found != models.end()) return found->second;
                // A model from an artist's file is only drawn: it has no parts that other models could use, and nothing
                // can bump into it.
                const CatalogueEntry* entry = p_catalogues.Find(p_key);
                // Stores and returns an empty Model. An unknown key or a wrong type goes on to
                // ReadNamed, which throws before anything is stored.
                if (entry && entry->Type == "Model" && !entry->File.ends_with(".json")) return models[p_key];
                return models.emplace(p_key, ReadNamed<Model>(p_catalogues, p_key, "Model")).first->second;
            }};
}

AssetContent ReadModel(const std::string& p_bytes, const AssetRequest& p_asset) {
    const std::filesystem::path file = p_asset.Entry.File;
    RenderMesh mesh = file.extension() != ".json" ? ReadGltf(p_bytes, file.parent_path())
                                                  : BuildModel(Parse<Model>(p_bytes), ArtLibraryOf(p_asset.Others),
                                                               p_asset.Part == "far" ? EDetail::Far : EDetail::Near);
    mesh.AddCoarser();
    return std::make_shared<const RenderMesh>(std::move(mesh));
}

AssetContent ReadPicture(const std::string& p_bytes, const AssetRequest&) {
    if (!Svg::IsOne(p_bytes)) return std::make_shared<const Pixels>(DecodeImage(p_bytes));
    const Svg svg(p_bytes);
    // Rounds to whole pixels: a drawing 31.5 wide becomes 32 wide.
    return std::make_shared<const Pixels>(svg.Rasterize(std::lround(svg.Size().X), std::lround(svg.Size().Y)));
}

AssetContent ReadSprite(const std::string& p_bytes, const AssetRequest&) {
    if (Svg::IsOne(p_bytes)) {
        const Svg svg(p_bytes);
        return std::make_shared<const SpritePicture>(SpritePicture{
            svg.Size(), true, [svg](int32_t p_width, int32_t p_height) { return svg.Rasterize(p_width, p_height); }});
    }
    const Pixels pixels = DecodeImage(p_bytes);
    const Vector2 size{static_cast<float>(pixels.Width), static_cast<float>(pixels.Height)};
    return std::make_shared<const SpritePicture>(
        SpritePicture{size, false, [pixels](int32_t, int32_t) { return pixels; }});
}

AssetContent ReadAnimation(const std::string& p_text, const AssetRequest& p_asset) {
    auto controller = std::make_shared<const AnimatorController>(BuildController(
        Parse<AnimationFile>(p_text), ArtLibraryOf(p_asset.Others),
        [&](const std::string& p_key) { return ReadNamed<AnimationFile>(p_asset.Others, p_key, "Animation"); }));
    // Checked before the controller is kept, so a request for an unknown clip leaves the store as
    // it was.
    if (!p_asset.Part.empty() && !controller->FindClip(p_asset.Part))
        throw ArtError("has no clip \"" + std::string(p_asset.Part) + "\"");
    BuiltControllers::Instance().Keep(p_asset.Entry.File, std::move(controller));
    return p_text;
}

std::shared_ptr<const AnimatorController> ControllerNamed(const std::string& p_key) {
    const CatalogueEntry* entry = AllCatalogues().Find(p_key);
    if (!entry || entry->Type != "Animation") throw ArtError("no catalogue has an animation of that key");
    // The result of ReadAsset is dropped; what counts is the controller that ReadAnimation keeps
    // under the same file.
    if (!BuiltControllers::Instance().Find(entry->File)) ReadAsset(*entry);
    return BuiltControllers::Instance().Find(entry->File);
}

AssetContent ReadArtPalette(const std::string& p_text, const AssetRequest&) {
    const Palette palette{Parse<decltype(Palette::Colors)>(p_text)};
    for (const auto& [name, color] : palette.Colors) palette[name];  // throws for a text that is no colour
    return p_text;
}

AssetContent ReadLandscape(const std::string& p_text, const AssetRequest& p_asset) {
    std::string use(p_asset.Part);
    std::optional<Vector2Int> tile;
    // "2,3 solid" gives the tile 2,3 and a length of 4, which leaves "solid"; "solid" alone
    // matches no number and stays whole. In "12345,6" the first number stops after four digits,
    // the comma doesn't match, and the text is refused below.
    if (int x = 0, z = 0, length = 0; std::sscanf(use.c_str(), "%4d,%4d %n", &x, &z, &length) == 2) {
        tile = {x, z};
        use.erase(0, length);
    }
    if (!use.empty() && use != "solid" && use != "object" && use != "far")
        throw ArtError("has no part \"" + std::string(p_asset.Part) + "\"");
    const auto land = Parse<Landscape>(p_text);
    const ETerrainUse wanted = use == "solid" ? ETerrainUse::Solid
                               : use == "far" ? ETerrainUse::Far
                                              : ETerrainUse::Near;
    TerrainPiece piece = BuildTerrain(land, ArtLibraryOf(p_asset.Others), wanted, tile);
    if (piece.Ground) {
        // -1,-1 stands for the whole landscape. The use isn't part of the key, which is how the
        // near and far pieces of one tile come to share a ground.
        const Vector2Int place = tile.value_or(Vector2Int{-1, -1});
        piece.Ground = SharedGround({p_asset.Entry.File, place.X, place.Y}, std::move(piece.Ground));
    }
    ObjectContent object;
    AddComponent(object, "Terrain", TerrainSettings{std::make_shared<const TerrainPiece>(std::move(piece))});
    if (use == "far" && land.ProxyView) AddComponent(object, *land.ProxyView, NoSettings());
    if (use == "far" || use == "object") return object;
    return SceneContent{{std::move(object)}};
}

}
