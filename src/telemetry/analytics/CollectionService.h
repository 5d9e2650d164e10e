#pragma once
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

namespace Drovix::Analytics {

/// The way to the collection service. Requests are posted by threads of its own, once, in no certain order; a failure
/// is an error in the log. What still waits when it goes is lost.
class CollectionService {
public:
    /// More are dropped: a service that is slow or gone must not fill the memory.
    static constexpr size_t MAX_WAITING = 2048;

    /// That of the process, by the environment: DROVIX_ANALYTICS_URL, DROVIX_ANALYTICS_INTERNAL_URL for servers in the
    /// cluster, and DROVIX_ANALYTICS_TOKEN. Null without an address. Main thread only.
    static std::shared_ptr<CollectionService> OfProcess(bool p_hasServer);

    CollectionService(std::string p_baseUrl, std::string p_token);

    /// Never waits. False when it was dropped.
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
