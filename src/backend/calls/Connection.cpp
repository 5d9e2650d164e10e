#include "backend/calls/Connection.h"

#include <grpcpp/create_channel.h>
#include <grpcpp/generic/generic_stub.h>
#include <grpcpp/security/credentials.h>
#include <sys/socket.h>

#include <atomic>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

#include "backend/calls/BadCertificate.h"
#include "engine/Loop.h"
#include "net/transport/Sockets.h"

namespace Drovix::DB {

namespace {

/// A call with one request and any number of replies. Both kinds of calls look like this on the wire. Only one step of
/// it runs at a time, so the call itself is the tag of that step.
class RunningCall final : public PendingCall {
public:
    explicit RunningCall(Status p_refusal) : m_end(std::move(p_refusal)) {}
    RunningCall(const std::string& p_request, const std::string& p_authorization, const std::string& p_key,
                std::chrono::seconds p_deadline)
        : m_wire(std::make_unique<Wire>()) {
        const grpc::Slice bytes(p_request);
        m_wire->Request = grpc::ByteBuffer(&bytes, 1);
        if (!p_authorization.empty()) m_wire->Context.AddMetadata(Backend::AUTHORIZATION, p_authorization);
        if (!p_key.empty()) m_wire->Context.AddMetadata("idempotency-key", p_key);
        if (p_deadline.count() > 0) m_wire->Context.set_deadline(std::chrono::system_clock::now() + p_deadline);
    }

    void Start(grpc::GenericStub p_stub, std::string p_path, grpc::CompletionQueue& p_queue) {
        const std::lock_guard lock(m_mutex);
        m_wire->Path = std::move(p_path);
        m_wire->Stream = p_stub.PrepareCall(&m_wire->Context, m_wire->Path, &p_queue);
        m_wire->Stream->StartCall(this);
    }

    /// Call it after a step has ended. False when that was the last step.
    bool Proceed(bool p_hasWorked) {
        const std::lock_guard lock(m_mutex);
        if (m_step == EStep::Finish) {
            m_end = {static_cast<EStatus>(m_wire->Result.error_code()), m_wire->Result.error_message()};
            if (m_end->Detail.find("certificate verify failed") != std::string::npos) m_end->Detail = BAD_CERTIFICATE;
            m_wire.reset();
            return false;
        }
        // A backend may answer before it has read the request. Then the status says more than the failed write.
        if (!p_hasWorked && m_step != EStep::Write) {
            m_step = EStep::Finish;
            m_wire->Stream->Finish(&m_wire->Result, this);
        } else if (m_step == EStep::Start) {
            m_wasSent = true;
            m_step = EStep::Write;
            m_wire->Stream->WriteLast(m_wire->Request, {}, this);
        } else if (m_step == EStep::Write) {
            m_step = EStep::ReadHeaders;
            m_wire->Stream->ReadInitialMetadata(this);
        } else {
            if (m_step == EStep::Read) m_messages.push_back(BytesOf(m_wire->Reply));
            m_step = EStep::Read;
            m_wire->Stream->Read(&m_wire->Reply, this);
        }
        return true;
    }

    bool WasSent() const override {
        const std::lock_guard lock(m_mutex);
        return m_wasSent;
    }
    bool IsAccepted() const override {
        const std::lock_guard lock(m_mutex);
        return m_step >= EStep::Read;
    }
    std::optional<std::string> Take() override {
        const std::lock_guard lock(m_mutex);
        if (m_messages.empty()) return std::nullopt;
        std::string oldest = std::move(m_messages.front());
        m_messages.pop_front();
        return oldest;
    }
    std::optional<Status> End() const override {
        const std::lock_guard lock(m_mutex);
        return m_end;
    }
    void Cancel() override {
        const std::lock_guard lock(m_mutex);
        if (m_wire) m_wire->Context.TryCancel();
    }

private:
    enum class EStep : uint8_t { Start, Write, ReadHeaders, Read, Finish };

    /// These are destroyed at the end of the call, so that nothing of gRPC lives longer than the connection.
    struct Wire {
        std::string Path;
        grpc::ClientContext Context;
        std::unique_ptr<grpc::GenericClientAsyncReaderWriter> Stream;
        grpc::ByteBuffer Request, Reply;
        grpc::Status Result;
    };

    static std::string BytesOf(const grpc::ByteBuffer& p_buffer) {
        grpc::Slice whole;
        if (!p_buffer.DumpToSingleSlice(&whole).ok()) return {};
        return {whole.begin(), whole.end()};
    }

