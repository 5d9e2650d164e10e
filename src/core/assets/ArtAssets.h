// The assets that engine/art/ makes of files; docs/art.md has their forms. Any thread.
#pragma once
#include <atomic>
#include <map>

#include "core/assets/AssetContent.h"
#include "engine/animation/Controller.h"
#include "engine/art/Model.h"

namespace Drovix::Assets {

/// True in tests, which load the same content again and again: what was read or made then stays in memory when nobody
/// uses it.
inline std::atomic<bool> KeepsAllContent = false;

/// The palette and the models of these catalogues, each read once. For one thread.
Engine::ArtLibrary ArtLibraryOf(const Catalogues& p_catalogues);

/// Reads the controller, unless that was done before. Throws.
std::shared_ptr<const Engine::AnimatorController> ControllerNamed(const std::string& p_key);

// The functions below throw a JsonError or an ArtError.

/// Reads JSON or glTF. The part "far" is a coarser model.
AssetContent ReadModel(const std::string& p_bytes, const AssetRequest& p_asset);
/// Reads PNG, JPEG, or SVG at its own size.
AssetContent ReadPicture(const std::string& p_bytes, const AssetRequest& p_asset);
/// Reads the same files, but an SVG stays a drawing, and is drawn at the size at which it is shown.
AssetContent ReadSprite(const std::string& p_bytes, const AssetRequest& p_asset);
/// The part may name a clip. The controller that it has built is kept for ControllerNamed.
AssetContent ReadAnimation(const std::string& p_text, const AssetRequest& p_asset);
AssetContent ReadArtPalette(const std::string& p_text, const AssetRequest& p_asset);
/// Reads a scene. The part may name a tile, "2,3", and then a use: "solid", or "object" or "far", which give an object
/// instead of a scene.
AssetContent ReadLandscape(const std::string& p_text, const AssetRequest& p_asset);

}
