// Players press a key again when the game is slow. So a key that would do harm then only works a little later.
#pragma once
#include "data/ui/Overlays.h"
#include "engine/Routine.h"
#include "engine/ui/controls/KeyBinding.h"

namespace Drovix::UI {

/// A view passes this routine to WhileLinked. The key works after the player could see its screen for p_seconds.
inline Engine::Routine EnableLater(Contexts& p_client, Engine::KeyBinding& p_key, float p_seconds) {
    p_key.SetEnabled(false);
    while (IsLoadingScreenUp(p_client.uI)) co_await Engine::NextFrame();
    co_await Engine::Seconds(p_seconds);
    p_key.SetEnabled(true);
}

}
