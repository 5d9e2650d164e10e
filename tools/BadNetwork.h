// A bad mobile network between a caller and a listener of this machine: it delays, drops, doubles and reorders
// datagrams. The system's own tools for that are missing on many machines.
#pragma once
#include <poll.h>
#include <sys/socket.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstdint>
#include <list>
#include <mutex>
#include <queue>
#include <random>
#include <string_view>
#include <thread>
#include <vector>

#include "engine/Clock.h"
#include "net/transport/Sockets.h"

namespace Drovix::Networking {

struct NetworkProfile {
    std::string_view Name;
    double DelaySeconds;    ///< each way
    double JitterSeconds;   ///< more or less than that; what comes later may so arrive earlier
    double Loss;            ///< share of the datagrams
    double GapSeconds = 0;  ///< nothing at all passes for so long...
    double GapEverySeconds = 300;
    double Doubled = 0.01;  ///< share of the datagrams that arrive twice
};

constexpr NetworkProfile NETWORK_PROFILES[] = {
    {"wifi", 0.066, 0.011, 0.03},
    {"4g", 0.100, 0.015, 0.05},
    {"4g-poor", 0.185, 0.015, 0.06, 2, 300},
    {"worst", 0.215, 0.020, 0.08},
};
constexpr NetworkProfile CALM = {"calm", 0, 0, 0, 0, 300, 0};
constexpr NetworkProfile NO_NETWORK = {"none", 0, 0, 1};

/// Runs on a thread of its own as long as it lives.
class BadNetwork {
public:
    /// Callers connect to the port, 0 for any free one, instead of the target.
    BadNetwork(const NetworkProfile& p_profile, uint16_t p_port, const Endpoint& p_target, uint32_t p_seed = 1)
        : m_profile(p_profile), m_target(p_target), m_random(p_seed), m_front(OpenSocket(SOCK_DGRAM)) {
        Bind(m_front, MakeEndpoint(LOOPBACK, p_port));
        m_thread = std::thread([this] { Run(); });
    }
    ~BadNetwork() {
        m_stop.Set();
        m_thread.join();
    }

    uint16_t Port() const { return PortOf(m_front.LocalEndpoint()); }

    /// Uses this profile from now on. Any thread, like the next function.
    void ChangeTo(const NetworkProfile& p_profile) {
        const std::lock_guard lock(m_lock);
        m_profile = p_profile;
    }
    /// Does what happens when a phone leaves its wifi: the target gets the callers' datagrams from other addresses, and
    /// what it sends to the old ones is lost.
    void MoveCallers() { m_callersMove = true; }

private:
    /// The target sees each caller as a port of ours.
    struct Caller {
        Endpoint From;
        Socket Back;
    };
    struct Datagram {
        double Due;
        const Socket* Through;
        Endpoint To;
        std::vector<char> Bytes;
        bool operator<(const Datagram& p_other) const { return Due > p_other.Due; }  // the earliest is on top
    };

    void Run() {
        while (true) {
            std::vector<pollfd> handles = {{m_stop.Handle(), POLLIN, 0}, {m_front.Handle(), POLLIN, 0}};
            for (const Caller& caller : m_callers) handles.push_back({caller.Back.Handle(), POLLIN, 0});
            poll(handles.data(), handles.size(), m_onTheWay.empty() ? 1000 : 1);
            if (handles[0].revents) return;
            if (m_callersMove.exchange(false))
                for (Caller& caller : m_callers) caller.Back = OpenBack();
            Endpoint from;
            for (std::vector<char> bytes; Receive(m_front, bytes, from);) Carry(CallerAt(from).Back, m_target, bytes);
            for (const Caller& caller : m_callers)
                for (std::vector<char> bytes; Receive(caller.Back, bytes, from);) Carry(m_front, caller.From, bytes);
            Deliver();
        }
    }

    static bool Receive(const Socket& p_socket, std::vector<char>& p_bytes, Endpoint& p_from) {
        constexpr size_t LARGEST = 65536;
        p_bytes.resize(LARGEST);
        socklen_t size = sizeof(p_from);
        const ssize_t count =
            recvfrom(p_socket.Handle(), p_bytes.data(), p_bytes.size(), 0, reinterpret_cast<sockaddr*>(&p_from), &size);
        p_bytes.resize(std::max<ssize_t>(count, 0));
        return count >= 0;
    }

    const Caller& CallerAt(const Endpoint& p_from) {
        const auto known = std::ranges::find_if(m_callers, [&](const Caller& p_caller) {
            return PortOf(p_caller.From) == PortOf(p_from) && AddressOf(p_caller.From) == AddressOf(p_from);
        });
        if (known != m_callers.end()) return *known;
        return m_callers.emplace_back(p_from, OpenBack());
    }
    static Socket OpenBack() {
        Socket back = OpenSocket(SOCK_DGRAM);
        Bind(back, MakeEndpoint(LOOPBACK, 0));
        return back;
    }

    void Carry(const Socket& p_through, const Endpoint& p_to, const std::vector<char>& p_bytes) {
        std::uniform_real_distribution<double> share(0, 1);
        const double now = Engine::SecondsSinceStart();
        const NetworkProfile profile = Profile();
        const bool isInGap =
            std::fmod(now - m_startTime, profile.GapEverySeconds) > profile.GapEverySeconds - profile.GapSeconds;
        if (isInGap || share(m_random) < profile.Loss) return;
        std::uniform_real_distribution<double> jitter(-profile.JitterSeconds, profile.JitterSeconds);
        const int copies = share(m_random) < profile.Doubled ? 2 : 1;
        for (int i = 0; i < copies; ++i)
            m_onTheWay.push({now + profile.DelaySeconds + jitter(m_random), &p_through, p_to, p_bytes});
    }

    void Deliver() {
        for (; !m_onTheWay.empty() && m_onTheWay.top().Due <= Engine::SecondsSinceStart(); m_onTheWay.pop()) {
            const Datagram& datagram = m_onTheWay.top();
            sendto(datagram.Through->Handle(), datagram.Bytes.data(), datagram.Bytes.size(), 0,
                   reinterpret_cast<const sockaddr*>(&datagram.To), sizeof(datagram.To));
        }
    }

    NetworkProfile Profile() const {
        const std::lock_guard lock(m_lock);
        return m_profile;
    }

    mutable std::mutex m_lock;
    NetworkProfile m_profile;  // guarded by m_lock
    std::atomic<bool> m_callersMove = false;
    const Endpoint m_target;
    const double m_startTime = Engine::SecondsSinceStart();
    std::mt19937 m_random;
    Socket m_front;
    std::list<Caller> m_callers;
    std::priority_queue<Datagram> m_onTheWay;
    WakeSignal m_stop;
    std::thread m_thread;
};

}
