// Worker threads that run one function over a stream of inputs and hand the results back to the main thread.
//
//     IOThreadPool<Job, Snapshot> pool(CreateSnapshot, "snapshots", 2);
//     pool.AddInput(job);
//     for (const auto& done : pool.GetOuputs()) Send(done->Output);  // in this frame or in a later one
#pragma once
#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <cstdlib>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "engine/MemoryPool.h"

namespace Drovix {

/// The queues and the workers, for any type of input and output. Only the main thread may call its public functions.
class AIOThreadPool {
public:
    static constexpr std::chrono::milliseconds MAX_SLEEP_TIME{5000};

    /// When it is true, every pool does its work inside AddInput, on the calling thread.
    static inline bool ThreadingDisabled = std::getenv("DROVIX_DISABLE_MULTITHREAD") != nullptr;

    AIOThreadPool(const AIOThreadPool&) = delete;
    AIOThreadPool& operator=(const AIOThreadPool&) = delete;

    size_t ThreadsCount() const { return m_threads.size(); }
    size_t InputsCount() const;  ///< those that no worker has taken yet

    /// Waits until all work that was added is done, however long it takes.
    void Wait();

    /// Ends one worker that was idle for longer, but never the last one.
    void DisposeSleepingThreads(std::chrono::milliseconds p_sleepTime = MAX_SLEEP_TIME);

    /// Returns when the work in progress is done and all workers have ended. Inputs that no worker has taken are
    /// dropped.
    void Dispose();
    /// Disposes every pool. The program calls it before it ends: workers must not outlive the static objects that they
    /// use.
    static void DisposeAll();

protected:
    struct AElement : Engine::InPool {
        virtual ~AElement() = default;
        virtual void Work() = 0;
    };
    using Elements = Engine::PooledVector<std::unique_ptr<AElement>>;

    AIOThreadPool(std::string p_name, size_t p_maxThreads);
    ~AIOThreadPool();

    void Add(Elements p_elements);
    Elements TakeOutputs(std::chrono::milliseconds p_waitTime);

private:
    struct IOThread;

    void WorkHere(std::unique_ptr<AElement> p_element);
    void AddThread();
    void TryAddThread();
    void Run(IOThread& p_worker);
    bool IsDone() const { return m_inFlight == 0 || m_threads.empty(); }

    static std::vector<AIOThreadPool*>& All();

    const std::string m_name;
    size_t m_maxThreads;
    std::vector<std::unique_ptr<IOThread>> m_threads;
    uint8_t m_threadCreationIdx = 0;

    mutable std::mutex m_mutex;  // guards what follows and the state of the workers
    std::condition_variable m_inputAdded;
    std::condition_variable m_allDone;
    std::deque<std::unique_ptr<AElement>, Engine::Pooled<std::unique_ptr<AElement>>> m_inputs;
    Elements m_outputs;
    size_t m_inFlight = 0;  // counted from Add until the output is queued or the work has failed
};

/// Starts with one worker and adds others up to the limit while inputs wait. With several, results come in any order.
template <class TIn, class TOut>
class IOThreadPool final : public AIOThreadPool {
public:
    using Method = std::function<TOut(const TIn&)>;
    using Clock = std::chrono::steady_clock;

    struct IOThreadElement final : AElement {
        IOThreadElement(TIn p_input, const Method& p_method) : Input(std::move(p_input)), m_method(p_method) {}

        const TIn Input;
        TOut Output{};
        Clock::duration Elapsed{};  ///< from AddInput until it was done

    private:
        void Work() override {
            Output = m_method(Input);
            Elapsed = Clock::now() - m_start;
        }
        const Method& m_method;
        const Clock::time_point m_start = Clock::now();
    };

    /// The method runs on the workers, on several at once when the limit allows it.
    IOThreadPool(Method p_method, std::string p_name, size_t p_maxThreads)
        : AIOThreadPool(std::move(p_name), p_maxThreads), m_method(std::move(p_method)) {}
    ~IOThreadPool() { Dispose(); }

    void AddInput(TIn p_input) { AddInputs(std::span(&p_input, 1)); }
    /// Moves the inputs out of the list, and wakes the workers once for all of them.
    void AddInputs(auto&& p_inputs) {
        Elements elements;
        elements.reserve(std::size(p_inputs));
        for (auto& input : p_inputs) elements.push_back(std::make_unique<IOThreadElement>(std::move(input), m_method));
        Add(std::move(elements));
    }

    /// The work that was finished since the last call, in the order in which it ended. It first waits for unfinished
    /// work, but not longer than p_waitTime. An input whose work failed is missing. Valid until the next call.
    const std::vector<std::unique_ptr<IOThreadElement>>& GetOuputs(std::chrono::milliseconds p_waitTime = {}) {
        m_outputsBuffer.clear();
        for (auto& element : TakeOutputs(p_waitTime))
            m_outputsBuffer.emplace_back(static_cast<IOThreadElement*>(element.release()));
        return m_outputsBuffer;
    }

private:
    const Method m_method;
    std::vector<std::unique_ptr<IOThreadElement>> m_outputsBuffer;
};

/// The output of work that leaves nothing to do on the main thread.
struct EmptyOutput {};

}
