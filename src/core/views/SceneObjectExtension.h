#pragma once
#include <string>
#include <string_view>

#include "engine/Object.h"

namespace Drovix::SceneObjectExtension {

/// An object with this tag keeps its layer.
inline constexpr std::string_view LOCK_LAYER = "LockLayer";

void SetLayer(Engine::Object& p_object, int32_t p_layer, bool p_isRecursive);
/// Changes nothing, with an error in the log, when no layer has that name.
void SetLayer(Engine::Object& p_object, std::string_view p_layerName, bool p_isRecursive);

/// The names from the root down, such as "Root/Leaf/"
std::string GetPath(const Engine::Object& p_object);

void DestroyChildren(Engine::Object& p_object);

}
