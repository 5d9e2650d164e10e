// The short form in which screens are written: docs/interface.md. Any thread.
#pragma once
#include "core/assets/ContentJson.h"

namespace Drovix::Assets {

/// Returns the tree in the form of an object's file, with pieces, styles and the theme's names filled in. Throws a
/// JsonError or a ContentError.
ContentJson ExpandScreen(const ContentJson& p_screen);

}
