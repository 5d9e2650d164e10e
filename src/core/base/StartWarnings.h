#pragma once
#include <string_view>

#include "engine/Log.h"

namespace Drovix::JDebug {

/// Keeps a warning or an error of the start: its line drowns among those of 150 systems. Any thread.
void KeepForEndOfStart(Engine::ELogLevel p_level, std::string_view p_line);
/// Writes the kept lines into the log once more. From now on, no others are kept.
void RepeatWarningsOfStart();

}
