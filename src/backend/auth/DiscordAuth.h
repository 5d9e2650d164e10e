#pragma once
#include <optional>

#include "core/base/AsyncOperation.h"
#include "core/systems/Contexts.h"
#include "engine/Routine.h"

namespace Drovix::DB::Auth {

/// Links a Discord account to the account of the player who is signed in. The backend talks to Discord, and the player
/// agrees in the browser.
class DiscordAuth {
public:
    enum EError : int32_t { OAuthFailed, LinkFailed, NoDiscordId, IdentityFailed, Canceled };

    explicit DiscordAuth(Contexts& p_role) : m_role(p_role) {}
    ~DiscordAuth() { CancelDiscordLinking(); }

    /// Returns the Discord id. Cancels an earlier call that is still running.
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
    Engine::RunningRoutine m_linking;
    Engine::Routines m_questions;
};

}
