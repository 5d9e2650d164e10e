#include "backend/calls/Call.h"

#include "backend/calls/Messages.h"

namespace Drovix::DB {

namespace {

Engine::Routine AwaitEnd(std::shared_ptr<PendingCall> p_pending, const Backend::Call& p_call,
                         std::weak_ptr<Connection> p_channel, Detail::Outcome p_outcome) {
    co_await Engine::Until([&] { return p_pending->End().has_value(); });
    Status status = *p_pending->End();
    if (status.Code == EStatus::OK) {
        const std::optional<std::string> bytes = p_pending->Take();
        if (!bytes || !DecodeReply(p_call, *bytes, p_outcome.ReplyType, p_outcome.Reply.get()))
            status = {EStatus::Internal, "the reply cannot be read"};
    }
    if (status.Code != EStatus::OK && status.Code != EStatus::Cancelled && !p_outcome.Failure.empty()) {
        const std::shared_ptr<Connection> channel = p_channel.lock();
        if (!channel || channel->IsNews(p_outcome.Failure + std::string(NameOf(status.Code))))
            JDebug::LogError(p_outcome.Failure + ": " + status.ToText(), nullptr, p_outcome.Caller);
    }
    p_outcome.End(status);
}

}

std::shared_ptr<PendingCall> Detail::Send(const CallOptions& p_options, const Backend::Call& p_call,
                                          std::chrono::seconds p_deadline, const TypeInfo& p_requestType,
                                          const void* p_request, const TypeInfo& p_replyType) {
    CheckMessages(p_call, p_requestType, p_replyType);
    if (!p_options.Channel) return Refused({EStatus::Unavailable, "there is no channel to the backend"});
    try {
        return p_options.Channel->Start(p_call, EncodeRequest(p_call, p_requestType, p_request), p_options.Token,
                                        p_deadline);
    } catch (const std::invalid_argument& error) {
        return Refused({EStatus::InvalidArgument, error.what()});
    }
}

void Detail::Await(std::shared_ptr<PendingCall> p_pending, const Backend::Call& p_call,
                   std::weak_ptr<Connection> p_channel, Outcome p_outcome) {
    Engine::StartRoutine(AwaitEnd(std::move(p_pending), p_call, std::move(p_channel), std::move(p_outcome)));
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

std::string Detail::TokenOf(DBIOContext& p_dbio) {
    return p_dbio.HasUnique<AuthToken>() ? p_dbio.Unique<AuthToken>().Token.value_or("") : "";
}

bool WasNotCarriedOut(EStatus p_status) {
    using enum EStatus;
    return p_status == Unavailable || p_status == Unauthenticated || p_status == ResourceExhausted ||
           p_status == Aborted;
}

}
