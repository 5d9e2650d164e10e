/*
 * Serves a few admin pages over HTTP from inside the game server. HttpListener calls Reply on its
 * own thread; simple pages are answered there, while those that read the role's state become jobs
 * in a queue. OnUpdate runs these jobs on the main thread, and their futures carry the answers
 * back to the listener. The mutex guards only that queue. Start sets it all up, and only where
 * there is a server role.
 */
#include "telemetry/admin/HttpServer.h"

#include <deque>
#include <future>
#include <system_error>

#include "core/base/BuildInfos.h"
#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "core/loop/GameRoles.h"
#include "core/math/Numbers.h"
#include "core/types/Json.h"
#include "engine/Object.h"
#include "telemetry/admin/HttpListener.h"
#include "telemetry/admin/Memory.h"

namespace Drovix::Networking {

using namespace Debugging;

namespace {

using Answer = HttpListener::Answer;

/// Nullopt when the header is no range of that body.
std::optional<std::pair<size_t, size_t>> FirstAndLast(std::string_view p_range, size_t p_size) {
    constexpr std::string_view UNIT = "bytes=";
    const size_t dash = p_range.find('-');
    // The prefix holds no dash, so a dash found after it lies at 6 or later and the subtraction
    // below can't wrap. An empty body has no last byte, and p_size - 1 would wrap.
    if (!p_range.starts_with(UNIT) || dash == std::string_view::npos || p_size == 0) return std::nullopt;
    const std::string_view from = p_range.substr(UNIT.size(), dash - UNIT.size()), to = p_range.substr(dash + 1);
    const auto first = ParseNumber<size_t>(from), last = ParseNumber<size_t>(to);
    // Without a first number, the range counts from the end: "bytes=-500" gives 1500 to 1999 of
    // 2000 bytes, and the whole of a body with only 300.
    if (from.empty() && last && *last > 0) return std::pair(p_size - std::min(*last, p_size), p_size - 1);
    if (!first || *first >= p_size || (!to.empty() && (!last || *last < *first))) return std::nullopt;
    // An open or too distant end stops at the last byte: of 2000 bytes, both "bytes=500-" and
    // "bytes=500-9999" give 500 to 1999.
    return std::pair(*first, std::min(last.value_or(p_size), p_size - 1));
}

Answer PartOf(Answer p_whole, std::string_view p_range) {
    const size_t size = p_whole.Body.size();
    if (const auto range = FirstAndLast(p_range, size)) {
        const auto [first, last] = *range;
        p_whole.Status = 206;
        p_whole.Headers += Format("Content-Range: bytes %zu-%zu/%zu\r\n", first, last, size);
        // Both ends are inclusive: 500 to 1999 are 1500 bytes.
        p_whole.Body = p_whole.Body.substr(first, last - first + 1);
        return p_whole;
    }
    return {416, "text/plain", "", Format("Content-Range: bytes */%zu\r\n", size)};
}

std::string MemoryText() {
    const MemoryCounters now = MemoryCounters::Read();
    return Format(R"({"MonoUsedSize":"%s","MonoHeapSize":"%s","TotalAllocatedMemory":"%s","TotalReservedMemory":"%s"})",
                  ShortSize(now.HeapUsed).c_str(), ShortSize(now.HeapHeld).c_str(), ShortSize(now.Resident).c_str(),
                  ShortSize(now.Reserved).c_str());
}

// The future is ready when it is returned, and its result outlives the local promise.
std::future<Answer> AtOnce(Answer p_answer) {
    std::promise<Answer> promise;
    promise.set_value(std::move(p_answer));
    return promise.get_future();
}

}

// Reply runs on the listener's thread, RunJobs on the main thread. They meet only in m_jobs.
class HttpServer::Listener {
public:
    Listener(Contexts& p_role, uint16_t p_port) : m_role(p_role) {
        try {
            m_listener.emplace(p_port, [this](const HttpListener::Request& p_request) { return Reply(p_request); });
            JDebug::Log(Format("Running HTTP server on port %d", Port()));
        } catch (const std::system_error& error) {
            // A port that can't be opened does not stop the game server: m_listener stays empty
            // and Port gives 0.
            JDebug::LogError(Format("No HTTP server on port %d: %s", p_port, error.code().message().c_str()));
        }
    }
    // The members go in reverse order after this: first the listener, which joins its thread, then
    // the queue. So no request can reach a queue that is gone, and waiting jobs are dropped
    // without being run.
    ~Listener() {
        if (m_listener) JDebug::Log("Stop HTTP server");
    }

    uint16_t Port() const { return m_listener ? m_listener->Port() : 0; }

