// 100,000 datagrams a second from strangers, at an endpoint that somebody plays on. `core_%` is the share of a core
// that the transport's thread takes for them, `read_%` the share that it has read. The system has dropped the others,
// as it would drop those of a player.
#include <benchmark/benchmark.h>
#include <sys/socket.h>

#include <random>
#include <thread>

#include "bench/CpuTime.h"
#include "engine/Log.h"
#include "tests/net/transport/TestEndpoint.h"

namespace Drovix::Networking {
namespace {

double CpuOfOthers() { return CpuSeconds(CLOCK_PROCESS_CPUTIME_ID) - CpuSeconds(CLOCK_THREAD_CPUTIME_ID); }

void JunkOfTenMilliseconds(benchmark::State& p_state) {
    constexpr int DATAGRAMS = 1000, SIZE = 64;
    const Engine::LogCapture log;
    TestEndpoint server, player;
    const uint16_t port = server.Listen();
    const Socket stranger = OpenSocket(SOCK_DGRAM);
    const Endpoint target = MakeEndpoint(LOOPBACK, port);
    (void)connect(stranger.Handle(), reinterpret_cast<const sockaddr*>(&target), sizeof target);

    std::minstd_rand random;
    std::vector<uint8_t> junk(SIZE);
    double seconds = 0;
    server.Manager.ResetStats();
    for (auto _ : p_state) {
        const double before = CpuOfOthers();
        for (int i = 0; i < DATAGRAMS; ++i) {
            for (uint8_t& byte : junk) byte = static_cast<uint8_t>(random());
            // A third of them look like requests to connect.
            if (i % 3 == 0) junk[0] = 0x8F, junk[1] = 0xFF, junk[8] = 0x82;
            send(stranger.Handle(), junk.data(), junk.size(), 0);
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(9));
        seconds += CpuOfOthers() - before;
        server.Manager.Update();
    }
    const auto sent = static_cast<double>(p_state.iterations()) * DATAGRAMS;
    p_state.counters["core_%"] = 100 * seconds / (sent / 100'000);
    p_state.counters["read_%"] = 100 * static_cast<double>(server.Manager.GetBytesReceived()) / SIZE / sent;
    player.Call(port);
    if (!Until({&server, &player}, [&] { return server.Plugin->Peers.size() == 1; }))
        p_state.SkipWithError("The player did not get in");
}
BENCHMARK(JunkOfTenMilliseconds)->Iterations(300)->Unit(benchmark::kMillisecond);

}
}
