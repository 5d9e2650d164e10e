// Walks over a collection that threads share: its lock is held from the first element to the end of the loop.
//
//     for (const Peer& peer : SafeSlimEnumerable(m_peers, m_lock)) ...
#pragma once
#include <chrono>
#include <cstddef>
#include <iterator>
#include <mutex>
#include <shared_mutex>
#include <stdexcept>
#include <string>
#include <thread>
#include <utility>

namespace Drovix::Collections {

class LockRecursionException : public std::runtime_error {
    using std::runtime_error::runtime_error;
};

/// Owns neither the collection nor the lock; make a new one for each walk.
template <class TCollection, class TLock>
class ASafeEnumerable {
public:
    using Mutex = typename TLock::mutex_type;

    /// An iterator that cannot be copied: the lock goes with it.
    class Enumerator {
    public:
        using difference_type = std::ptrdiff_t;
        using value_type = typename TCollection::value_type;

        Enumerator(TLock p_lock, const TCollection& p_inner)
            : m_lock(std::move(p_lock)), m_current(p_inner.begin()), m_end(p_inner.end()) {}

        const value_type& operator*() const { return *m_current; }
        Enumerator& operator++() {
            ++m_current;
            return *this;
        }
        void operator++(int) { ++m_current; }
        bool operator==(std::default_sentinel_t) const { return m_current == m_end; }

    private:
        TLock m_lock;
        typename TCollection::const_iterator m_current, m_end;
    };

    ASafeEnumerable(const TCollection& p_inner, Mutex& p_lock, int32_t p_millisecondsTimeout = 500,
                    std::string p_exceptionMessage = "DeadLock")
        : m_inner(p_inner),
          m_lock(p_lock),
          m_timeout(p_millisecondsTimeout),
          m_exceptionMessage(std::move(p_exceptionMessage)) {}

    /// Throws a LockRecursionException when it can't get the lock before the time-out.
    Enumerator begin() const {
        // This loop tries the lock again and again, because the library's timed wait never ends when this thread holds
        // the lock for writing.
        const auto end = std::chrono::steady_clock::now() + m_timeout;
        TLock lock(m_lock, std::defer_lock);
        while (!lock.try_lock()) {
            if (std::chrono::steady_clock::now() >= end) throw LockRecursionException(m_exceptionMessage);
            std::this_thread::sleep_for(std::chrono::microseconds(50));
        }
        return Enumerator(std::move(lock), m_inner);
    }
    std::default_sentinel_t end() const { return {}; }

private:
    const TCollection& m_inner;
    Mutex& m_lock;
    const std::chrono::milliseconds m_timeout;
    const std::string m_exceptionMessage;
};

/// Other threads may read the collection meanwhile, but none may change it.
template <class TCollection>
struct SafeSlimEnumerable : ASafeEnumerable<TCollection, std::shared_lock<std::shared_timed_mutex>> {
    using ASafeEnumerable<TCollection, std::shared_lock<std::shared_timed_mutex>>::ASafeEnumerable;
};
template <class TCollection, class... TArguments>
SafeSlimEnumerable(const TCollection&, TArguments&&...) -> SafeSlimEnumerable<TCollection>;

/// Other threads wait; the same thread may begin another walk inside of this one.
template <class TCollection>
struct SafeEnumerable : ASafeEnumerable<TCollection, std::unique_lock<std::recursive_timed_mutex>> {
    using ASafeEnumerable<TCollection, std::unique_lock<std::recursive_timed_mutex>>::ASafeEnumerable;
};
template <class TCollection, class... TArguments>
SafeEnumerable(const TCollection&, TArguments&&...) -> SafeEnumerable<TCollection>;

}
