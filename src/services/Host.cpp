// Only this file uses gRPC. It takes every call as bytes, so that a method needs no generated service.
#include "services/Host.h"

#include <arpa/inet.h>
#include <google/protobuf/stubs/logging.h>
#include <grpc/support/log.h>
#include <grpcpp/generic/async_generic_service.h>
#include <grpcpp/security/server_credentials.h>
#include <grpcpp/security/tls_certificate_provider.h>
#include <grpcpp/server.h>
#include <grpcpp/server_builder.h>
#include <sys/resource.h>
#include <unistd.h>

#include <ctime>
#include <deque>
#include <mutex>
#include <optional>

#include "services/Accounts.h"
#include "services/Agenda.h"
#include "services/FloodGuard.h"
#include "services/Listener.h"
#include "services/Matchmaking.h"
#include "services/Methods.h"
#include "services/Moderation.h"
#include "services/RareLog.h"
#include "services/Users.h"

namespace Drovix::Services {
namespace {

using namespace std::chrono_literals;

/// A call of either kind: it gets one request, sends messages one after the other, and then a status.
class Exchange : public grpc::ServerGenericBidiReactor, public ICaller {
public:
    using Request = std::shared_ptr<const std::string>;
    using OnRequest = std::function<void(std::shared_ptr<Exchange>, Request)>;

    explicit Exchange(std::shared_ptr<OpenCalls> p_ofPlace) : m_ofPlace(std::move(p_ofPlace)) { ++m_ofPlace->Count; }
    ~Exchange() override {
        --m_ofPlace->Count;
        m_ofPlace->UnreadBytes -= m_waitingBytes;
        if (m_hasTurn) m_ofPlace->EndTurn();
    }

    static std::shared_ptr<Exchange> Start(std::shared_ptr<OpenCalls> p_ofPlace, OnRequest p_onRequest) {
        const auto exchange = std::make_shared<Exchange>(std::move(p_ofPlace));
        exchange->m_self = exchange;
        exchange->m_onRequest = std::move(p_onRequest);
        exchange->m_ofPlace->AwaitTurn([waiting = std::weak_ptr(exchange)] {
            const std::shared_ptr<Exchange> next = waiting.lock();
            return next && next->Receive();
        });
        return exchange;
    }

    void Open() override {
        const std::lock_guard lock(m_mutex);
        if (m_status) return;
        m_isBusy = true;
        StartSendInitialMetadata();
    }

    void Send(const std::string& p_message) override {
        const std::lock_guard lock(m_mutex);
        if (m_status) return;
        if (m_waitingBytes > MOST_WAITING_BYTES) {
            Abort({grpc::StatusCode::RESOURCE_EXHAUSTED, "The stream is read too slowly"});
        } else {
            Wait(p_message.size());
            m_waiting.push_back(p_message);
        }
        Continue();
    }

    void End(EStatus p_status, const std::string& p_text) override {
        const std::lock_guard lock(m_mutex);
        if (!m_status) m_status = grpc::Status(static_cast<grpc::StatusCode>(p_status), p_text);
        Continue();
    }

    bool IsOver() {
        const std::lock_guard lock(m_mutex);
        return m_status.has_value();
    }

    /// Ends the call when its request is late. True while it may still come.
    bool AwaitsRequest(std::chrono::milliseconds p_longest) {
        // A request usually comes at once. While it doesn't, it must not hold up the others of its place.
        constexpr std::chrono::seconds LONGEST_IF_OTHERS_WAIT = 3s;
        const auto now = std::chrono::steady_clock::now();
        const std::lock_guard lock(m_mutex);
        if (m_hasRequest || m_status) return false;
        const bool holdsUpOthers = now - m_turnBegan >= LONGEST_IF_OTHERS_WAIT && m_ofPlace->DoOthersWait();
        if (now < m_began + p_longest && !holdsUpOthers) return true;
        Abort({grpc::StatusCode::DEADLINE_EXCEEDED, "The request never came"});
        Continue();
        return false;
    }

