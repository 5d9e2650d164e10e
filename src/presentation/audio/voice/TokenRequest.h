#pragma once
#include <optional>

#include "data/audio/Voice.h"
#include "engine/JAction.h"

namespace Drovix {
class Contexts;
}

namespace Drovix::Audio::Voice {

/// Asks the server for a token. An answer that comes after the request was destroyed is dropped. Main thread only.
class TokenRequest {
public:
    /// Without a channel, the token is for the login. With one, the server needs to know what time it is for the voice
    /// service.
    TokenRequest(Contexts& p_role, Text p_user, Text p_channel = {}, Text p_serviceTime = {});
    TokenRequest(const TokenRequest&) = delete;
    TokenRequest& operator=(const TokenRequest&) = delete;

    /// The answer; null until it has come. Asks again every second, because inputs can be lost.
    const Inputs::VoiceTokenAnswer* Poll();

private:
    Contexts& m_role;
    const Inputs::VoiceTokenRequest m_request;
    std::optional<Inputs::VoiceTokenAnswer> m_answer;
    double m_nextAsking = 0;
    const JSubscription m_answers;
};

}
