/*
 * Moves the wind's phase on and hands clamped values to the shaders. Init hooks AdvanceWind to an
 * object that outlives scene changes. SetWindProperties stores the frequency for AdvanceWind, but
 * sends the amplitude on at once; until its first call the frequency is zero and the phase stands
 * still.
 */
#include "presentation/rendering/GlobalShaderProperties.h"

#include <cmath>

#include "core/loop/GameRunner.h"
#include "core/math/Times.h"
#include "engine/Loop.h"
#include "engine/render/Material.h"

namespace Drovix::Rendering::GlobalShaderProperties {

using Engine::ShaderGlobals;

static float s_windFrequency = 0;

/// The frequency counts for each tick, and there may be several pictures between two ticks.
static void AdvanceWind() {
    const float ticks = Engine::FrameSeconds() * Times::Duration::TICKS_PER_SECOND;
    const float time = ShaderGlobals().GetFloat("_WindTime") + s_windFrequency * ticks;
    // Only the fraction is kept: 0.75 plus 0.5 gives 0.25. A growing sum would lose precision as a
    // float.
    ShaderGlobals().SetFloat("_WindTime", time - std::floor(time));
}

void Init() {
    Engine::Object& object = Engine::Object::Create("[Shader Update]");
    object.KeepAcrossScenes();
    object.Add<UpdateTrigger>().UpdateAction.Always(&AdvanceWind);
    SetNightThreshold(0.5f);
}

void SetWindProperties(float p_frequency, float p_amplitude) {
    s_windFrequency = p_frequency;
    ShaderGlobals().SetFloat("_WindAmplitude", p_amplitude);
}

void SetNightThreshold(float p_threshold) { ShaderGlobals().SetFloat("_NightThreshold", Clamp(p_threshold, 0, 1)); }
void SetTimeOfDay(float p_time) { ShaderGlobals().SetFloat("_TimeOfDay", Clamp(p_time, 0, 1)); }

}