    /// True when the caller's place doesn't read its replies. One more reply could fill the memory.
    bool IsPlaceFull() const { return m_ofPlace->UnreadBytes > OpenCalls::MOST_BYTES; }

private:
    static constexpr size_t MOST_WAITING_BYTES = 64 << 20;
    /// Hundreds of requests of this size may wait until they are served. As long as a larger one waits, its place has
    /// one turn less.
    static constexpr size_t SMALL_REQUEST = 4 << 10;

    bool Receive() {
        const std::lock_guard lock(m_mutex);
        if (m_status) return false;
        m_hasTurn = true;
        m_turnBegan = std::chrono::steady_clock::now();
        StartRead(&m_request);
        return true;
    }

    void OnReadDone(bool p_isOk) override {
        std::vector<grpc::Slice> slices;
        std::string request;
        const bool isWhole = p_isOk && m_request.Dump(&slices).ok();
        for (const grpc::Slice& slice : slices) request.append(slice.begin(), slice.end());
        m_request.Clear();
        slices.clear();
        if (request.size() <= SMALL_REQUEST && std::exchange(m_hasTurn, false)) m_ofPlace->EndTurn();
        if (!isWhole) return End(EStatus::InvalidArgument, "The request is missing");
        {
            const std::lock_guard lock(m_mutex);
            m_hasRequest = true;
        }
        m_onRequest(m_self, std::make_shared<const std::string>(std::move(request)));
    }

    void OnSendInitialMetadataDone(bool p_isOk) override { OnWriteDone(p_isOk); }

    void OnWriteDone(bool p_isOk) override {
        const std::lock_guard lock(m_mutex);
        m_isBusy = false;
        StopWaiting(std::exchange(m_writtenBytes, 0));
        if (!p_isOk) Abort(grpc::Status::CANCELLED);
        Continue();
    }

    void OnCancel() override {
        const std::lock_guard lock(m_mutex);
        Abort(grpc::Status::CANCELLED);
        Continue();
    }

    void OnDone() override { const std::shared_ptr<Exchange> last = std::move(m_self); }

    void Wait(size_t p_bytes) {
        m_waitingBytes += p_bytes;
        m_ofPlace->UnreadBytes += p_bytes;
    }
    void StopWaiting(size_t p_bytes) {
        m_waitingBytes -= p_bytes;
        m_ofPlace->UnreadBytes -= p_bytes;
    }

    void Abort(const grpc::Status& p_status) {
        StopWaiting(m_waitingBytes - m_writtenBytes);
        m_waiting.clear();
        m_status = p_status;
    }

    /// gRPC takes one message at a time, and the status last.
    void Continue() {
        if (m_isBusy || m_isFinished) return;
        if (!m_waiting.empty()) {
            const grpc::Slice slice(m_waiting.front());
            m_writtenBytes = slice.size();
            m_waiting.pop_front();
            m_written = grpc::ByteBuffer(&slice, 1);
            m_isBusy = true;
            StartWrite(&m_written);
        } else if (m_status) {
            m_isFinished = true;
            Finish(*m_status);
        }
    }

    const std::shared_ptr<OpenCalls> m_ofPlace;
    const std::chrono::steady_clock::time_point m_began = std::chrono::steady_clock::now();
    std::chrono::steady_clock::time_point m_turnBegan = std::chrono::steady_clock::time_point::max();  ///< not yet
    std::shared_ptr<Exchange> m_self;  ///< until gRPC is done with it
    OnRequest m_onRequest;
    grpc::ByteBuffer m_request, m_written;
    std::mutex m_mutex;
    std::deque<std::string> m_waiting;
    size_t m_waitingBytes = 0, m_writtenBytes = 0;  ///< of all messages that aren't sent yet; of the one that gRPC has
    std::optional<grpc::Status> m_status;
    bool m_hasTurn = false;  ///< of its place, to send the request
    bool m_hasRequest = false;
    bool m_isBusy = false;
    bool m_isFinished = false;
};

/// The processor's time that this thread has used. Real time would also count how busy the machine is.
std::chrono::nanoseconds TimeOfThread() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec);
}

