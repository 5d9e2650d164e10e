// Protects passwords from guessing, and those who know theirs from the crowd of those who guess.
#pragma once
#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <thread>
#include <tuple>
#include <vector>

namespace Drovix::Services {

/// The network from which a call comes: an IPv4 address, or the first 48 bits of an IPv6 address, since providers give
/// that many addresses to one customer. Empty for this machine. p_peer is gRPC's name for the caller.
std::string PlaceOf(const std::string& p_peer);

/// Counts events of one kind, such as wrong passwords, and forgets one every ten minutes. One thread at a time.
class Tally {
public:
    /// After so many events there is a pause. It doubles with each further event.
    struct Limits {
        int Free;
        int64_t LongestPause;  ///< in milliseconds
    };

    void Add(const std::string& p_key, const Limits& p_limits, int64_t p_now);
    void Remove(const std::string& p_key) { m_entries.erase(p_key); }
    /// The milliseconds until the pause ends; 0 without one.
    int64_t PauseOf(const std::string& p_key, int64_t p_now) const;

private:
    struct Entry {
        int Count = 0;
        int64_t Last = 0, PauseEnds = 0;
    };
    static int CountAt(const Entry& p_entry, int64_t p_now);

    std::map<std::string, Entry> m_entries;
    int64_t m_lastSweep = 0;
};

/// How many calls each place may make. The calls are carried out one after the other, so somebody who calls without end
/// would hold up everybody. Any thread.
class CallBudget {
public:
    /// False when the place has used up its budget. This machine has no limit.
    bool Spend(const std::string& p_place, std::chrono::steady_clock::time_point p_now);

private:
    /// A school whose players all come back at once needs a few calls for each. Nobody needs as many for long.
    static constexpr double MOST = 10'000, PER_SECOND = 500;

    std::mutex m_mutex;
    /// When the place will have its whole budget again.
    std::map<std::string, std::chrono::steady_clock::time_point> m_isWholeAt;
    size_t m_sweepAt = 1000;
};

/// A person who wants to sign in, as far as the order of service depends on it.
struct Guest {
    bool IsFamiliar = false;  ///< the account has signed in from this place before
    std::string Party;        ///< guests of one party wait for each other: an account, or all strangers of a place
};

/// Sign-ins that wait for a thread, because each hash takes a tenth of a second. Familiar guests come first, and have
/// threads for themselves, so they never wait for a stranger. Parties take turns. When the queue is full, the party
/// that waits with most guests loses its last one.
class SignInQueue {
public:
    SignInQueue();
    ~SignInQueue();  ///< waits for the jobs that run, and drops the others

    /// Calls one of the two functions. They must not throw. Any thread.
    void Post(const Guest& p_guest, std::function<void()> p_serve, std::function<void()> p_refuse);

private:
    static constexpr size_t MOST_WAITING = 256;

    struct Job {
        std::string Party;
        std::function<void()> Serve, Refuse;
    };
    /// Whether the guest is a stranger, the turn, and the order of arrival. Guests of one party have different turns.
    using Rank = std::tuple<bool, uint64_t, uint64_t>;

    void Work(bool p_servesStrangers);

    std::mutex m_mutex;
    std::condition_variable m_changed;
    std::map<Rank, Job> m_jobs;
    uint64_t m_turns[2] = {};  ///< that familiar guests and strangers have reached
    uint64_t m_arrivals = 0;
    bool m_isEnding = false;
    std::vector<std::thread> m_threads;
};

}
