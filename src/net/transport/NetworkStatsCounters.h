// Numbers that several threads count at once.
#pragma once
#include <atomic>
#include <cstdint>
#include <limits>
#include <mutex>

namespace Drovix::Networking {

/// The traffic of one network manager since the last reset. A reader may see a datagram in one counter, and not yet in
/// another.
class NetworkStatsCounters {
public:
    int64_t NbBytesReceived() const { return m_nbBytesReceived; }
    int64_t NbBytesSent() const { return m_nbBytesSent; }
    int64_t NbPacketsReceived() const { return m_nbPacketsReceived; }
    int64_t NbPacketsSent() const { return m_nbPacketsSent; }
    int64_t NbFragmentReceived() const { return m_nbFragmentReceived; }
    int64_t NbFragmentSent() const { return m_nbFragmentSent; }

    void AddBytesReceived(int64_t p_count) { m_nbBytesReceived += p_count; }
    void AddBytesSent(int64_t p_count) { m_nbBytesSent += p_count; }
    void AddPacketReceived() { ++m_nbPacketsReceived; }
    void AddPacketSent() { ++m_nbPacketsSent; }
    void AddFragmentReceived() { ++m_nbFragmentReceived; }
    void AddFragmentSent() { ++m_nbFragmentSent; }

    void ResetStats() {
        for (auto* counter : {&m_nbBytesReceived, &m_nbBytesSent, &m_nbPacketsReceived, &m_nbPacketsSent,
                              &m_nbFragmentReceived, &m_nbFragmentSent})
            *counter = 0;
    }

private:
    std::atomic<int64_t> m_nbBytesReceived = 0;
    std::atomic<int64_t> m_nbBytesSent = 0;
    std::atomic<int64_t> m_nbPacketsReceived = 0;
    std::atomic<int64_t> m_nbPacketsSent = 0;
    std::atomic<int64_t> m_nbFragmentReceived = 0;
    std::atomic<int64_t> m_nbFragmentSent = 0;
};

/// Counts up to the maximum, and then begins again at the minimum. The very first number is the one after the minimum.
template <class T>
class ThreadSafeCounter {
public:
    ThreadSafeCounter(T p_minValue, T p_maxValue)
        : m_minValue(p_minValue), m_maxValue(p_maxValue), m_value(p_minValue) {}

    T Increment() {
        const std::lock_guard lock(m_lock);
        m_value = m_value == m_maxValue ? m_minValue : static_cast<T>(m_value + 1);
        return m_value;
    }

private:
    std::mutex m_lock;
    const T m_minValue;
    const T m_maxValue;
    T m_value;
};

class UShortCounter : public ThreadSafeCounter<uint16_t> {
public:
    explicit UShortCounter(uint16_t p_minValue = 0, uint16_t p_maxValue = std::numeric_limits<uint16_t>::max())
        : ThreadSafeCounter(p_minValue, p_maxValue) {}
};

}