/// All other calls wait for a slow one, and their callers may give up. So the log must name it.
void WarnIfSlow(std::string_view p_call, std::chrono::steady_clock::time_point p_start) {
    constexpr auto USUAL = 1s;
    const auto time = std::chrono::steady_clock::now() - p_start;
    if (time < USUAL) return;
    const std::string call(p_call), seconds = std::to_string(std::chrono::round<std::chrono::seconds>(time).count());
    LogRarely(Engine::ELogLevel::Warning, "slow " + call,
              call + " took " + seconds + " s. Is the disk or the machine busy?");
}

/// Ends a call without reading it.
class Refused : public grpc::ServerGenericBidiReactor {
public:
    Refused() { Finish({grpc::StatusCode::RESOURCE_EXHAUSTED, "Too many calls from your address"}); }
    void OnDone() override { delete this; }
};

size_t MostFiles() {
    rlimit files{};
    return getrlimit(RLIMIT_NOFILE, &files) == 0 ? files.rlim_cur : 1024;
}

bool IsLoopback(const std::string& p_address) {
    const std::string host = p_address.substr(0, p_address.rfind(':'));
    in_addr number;
    if (inet_pton(AF_INET, host.c_str(), &number) == 1) return ntohl(number.s_addr) >> 24 == 127;
    return host == "localhost" || host == "[::1]";
}

std::shared_ptr<grpc::ServerCredentials> CredentialsFor(const HostOptions& p_options, const std::string& p_address) {
    if (p_options.Certificate.empty()) {
        if (IsLoopback(p_address)) return grpc::InsecureServerCredentials();
        throw std::runtime_error("Passwords would travel to " + p_address + " readably: give a certificate and a key");
    }
    constexpr unsigned SECONDS_BETWEEN_LOOKS = 1;
    grpc::experimental::TlsServerCredentialsOptions tls(
        std::make_shared<grpc::experimental::FileWatcherCertificateProvider>(
            p_options.Certificate, p_options.Certificate, SECONDS_BETWEEN_LOOKS));
    tls.watch_identity_key_cert_pairs();
    return grpc::experimental::TlsServerCredentials(tls);
}

}

class Host::Parts : public grpc::CallbackGenericService {
public:
    Parts(Store& p_store, HostOptions p_options) : m_store(p_store), m_options(std::move(p_options)) {
        {
            Call call(m_store);
            UpdateBotAccounts(call);
            call.Commit();
        }
        Listen();
        KeepAdvancing();
        KeepGuarding();
    }

    ~Parts() override {
        m_listener.reset();  // gRPC would leave new connections open for ever, and their callers would wait
        m_server->Shutdown(std::chrono::system_clock::now());
    }

    int Port() const { return m_ports.front(); }

    void Advance() {
        const auto startedAt = std::chrono::steady_clock::now();
        try {
            Call call(m_store);
            ForgetExpiredTokens(call);
            AnnounceChanges(call);
            AdvanceMatchmaking(call);
            call.Commit();
        } catch (const std::exception& error) {
            const std::string text = std::string("Upkeep failed: ") + error.what();
            LogRarely(Engine::ELogLevel::Error, text, text);
        }
        WarnIfSlow("Upkeep", startedAt);
    }

private:
    static constexpr size_t LONGEST_SIGN_IN = 4096;
    static constexpr size_t MOST_MEMORY = 1 << 30;  ///< for all that is sent and received

