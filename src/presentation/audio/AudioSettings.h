// The player's audio settings, as the device keeps them. Main thread only.
#pragma once
#include "data/audio/Sounds.h"

namespace Drovix::Audio {

/// The defaults on a first start; else what was saved, within the configured ranges.
AudioSettingsComponent LoadAudioSettings(const AudioConfigComponent& p_config);
void SaveAudioSettings(const AudioSettingsComponent& p_settings);

}
