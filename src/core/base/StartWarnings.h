#pragma once
#include <string_view>

#include "engine/Log.h"

namespace Drovix::JDebug {

/// Keeps a warning or an error until RepeatWarningsOfStart: at the start, nobody sees its line among those of 150
/// systems. Any thread.
void KeepForEndOfStart(Engine::ELogLevel p_level, std::string_view p_line);
/// Writes the kept lines into the log once more. From now on, no others are kept.
void RepeatWarningsOfStart();

}
