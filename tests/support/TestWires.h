// A network in memory for the roles of a TestMatch, as good or as bad as a test says. It behaves the same in every run.
#pragma once
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <random>
#include <span>
#include <vector>

#include "net/transport/NetworkProvider.h"

namespace Drovix {

class TestWires {
public:
    // These faults count for each datagram and each hop. Reliable datagrams only have the delay.
    double Delay = 0;     ///< seconds
    double Jitter = 0;    ///< datagrams take up to so many seconds longer, and so overtake each other
    double Loss = 0;      ///< from 0 to 1
    double Doubling = 0;  ///< from 0 to 1
    /// Datagrams take so many seconds longer each way on the connections with these ids.
    std::map<int32_t, double> Farther;
    /// From -1 to 1: delay and jitter are larger by this share on the way to a caller, and smaller on the way from it.
    double Slant = 0;
    /// Callers make their line seem so many seconds slower, there and back, to the transport of the other side.
    double HeldBack = 0;
    /// Sees every unreliable datagram, with its tag, and says whether it is lost.
    std::function<bool(std::span<const uint8_t>)> Drops;

    /// Callers turn to TCP, whatever they were asked for.
    bool BlocksUdp = false;
    /// A caller who comes from now on has this address; 0: it is on the machine of the listener.
    uint32_t AddressOfCallers = 0;

    /// Only the port of an address counts. A connection has the same id at both ends. The wires outlive the provider.
    std::unique_ptr<Networking::INetworkProvider> MakeProvider();
    /// Lets time pass and delivers what is due.
    void Advance(double p_seconds);
    double Now() const { return m_now; }

private:
    class End;
    class Provider;
    struct Datagram {
        std::shared_ptr<End> To;
        std::vector<uint8_t> Bytes;
    };

    void Post(std::shared_ptr<End> p_to, Networking::PacketMode p_mode, std::span<const uint8_t> p_bytes);
    double DelayOf(int32_t p_connection) const;
    double Chance() { return static_cast<double>(m_random()) / (1ull << 32); }

    double m_now = 0;
    int32_t m_nextId = 0;
    std::map<int32_t, Provider*> m_listeners;  // by port
    std::mutex m_lock;                         // snapshots are sent by workers
    std::mt19937 m_random{1};
    std::multimap<double, Datagram> m_underWay;  // by arrival
};

}
