#pragma once

namespace Drovix::Rendering {

/// A hook of the game's start. Nothing is loaded without a window.
void ShowWindowIcon();

}
