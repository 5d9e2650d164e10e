// The voice service of a server's world. Its key comes from the environment, and is in no configuration, log or dump.
#pragma once
#include <string>
#include <utility>

namespace Drovix::Audio::Voice {

/// The environment variable with the service's HOST:PORT, where that differs from the backend's.
inline constexpr const char* VOICE_VARIABLE = "DROVIX_VOICE";

/// While it lives, servers of this process have voice channels and sign tokens for them. Main thread only.
class VoiceServiceScope {
public:
    VoiceServiceScope(std::string p_endPoint, std::string p_key)
        : EndPoint(std::move(p_endPoint)), Key(std::move(p_key)), m_previous(std::exchange(s_current, this)) {}
    ~VoiceServiceScope() { s_current = m_previous; }
    VoiceServiceScope(const VoiceServiceScope&) = delete;
    VoiceServiceScope& operator=(const VoiceServiceScope&) = delete;

    static const VoiceServiceScope* Current() { return s_current; }  ///< or null

    const std::string EndPoint, Key;

private:
    static inline const VoiceServiceScope* s_current = nullptr;
    const VoiceServiceScope* const m_previous;
};

}
