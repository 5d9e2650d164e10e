/*
 * Keeps the window's shape in the plain settings as four integers, the two flags as 0 or 1. Read
 * and Write share the keys below, so a renamed key loses the shape that was stored under the old
 * one.
 */
#include "core/device/WindowMemory.h"

#include "core/device/KeyStore.h"

namespace Drovix::WindowMemory {

constexpr const char* WIDTH = "Window.Width";
constexpr const char* HEIGHT = "Window.Height";
constexpr const char* IS_MAXIMISED = "Window.IsMaximised";
constexpr const char* IS_FULL_SCREEN = "Window.IsFullScreen";

Engine::Display::WindowShape Read() {
    // A missing key gives 0, so a first start yields a size of 0 by 0 with both flags false.
    return {.Size = {SettingsStore::GetInt(WIDTH), SettingsStore::GetInt(HEIGHT)},
            .IsMaximised = SettingsStore::GetInt(IS_MAXIMISED) == 1,
            .IsFullScreen = SettingsStore::GetInt(IS_FULL_SCREEN) == 1};
}

void Write(const Engine::Display::WindowShape& p_shape) {
    SettingsStore::SetInt(WIDTH, p_shape.Size.X);
    SettingsStore::SetInt(HEIGHT, p_shape.Size.Y);
    SettingsStore::SetInt(IS_MAXIMISED, p_shape.IsMaximised);
    SettingsStore::SetInt(IS_FULL_SCREEN, p_shape.IsFullScreen);
}

}
