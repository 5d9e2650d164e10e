// The one way to call the backend. Main thread only; nothing blocks.
//
//     const auto user = DB::Call(DBIO(), Api::Users::Get, {userId}, "Failed to get user");
//     co_await user;                       // or ask IsDone() in a later tick
//     if (user.HasFailed()) co_return;     // the log has "Failed to get user: NotFound: ..."
//     Show(user.Result().DisplayName);
#pragma once
#include <functional>

#include "backend/calls/Connection.h"
#include "backend/calls/Method.h"
#include "core/base/AsyncOperation.h"
#include "core/base/JDebug.h"
#include "core/systems/Contexts.h"
#include "core/types/TypeInfo.h"

namespace Drovix::DB {

template <class TService>
class Clients::ServiceClient {
public:
    explicit ServiceClient(std::shared_ptr<Connection> p_channel) : Channel(std::move(p_channel)) {}
    const std::shared_ptr<Connection> Channel;
};

/// The channel of a call, and the token of its caller.
struct CallOptions {
    std::shared_ptr<Connection> Channel;  ///< without one the call fails
    std::function<std::string()> Token;   ///< called before each sending, as long as the channel exists
    /// Calls of this server with the same key count as one, also after a restart. Empty: the call gets a key of its
    /// own.
    std::string Key{};
};

namespace Detail {

std::shared_ptr<PendingCall> Listen(const CallOptions& p_options, const Backend::Call& p_call,
                                    const TypeInfo& p_requestType, const void* p_request, const TypeInfo& p_itemType);

/// The end of a call: the place for its reply, the function to call, and the first words of the log line for a failure.
struct Outcome {
    const TypeInfo& ReplyType;
    std::shared_ptr<void> Reply;
    std::function<void(const Status&)> End;
    std::string Failure;
    JDebug::Caller Caller;
};
void Ask(const CallOptions& p_options, const Backend::Call& p_call, std::chrono::seconds p_deadline,
         const TypeInfo& p_requestType, const void* p_request, Outcome p_outcome);

/// Takes the next message. False when there is none. A message that cannot be read is logged and left out.
bool TakeItem(PendingCall& p_pending, const Backend::Call& p_call, const TypeInfo& p_type, void* p_item);

std::shared_ptr<Connection> ChannelOf(DBIOContext& p_dbio, EBackendEnpointType p_type);
std::function<std::string()> TokenOf(DBIOContext& p_dbio);

}

/// The role's channel for that method, and its token.
template <class TClient, class TRequest, class TReply>
CallOptions GetCallOptions(DBIOContext& p_dbio, const Api::Method<TClient, TRequest, TReply>& p_method) {
    if constexpr (std::is_void_v<TClient>) {
        return {Detail::ChannelOf(p_dbio, p_method.Row.Endpoint), Detail::TokenOf(p_dbio)};
    } else {
        const auto* holder = p_dbio.template TryUnique<TClient>();
        return {holder ? holder->Client->Channel : nullptr, Detail::TokenOf(p_dbio)};
    }
}

/// True when the role has the client of the service, and a token if the method needs one. Always false without a
/// backend.
template <class TClient, class TRequest, class TReply>
bool CanCall(DBIOContext& p_dbio, const Api::Method<TClient, TRequest, TReply>& p_method) {
    return p_dbio.HasUnique<TClient>() &&
           (p_method.Row.Secret != Backend::ESecret::Bearer || p_dbio.HasUnique<AuthToken>());
}

/// Sends a call. It ends in a later frame, even if nobody waits for it. A failure is logged as an error that begins
/// with p_failure, unless that is empty. The same line is not logged again at once.
template <class TClient, class TRequest, class TReply>
AsyncOperation<TReply> Call(const CallOptions& p_options, const Api::Method<TClient, TRequest, TReply>& p_method,
                            const std::type_identity_t<TRequest>& p_request, std::string p_failure = {},
                            JDebug::Caller p_caller = JDebug::Caller::current()) {
    const AsyncOperation<TReply> operation;
    const auto reply = std::make_shared<TReply>();
    const auto end = [operation, reply](const Status& p_status) {
        if (p_status.Code == EStatus::OK) return operation.Complete(std::move(*reply));
        operation.Fail(static_cast<int32_t>(p_status.Code), p_status.ToText());
    };
    Detail::Ask(p_options, p_method.Row, p_method.Deadline, InfoOf<TRequest>(), &p_request,
                {InfoOf<TReply>(), reply, end, std::move(p_failure), p_caller});
    return operation;
}
/// Changes an amount once, however often the call is repeated under that key.
template <class TMethod>
auto CallOnce(DBIOContext& p_dbio, const TMethod& p_method, std::string p_key,
              const typename TMethod::Request& p_request, std::string p_failure = {},
              JDebug::Caller p_caller = JDebug::Caller::current()) {
    CallOptions options = GetCallOptions(p_dbio, p_method);
    options.Key = std::move(p_key);
    return Call(options, p_method, p_request, std::move(p_failure), p_caller);
}
template <class TMethod>
auto Call(DBIOContext& p_dbio, const TMethod& p_method, const typename TMethod::Request& p_request,
          std::string p_failure = {}, JDebug::Caller p_caller = JDebug::Caller::current()) {
    return Call(GetCallOptions(p_dbio, p_method), p_method, p_request, std::move(p_failure), p_caller);
}

/// The status of a call that has ended.
template <class TReply>
EStatus StatusOf(const AsyncOperation<TReply>& p_call) {
    return p_call.HasFailed() ? static_cast<EStatus>(p_call.ErrorCode()) : EStatus::OK;
}

/// The pause before a failed call is repeated, for things without which the game can't go on.
inline constexpr double RETRY_SECONDS = 2;

/// True when the backend was not reached, or refused the call only for the moment. It has done nothing, and a later
/// attempt may succeed.
bool WasNotCarriedOut(EStatus p_status);

/// A call with any number of replies. It is cancelled when this object is destroyed. To keep a stream open for ever,
/// see AWatcher.h.
template <class TItem>
class Stream {
public:
    template <class TClient, class TRequest>
    Stream(DBIOContext& p_dbio, const Api::Method<TClient, TRequest, TItem>& p_method,
           const std::type_identity_t<TRequest>& p_request)
        : m_row(&p_method.Row),
          m_call(Detail::Listen(GetCallOptions(p_dbio, p_method), p_method.Row, InfoOf<TRequest>(), &p_request,
                                InfoOf<TItem>())) {}
    Stream(Stream&&) = default;
    ~Stream() {
        if (m_call) m_call->Cancel();
    }

    bool IsAccepted() const { return m_call->IsAccepted(); }
    std::optional<TItem> Take() {
        TItem item;
        if (!Detail::TakeItem(*m_call, *m_row, InfoOf<TItem>(), &item)) return std::nullopt;
        return item;
    }
    /// Ask for the end before you take the items: those that came before the end are still there.
    std::optional<Status> End() const { return m_call->End(); }

private:
    const Backend::Call* m_row;
    std::shared_ptr<PendingCall> m_call;
};

}
