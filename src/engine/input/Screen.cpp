/*
 * Keeps the last size and density reported; sides are raised to at least 1 and densities of zero
 * or less refused, so dividing by them works.
 */
#include "engine/input/Screen.h"

#include <algorithm>

namespace Drovix::Engine::Screen {

static Vector2 g_size{1280, 720};
static float g_dpi = 96;

Vector2 Size() { return g_size; }

void SetSize(Vector2Int p_pixels) {
    g_size = {static_cast<float>(std::max(p_pixels.X, 1)), static_cast<float>(std::max(p_pixels.Y, 1))};
}

float Dpi() { return g_dpi; }

void SetDpi(float p_dotsPerInch) {
    if (p_dotsPerInch > 0) g_dpi = p_dotsPerInch;
}

}