    // Takes at most one job for each call, so that several large requests are spread over as many
    // frames.
    void RunJobs() {
        std::unique_lock lock(m_mutex);
        if (m_jobs.empty()) return;
        auto job = std::move(m_jobs.front());
        m_jobs.pop_front();
        // The job runs without the lock. Otherwise a long snapshot would block the listener's
        // thread as soon as it queued another job, and with it all other callers.
        lock.unlock();
        job();
    }

private:
    std::future<Answer> Reply(const HttpListener::Request& p_request) {
        std::string target = p_request.Target;
        // Control characters and bytes beyond ASCII would garble the log. The replacement also
        // keeps the values for tolower below in its valid range.
        std::ranges::replace_if(
            target, [](char p_letter) { return p_letter < ' ' || p_letter > '~'; }, '?');
        JDebug::Log("Requested: " + target.substr(0, 200));
        // Other methods get an empty route, which matches nothing and ends in the 404.
        std::string route = p_request.Method == "GET" ? target : "";
        for (char& letter : route) letter = static_cast<char>(std::tolower(letter));
        if (route == "/") return AtOnce({200, "text/html", "Welcome"});
        if (route == "/health")
            return AtOnce({200, "text/html",
                           R"({"version":)" + ToJson(std::string(BuildInfos::VERSION)) + R"(,"build":)" +
                               ToJson(BuildInfos::Instance().BuildDisplayName().value_or("")) + "}"});
        // Callers from elsewhere get the same 404 for these routes as for an unknown one.
        if (p_request.IsFromThisMachine) {
            if (route == "/memory") return AtOnce({200, "text/html", MemoryText()});
            if (route == "/ecs")
                return OnMainThread([this] { return Answer{200, "text/html", PoolStatistics(m_role)}; });
            if (route == "/memorysnap") {
                JDebug::Log("Start snapshot task");
                // The range is copied, because the request no longer exists when the job runs.
                return OnMainThread([this, range = p_request.Range] {
                    return range.empty() ? MakeSnapshot() : PartOf(MakeSnapshot(), range);
                });
            }
        }
        return AtOnce({404, "text/plain", "Route " + target + " not found."});
    }

    Answer MakeSnapshot() const {
        JDebug::Log("Action on main thread started");
        std::string archive = MemorySnapshotter::HeapSnapshot(m_role);
        JDebug::Log(Format("Action on main thread finished (%zu bytes)", archive.size()));
        const std::time_t now = std::time(nullptr);
        std::tm local{};
        // With a year of four digits, the text has 98 characters and its end mark. If it outgrew
        // the array, strftime would leave the contents undefined.
        char headers[120];
        std::strftime(headers, sizeof headers,
                      "Content-disposition: attachment; filename=snapshot-%FT%H_%M_%S.zip\r\nAccept-Ranges: bytes\r\n",
                      localtime_r(&now, &local));
        return {200, "application/zip", std::move(archive), headers};
    }

    /// Runs the job in the main thread's next frame.
    std::future<Answer> OnMainThread(std::function<Answer()> p_job) {
        // Held until get_future has returned: the main thread could otherwise take the job out of
        // the queue in between.
        const std::lock_guard lock(m_mutex);
        return m_jobs
            .emplace_back([job = std::move(p_job)] {
                // An exception left in the future would be thrown again by get on the listener's
                // thread, where nothing catches it, and end the process.
                try {
                    return job();
                } catch (const std::exception& error) {
                    return Answer{500, "text/html", std::string("Exception: ") + error.what()};
                }
            })
            .get_future();
    }

    Contexts& m_role;
    std::mutex m_mutex;
    std::deque<std::packaged_task<Answer()>> m_jobs;  // guarded
    std::optional<HttpListener> m_listener;           // last: its thread uses the others
};

HttpServer::HttpServer(Contexts& p_role, uint16_t p_port) : m_listener(std::make_unique<Listener>(p_role, p_port)) {}
// Defined here because unique_ptr needs the complete Listener to delete it.
HttpServer::~HttpServer() = default;
uint16_t HttpServer::Port() const { return m_listener->Port(); }
void HttpServer::OnUpdate() { m_listener->RunJobs(); }

/// The server's role has this as a state. Its object runs the jobs in each frame.
struct HttpServerObject {
    const Engine::Ref<Engine::Object> Object = Engine::Object::Create("[HTTP Server]");
    ~HttpServerObject() {
        if (Object) Object->Destroy();
    }
};

void HttpServer::Start(const GameRoles& p_roles) {
    Contexts* server = p_roles.Find(ETarget::Server);
    if (!server) return;
    const char* text = std::getenv("DROVIX_ADMIN_PORT");
    // Only a missing variable leads to the default port. Text that is no port, such as 70000,
    // stops the start with an error.
    const std::optional<uint16_t> port = text ? ParseNumber<uint16_t>(text) : PORT;
    if (!port) throw CommandLineError(std::string("DROVIX_ADMIN_PORT: there is no port ") + text);
    Engine::Object& object = *server->State<HttpServerObject>().Object;
    object.KeepAcrossScenes();
    object.Add<HttpServer>(*server, *port);
}

}
