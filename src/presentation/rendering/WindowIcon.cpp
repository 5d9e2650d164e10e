/*
 * Loads the icon in a routine, so the start of the game doesn't wait for it, and then gives the
 * window a picture of 128 by 128 pixels.
 */
#include "presentation/rendering/WindowIcon.h"

#include "core/assets/AssetLoad.h"
#include "engine/Routine.h"
#include "engine/devices/Display.h"
#include "engine/ui/Sprite.h"

namespace Drovix::Rendering {

static Engine::Routine LoadIcon() {
    const auto icon = Assets::GetOrLoadAssetAsync("IconApp");
    while (!icon->IsDone()) co_await Engine::NextFrame();
    // An asset without a picture leaves the window's icon as it is.
    if (const auto picture = icon->GetShared<Engine::SpritePicture>())
        Engine::Display::SetIcon(picture->Rasterize(128, 128));
}

void ShowWindowIcon() {
    if (Engine::Display::HasWindow()) Engine::LetRun(LoadIcon());
}

}