    mutable std::mutex m_mutex;
    std::unique_ptr<Wire> m_wire;
    EStep m_step = EStep::Start;
    bool m_wasSent = false;
    std::deque<std::string> m_messages;
    std::optional<Status> m_end;
};

/// The address from which this machine calls others at present; 0 without a network. Nothing is sent.
uint32_t OwnAddress() {
    constexpr uint32_t FAR_AWAY = 0xC0000201;  // 192.0.2.1, which no machine has
    const Networking::Endpoint other = Networking::MakeEndpoint(FAR_AWAY, 9);
    const Networking::Socket socket(::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0));
    const bool hasWay = connect(socket.Handle(), reinterpret_cast<const sockaddr*>(&other), sizeof other) == 0;
    return hasWay ? Networking::AddressOf(socket.LocalEndpoint()) : 0;
}

std::shared_ptr<grpc::Channel> CreateChannel(const BackendEndpoint& p_endpoint) {
    std::string host(View(p_endpoint.Address));
    if (host.find(':') != std::string::npos && !host.starts_with('[')) host = "[" + host + "]";

    grpc::ChannelArguments arguments;
    // Pings find a stream whose other end has vanished. Servers refuse pings with less than five minutes between them.
    arguments.SetInt(GRPC_ARG_KEEPALIVE_TIME_MS, 6 * 60'000);
    // This is also the time after which the system gives up a connection whose data nobody confirms, such as that of a
    // phone in another network. Its streams then open again.
    arguments.SetInt(GRPC_ARG_KEEPALIVE_TIMEOUT_MS, 5'000);
    arguments.SetInt(GRPC_ARG_USE_LOCAL_SUBCHANNEL_POOL, 1);
    // A channel without encryption is allowed only because it stays on this machine, so it must not use a proxy.
    arguments.SetInt(GRPC_ARG_ENABLE_HTTP_PROXY, p_endpoint.SSL);
    arguments.SetMaxReceiveMessageSize(64 << 20);
    const auto credentials = p_endpoint.SSL ? grpc::SslCredentials({}) : grpc::InsecureChannelCredentials();
    return grpc::CreateCustomChannel("dns:///" + host + ":" + std::to_string(p_endpoint.Port), credentials, arguments);
}

}

std::shared_ptr<PendingCall> Refused(Status p_why) { return std::make_shared<RunningCall>(std::move(p_why)); }

struct Connection::Transport {
    explicit Transport(const BackendEndpoint& p_endpoint) : Endpoint(p_endpoint) {}
    ~Transport() {
        std::unique_lock lock(Mutex);
        for (const auto& [tag, entry] : Running) entry.Call->Cancel();
        HasEnded.wait(lock, [this] { return Running.empty(); });
        lock.unlock();
        Queue.Shutdown();
        Thread.join();
    }

    /// Calls share a channel until one of them gets no answer, or until this machine has another network. gRPC would
    /// keep a dead channel for minutes: some networks, such as those of trains, confirm data that they can't deliver
    /// any more, and an unknown name is looked up again only after a long pause.
    grpc::GenericStub NewStub() {
        const uint32_t address = OwnAddress();
        const bool hasMoved = address != 0 && std::exchange(Address, address) != address;
        if (NeedsChannel.exchange(false) || hasMoved) Channel = CreateChannel(Endpoint);
        return grpc::GenericStub(Channel);
    }

    void Run() {
        void* tag = nullptr;
        for (bool hasWorked = false; Queue.Next(&tag, &hasWorked);) {
            const std::shared_ptr<RunningCall> call = Find(tag);
            if (call->Proceed(hasWorked)) continue;
            const EStatus end = call->End()->Code;
            if (end == EStatus::Unavailable || end == EStatus::DeadlineExceeded) NeedsChannel = true;
            const std::lock_guard lock(Mutex);
            auto ended = Running.extract(tag);
            if (end == EStatus::Unauthenticated && !ended.mapped().Token.empty())
                RefusedToken = std::move(ended.mapped().Token);
            HasEnded.notify_all();
        }
    }
    std::shared_ptr<RunningCall> Find(void* p_tag) {
        const std::lock_guard lock(Mutex);
        return Running.at(p_tag).Call;
    }

    struct Entry {
        std::shared_ptr<RunningCall> Call;
        std::string Token;  ///< the token that was sent with the call
    };

    const BackendEndpoint Endpoint;
    std::shared_ptr<grpc::Channel> Channel;
    std::atomic<bool> NeedsChannel = true;
    uint32_t Address = 0;  ///< of this machine, when a call last began
    grpc::CompletionQueue Queue;
    std::mutex Mutex;
    std::condition_variable HasEnded;
    std::map<void*, Entry> Running;
    std::string RefusedToken;
    std::thread Thread{[this] { Run(); }};
};

Connection::Connection(BackendEndpoint p_endpoint)
    : m_endpoint(std::move(p_endpoint)), m_transport(std::make_unique<Transport>(m_endpoint)) {}

Connection::~Connection() = default;

std::shared_ptr<PendingCall> Connection::Start(const Backend::Call& p_call, const std::string& p_request,
                                               std::string_view p_token, std::chrono::seconds p_deadline,
                                               const std::string& p_key) {
    if (!m_transport) return Refused({EStatus::Cancelled, "the channel was shut down"});
    // gRPC ends the process when a header has a letter that is not printable.
    if (std::ranges::any_of(p_token, [](char p_letter) { return p_letter < ' ' || p_letter > '~'; }))
        return Refused({EStatus::Unauthenticated, "the token has characters that no token has"});
    std::string authorization;
    try {
        authorization = Backend::Authorize(p_call, {View(m_endpoint.Address), m_endpoint.SSL}, p_token);
    } catch (const Backend::UnsafeChannel& error) {
        return Refused({EStatus::FailedPrecondition, error.what()});
    }
    const auto call = std::make_shared<RunningCall>(p_request, authorization, p_key, p_deadline);
    const grpc::GenericStub stub = m_transport->NewStub();
    {
        const std::lock_guard lock(m_transport->Mutex);
        m_transport->Running[call.get()] = {call, authorization.empty() ? "" : std::string(p_token)};
    }
    call->Start(stub, "/" + std::string(p_call.Service) + "/" + std::string(p_call.Method), m_transport->Queue);
    return call;
}

void Connection::Shutdown() { m_transport.reset(); }

bool Connection::HasRefused(std::string_view p_token) const {
    if (!m_transport || p_token.empty()) return false;
    const std::lock_guard lock(m_transport->Mutex);
    return m_transport->RefusedToken == p_token;
}

static constexpr double QUIET_SECONDS = 15;

bool Connection::IsNews(const std::string& p_complaint) {
    const double now = Engine::GameTime();
    std::erase_if(m_saidAt, [now](const auto& p_said) { return now - p_said.second >= QUIET_SECONDS; });
    return m_saidAt.emplace(p_complaint, now).second;
}

}
