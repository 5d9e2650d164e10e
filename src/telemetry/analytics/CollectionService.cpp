/*
 * Takes analytics requests from the game and posts them on four background threads, so that the
 * caller doesn't wait for the network. Send puts a request into a bounded queue; a worker wakes
 * up, takes the oldest one and posts it through its own Connection, which wraps libcurl. The queue
 * and the dropping flag are shared, and m_mutex guards both. OfProcess hands out one service for
 * as long as somebody holds it. A stop cuts open requests short and gives up the queue.
 */
#include "telemetry/analytics/CollectionService.h"

#include <curl/curl.h>

#include <map>

#include "core/base/CLIOptions.h"
#include "core/base/JDebug.h"
#include "engine/Text.h"

namespace Drovix::Analytics {
namespace {

std::string Setting(const char* p_name) {
    const char* value = std::getenv(p_name);
    return value ? value : "";
}

std::string NameOfStatus(long p_status) {
    static const std::map<long, const char*> NAMES{
        {201, "Created"},    {202, "Accepted"},           {204, "NoContent"},
        {400, "BadRequest"}, {401, "Unauthorized"},       {403, "Forbidden"},
        {404, "NotFound"},   {429, "TooManyRequests"},    {500, "InternalServerError"},
        {502, "BadGateway"}, {503, "ServiceUnavailable"}, {504, "GatewayTimeout"}};
    return NAMES.contains(p_status) ? NAMES.at(p_status) : std::to_string(p_status);
}

/// A connection that stays open between requests, so that they need no new handshake.
class Connection {
public:
    Connection(const std::string& p_token, std::stop_token p_stop) : m_stop(std::move(p_stop)) {
        m_headers = curl_slist_append(nullptr, "Content-Type: application/json; charset=utf-8");
        // libcurl copies the text of a header, so the joined string may be temporary. Without a
        // token, no such header is sent.
        if (!p_token.empty()) m_headers = curl_slist_append(m_headers, ("Authorization: Basic " + p_token).c_str());
        curl_easy_setopt(m_request, CURLOPT_HTTPHEADER, m_headers);
        curl_easy_setopt(m_request, CURLOPT_PROTOCOLS_STR, "https,http");
        curl_easy_setopt(m_request, CURLOPT_NOPROXY, "127.0.0.1,localhost");
        curl_easy_setopt(m_request, CURLOPT_NOSIGNAL, 1L);
        curl_easy_setopt(m_request, CURLOPT_QUICK_EXIT, 1L);  // don't wait for silent name servers
        curl_easy_setopt(m_request, CURLOPT_TIMEOUT, 20L);
        curl_easy_setopt(m_request, CURLOPT_WRITEFUNCTION, &Receive);
        curl_easy_setopt(m_request, CURLOPT_WRITEDATA, &m_answer);
    }
    ~Connection() {
        curl_easy_cleanup(m_request);
        curl_multi_cleanup(m_loop);
        curl_slist_free_all(m_headers);
    }
    // libcurl keeps the address of m_answer, and a copy would still write to the old one.
    Connection(const Connection&) = delete;
    Connection& operator=(const Connection&) = delete;

    void Post(const std::string& p_url, const std::string& p_json) {
        m_answer.clear();
        curl_easy_setopt(m_request, CURLOPT_URL, p_url.c_str());
        curl_easy_setopt(m_request, CURLOPT_COPYPOSTFIELDS, p_json.c_str());
        const CURLcode result = Perform();
        if (m_stop.stop_requested()) return;
        if (result != CURLE_OK)
            return JDebug::LogError(std::string("Failed to send analytics: ") + curl_easy_strerror(result));
        long status = 0;
        curl_easy_getinfo(m_request, CURLINFO_RESPONSE_CODE, &status);
        if (status != 200) JDebug::LogError("Server returned an error " + NameOfStatus(status) + ": " + m_answer);
    }

private:
    /// Waits in short steps, so that the program can end even when the service doesn't answer.
    CURLcode Perform() {
        curl_multi_add_handle(m_loop, m_request);
        int running = 0;
        while (curl_multi_perform(m_loop, &running) == CURLM_OK && running > 0 && !m_stop.stop_requested())
            curl_multi_poll(m_loop, nullptr, 0, 50, nullptr);
        const CURLMsg* end = curl_multi_info_read(m_loop, &running);
        // No message means that the loop ended before the transfer did. That needs some error
        // code, and Post ignores it when the cause was a stop.
        const CURLcode result = end ? end->data.result : CURLE_ABORTED_BY_CALLBACK;
        curl_multi_remove_handle(m_loop, m_request);
        return result;
    }

