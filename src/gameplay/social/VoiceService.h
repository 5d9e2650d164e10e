// The voice service of a server's world. Its key comes from an environment variable, so that no configuration, log or
// dump contains it.
#pragma once
#include <optional>
#include <string>

#include "engine/Provided.h"

namespace Drovix::Audio::Voice {

/// The environment variable with the service's HOST:PORT, if it isn't on the backend's host.
inline constexpr const char* VOICE_VARIABLE = "DROVIX_VOICE";

struct VoiceService {
    std::string EndPoint, Key;
};

/// With one, servers of this process have voice channels and sign tokens for them. Main thread only.
inline Provided<std::optional<VoiceService>> VoiceServiceOfProcess;

}
