#pragma once
#include <chrono>
#include <memory>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "core/systems/DrovSystem.h"
#include "core/threads/IOThreadPool.h"
#include "core/threads/SafeExceptionHandler.h"

namespace Drovix {

/// A system whose heavy work runs on worker threads, while the main thread goes on.
///
///     struct SnapshotCreator : DrovGroupThreadedSystem<NetworkEntity, Job, EmptyOutput> {
///         SnapshotCreator()
///             : DrovGroupThreadedSystem({.Whom = AllOf<Client>(), .Process = &Work, .Name = "snapshots"}) {}
///         void GetInputs(NetworkEntities p_clients, std::vector<Job>& p_jobs) override { ... }
///         static EmptyOutput Work(const Job& p_job) { ... }
///     };
template <class TEntity, class TIn, class TOut>
class DrovGroupThreadedSystem : public DrovSystem {
public:
    void Initialize() {
        m_group = Role().Of<typename TEntity::Context>().GetGroup(m_settings.Whom);
        m_ioThread = std::make_unique<Pool>(m_settings.Process, m_settings.Name, m_settings.MaxThreads);
    }
    void Execute() {
        if (IsReady() && !m_group.empty()) AddInputs();
        for (const auto& element : m_ioThread->GetOuputs(m_settings.MaxSyncWait)) {
            try {
                EndProcess(*element);
            } catch (...) {
                SafeExceptionHandler::Add(std::current_exception());
            }
        }
    }
    /// Work that no worker has begun is dropped.
    void TearDown() { m_ioThread.reset(); }

protected:
    using Pool = IOThreadPool<TIn, TOut>;
    using Element = typename Pool::IOThreadElement;

    struct Settings {
        MatcherOf<typename TEntity::Context> Whom;
        /// Runs on a worker thread, or on several at once if the pool has more. It may use its input and nothing else:
        /// no game state.
        TOut (*Process)(const TIn& p_input);
        std::string Name;  ///< of the threads
        size_t MaxThreads = 1;
        bool WaitTasksBeforeNew = false;  ///< no new inputs before the previous ones are done, however long it takes
        std::chrono::milliseconds MaxSyncWait{1};  ///< how long each tick waits for results
    };
    explicit DrovGroupThreadedSystem(Settings p_settings) : m_settings(std::move(p_settings)) {}
    ~DrovGroupThreadedSystem() = default;

    virtual bool IsReady() { return true; }
    /// Not called without entities. Everything that the work needs goes into the inputs.
    virtual void GetInputs(std::span<TEntity* const> p_entities, std::vector<TIn>& p_inputs) = 0;
    /// Called for each result, in this tick or in a later one. Work that has failed has no result.
    virtual void EndProcess(const Element&) {}

private:
    void AddInputs() {
        if (m_settings.WaitTasksBeforeNew) m_ioThread->Wait();
        m_group.CopyTo(m_entityBuffer);
        m_inputBuffer.clear();
        GetInputs(m_entityBuffer, m_inputBuffer);
        m_ioThread->AddInputs(m_inputBuffer);
    }

    const Settings m_settings;
    GroupOf<typename TEntity::Context> m_group;
    std::unique_ptr<Pool> m_ioThread;
    std::vector<TEntity*> m_entityBuffer;
    std::vector<TIn> m_inputBuffer;
};

}
