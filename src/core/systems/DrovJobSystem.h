#pragma once
#include <algorithm>
#include <future>
#include <span>
#include <thread>
#include <vector>

#include "core/systems/DrovSystem.h"

namespace Drovix {

/// Shares the entities of its `Whom` among threads and waits for all. For work that is long beside the start of a
/// thread, and needed within the tick; else see DrovGroupThreadedSystem.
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
    /// On several threads at once: it reads its entity, and changes none.
    virtual void Process(const TEntity& p_entity) = 0;
};

}
