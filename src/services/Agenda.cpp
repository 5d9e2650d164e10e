/*
 * Worker threads share one queue sorted by due time. Post adds a job and wakes them; in Work each
 * thread sleeps until the earliest job is due, takes it out and runs it without holding the lock.
 */
#include "services/Agenda.h"

namespace Drovix::Services {

using std::chrono::steady_clock;

Agenda::Agenda(int p_threads) {
    while (std::ssize(m_threads) < p_threads) m_threads.emplace_back([this] { Work(); });
}

Agenda::~Agenda() {
    {
        const std::lock_guard lock(m_mutex);
        m_isEnding = true;
    }
    m_changed.notify_all();
    for (std::thread& thread : m_threads) thread.join();
}

void Agenda::Post(std::chrono::milliseconds p_delay, std::function<void()> p_job) {
    const std::lock_guard lock(m_mutex);
    m_jobs.emplace(steady_clock::now() + p_delay, std::move(p_job));
    m_changed.notify_all();
}

void Agenda::Work() {
    std::unique_lock lock(m_mutex);
    while (!m_isEnding) {
        if (m_jobs.empty()) {
            m_changed.wait(lock);
        } else if (const steady_clock::time_point due = m_jobs.begin()->first; due > steady_clock::now()) {
            m_changed.wait_until(lock, due);
        } else {
            auto job = m_jobs.extract(m_jobs.begin());
            lock.unlock();
            job.mapped()();
            // Destroys the job and its captures while the mutex is still free, so a destructor
            // among them may call Post.
            job = {};
            lock.lock();
        }
    }
}

}
