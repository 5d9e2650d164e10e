/*
 * Measures the path of players' inputs through a server: packets enter the receiver, the tick
 * turns them into commands for their targets, and the benchmark destroys these before the next
 * tick. Peer, rights and player entity are tied together by one shared id. The tick number also
 * drives the server's clock, so the simulated time doesn't depend on how fast the benchmark runs.
 */
#include <benchmark/benchmark.h>

#include "bench/Allocations.h"
#include "data/body/Players.h"
#include "net/inputs/InputPlugins.h"
#include "net/sessions/NetworkSetup.h"
#include "tests/net/TestInputs.h"
#include "tests/net/transport/TestPeer.h"

namespace Drovix::Networking {
namespace {

/// A tick of a server whose players all walk and look around. Each player sends the newest datagram and two
/// repetitions. The time ends when both commands have got their target and are gone again.
void InputsOfOneTick(benchmark::State& p_state) {
    const Engine::LogCapture log;
    const BareRole server(ETarget::Server);
    Contexts& role = *server.State;
    uint32_t tick = 0;
    // Thirty ticks make a second: at tick 90 the clock shows 3.0. The lambda holds a reference, so
    // it follows every step of the counter.
    role.State<NetworkSetup>().Now = [&tick] { return tick / 30.0; };
    InputReceiver receiver(role);
    std::vector<std::shared_ptr<Peer>> peers;
    for (uint16_t id = 2; id < 2 + p_state.range(0); ++id) {
        peers.push_back(std::make_shared<Peer>(std::make_shared<TestPeer>(id, EClientType::Client)));
        role.State<NetworkPeerResolver>().AddPeer(peers.back(), id);
        role.State<NetworkPeerResolver>().SetRights(id, UpTo(ESender::Player));
        GameEntity& player = role.game.CreateEntity();
        player.Add<Id>({id});
        player.Set<Players::Player>(true);
        player.Add<NetworkClientRef>({id});
    }
    role.State<InputCommandInjector>().SetSimulationOrder(ESimulationOrder::During);
    const HandlerRegistration handlers[] = {
        role.State<InputCommandInjector>().RegisterHandler(NUMBER<In::Commands, Controls::Swipe>),
        role.State<InputCommandInjector>().RegisterHandler(NUMBER<In::Commands, Controls::JoystickPosition>)};
    const auto commands = role.commands.GetGroup(AllOf<Commands::CommandTarget>());
    const auto movements = MakeComponent<PlayerMovements>({Controls::Swipe{{0.1f, 0}}, {{{0, 1}}}});

    std::vector<CommandsEntity*> handled;
    size_t allocations = 0;
    const auto runTick = [&] {
        const auto datagram = [&](uint32_t p_tick) {
            return InputPacket({.Id = p_tick, .Tick = p_tick, .DataKey = DATA_KEY<PlayerMovements>}, movements);
        };
        ++tick;
        // Newest first: tick 10 sends 13, 12 and 11, of which tick 9 has already sent 12 and 11.
        const Packet datagrams[] = {datagram(tick + 3), datagram(tick + 2), datagram(tick + 1)};
        // Taken after the packets are built, so their own allocations don't count, though the time
        // to build them does.
        const size_t before = s_allocations;
        for (const std::shared_ptr<Peer>& peer : peers)
            for (const Packet& packet : datagrams) receiver.MessageReceived(*peer, packet);
        server.RunTick(tick);
        commands.CopyTo(handled);
        for (CommandsEntity* command : handled) role.commands.Destroy(*command);
        allocations += s_allocations - before;
    };
    while (tick < 100) runTick();
    allocations = 0;
    for (auto _ : p_state) runTick();
    // This counts the last tick's commands alone, while the allocations are the sum of all timed
    // ticks.
    p_state.counters["commands"] = static_cast<double>(handled.size());
    p_state.counters["allocations"] = static_cast<double>(allocations);
}
BENCHMARK(InputsOfOneTick)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

}
}
