#pragma once
#include <string>

#include "engine/Log.h"

namespace Drovix::Services {

/// Writes a line about something that strangers or a full disk can cause again and again. Only one line of each kind a
/// minute gets into the log, and the next one says how many were left out. Any thread.
void LogRarely(Engine::ELogLevel p_level, const std::string& p_kind, const std::string& p_text);

}
