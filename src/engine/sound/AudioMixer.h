// Groups of sounds that are made louder and softer together. Main thread only.
#pragma once
#include <map>
#include <string>
#include <string_view>

#include "engine/Ref.h"

namespace Drovix::Engine {

struct AudioMixerGroup {
    const AudioMixerGroup* Parent = nullptr;
    float Decibels = 0;  ///< silent at -40 and below

    float Gain() const;  ///< multiplied by the gains of the groups above
};

/// The volume of each group is a parameter named after it: "Volume_Sfx" for "Master/Sfx".
class AudioMixer {
public:
    /// Finds a group. A new one is made, with the groups above it, and its address never changes.
    AudioMixerGroup& Group(std::string_view p_path);

    float GetFloat(std::string_view p_parameter) const;  ///< 0 for an unknown parameter
    void SetFloat(std::string_view p_parameter, float p_value);
    const RefAnchor& Anchor() const { return m_anchor; }

private:
    std::map<std::string, AudioMixerGroup, std::less<>> m_groups;
    std::map<std::string, float*, std::less<>> m_parameters;
    RefAnchor m_anchor;
};

}
