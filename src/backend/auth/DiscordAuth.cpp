#include "backend/auth/DiscordAuth.h"

#include "backend/api/Accounts.h"
#include "backend/calls/Call.h"
#include "engine/devices/Desktop.h"

namespace Drovix::DB::Auth {

AsyncOperation<std::string> DiscordAuth::LinkDiscordAccount() {
    CancelDiscordLinking();
    m_linking.Start(Link(m_operation.emplace()));
    return *m_operation;
}

void DiscordAuth::CancelDiscordLinking() {
    m_linking.Stop();
    if (m_operation && !m_operation->IsDone()) m_operation->Fail(Canceled, "Canceled");
    m_operation.reset();
}

Engine::Routine DiscordAuth::Link(AsyncOperation<std::string> p_linking) {
    std::optional<std::string> accessToken;
    co_await Listen(accessToken);
    if (!accessToken) co_return p_linking.Fail(OAuthFailed, "OAuth failed");

    const auto link = Call(m_role.dBIO, Api::OAuthConnection::Link, {Api::EProvider::Discord, *accessToken});
    co_await link;
    if (link.HasFailed()) co_return p_linking.Fail(LinkFailed, link.ErrorMessage());

    const auto identity = Call(m_role.dBIO, Api::Discord::WhoAmI, {});
    co_await identity;
    if (identity.HasFailed()) co_return p_linking.Fail(IdentityFailed, identity.ErrorMessage());
    if (identity.Result().DiscordId.empty()) co_return p_linking.Fail(NoDiscordId, "Failed to get discord infos");
    p_linking.Complete(identity.Result().DiscordId);
}

Engine::Routine DiscordAuth::Listen(std::optional<std::string>& p_accessToken) {
    using EType = Api::OAuthEvent::EType;
    Stream events(m_role.dBIO, Api::OAuth::Listen, {Api::EProvider::Discord});
    for (bool hasEnded = false; !hasEnded;) {
        co_await Engine::NextFrame();
        hasEnded = events.End().has_value();
        while (const std::optional<Api::OAuthEvent> event = events.Take()) {
            if (event->Type == EType::Listening) Engine::Desktop::OpenAddress(event->Url);
            if (event->Type != EType::Complete) continue;
            p_accessToken = event->Credentials.AccessToken;
            co_return;
        }
    }
}

AsyncOperation<bool> DiscordAuth::IsDiscordLinked() {
    const AsyncOperation<bool> answer;
    m_questions.Start(AskWhetherLinked(answer));
    return answer;
}

Engine::Routine DiscordAuth::AskWhetherLinked(AsyncOperation<bool> p_answer) {
    const auto identity = Call(m_role.dBIO, Api::Discord::WhoAmI, {}, "Failed to get discord infos");
    co_await identity;
    p_answer.Complete(!identity.HasFailed() && !identity.Result().DiscordId.empty());
}

}