    static size_t Receive(const char* p_data, size_t, size_t p_size, void* p_answer) {
        constexpr size_t LONGEST = 1024;
        std::string& answer = *static_cast<std::string*>(p_answer);
        // Keeps the first 1024 bytes for the log: with 1000 stored, 24 of the next 500 are added.
        // All 500 must still be returned as received, or libcurl fails the transfer.
        answer.append(p_data, std::min(p_size, LONGEST - answer.size()));
        return p_size;
    }

    const std::stop_token m_stop;
    CURLM* const m_loop = curl_multi_init();
    CURL* const m_request = curl_easy_init();
    curl_slist* m_headers = nullptr;
    std::string m_answer;
};

}

std::shared_ptr<CollectionService> CollectionService::OfProcess(bool p_hasServer) {
    static std::weak_ptr<CollectionService> s_current;
    // The static pointer is weak, so the service ends with its last holder, and the next call
    // reads the environment again. While it lives, p_hasServer has no effect.
    if (std::shared_ptr<CollectionService> current = s_current.lock()) return current;
    const bool isInCluster =
        p_hasServer && !CLIOptions::MatchmakingDisabled() && IsEmpty(CLIOptions::BackendRegionalAddress());
    std::string url = isInCluster ? Setting("DROVIX_ANALYTICS_INTERNAL_URL") : "";
    if (url.empty()) url = Setting("DROVIX_ANALYTICS_URL");
    if (url.empty()) return nullptr;
    const auto service = std::make_shared<CollectionService>(url, Setting("DROVIX_ANALYTICS_TOKEN"));
    s_current = service;
    return service;
}

CollectionService::CollectionService(std::string p_baseUrl, std::string p_token)
    : m_baseUrl(std::move(p_baseUrl)), m_token(std::move(p_token)) {
    constexpr int WORKERS = 4;
    // The library starts here, before the workers do, because they must not start it at the same time.
    [[maybe_unused]] static const CURLcode STARTED = curl_global_init(CURL_GLOBAL_DEFAULT);
    for (int i = 0; i < WORKERS; ++i) m_workers.emplace_back([this](const std::stop_token& p_stop) { Work(p_stop); });
}

bool CollectionService::Send(std::string p_route, std::string p_json) {
    const std::lock_guard lock(m_mutex);
    if (m_waiting.size() >= MAX_WAITING) {
        // The exchange returns the old flag, so a full queue is logged once and not for each
        // event. The flag falls only when Send finds the queue empty, so a queue that swings
        // around its limit doesn't fill the log.
        if (!std::exchange(m_isDropping, true)) JDebug::LogError("The analytics service is too slow: dropping events");
        return false;
    }
    if (m_waiting.empty()) m_isDropping = false;
    m_waiting.push_back({std::move(p_route), std::move(p_json)});
    m_hasWork.notify_one();
    return true;
}

void CollectionService::Work(const std::stop_token& p_stop) {
    Connection connection(m_token, p_stop);
    for (std::unique_lock lock(m_mutex);; lock.lock()) {
        m_hasWork.wait(lock, p_stop, [this] { return !m_waiting.empty(); });
        // After a stop the wait returns even with an empty queue, so this check must come before
        // front().
        if (p_stop.stop_requested()) return;
        const Request request = std::move(m_waiting.front());
        m_waiting.pop_front();
        // A post can take up to 20 seconds, and Send needs the mutex meanwhile. The loop header
        // locks it again.
        lock.unlock();
        connection.Post(m_baseUrl + "/" + request.Route, request.Json);
    }
}

}
