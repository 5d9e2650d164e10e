// Shader values that belong to no object. Main thread only.
#pragma once

namespace Drovix::Rendering::GlobalShaderProperties {

/// A hook for the start of the game.
void Init();

/// The frequency is the share of a wave that passes in a tick.
void SetWindProperties(float p_frequency, float p_amplitude);
// Both values are from 0 to 1.
void SetNightThreshold(float p_threshold);
void SetTimeOfDay(float p_time);

}
