#include "core/threads/IOThreadPool.h"

#include <pthread.h>

#include <algorithm>
#include <optional>
#include <system_error>
#include <thread>

#include "core/base/JDebug.h"
#include "core/threads/SafeExceptionHandler.h"
#include "engine/Log.h"
#include "engine/MainThread.h"

namespace Drovix {

using Clock = std::chrono::steady_clock;

/// The operating system takes 15 characters. The number at the end tells the workers of a pool apart, so it stays.
static void NameThisThread(const std::string& p_name) {
    constexpr size_t LIMIT = 15;
    const std::string number = p_name.substr(p_name.rfind('_'));
    pthread_setname_np(pthread_self(),
                       (p_name.substr(0, std::min(p_name.size(), LIMIT) - number.size()) + number).c_str());
}

struct AIOThreadPool::IOThread {
    explicit IOThread(std::string p_name) : Name(std::move(p_name)) {}

    const std::string Name;
    bool IsRunning = true;
    std::optional<Clock::time_point> IdleSince = Clock::now();  // none while it works
    std::thread Thread;
};

AIOThreadPool::AIOThreadPool(std::string p_name, size_t p_maxThreads)
    : m_name(std::move(p_name)), m_maxThreads(p_maxThreads) {
    AddThread();
    All().push_back(this);
}

AIOThreadPool::~AIOThreadPool() { std::erase(All(), this); }

std::vector<AIOThreadPool*>& AIOThreadPool::All() {
    static auto& all = *new std::vector<AIOThreadPool*>;  // never destroyed: static pools need it at their end
    return all;
}

size_t AIOThreadPool::InputsCount() const {
    const std::lock_guard lock(m_mutex);
    return m_inputs.size();
}

void AIOThreadPool::Wait() {
    std::unique_lock lock(m_mutex);
    m_allDone.wait(lock, [this] { return IsDone(); });
}

void AIOThreadPool::Add(Elements p_elements) {
    Engine::AssertMainThread();
    if (ThreadingDisabled) {
        for (auto& element : p_elements) WorkHere(std::move(element));
        return;
    }
    {
        const std::lock_guard lock(m_mutex);
        m_inFlight += p_elements.size();
        std::ranges::move(p_elements, std::back_inserter(m_inputs));
    }
    // This worker wakes the next one, so that the main thread needn't do it.
    m_inputAdded.notify_one();
}

void AIOThreadPool::WorkHere(std::unique_ptr<AElement> p_element) {
    try {
        p_element->Work();
        const std::lock_guard lock(m_mutex);
        m_outputs.push_back(std::move(p_element));
    } catch (...) {
        SafeExceptionHandler::Add(std::current_exception());
    }
}

AIOThreadPool::Elements AIOThreadPool::TakeOutputs(std::chrono::milliseconds p_waitTime) {
    Engine::AssertMainThread();
    std::unique_lock lock(m_mutex);
    // Don't even wait for zero seconds: that would still be a system call.
    if (p_waitTime.count() > 0) m_allDone.wait_for(lock, p_waitTime, [this] { return IsDone(); });
    const bool isBehind = !m_inputs.empty();
    lock.unlock();
    // A pool that was disposed has no thread and gets none.
    if (isBehind && !m_threads.empty() && m_threads.size() < m_maxThreads) TryAddThread();
    DisposeSleepingThreads();
    lock.lock();
    return std::exchange(m_outputs, {});
}

void AIOThreadPool::AddThread() {
    auto worker = std::make_unique<IOThread>(m_name + "_" + std::to_string(m_threadCreationIdx++));
    worker->Thread = std::thread([this, &state = *worker] { Run(state); });
    m_threads.push_back(std::move(worker));
}

/// A container may allow only so many threads. Then the pool goes on with those that it has.
void AIOThreadPool::TryAddThread() {
    try {
        AddThread();
    } catch (const std::system_error& error) {
        m_maxThreads = m_threads.size();
        JDebug::LogWarning("The pool \"" + m_name + "\" gets no more than " + std::to_string(m_maxThreads) +
                           " threads: " + error.what());
    }
}

void AIOThreadPool::Run(IOThread& p_worker) {
    NameThisThread(p_worker.Name);
    std::unique_lock lock(m_mutex);
    while (true) {
        p_worker.IdleSince = Clock::now();
        m_inputAdded.wait(lock, [&] { return !m_inputs.empty() || !p_worker.IsRunning; });
        if (!p_worker.IsRunning) return;
        p_worker.IdleSince.reset();
        std::unique_ptr<AElement> element = std::move(m_inputs.front());
        m_inputs.pop_front();
        const bool hasMore = !m_inputs.empty();

        lock.unlock();
        if (hasMore) m_inputAdded.notify_one();
        try {
            element->Work();
        } catch (...) {
            element.reset();
            JDebug::LogError(p_worker.Name + " exception: " + Engine::TextOf(std::current_exception()));
        }
        lock.lock();
        if (element) m_outputs.push_back(std::move(element));
        if (--m_inFlight == 0) m_allDone.notify_all();
    }
}

void AIOThreadPool::DisposeSleepingThreads(std::chrono::milliseconds p_sleepTime) {
    if (m_threads.size() < 2) return;
    std::unique_lock lock(m_mutex);
    const auto sleeping = std::ranges::find_if(m_threads, [&](const std::unique_ptr<IOThread>& p_worker) {
        return p_worker->IdleSince && Clock::now() - *p_worker->IdleSince > p_sleepTime;
    });
    if (sleeping == m_threads.end()) return;
    (*sleeping)->IsRunning = false;
    lock.unlock();
    // Wake all workers: the notice of a new input may have gone to the one that ends.
    m_inputAdded.notify_all();
    (*sleeping)->Thread.join();
    m_threads.erase(sleeping);
}

void AIOThreadPool::Dispose() {
    {
        const std::lock_guard lock(m_mutex);
        for (const auto& worker : m_threads) worker->IsRunning = false;
    }
    m_inputAdded.notify_all();
    for (const auto& worker : m_threads) worker->Thread.join();
    m_threads.clear();
}

void AIOThreadPool::DisposeAll() {
    for (AIOThreadPool* pool : All()) pool->Dispose();
}

}
