// Groups of sounds that are made louder and softer together. Main thread only.
#pragma once
#include <map>
#include <string>
#include <string_view>

#include "engine/Ref.h"

namespace Drovix::Engine {

struct AudioMixerGroup {
    const AudioMixerGroup* Parent = nullptr;
    float Decibels = 0;  ///< -80 and below is silence

    float Gain() const;  ///< with that of the groups above it
};

/// The volume of each group is a parameter named after it: "Volume_Sfx" for "Master/Sfx".
class AudioMixer {
public:
    /// Made, with those above it, when it is first asked for. It stays where it is.
    AudioMixerGroup& Group(std::string_view p_path);

    float GetFloat(std::string_view p_parameter) const;  ///< 0 for one that it doesn't have
    void SetFloat(std::string_view p_parameter, float p_value);
    const RefAnchor& Anchor() const { return m_anchor; }

private:
    std::map<std::string, AudioMixerGroup, std::less<>> m_groups;
    std::map<std::string, float*, std::less<>> m_parameters;
    RefAnchor m_anchor;
};

}
