#pragma once
#include <algorithm>
#include <future>
#include <span>
#include <thread>
#include <vector>

#include "core/systems/DrovSystem.h"

namespace Drovix {

/// Shares the entities of its `Whom` among threads and waits for all. Use it for work that takes much longer than
/// starting a thread, and that the same tick needs; otherwise see DrovGroupThreadedSystem.
template <class TEntity>
class DrovJobSystem : public DrovSystem {
public:
    void UpdateAll(std::span<TEntity* const> p_entities) {
        const size_t threads = std::clamp<size_t>(std::thread::hardware_concurrency(), 1, p_entities.size());
        std::vector<std::future<void>> jobs;
        for (size_t first = 0; first < threads; ++first)
            jobs.push_back(std::async(std::launch::async, [this, p_entities, first, threads] {
                for (size_t i = first; i < p_entities.size(); i += threads) Process(*p_entities[i]);
            }));
        for (std::future<void>& job : jobs) job.get();
    }

protected:
    ~DrovJobSystem() = default;
    /// Runs on several threads at once, so it may read its entity, and change nothing.
    virtual void Process(const TEntity& p_entity) = 0;
};

}
