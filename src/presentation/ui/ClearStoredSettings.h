#pragma once
#include "core/device/KeyStore.h"

namespace Drovix::Tutorial::ClearStoredSettings {

/// For a developer who wants to see the game as a new player does.
inline void DeleteStoredSettings() { SettingsStore::DeleteAll(); }

}
