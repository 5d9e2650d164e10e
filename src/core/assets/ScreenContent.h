// The short form in which screens are written: docs/interface.md. Any thread.
#pragma once
#include "core/assets/ContentJson.h"

namespace Drovix::Assets {

/// The tree as the file of an object would have it, with pieces, styles and the theme's names filled in. Throws a
/// JsonError or a ContentError.
ContentJson ExpandScreen(const ContentJson& p_screen);

}
