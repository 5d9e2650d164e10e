#pragma once
#include <cstdint>
#include <string>

#include "core/types/WireNumber.h"
#include "engine/Loop.h"

namespace Drovix::Users {

/// The server's words about the login of this client, which are kept as a state of the client's role.
struct LoginNews {
    static constexpr double SECONDS_TO_NEXT = 5;  ///< the server repeats its news every two seconds, and some get lost

    uint64_t Question = 0;  ///< to be signed; 0: none yet
    int32_t RequestsSinceQuestion = 0;
    std::string ServerKey;           ///< for the seal of this client's inputs
    std::string Secret;              ///< signs each answer to this question, even when the token is renewed meanwhile
    double PlaysElsewhereUntil = 0;  ///< until then, another connection plays with the same account
    double OtherVersionUntil = 0;    ///< until then, the server asks this client, and doesn't speak the same wire
    EWireAge Server = {};

    void TellOtherVersion(EWireAge p_server) {
        Server = p_server;
        OtherVersionUntil = Engine::GameTime() + SECONDS_TO_NEXT;
    }
};

}
