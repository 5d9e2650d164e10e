/*
 * Makes groups from paths and computes their gain through the chain of parents.
 */
#include "engine/sound/AudioMixer.h"

#include <cmath>

namespace Drovix::Engine {

float AudioMixerGroup::Gain() const {
    constexpr float SILENT = -40;  // the lowest place of the slider for the volume
    // -20 decibels give 0.1; under a parent of the same volume, 0.01.
    return (Decibels <= SILENT ? 0 : std::pow(10.0f, Decibels / 20)) * (Parent ? Parent->Gain() : 1);
}

AudioMixerGroup& AudioMixer::Group(std::string_view p_path) {
    if (const auto known = m_groups.find(p_path); known != m_groups.end()) return known->second;
    const size_t slash = p_path.rfind('/');
    AudioMixerGroup& group = m_groups[std::string(p_path)];
    // "Master/Sfx" makes "Master" too. The map may grow meanwhile, because its elements keep their
    // addresses.
    if (slash != p_path.npos) group.Parent = &Group(p_path.substr(0, slash));
    // Without a slash, npos + 1 is 0, and the whole path is the name.
    m_parameters["Volume_" + std::string(p_path.substr(slash + 1))] = &group.Decibels;
    return group;
}

float AudioMixer::GetFloat(std::string_view p_parameter) const {
    const auto found = m_parameters.find(p_parameter);
    return found == m_parameters.end() ? 0 : *found->second;
}

void AudioMixer::SetFloat(std::string_view p_parameter, float p_value) {
    if (const auto found = m_parameters.find(p_parameter); found != m_parameters.end()) *found->second = p_value;
}

}
