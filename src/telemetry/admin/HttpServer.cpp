#include "telemetry/admin/HttpServer.h"

#include <httplib.h>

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
#include "telemetry/admin/Memory.h"

namespace Drovix::Networking {

using namespace Debugging;

class HttpServer::Listener {
public:
    Listener(Contexts& p_role, uint16_t p_port) : m_role(p_role) {
        constexpr size_t THREADS = 8;
        m_server.new_task_queue = [] { return new httplib::ThreadPool(THREADS); };
        m_server.set_keep_alive_max_count(1).set_keep_alive_timeout(1).set_read_timeout(2);
        // The library's own options would let a second server share the port.
        m_server.set_socket_options([](int p_socket) {
            const int on = 1;
            setsockopt(p_socket, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
        });
        m_server.set_pre_routing_handler([this](const httplib::Request& p_request, httplib::Response& p_response) {
            Answer(p_request, p_response);
            return httplib::Server::HandlerResponse::Handled;
        });
        const int port = p_port == 0                                ? m_server.bind_to_any_port("0.0.0.0")
                         : m_server.bind_to_port("0.0.0.0", p_port) ? p_port
                                                                    : -1;
        if (port < 0) {
            const std::string reason = std::generic_category().message(errno);
            JDebug::LogError(Format("No HTTP server on port %d: %s", p_port, reason.c_str()));
            return;
        }
        Port = static_cast<uint16_t>(port);
        m_listening = std::async(std::launch::async, [this] { m_server.listen_after_bind(); });
        JDebug::Log(Format("Running HTTP server on port %d", port));
    }

    ~Listener() {
        if (!m_listening.valid()) return;
        // The stop is repeated, because it is lost when the server has not begun to listen yet. Meanwhile this thread
        // must also serve requests that wait for it.
        do {
            m_server.stop();
            const std::lock_guard lock(m_mutex);
            m_jobs.clear();
        } while (m_listening.wait_for(std::chrono::milliseconds(5)) != std::future_status::ready);
        JDebug::Log("Stop HTTP server");
    }

    void RunJobs() {
        std::unique_lock lock(m_mutex);
        if (m_jobs.empty()) return;
        auto job = std::move(m_jobs.front());
        m_jobs.pop_front();
        lock.unlock();
        job();
    }

    uint16_t Port = 0;

private:
    void Answer(const httplib::Request& p_request, httplib::Response& p_response) {
        std::string target = p_request.target;
        std::ranges::replace_if(
            target, [](char p_letter) { return p_letter < ' ' || p_letter > '~'; }, '?');
        JDebug::Log("Requested: " + target.substr(0, 200));
        std::string route = p_request.method == "GET" ? target : "";
        for (char& letter : route) letter = static_cast<char>(std::tolower(letter));
        const bool isLocal = p_request.remote_addr == "127.0.0.1";
        p_response.status = p_request.ranges.empty() ? 200 : 206;
        try {
            if (route == "/")
                p_response.set_content("Welcome", "text/html");
            else if (route == "/health")
                p_response.set_content(R"({"version":)" + ToJson(std::string(BuildInfos::VERSION)) + "}", "text/html");
            else if (route == "/memory" && isLocal)
                p_response.set_content(Memory(), "text/html");
            else if (route == "/ecs" && isLocal)
                p_response.set_content(OnMainThread([this] { return PoolStatistics(m_role); }), "text/html");
            else if (route == "/memorysnap" && isLocal)
                SendSnapshot(p_response);
            else
                Fail(p_response, 404, "Route " + target + " not found.", "text/plain");
        } catch (const std::exception& error) {
            Fail(p_response, 500, std::string("Exception: ") + error.what(), "text/html");
        }
    }

    static void Fail(httplib::Response& p_response, int p_status, const std::string& p_text, const char* p_type) {
        p_response.status = p_status;
        p_response.set_content(p_text, p_type);
    }

    static std::string Memory() {
        const MemoryCounters now = MemoryCounters::Read();
        return Format(
            R"({"MonoUsedSize":"%s","MonoHeapSize":"%s","TotalAllocatedMemory":"%s","TotalReservedMemory":"%s"})",
            ShortSize(now.HeapUsed).c_str(), ShortSize(now.HeapHeld).c_str(), ShortSize(now.Resident).c_str(),
            ShortSize(now.Reserved).c_str());
    }

    void SendSnapshot(httplib::Response& p_response) {
        JDebug::Log("Start snapshot task");
        const std::string archive = OnMainThread([this] {
            JDebug::Log("Action on main thread started");
            std::string bytes = MemorySnapshotter::HeapSnapshot(m_role);
            JDebug::Log(Format("Action on main thread finished (%zu bytes)", bytes.size()));
            return bytes;
        });
        JDebug::Log("Snapshot task done");
        const std::time_t now = std::time(nullptr);
        std::tm local{};
        char name[80];
        std::strftime(name, sizeof name, "attachment; filename=snapshot-%FT%H_%M_%S.zip", localtime_r(&now, &local));
        p_response.set_header("Content-disposition", name);
        p_response.set_header("Accept-Ranges", "bytes");
        p_response.set_content(archive, "application/zip");
    }

    /// Runs the job in the main thread's next frame, and waits for it. Throws when the server ends first.
    std::string OnMainThread(std::function<std::string()> p_job) {
        std::unique_lock lock(m_mutex);
        std::future<std::string> result = m_jobs.emplace_back(std::move(p_job)).get_future();
        lock.unlock();
        return result.get();
    }

    Contexts& m_role;
    std::mutex m_mutex;
    std::deque<std::packaged_task<std::string()>> m_jobs;  // guarded
    httplib::Server m_server;
    std::future<void> m_listening;
};

HttpServer::HttpServer(Contexts& p_role, uint16_t p_port) : m_listener(std::make_unique<Listener>(p_role, p_port)) {}
HttpServer::~HttpServer() = default;
uint16_t HttpServer::Port() const { return m_listener->Port; }
void HttpServer::OnUpdate() { m_listener->RunJobs(); }

static Engine::Ref<Engine::Object> g_object;

void HttpServer::Start(const GameRoles& p_roles) {
    Contexts* server = p_roles.Find(ETarget::Server);
    if (!server) return;
    const char* text = std::getenv("DROVIX_ADMIN_PORT");
    const std::optional<uint16_t> port = text ? ParseNumber<uint16_t>(text) : PORT;
    if (!port) throw CommandLineError(std::string("DROVIX_ADMIN_PORT: there is no port ") + text);
    g_object = Engine::Object::Create("[HTTP Server]");
    g_object->KeepAcrossScenes();
    g_object->Add<HttpServer>(*server, *port);
}

void HttpServer::Stop() {
    if (g_object) g_object->Destroy();
}

}