    void Listen() {
        grpc::ServerBuilder builder;
        // Pings find a server whose machine has vanished: it must not count as one that still waits for a session.
        builder.AddChannelArgument(GRPC_ARG_KEEPALIVE_TIME_MS, 60'000);
        // Ends connections on which nothing happens. A client that calls again connects again.
        builder.AddChannelArgument(GRPC_ARG_MAX_CONNECTION_IDLE_MS, 5 * 60'000);
        builder.AddChannelArgument(GRPC_ARG_SERVER_HANDSHAKE_TIMEOUT_MS, 20'000);
        // gRPC would end a connection after a few pings without a call. But the attacker's next connection costs much
        // more than thousands of pings, and honest callers would wait for seconds.
        builder.AddChannelArgument(GRPC_ARG_HTTP2_MAX_PING_STRIKES, 0);
        // A place may have half as many open calls. Without this limit, gRPC would take any number of calls before we
        // can refuse them.
        builder.AddChannelArgument(GRPC_ARG_MAX_CONCURRENT_STREAMS, 2 * OpenCalls::MOST);
        // Otherwise, gRPC would take more and more of a request before the place has its turn.
        builder.AddChannelArgument(GRPC_ARG_HTTP2_BDP_PROBE, 0);
        // Nobody compresses requests, and a small one could become larger than the memory.
        builder.AddChannelArgument(GRPC_ARG_ENABLE_PER_MESSAGE_DECOMPRESSION, 0);
        // The last resort against many places at once: gRPC then ends calls, which is better than the end of this
        // process.
        builder.SetResourceQuota(grpc::ResourceQuota("services").Resize(MOST_MEMORY));
        builder.RegisterCallbackGenericService(this);
        std::shared_ptr<grpc::ServerCredentials> credentials;
        for (const std::string& address : m_options.Addresses) credentials = CredentialsFor(m_options, address);
        const auto fromListener = grpc::ServerBuilder::experimental_type::ExternalConnectionType::FROM_FD;
        m_acceptor = builder.experimental().AddExternalConnectionAcceptor(fromListener, credentials);
        m_server = builder.BuildAndStart();
        if (!m_server) throw std::runtime_error("gRPC cannot start");
        m_listener.emplace(m_options.Addresses);
        m_ports = m_listener->Ports();
        m_listener->Start([this](int p_listener, int p_socket) {
            if (!m_guard.Admits(p_socket)) return void(close(p_socket));
            grpc::experimental::ExternalConnectionAcceptor::NewConnectionParameters connection;
            connection.listener_fd = p_listener;
            connection.fd = p_socket;
            m_acceptor->HandleNewConnection(&connection);
        });
    }

    void KeepAdvancing() {
        Advance();
        m_calls.Post(250ms, [this] { KeepAdvancing(); });
    }

    void KeepGuarding() {
        m_guard.Look(m_ports);
        m_watch.Post(1s, [this] { KeepGuarding(); });
    }

    grpc::ServerGenericBidiReactor* CreateReactor(grpc::GenericCallbackServerContext* p_context) override {
        const Method* method = FindMethod(std::string_view(p_context->method()).substr(!p_context->method().empty()));
        if (!method) {
            m_guard.Note(p_context->peer(), true);
            return CallbackGenericService::CreateReactor(p_context);  // answers "unimplemented"
        }
        const std::string place = m_options.PlaceOf(p_context->peer());
        std::shared_ptr<OpenCalls> open = m_budget.Spend(place, std::chrono::steady_clock::now());
        m_guard.Note(p_context->peer(), !open);
        if (!open) return new Refused;
        const auto entry = [&all = p_context->client_metadata()](const char* p_name) {
            const auto found = all.find(p_name);
            return found != all.end() ? std::string(found->second.begin(), found->second.end()) : "";
        };
        const Metadata metadata{entry("authorization"), entry("idempotency-key"), place};
        const std::shared_ptr<Exchange> exchange = Exchange::Start(
            std::move(open), [=, this](std::shared_ptr<Exchange> p_exchange, Exchange::Request p_request) {
                Admit(*method, std::move(p_exchange), metadata, std::move(p_request));
            });
        AwaitRequestOf(exchange);
        return exchange.get();
    }

    void AwaitRequestOf(std::weak_ptr<Exchange> p_call) {
        m_calls.Post(std::min<std::chrono::milliseconds>(1s, m_options.LongestRequest), [=, this] {
            const std::shared_ptr<Exchange> call = p_call.lock();
            if (call && call->AwaitsRequest(m_options.LongestRequest)) AwaitRequestOf(call);
        });
    }

    void Admit(const Method& p_method, std::shared_ptr<Exchange> p_exchange, const Metadata& p_metadata,
               Exchange::Request p_request) {
        const auto serve = [=, this, &p_method] {
            if (p_exchange->IsPlaceFull())
                p_exchange->End(EStatus::ResourceExhausted, "Too many replies wait to be read");
            if (p_exchange->IsOver()) return;
            const std::chrono::nanoseconds start = TimeOfThread();
            const auto startedAt = std::chrono::steady_clock::now();
            Serve(m_store, p_method, p_metadata, *p_request, p_exchange);
            // Sign-ins have threads of their own, so their hashes hold up nobody here.
            if (p_method.Access != EAccess::Password) m_budget.Charge(p_metadata.Place, TimeOfThread() - start);
            WarnIfSlow(p_method.Name, startedAt);
        };
        const auto refuse = [p_exchange] { p_exchange->End(EStatus::ResourceExhausted, "Too many sign-ins wait"); };
        Proceed proceed = [=, this, &p_method](std::chrono::milliseconds p_delay, EStatus p_status) {
            // This machine's game servers never wait until the calls of others are served.
            const bool isFirst = p_delay == 0ms && p_metadata.Place.empty();
            m_calls.Post(isFirst ? -1h : p_delay, [=, this, &p_method] {
                if (p_status != EStatus::Ok) return p_exchange->End(p_status, "Refused at the gate");
                if (p_method.Access != EAccess::Password) return serve();
                // Hundreds of these calls may wait, so they must be small.
                if (p_request->size() > LONGEST_SIGN_IN)
                    return p_exchange->End(EStatus::InvalidArgument, "The request is too long");
                m_signIns.Post(GuestOf(m_store, *p_request, p_metadata.Place), serve, refuse);
            });
        };
        m_options.Gate ? m_options.Gate(p_method.Name, std::move(proceed)) : proceed(0ms, EStatus::Ok);
    }

    Store& m_store;
    const HostOptions m_options;
    std::unique_ptr<grpc::experimental::ExternalConnectionAcceptor> m_acceptor;
    std::unique_ptr<grpc::Server> m_server;
    CallBudget m_budget;
    FloodGuard m_guard{Services::PlaceOf, {.AllConnections = MostFiles() * 9 / 10}};
    std::optional<Listener> m_listener;
    std::deque<int> m_ports;
    SignInQueue m_signIns;
    Agenda m_calls{1};  ///< only one thread, so that the calls of a server are carried out in their order
    Agenda m_watch{1};
};

void LimitLogOfLibraries() {
    static const auto write = [](const char* p_file, int p_line, const std::string& p_text) {
        LogRarely(Engine::ELogLevel::Warning, p_file + std::to_string(p_line), "Network: " + p_text);
    };
    gpr_set_log_function([](gpr_log_func_args* p_entry) { write(p_entry->file, p_entry->line, p_entry->message); });
    google::protobuf::SetLogHandler([](google::protobuf::LogLevel, const char* p_file, int p_line,
                                       const std::string& p_text) { write(p_file, p_line, p_text); });
}

Host::Host(Store& p_store, HostOptions p_options) : m_parts(std::make_unique<Parts>(p_store, std::move(p_options))) {}
Host::~Host() = default;
int Host::Port() const { return m_parts->Port(); }
void Host::Advance() { m_parts->Advance(); }

}
