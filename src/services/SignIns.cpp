/*
 * Keeps one caller from using up the services and shares out the costly work of signing in.
 * PlaceOf turns a peer's address into the place under which callers are grouped. Tally makes
 * pauses grow with repeated attempts, CallBudget limits the calls of a place by number and by
 * time, OpenCalls lets only some of them run at once, and SignInQueue lets places and accounts
 * take turns on a few threads. The shared state of the last three is under a mutex, which is
 * released before a callback runs.
 */
#include "services/SignIns.h"

#include <arpa/inet.h>
#include <ifaddrs.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <set>
#include <string_view>

#include "services/Store.h"

namespace Drovix::Services {

template <class TAddress>
static std::string_view BytesOf(const TAddress& p_address) {
    // The view points into the address and must not outlive it; the set of own addresses stores
    // copies. IPv4 gives 4 bytes and IPv6 gives 16, so both kinds fit in one set without clashes.
    return {reinterpret_cast<const char*>(&p_address), sizeof p_address};
}

static std::set<std::string, std::less<>> ReadOwnAddresses() {
    std::set<std::string, std::less<>> own;
    ifaddrs* all = nullptr;
    if (getifaddrs(&all) != 0) return own;
    for (const ifaddrs* one = all; one; one = one->ifa_next) {
        // An interface may have no address at all.
        const int family = one->ifa_addr ? one->ifa_addr->sa_family : AF_UNSPEC;
        if (family == AF_INET) own.emplace(BytesOf(reinterpret_cast<const sockaddr_in*>(one->ifa_addr)->sin_addr));
        if (family != AF_INET6) continue;
        // Another machine may have the same link-local address in another network.
        const in6_addr& address = reinterpret_cast<const sockaddr_in6*>(one->ifa_addr)->sin6_addr;
        if (!IN6_IS_ADDR_LINKLOCAL(&address)) own.emplace(BytesOf(address));
    }
    freeifaddrs(all);
    return own;
}

/// A server on this machine may call from any of these addresses when it knows the services by a name. Every call asks
/// for this, so the list is read only once a minute.
static bool IsOfThisMachine(std::string_view p_address) {
    using Clock = std::chrono::steady_clock;
    static std::mutex mutex;
    static std::set<std::string, std::less<>> own;
    static Clock::time_point readAgainAt;
    const std::lock_guard lock(mutex);
    if (const auto now = Clock::now(); now >= readAgainAt) {
        own = ReadOwnAddresses();
        readAgainAt = now + std::chrono::minutes(1);
    }
    return own.contains(p_address);
}

// Returns an empty text for this machine, an IPv4 address as it is, and for IPv6 only the network.
// A host that is no address comes back as text.
std::string PlaceOf(const std::string& p_peer) {
    // "ipv4:192.0.2.7:5000", and "ipv6:[2001:db8::1]:5000" with or without escaped brackets
    const size_t colon = p_peer.find(':');
    // Without any colon, both searches give npos, and the arithmetic wraps round to take the whole
    // text.
    std::string host = p_peer.substr(colon + 1, p_peer.rfind(':') - colon - 1);
    for (const char* bracket : {"[", "]", "%5B", "%5D"})
        if (const size_t found = host.find(bracket); found != host.npos) host.erase(found, std::strlen(bracket));
    // This must follow the loop, because an escaped bracket begins with a percent sign too, and
    // the cut would leave nothing of the host.
    host = host.substr(0, host.find('%'));  // the name of an interface
    // An IPv4 caller on an IPv6 socket looks like this and must count as the same place as without
    // the prefix.
    if (host.starts_with("::ffff:")) host = host.substr(7);

    char text[INET6_ADDRSTRLEN] = {};
    in_addr v4{};
    if (inet_pton(AF_INET, host.c_str(), &v4) == 1)
        return host.starts_with("127.") || IsOfThisMachine(BytesOf(v4)) ? "" : host;
    in6_addr v6{};
    if (inet_pton(AF_INET6, host.c_str(), &v6) != 1) return host;
    if (IN6_IS_ADDR_LOOPBACK(&v6) || IsOfThisMachine(BytesOf(v6))) return "";
    // Only the first 48 bits stay, so a caller cannot become a new place by changing the rest:
    // 2001:db8:1:2::5 becomes 2001:db8:1::.
    std::fill(v6.s6_addr + 6, std::end(v6.s6_addr), 0);
    return inet_ntop(AF_INET6, &v6, text, sizeof text);
}

static constexpr int64_t FORGETS_ONE_AFTER = 10 * MINUTE;

int Tally::CountAt(const Entry& p_entry, int64_t p_now) {
    // Somebody has put the clock back. Otherwise, a pause could last until the time that was wrong. A few seconds are
    // no such case: calls run side by side, and the one that began first may end last.
    if (p_now < p_entry.Last - MINUTE) return 0;
    // A count of 5 is 3 after 25 minutes. If p_now is slightly before Last, the division gives 0
    // and the count stays.
    return static_cast<int>(std::max<int64_t>(0, p_entry.Count - (p_now - p_entry.Last) / FORGETS_ONE_AFTER));
}

void Tally::Add(const std::string& p_key, const Limits& p_limits, int64_t p_now) {
    if (std::abs(p_now - m_lastSweep) >= MINUTE) {  // somebody may have put the clock back
        m_lastSweep = p_now;
        std::erase_if(m_entries, [&](const auto& p_one) { return CountAt(p_one.second, p_now) == 0; });
    }
    Entry& entry = m_entries[p_key];
    entry.Count = CountAt(entry, p_now) + 1;
    // This starts the ten minutes afresh, so attempts nine minutes apart are never forgotten.
    entry.Last = p_now;
    const int beyond = entry.Count - p_limits.Free;
    // With 3 free attempts, the fourth brings a pause of 1 second, the fifth 2 and the sixth 4, up
    // to the longest pause. The limit of 30 keeps the shift in range however high the count gets.
    if (beyond > 0) entry.PauseEnds = p_now + std::min(p_limits.LongestPause, SECOND << std::min(beyond - 1, 30));
}

int64_t Tally::PauseOf(const std::string& p_key, int64_t p_now) const {
    const auto entry = m_entries.find(p_key);
    if (entry == m_entries.end() || CountAt(entry->second, p_now) == 0) return 0;
    return std::max<int64_t>(0, entry->second.PauseEnds - p_now);
}

// The callback may run in this call or later, on the thread that ends another turn. If it returns
// true, it holds a turn that EndTurn must give back.
void OpenCalls::AwaitTurn(std::function<bool()> p_receive) {
    {
        const std::lock_guard lock(m_mutex);
        m_waiting.push_back(std::move(p_receive));
    }
    GiveTurns();
}

void OpenCalls::EndTurn() {
    {
        const std::lock_guard lock(m_mutex);
        --m_turns;
    }
    GiveTurns();
}

bool OpenCalls::DoOthersWait() {
    const std::lock_guard lock(m_mutex);
    return !m_waiting.empty();
}

void OpenCalls::GiveTurns() {
    std::unique_lock lock(m_mutex);
    while (m_turns < MOST_TURNS && !m_waiting.empty()) {
        const std::function<bool()> receive = std::move(m_waiting.front());
        m_waiting.pop_front();
        // The turn is counted before the lock is released, so that threads giving turns at the
        // same time do not exceed MOST_TURNS. The callback runs without the lock and may therefore
        // call this object.
        ++m_turns;
        lock.unlock();
        const bool isTaken = receive();
        lock.lock();
        // A receiver that declines gives its turn back at once, and the loop offers it to the next
        // one.
        if (!isTaken) --m_turns;
    }
}

// The budget is kept as one time, at which it will be whole again. Each call moves that time 1 /
// PER_SECOND further away, and a place that is MOST such calls in debt gets nullptr. With 10 a
// second and MOST at 50, that is 5 seconds. This machine has the empty place and gets a new object
// each time, so it has no limit.
std::shared_ptr<OpenCalls> CallBudget::Spend(const std::string& p_place, std::chrono::steady_clock::time_point p_now) {
    using Seconds = std::chrono::duration<double>;
    if (p_place.empty()) return std::make_shared<OpenCalls>();
    const std::lock_guard lock(m_mutex);
    if (m_accounts.size() > m_sweepAt) {
        std::erase_if(m_accounts, [&](const auto& p_one) {
            // While a call still holds the object, the account must stay, or the place would start
            // a second count beside it.
            return p_one.second.IsWholeAt <= p_now && p_one.second.Open.use_count() == 1;
        });
        // Doubling keeps sweeps rare: if 3000 accounts remain, the next sweep comes after 6000.
        m_sweepAt = std::max<size_t>(1000, 2 * m_accounts.size());
    }
    auto& [isWholeAt, open] = m_accounts[p_place];
    // Time without calls saves up nothing beyond a whole budget.
    isWholeAt = std::max(isWholeAt, p_now);
    if (Seconds(isWholeAt - p_now).count() >= MOST / PER_SECOND || open->Count >= OpenCalls::MOST) return nullptr;
    isWholeAt += std::chrono::duration_cast<std::chrono::steady_clock::duration>(Seconds(1 / PER_SECOND));
    return open;
}

void CallBudget::Charge(const std::string& p_place, std::chrono::nanoseconds p_timeOfCall) {
    const std::lock_guard lock(m_mutex);
    // The time of a call costs fivefold: 200 milliseconds take one second of the budget. Places
    // without an account, such as this machine, pay nothing.
    if (const auto account = m_accounts.find(p_place); account != m_accounts.end())
        account->second.IsWholeAt += 5 * p_timeOfCall;
}

// Three threads serve familiar guests only. The fourth prefers strangers and helps the others when
// none wait, so strangers never occupy more than one thread.
SignInQueue::SignInQueue() {
    // Each thread needs 64 MB while it hashes.
    for (const bool servesStrangers : {false, false, false, true})
        m_threads.emplace_back([this, servesStrangers] { Work(servesStrangers); });
}

SignInQueue::~SignInQueue() {
    {
        const std::lock_guard lock(m_mutex);
        m_isEnding = true;
    }
    m_changed.notify_all();
    // Jobs already running are finished; those still waiting are dropped without a call to Serve
    // or Refuse.
    for (std::thread& thread : m_threads) thread.join();
}

/// The group of that name. A new one gets its turn after all others.
template <class T>
static T& GroupOf(std::list<std::pair<std::string, T>>& p_groups, const std::string& p_name) {
    const auto known = std::ranges::find(p_groups, p_name, &std::pair<std::string, T>::first);
    return known != p_groups.end() ? known->second : p_groups.emplace_back(p_name, T()).second;
}

// After its turn, a group goes to the end, or away if it is empty. No empty group may stay,
// because TakeNext takes the front of each without a check.
template <class T>
static void EndTurn(std::list<T>& p_groups) {
    if (p_groups.front().second.empty())
        p_groups.pop_front();
    else
        p_groups.splice(p_groups.end(), p_groups, p_groups.begin());
}

std::optional<SignInQueue::Job> SignInQueue::TakeNext(Places& p_places) {
    if (p_places.empty()) return std::nullopt;
    Accounts& accounts = p_places.front().second;
    std::deque<Job>& jobs = accounts.front().second;
    Job next = std::move(jobs.front());
    jobs.pop_front();
    // The accounts come first, since this may empty the place, which the next line must see. If
    // place A has x1, x2 and y1 of accounts x and y, and B has z1, the order is x1, z1, y1, x2.
    EndTurn(accounts);
    EndTurn(p_places);
    return next;
}

static size_t SizeOf(const auto& p_account) { return p_account.second.size(); }

/// Takes the last job of the place with most jobs, when too many wait.
std::optional<SignInQueue::Job> SignInQueue::TakeSurplus(Places& p_places) {
    constexpr size_t MOST_WAITING = 256;
    const auto jobsOf = [](const Places::value_type& p_place) {
        size_t jobs = 0;
        for (const auto& account : p_place.second) jobs += SizeOf(account);
        return jobs;
    };
    size_t all = 0;
    for (const auto& place : p_places) all += jobsOf(place);
    if (all <= MOST_WAITING) return std::nullopt;
    // The place with most jobs pays for the crowd, so one that floods the queue mostly pushes out
    // its own jobs.
    const auto place = std::ranges::max_element(p_places, {}, jobsOf);
    Accounts& accounts = place->second;
    // The newest of equal accounts loses.
    const auto account =
        std::prev(std::ranges::max_element(accounts.rbegin(), accounts.rend(), {}, [](const auto& p_one) {
                      return SizeOf(p_one);
                  }).base());
    Job surplus = std::move(account->second.back());
    account->second.pop_back();
    if (account->second.empty()) accounts.erase(account);
    if (accounts.empty()) p_places.erase(place);
    return surplus;
}

void SignInQueue::Post(const Guest& p_guest, std::function<void()> p_serve, std::function<void()> p_refuse) {
    std::optional<Job> loser;
    {
        const std::lock_guard lock(m_mutex);
        Places& places = p_guest.IsFamiliar ? m_familiar : m_strangers;
        GroupOf(GroupOf(places, p_guest.Place), p_guest.Account).push_back({std::move(p_serve), std::move(p_refuse)});
        // The loser may be the job just added. Familiar guests and strangers are limited
        // separately, so neither can push out the other.
        loser = TakeSurplus(places);
    }
    // Waking a single thread could pick one that does not serve strangers, and the job would go on
    // waiting.
    m_changed.notify_all();
    if (loser) loser->Refuse();
}

void SignInQueue::Work(bool p_servesStrangers) {
    std::unique_lock lock(m_mutex);
    while (!m_isEnding) {
        std::optional<Job> next = p_servesStrangers ? TakeNext(m_strangers) : std::nullopt;
        if (!next) next = TakeNext(m_familiar);
        if (!next) {
            m_changed.wait(lock);
            continue;
        }
        lock.unlock();
        next->Serve();
        // Destroys the callbacks, and whatever they hold, before the lock is taken again.
        next.reset();
        lock.lock();
    }
}

}
