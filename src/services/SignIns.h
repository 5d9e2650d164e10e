// Protects passwords from guessing. Players who know theirs never wait for people who guess.
#pragma once
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <deque>
#include <functional>
#include <list>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <thread>
#include <utility>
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

/// A place's open calls, and how much memory they may take. Any thread.
class OpenCalls {
public:
    static constexpr int MOST = 1'000;
    static constexpr size_t MOST_BYTES = 16 << 20;

    std::atomic<int> Count = 0;
    std::atomic<size_t> UnreadBytes = 0;  ///< of replies for which the caller has made no room yet

    /// Calls p_receive as soon as the place may send another request. When that returns true, the place needs an
    /// EndTurn, because only a few requests may be on their way.
    void AwaitTurn(std::function<bool()> p_receive);
    void EndTurn();
    bool DoOthersWait();  ///< for a turn

private:
    static constexpr int MOST_TURNS = 32;

    void GiveTurns();

    std::mutex m_mutex;
    int m_turns = 0;
    std::deque<std::function<bool()>> m_waiting;
};

/// How many calls each place may make. The calls are carried out one after the other, so somebody who calls without end
/// would hold up everybody. Any thread.
class CallBudget {
public:
    /// Null when the place has used up its budget, or has too many open calls. This machine has no limit.
    std::shared_ptr<OpenCalls> Spend(const std::string& p_place, std::chrono::steady_clock::time_point p_now);
    /// A call that took long costs more. In the long run, a place gets at most a fifth of the services' time.
    void Charge(const std::string& p_place, std::chrono::nanoseconds p_timeOfCall);

private:
    /// A school whose players all come back at once needs a few calls for each. Nobody needs as many for long.
    static constexpr double MOST = 10'000, PER_SECOND = 500;

    struct Account {
        std::chrono::steady_clock::time_point IsWholeAt;  ///< then the place has its whole budget again
        std::shared_ptr<OpenCalls> Open = std::make_shared<OpenCalls>();
    };

    std::mutex m_mutex;
    std::map<std::string, Account> m_accounts;  ///< by place
    size_t m_sweepAt = 1000;
};

/// A person who wants to sign in, as far as the order of service depends on it.
struct Guest {
    bool IsFamiliar = false;  ///< the account has signed in from this place before
    std::string Place;
    std::string Account;  ///< empty for a stranger
};

/// Sign-ins that wait for a thread, because each hash takes a tenth of a second. Familiar guests and strangers have
/// threads of their own, so neither wait for the others. Places take turns, and so do the accounts of a place. When too
/// many wait, the place with most of them loses one. So nobody can delay guests of other places, neither by guessing
/// nor with many accounts.
class SignInQueue {
public:
    SignInQueue();
    ~SignInQueue();  ///< waits for the jobs that run, and drops the others

    /// Calls one of the two functions. They must not throw. Any thread.
    void Post(const Guest& p_guest, std::function<void()> p_serve, std::function<void()> p_refuse);

private:
    struct Job {
        std::function<void()> Serve, Refuse;
    };
    /// Named groups of which none is empty. The one whose turn is next stands first.
    template <class T>
    using Turns = std::list<std::pair<std::string, T>>;
    using Accounts = Turns<std::deque<Job>>;
    using Places = Turns<Accounts>;

    static std::optional<Job> TakeNext(Places& p_places);
    static std::optional<Job> TakeSurplus(Places& p_places);
    void Work(bool p_servesStrangers);

    std::mutex m_mutex;
    std::condition_variable m_changed;
    Places m_familiar, m_strangers;
    bool m_isEnding = false;
    std::vector<std::thread> m_threads;
};

}
