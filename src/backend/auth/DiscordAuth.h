#pragma once
#include <optional>

#include "backend/calls/Routines.h"
#include "core/base/AsyncOperation.h"
#include "core/systems/Contexts.h"

namespace Drovix::DB::Auth {

/// Links a Discord account to that of the player who is signed in. The backend does the exchange with Discord; the
/// player agrees to it in the browser.
class DiscordAuth {
public:
    enum EError : int32_t { OAuthFailed, LinkFailed, NoDiscordId, IdentityFailed, Canceled };

    explicit DiscordAuth(Contexts& p_role) : m_role(p_role) {}
    ~DiscordAuth() { CancelDiscordLinking(); }

    /// Gives the Discord id. A linking that is under way is cancelled.
    AsyncOperation<std::string> LinkDiscordAccount();
    void CancelDiscordLinking();
    /// Never fails: an error is logged and counts as not linked.
    AsyncOperation<bool> IsDiscordLinked();

private:
    Engine::Routine Link(AsyncOperation<std::string> p_linking);
    Engine::Routine Listen(std::optional<std::string>& p_accessToken);
    Engine::Routine AskWhetherLinked(AsyncOperation<bool> p_answer);

    Contexts& m_role;
    std::optional<AsyncOperation<std::string>> m_operation;
    Routines m_linking, m_questions;
};

}
