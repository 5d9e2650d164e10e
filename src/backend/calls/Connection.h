// A channel to one backend, and the calls on it as bytes. Features use Call.h.
#pragma once
#include <chrono>
#include <map>
#include <memory>
#include <optional>
#include <string>

#include "data/backend/Channels.h"

namespace Drovix::DB {

/// How a call ended, by the numbers of gRPC.
enum class EStatus : int32_t {
    OK,
    Cancelled,
    Unknown,
    InvalidArgument,
    DeadlineExceeded,
    NotFound,
    AlreadyExists,
    PermissionDenied,
    ResourceExhausted,
    FailedPrecondition,
    Aborted,
    OutOfRange,
    Unimplemented,
    Internal,
    Unavailable,
    DataLoss,
    Unauthenticated
};
VALUES(EStatus, OK, Cancelled, Unknown, InvalidArgument, DeadlineExceeded, NotFound, AlreadyExists, PermissionDenied,
       ResourceExhausted, FailedPrecondition, Aborted, OutOfRange, Unimplemented, Internal, Unavailable, DataLoss,
       Unauthenticated)

struct Status {
    EStatus Code = EStatus::OK;
    std::string Detail;

    /// A text such as "NotFound: no such user".
    std::string ToText() const { return std::string(NameOf(Code)) + ": " + Detail; }
};

/// A call that was sent: running, answered or failed. It may outlive its connection.
class PendingCall {
public:
    virtual ~PendingCall() = default;

    /// True when the call has left this process. Then the backend may have carried it out, even if it ends with an
    /// error.
    virtual bool WasSent() const = 0;
    /// True when the backend has begun to answer.
    virtual bool IsAccepted() const = 0;
    /// Takes the oldest message that is still there.
    virtual std::optional<std::string> Take() = 0;
    /// None while the call runs. No message arrives after the end.
    virtual std::optional<Status> End() const = 0;
    virtual void Cancel() = 0;
};

/// A call that has failed before it was sent.
std::shared_ptr<PendingCall> Refused(Status p_why);

/// Connects at the first call, and again whenever that is necessary. Main thread only. It has one thread of its own,
/// and only Shutdown waits for that thread.
class Connection {
public:
    explicit Connection(BackendEndpoint p_endpoint);
    ~Connection();

    const BackendEndpoint& Endpoint() const { return m_endpoint; }

    /// A deadline of 0 means none. The backend treats calls with the same key as one call, and carries it out only
    /// once.
    std::shared_ptr<PendingCall> Start(const Backend::Call& p_call, const std::string& p_request,
                                       std::string_view p_token, std::chrono::seconds p_deadline,
                                       const std::string& p_key = {});
    /// Cancels all running calls, and every later call.
    void Shutdown();

    /// True when the backend has refused that token, for example because it has run out while this machine slept.
    bool HasRefused(std::string_view p_token) const;

    /// False when the same complaint was logged a moment ago: while the backend is down, the log must stay readable.
    bool IsNews(const std::string& p_complaint);

private:
    struct Transport;

    const BackendEndpoint m_endpoint;
    std::unique_ptr<Transport> m_transport;
    std::map<std::string, double> m_saidAt;
};

}
