#pragma once
#include "core/device/KeyStore.h"

namespace Drovix::Tutorial::ClearStoredSettings {

/// Call it as a developer who wants to see the game as a new player does.
inline void DeleteStoredSettings() { SettingsStore::DeleteAll(); }

}
