// The users whom the local user has muted. Their phrases, and the notices about their pings, are hidden too.
#pragma once
#include <vector>

#include "core/systems/Contexts.h"
#include "data/audio/Voice.h"

namespace Drovix::Audio::Voice {

inline bool HasMuted(Contexts& p_client, const Text& p_user) {
    const auto* mutes = p_client.network.TryUnique<LocalMutes>();
    return mutes && mutes->UserIds.Contains(p_user);
}

/// The variable of a notice that has the id of the user who speaks or pings. Names are not unique.
constexpr const char* SPEAKER_VARIABLE = "SPEAKER_ID";

/// The user who speaks or pings; none for other news. p_variables are those of a notice: name, value, name, value.
inline Text SpeakerIn(const std::vector<Text>& p_variables) {
    for (size_t i = 0; i + 1 < p_variables.size(); i += 2)
        if (View(p_variables[i]) == SPEAKER_VARIABLE) return p_variables[i + 1];
    return {};
}

}
