/*
 * Walks an object's tree by recursion, or its children through a copied list, to set layers, build
 * a path or destroy the children.
 */
#include "core/views/SceneObjectExtension.h"

#include "core/base/JDebug.h"
#include "engine/Layers.h"

namespace Drovix::SceneObjectExtension {

using Engine::Object;

// A locked object keeps its own layer, but its children are still visited and get the new one
// unless they are locked too.
void SetLayer(Object& p_object, int32_t p_layer, bool p_isRecursive) {
    if (p_object.Tag() != LOCK_LAYER) p_object.SetLayer(p_layer);
    if (!p_isRecursive) return;
    for (Object* child : p_object.Children()) SetLayer(*child, p_layer, true);
}

void SetLayer(Object& p_object, std::string_view p_layerName, bool p_isRecursive) {
    const int32_t layer = Engine::LayerNamed(p_layerName);
    if (layer < 0) return JDebug::LogError("No layer is named \"" + std::string(p_layerName) + "\"", &p_object);
    SetLayer(p_object, layer, p_isRecursive);
}

std::string GetPath(const Object& p_object) {
    return (p_object.Parent() ? GetPath(*p_object.Parent()) : "") + p_object.Name() + "/";
}

void DestroyChildren(Object& p_object) {
    // The hooks of one child may destroy others.
    const std::vector<Engine::Ref<Object>> children(p_object.Children().begin(), p_object.Children().end());
    // A reference is null by now if the hooks of an earlier child destroyed its object.
    for (const Engine::Ref<Object>& child : children)
        if (child) child->Destroy();
}

}
