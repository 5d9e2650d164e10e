#pragma once
#include <optional>

#include "data/audio/Voice.h"

namespace Drovix {
class Contexts;
}

namespace Drovix::Audio::Voice {

/// A question to the server's token provider. An answer that comes after its end is dropped. Main thread only.
class TokenRequest {
public:
    /// Without a channel it is for the login.
    TokenRequest(Contexts& p_role, Text p_user, Text p_channel);
    ~TokenRequest();
    TokenRequest(const TokenRequest&) = delete;
    TokenRequest& operator=(const TokenRequest&) = delete;

    /// Null until it is there. Asks once a second: inputs can be lost.
    const Inputs::VoiceTokenAnswer* Poll();

private:
    friend struct VoiceTokenAnswerHandler;
    Contexts& m_role;
    const Inputs::VoiceTokenRequest m_request;
    std::optional<Inputs::VoiceTokenAnswer> m_answer;
    double m_nextAsking = 0;
};

}
