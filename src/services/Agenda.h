#pragma once
#include <chrono>
#include <condition_variable>
#include <functional>
#include <map>
#include <mutex>
#include <thread>
#include <vector>

namespace Drovix::Services {

/// Threads that begin jobs in the order in which they become due. Jobs must not throw.
class Agenda {
public:
    explicit Agenda(int p_threads);
    ~Agenda();  ///< waits for the jobs that run, and drops the others

    void Post(std::chrono::milliseconds p_delay, std::function<void()> p_job);  ///< any thread

private:
    void Work();

    std::mutex m_mutex;
    std::condition_variable m_changed;
    std::multimap<std::chrono::steady_clock::time_point, std::function<void()>> m_jobs;
    bool m_isEnding = false;
    std::vector<std::thread> m_threads;
};

}
