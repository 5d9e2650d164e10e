#include "presentation/rendering/GlobalShaderProperties.h"

#include "core/loop/GameRunner.h"
#include "engine/render/Material.h"

namespace Drovix::Rendering::GlobalShaderProperties {

using Engine::ShaderGlobals;

static float s_windFrequency = 0;

static void AdvanceWind() {
    const float time = ShaderGlobals().GetFloat("_WindTime") + s_windFrequency;
    ShaderGlobals().SetFloat("_WindTime", time >= 1 ? time - 1 : time);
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
