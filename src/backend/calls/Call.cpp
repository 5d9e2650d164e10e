#include "backend/calls/Call.h"

#include <future>

#include "backend/calls/Messages.h"
#include "core/base/Guid.h"
#include "core/life/Deadline.h"

namespace Drovix::DB {

namespace {

/// A request in the form in which it is sent. It can be sent again.
struct Letter {
    const Backend::Call& Call;
    std::weak_ptr<Connection> Channel;
    std::function<std::string()> Token{};
    std::string Request{};
    std::chrono::seconds Deadline{0};
    std::string Key{};        ///< only for calls that change an amount
    std::string Fault{};      ///< the reason why it cannot be sent at all
    std::string SentToken{};  ///< the token with which it was sent last

    std::shared_ptr<PendingCall> Send() {
        if (!Fault.empty()) return Refused({EStatus::InvalidArgument, Fault});
        const std::shared_ptr<Connection> channel = Channel.lock();
        if (!channel) return Refused({EStatus::Unavailable, "there is no channel to the backend"});
        SentToken = Token();
        return channel->Start(Call, Request, SentToken, Deadline, Key);
    }
    bool HasNewToken() const { return !Channel.expired() && Token() != SentToken; }
};

Letter Write(const CallOptions& p_options, const Backend::Call& p_call, const TypeInfo& p_requestType,
             const void* p_request, const TypeInfo& p_replyType) {
    CheckMessages(p_call, p_requestType, p_replyType);
    Letter letter{.Call = p_call, .Channel = p_options.Channel, .Token = p_options.Token};
    try {
        letter.Request = EncodeRequest(p_call, p_requestType, p_request);
    } catch (const std::invalid_argument& error) {
        letter.Fault = error.what();
    }
    return letter;
}

void Complain(const Letter& p_letter, const Detail::Outcome& p_outcome, const Status& p_status) {
    if (p_status.Code == EStatus::OK || p_status.Code == EStatus::Cancelled || p_outcome.Failure.empty()) return;
    const std::shared_ptr<Connection> channel = p_letter.Channel.lock();
    if (!channel || channel->IsNews(p_outcome.Failure + std::string(NameOf(p_status.Code))))
        JDebug::LogError(p_outcome.Failure + ": " + p_status.ToText(), nullptr, p_outcome.Caller);
}

/// Waits until the role has signed in again. It does so by itself (auth/Tokens.cpp), but it may be refused.
Engine::Routine AwaitNewToken(const Letter& p_letter) {
    constexpr double PATIENCE_SECONDS = 10;
    const Deadline deadline(PATIENCE_SECONDS);
    co_await Engine::Until(
        [&] { return p_letter.HasNewToken() || p_letter.Channel.expired() || deadline.HasPassed(); });
}

/// When a token has run out, because the machine slept, the call is sent again with the next one. So no caller notices.
///
/// When the backend goes down during a call, or its answer gets lost, only the backend knows whether it has carried the
/// call out. So the call is repeated until there is an answer. If a repetition is refused, for example because the
/// token has expired, that says nothing about the first call.
Engine::Routine AwaitEnd(Letter p_letter, Detail::Outcome p_outcome) {
    std::shared_ptr<PendingCall> pending = p_letter.Send();
    Status status;
    bool wasRefused = false;
    for (bool isInDoubt = false;; pending = p_letter.Send()) {
        co_await Engine::Until([&] { return pending->End().has_value(); });
        status = *pending->End();
        if (status.Code == EStatus::DeadlineExceeded && !p_letter.Key.empty()) status.Code = EStatus::Unavailable;
        const bool hasOldToken = status.Code == EStatus::Unauthenticated && pending->WasSent() &&
                                 p_letter.Call.Secret == Backend::ESecret::Bearer;
        if (hasOldToken && !std::exchange(wasRefused, true)) {
            co_await AwaitNewToken(p_letter);
            if (p_letter.HasNewToken()) continue;
        }
        isInDoubt |= status.Code == EStatus::Unavailable && pending->WasSent() && !p_letter.Key.empty();
        if (!isInDoubt || !WasNotCarriedOut(status.Code)) break;
        Complain(p_letter, p_outcome, status);
        co_await Engine::Seconds(RETRY_SECONDS);
        if (p_letter.Channel.expired()) break;
    }
    if (status.Code == EStatus::OK) {
        const std::optional<std::string> bytes = pending->Take();
        // The cards of somebody who has played for a year take hundreds of kilobytes, and a match brings many such
        // players home at once. To read all that here would hold up the ticks of the village.
        const bool isLarge = bytes && bytes->size() > 64 * 1024;
        std::future<bool> isRead = std::async(isLarge ? std::launch::async : std::launch::deferred, [&] {
            return bytes && DecodeReply(p_letter.Call, *bytes, p_outcome.ReplyType, p_outcome.Reply.get());
        });
        if (isLarge)
            co_await Engine::Until(
                [&] { return isRead.wait_for(std::chrono::seconds(0)) == std::future_status::ready; });
        if (!isRead.get()) status = {EStatus::Internal, "the reply cannot be read"};
    }
    Complain(p_letter, p_outcome, status);
    p_outcome.End(status);
}

}

std::shared_ptr<PendingCall> Detail::Listen(const CallOptions& p_options, const Backend::Call& p_call,
                                            const TypeInfo& p_requestType, const void* p_request,
                                            const TypeInfo& p_itemType) {
    return Write(p_options, p_call, p_requestType, p_request, p_itemType).Send();
}

void Detail::Ask(const CallOptions& p_options, const Backend::Call& p_call, std::chrono::seconds p_deadline,
                 const TypeInfo& p_requestType, const void* p_request, Outcome p_outcome) {
    Letter letter = Write(p_options, p_call, p_requestType, p_request, p_outcome.ReplyType);
    letter.Deadline = p_deadline;
    if (p_deadline == Api::NO_DEADLINE) {
        letter.Key = p_options.Key.empty() ? Guid::New().ToText() : p_options.Key;
        // A phone may change its network before the answer comes. The connection itself notices that after six minutes.
        letter.Deadline = std::chrono::seconds(10);
    }
    Engine::LetRun(AwaitEnd(std::move(letter), std::move(p_outcome)));
}

bool Detail::TakeItem(PendingCall& p_pending, const Backend::Call& p_call, const TypeInfo& p_type, void* p_item) {
    while (const std::optional<std::string> bytes = p_pending.Take()) {
        if (DecodeReply(p_call, *bytes, p_type, p_item)) return true;
        JDebug::LogError("A message of " + std::string(p_call.Service) + " cannot be read");
    }
    return false;
}

std::shared_ptr<Connection> Detail::ChannelOf(DBIOContext& p_dbio, EBackendEnpointType p_type) {
    const DBIOEntity* entity = p_dbio.Find<Indices::GrpcChannel>(p_type);
    return entity ? entity->Get<GrpcChannel>().Channel : nullptr;
}

std::function<std::string()> Detail::TokenOf(DBIOContext& p_dbio) {
    return [&p_dbio] { return p_dbio.UniqueOrDefault<AuthToken>().Token.value_or(""); };
}

bool WasNotCarriedOut(EStatus p_status) {
    using enum EStatus;
    return p_status == Unavailable || p_status == Unauthenticated || p_status == ResourceExhausted ||
           p_status == Aborted;
}

}
