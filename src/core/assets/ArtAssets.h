// The assets that engine/art/ makes of files; docs/art.md has their forms. Any thread.
#pragma once
#include <map>

#include "core/assets/AssetContent.h"
#include "engine/animation/Controller.h"
#include "engine/art/Model.h"

namespace Drovix::Assets {

/// The palette and the models of these catalogues, each read once. For one thread.
Engine::ArtLibrary ArtLibraryOf(const Catalogues& p_catalogues);

/// Reads it, unless that was done before. Throws.
std::shared_ptr<const Engine::AnimatorController> ControllerNamed(const std::string& p_key);

// These throw a JsonError or an ArtError.

/// JSON or glTF. The part "far" is a coarser one.
AssetContent ReadModel(const std::string& p_bytes, const AssetRequest& p_asset);
/// PNG, JPEG, or SVG at its own size.
AssetContent ReadPicture(const std::string& p_bytes, const AssetRequest& p_asset);
/// The same files; a drawing stays one, to be drawn at the size at which it is shown.
AssetContent ReadSprite(const std::string& p_bytes, const AssetRequest& p_asset);
/// Its part may name a clip. What it has built is kept for ControllerNamed.
AssetContent ReadAnimation(const std::string& p_text, const AssetRequest& p_asset);
AssetContent ReadArtPalette(const std::string& p_text, const AssetRequest& p_asset);
/// A scene. Its part may name a tile, "2,3", and then a use: "solid", or for an object in place of a scene "object" or
/// "far".
AssetContent ReadLandscape(const std::string& p_text, const AssetRequest& p_asset);

}
