/*
 * Keeps the list of hidden scenes, and drops entries equal to an empty Ref at each addition.
 */
#include "engine/render/Enlisted.h"

#include <algorithm>

#include "engine/Scene.h"

namespace Drovix::Engine {

static std::vector<Ref<Scene>> g_hidden;

void HideScene(Scene& p_scene) {
    std::erase(g_hidden, Ref<Scene>());
    g_hidden.emplace_back(p_scene);
}

bool IsHidden(const Scene& p_scene) {
    return std::ranges::any_of(g_hidden, [&](const Ref<Scene>& p_hidden) { return p_hidden.IsTo(p_scene); });
}

}
