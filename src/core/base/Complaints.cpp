/*
 * Thins out the complaints that one client causes. An About marks its client as the one to blame
 * on the current thread, and Count then looks up that client's counter for the kind of complaint.
 * The counter decides whether the line is logged and with which addition.
 */
#include "core/base/Complaints.h"

#include "core/base/Format.h"
#include "engine/Clock.h"

namespace Drovix::JDebug {

static thread_local const Complaints::About* t_blamed = nullptr;

static bool IsPowerOfTen(uint64_t p_number) {
    // Needs at least 1: zero would recurse without end.
    return p_number == 1 || (p_number % 10 == 0 && IsPowerOfTen(p_number / 10));
}

Complaints::About::About(Complaints& p_complaints, uint16_t p_clientId)
    : m_complaints(p_complaints), m_clientId(p_clientId) {
    t_blamed = this;
}
Complaints::About::~About() { t_blamed = nullptr; }

std::optional<std::string> Complaints::Count(std::string_view p_kind) {
    return t_blamed ? t_blamed->m_complaints.CountFor(t_blamed->m_clientId, p_kind) : "";
}

std::optional<std::string> Complaints::CountFor(uint16_t p_clientId, std::string_view p_kind) {
    constexpr double SECONDS_KEPT = 60;
    constexpr size_t MANY = 1000;
    const double now = Engine::SecondsSinceStart();
    const auto isOld = [&](const auto& p_entry) { return now - p_entry.second.LastTime > SECONDS_KEPT; };
    // Forgetting old entries only when there are many keeps the usual call cheap.
    if (m_kinds.size() >= MANY) std::erase_if(m_kinds, isOld);

    const auto entry = m_kinds.try_emplace({p_clientId, std::string(p_kind)}).first;
    if (isOld(*entry)) entry->second.Count = 0;
    // Lines that aren't logged also renew the time, so the count restarts only after real silence.
    entry->second.LastTime = now;
    const uint64_t count = ++entry->second.Count;
    constexpr uint64_t FIRST = 10;
    if (count <= FIRST) return "";
    // The 11th to the 99th give none, the 100th gives " (ClientID=5, 100 times)" for client 5.
    if (!IsPowerOfTen(count)) return std::nullopt;
    return Format(" (ClientID=%d, %llu times)", p_clientId, static_cast<unsigned long long>(count));
}

}
