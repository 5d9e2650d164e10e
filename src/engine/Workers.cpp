/*
 * Shares the calls of one job among the calling thread and up to three helper threads. Run
 * publishes the job under the mutex and wakes the helpers, then all of them draw batches of
 * numbers from one atomic counter. The caller works too, so a job also ends when no helper wakes
 * in time.
 */
#include "engine/Workers.h"

#include <pthread.h>

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <cstdlib>
#include <mutex>
#include <thread>

namespace Drovix::Engine {

namespace {

class Workers {
public:
    /// The threads wait until the process ends, so nothing here is ever destroyed.
    static Workers& Instance() {
        static auto& workers = *new Workers;
        return workers;
    }

    void Run(size_t p_count, const std::function<void(size_t)>& p_work) {
        {
            const std::lock_guard lock(m_mutex);
            m_work = &p_work;
            m_count = p_count;
            // No helper still draws from the counter here, because the previous Run cleared m_work
            // and waited until m_working was 0.
            m_next = 0;
            ++m_round;
        }
        m_hasBegun.notify_all();
        Take(p_count, p_work);
        std::unique_lock lock(m_mutex);
        m_work = nullptr;  // a thread that wakes up only now finds nothing to do
        m_hasEnded.wait(lock, [this] { return m_working == 0; });
    }

private:
    Workers() {
        constexpr uint32_t MOST = 3;
        const bool isAlone = std::getenv("DROVIX_DISABLE_MULTITHREAD") != nullptr;
        // The calling thread takes one core: 4 cores give 3 helpers. An unknown number of cores is
        // reported as 0, counts as 1 and gives none.
        const uint32_t count = isAlone ? 0 : std::min(std::max(std::thread::hardware_concurrency(), 1u) - 1, MOST);
        for (uint32_t i = 0; i < count; ++i) std::thread([this] { Wait(); }).detach();
    }

    void Wait() {
        pthread_setname_np(pthread_self(), "pictures");
        std::unique_lock lock(m_mutex);
        for (uint64_t known = 0;;) {
            // The round keeps a helper that has finished from joining the same job again while
            // m_work is still set.
            m_hasBegun.wait(lock, [&] { return m_work && m_round != known; });
            known = m_round;
            ++m_working;
            const size_t count = m_count;
            const std::function<void(size_t)>& work = *m_work;
            lock.unlock();
            Take(count, work);
            lock.lock();
            if (--m_working == 0) m_hasEnded.notify_one();
        }
    }

    void Take(size_t p_count, const std::function<void(size_t)>& p_work) {
        constexpr size_t TOGETHER = 8;
        // For 20 calls the batches start at 0, 8 and 16, the last with four calls. Whoever draws
        // 24 stops.
        for (size_t first = 0; (first = m_next.fetch_add(TOGETHER)) < p_count;)
            for (size_t i = first; i < std::min(first + TOGETHER, p_count); ++i) p_work(i);
    }

    std::mutex m_mutex;  // guards the members below, except for m_next
    std::condition_variable m_hasBegun, m_hasEnded;
    const std::function<void(size_t)>* m_work = nullptr;
    size_t m_count = 0;
    uint64_t m_round = 0;
    size_t m_working = 0;
    std::atomic<size_t> m_next = 0;
};

}

void ForEachAtOnce(size_t p_count, const std::function<void(size_t)>& p_work) {
    constexpr size_t FEW = 16;  // to wake other threads would take longer
    if (p_count > FEW) return Workers::Instance().Run(p_count, p_work);
    for (size_t i = 0; i < p_count; ++i) p_work(i);
}

}
