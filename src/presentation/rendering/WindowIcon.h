#pragma once

namespace Drovix::Rendering {

/// A hook for the start of the game. Nothing is loaded without a window.
void ShowWindowIcon();

}
