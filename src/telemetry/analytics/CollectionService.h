#pragma once
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

namespace Drovix::Analytics {

/// Sends requests to the collection service. Its own threads post each request once, in any order. A failure is an
/// error in the log. Requests that still wait when this object is destroyed are lost.
class CollectionService {
public:
    /// More requests are dropped, so that a slow or missing service can't fill the memory.
    static constexpr size_t MAX_WAITING = 2048;

    /// The service of the process. Environment variables set it: DROVIX_ANALYTICS_URL, DROVIX_ANALYTICS_INTERNAL_URL
    /// for servers in the cluster, and DROVIX_ANALYTICS_TOKEN. Null without an address. Main thread only.
    static std::shared_ptr<CollectionService> OfProcess(bool p_hasServer);

    CollectionService(std::string p_baseUrl, std::string p_token);

    /// Never waits. False when the request was dropped.
    bool Send(std::string p_route, std::string p_json);

private:
    struct Request {
        std::string Route, Json;
    };
    void Work(const std::stop_token& p_stop);

    const std::string m_baseUrl, m_token;
    std::mutex m_mutex;
    std::condition_variable_any m_hasWork;
    std::deque<Request> m_waiting;
    bool m_isDropping = false;
    std::vector<std::jthread> m_workers;  // last: they end first
};

}
