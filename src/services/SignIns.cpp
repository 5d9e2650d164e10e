#include "services/SignIns.h"

#include <arpa/inet.h>

#include <algorithm>
#include <optional>

#include "services/Store.h"

namespace Drovix::Services {

std::string PlaceOf(const std::string& p_peer) {
    // "ipv4:192.0.2.7:5000", and "ipv6:[2001:db8::1]:5000" with or without escaped brackets
    const size_t colon = p_peer.find(':');
    std::string host = p_peer.substr(colon + 1, p_peer.rfind(':') - colon - 1);
    for (const char* bracket : {"[", "]", "%5B", "%5D"})
        if (const size_t found = host.find(bracket); found != host.npos) host.erase(found, std::strlen(bracket));
    host = host.substr(0, host.find('%'));  // the name of an interface

    char text[INET6_ADDRSTRLEN] = {};
    in_addr v4;
    in6_addr v6;
    if (inet_pton(AF_INET6, host.c_str(), &v6) == 1) {
        if (IN6_IS_ADDR_LOOPBACK(&v6)) return "";
        if (!IN6_IS_ADDR_V4MAPPED(&v6)) {
            std::fill(v6.s6_addr + 6, std::end(v6.s6_addr), 0);
            return inet_ntop(AF_INET6, &v6, text, sizeof text);
        }
        std::copy_n(v6.s6_addr + 12, sizeof v4, reinterpret_cast<uint8_t*>(&v4));
    } else if (inet_pton(AF_INET, host.c_str(), &v4) != 1) {
        return host;
    }
    return ntohl(v4.s_addr) >> 24 == 127 ? "" : inet_ntop(AF_INET, &v4, text, sizeof text);
}

static constexpr int64_t FORGETS_ONE_AFTER = 10 * MINUTE;

int Tally::CountAt(const Entry& p_entry, int64_t p_now) {
    return static_cast<int>(std::max<int64_t>(0, p_entry.Count - (p_now - p_entry.Last) / FORGETS_ONE_AFTER));
}

void Tally::Add(const std::string& p_key, const Limits& p_limits, int64_t p_now) {
    if (p_now - m_lastSweep >= MINUTE) {
        m_lastSweep = p_now;
        std::erase_if(m_entries, [&](const auto& p_one) { return CountAt(p_one.second, p_now) == 0; });
    }
    Entry& entry = m_entries[p_key];
    entry.Count = CountAt(entry, p_now) + 1;
    entry.Last = p_now;
    const int beyond = entry.Count - p_limits.Free;
    if (beyond > 0) entry.PauseEnds = p_now + std::min(p_limits.LongestPause, SECOND << std::min(beyond - 1, 30));
}

int64_t Tally::PauseOf(const std::string& p_key, int64_t p_now) const {
    const auto entry = m_entries.find(p_key);
    return entry == m_entries.end() ? 0 : std::max<int64_t>(0, entry->second.PauseEnds - p_now);
}

SignInQueue::SignInQueue() {
    for (const bool servesStrangers : {false, true})
        m_threads.emplace_back([this, servesStrangers] { Work(servesStrangers); });
}

SignInQueue::~SignInQueue() {
    {
        const std::lock_guard lock(m_mutex);
        m_isEnding = true;
    }
    m_changed.notify_all();
    for (std::thread& thread : m_threads) thread.join();
}

void SignInQueue::Post(const Guest& p_guest, std::function<void()> p_serve, std::function<void()> p_refuse) {
    std::optional<Job> loser;
    {
        const std::lock_guard lock(m_mutex);
        uint64_t turn = m_turns[!p_guest.IsFamiliar];
        for (const auto& [rank, job] : m_jobs)
            if (job.Party == p_guest.Party) turn = std::max(turn, std::get<1>(rank));
        m_jobs[{!p_guest.IsFamiliar, turn + 1, ++m_arrivals}] = {p_guest.Party, std::move(p_serve),
                                                                 std::move(p_refuse)};
        if (m_jobs.size() > MOST_WAITING) loser = std::move(m_jobs.extract(std::prev(m_jobs.end())).mapped());
    }
    m_changed.notify_all();
    if (loser) loser->Refuse();
}

void SignInQueue::Work(bool p_servesStrangers) {
    std::unique_lock lock(m_mutex);
    while (!m_isEnding) {
        if (m_jobs.empty() || (std::get<0>(m_jobs.begin()->first) && !p_servesStrangers)) {
            m_changed.wait(lock);
            continue;
        }
        auto next = m_jobs.extract(m_jobs.begin());
        m_turns[std::get<0>(next.key())] = std::get<1>(next.key());
        lock.unlock();
        next.mapped().Serve();
        next = {};
        lock.lock();
    }
}

}
