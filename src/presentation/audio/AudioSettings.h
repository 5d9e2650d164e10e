// The player's audio settings, as the device keeps them. Main thread only.
#pragma once
#include "data/audio/Sounds.h"

namespace Drovix::Audio {

/// The saved settings, limited to the configured ranges; the defaults on a first start.
AudioSettingsComponent LoadAudioSettings(const AudioConfigComponent& p_config);
void SaveAudioSettings(const AudioSettingsComponent& p_settings);

}
