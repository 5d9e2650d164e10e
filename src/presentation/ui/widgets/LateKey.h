// Players press a key again when the game is slow. So a key that would do harm then only works a little later.
#pragma once
#include "data/ui/Overlays.h"
#include "engine/Routine.h"
#include "engine/ui/controls/KeyBinding.h"

namespace Drovix::UI {

/// A view passes it to WhileLinked: the key works when the player could see for so long what it does here.
inline Engine::Routine EnableLater(Contexts& p_client, Engine::KeyBinding& p_key, float p_seconds) {
    p_key.SetEnabled(false);
    while (IsLoadingScreenUp(p_client.uI)) co_await Engine::NextFrame();
    co_await Engine::Seconds(p_seconds);
    p_key.SetEnabled(true);
}

}
