// The presets of the picture, and the player's choices, which the device stores.
#pragma once
#include <optional>

#include "core/systems/Contexts.h"
#include "data/cinematics/Graphics.h"
#include "engine/render/Lighting.h"

namespace Drovix::Rendering::GraphicSettingsUtil {

/// The configuration must be loaded.
const GraphicSettings& GetGraphicSettings(Contexts& p_role, EGraphicQuality p_quality);
/// The engine's settings for a preset, on a screen of the present size.
Engine::RenderSettings QualityFor(const GraphicSettings& p_settings);

std::optional<EGraphicQuality> TryGetSavedQuality();
std::optional<bool> TryGetSavedVariableFramerate();
std::optional<bool> TryGetSavedAdaptativeGraphics();
/// The pictures before the match are drawn with this preset too.
void UseSavedQuality();
void SaveQuality(EGraphicQuality p_quality);
void SaveVariableFramerate(bool p_isEnabled);
void SaveAdaptativeGraphics(bool p_isEnabled);

}
