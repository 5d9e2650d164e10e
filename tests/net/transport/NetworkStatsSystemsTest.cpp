/*
 * Runs the two statistics systems through 32 ticks on a relay with three entities: one whose
 * manager has traffic, one whose manager is silent and one without a manager. The injector is
 * added before the updater, and the traffic is counted before Execute, so that a run finds the
 * bytes of its own tick.
 */
#include "net/transport/NetworkStatsSystems.h"

#include <gtest/gtest.h>

#include "app/Types.h"
#include "core/loop/GameUpdate.h"
#include "core/systems/Scheduled.h"
#include "tests/net/transport/TestEndpoint.h"

namespace Drovix::Networking {
namespace {

TEST(NetworkStatsSystems, KeepTheTrafficOfEachTickOfTheLastSecond) {
    const GameUpdate update(30, 1);
    TypesOfProgram();
    Contexts relay(ETarget::Relay, nullptr);
    Systems feature;
    feature.Add(Make<NetworkStatsInjector>(relay));
    feature.Add(Make<NetworkStatsHistoricUpdater>(relay));

    // A relay has two managers.
    const auto upstream = std::make_shared<NetworkManager>(std::make_unique<Udp::UdpNetworkProvider>(), true);
    const auto silent = std::make_shared<NetworkManager>(std::make_unique<Udp::UdpNetworkProvider>());
    NetworkEntity& counted = relay.network.CreateEntity();
    NetworkEntity& uncounted = relay.network.CreateEntity();
    relay.network.CreateEntity().Add<NetworkHolder>({});
    counted.Add<NetworkHolder>({upstream});
    uncounted.Add<NetworkHolder>({silent});

    // Tick n sends n bytes, so a value tells its tick. The history keeps 30 of the 32: index 0 is
    // the newest, 32, and index 29 is 32 - 29 = 3. Ticks 1 and 2 have fallen out.
    for (int tick = 1; tick <= 32; ++tick) {
        upstream->Statistics()->AddBytesSent(tick);
        upstream->Statistics()->AddPacketReceived();
        feature.Execute();
        EXPECT_EQ(counted.Get<NetworkStats>().NbBytesSent, tick) << "the bytes of this tick alone";
    }
    const NetworkStatsHistoric& historic = counted.Get<NetworkStatsHistoric>();
    EXPECT_EQ(historic.NbBytesSent->Count(), 30);
    EXPECT_EQ(historic.NbBytesSent->Get(0), 32);
    EXPECT_EQ(historic.NbBytesSent->Get(29), 3);
    EXPECT_EQ(historic.NbPacketsReceived->Get(29), 1);
    EXPECT_TRUE(counted.Has<NetworkProviderStats>());
    // Unlike `upstream`, this manager was made without the second argument `true`, and its entity
    // gets no statistics.
    EXPECT_FALSE(uncounted.Has<NetworkStats>());
    EXPECT_FALSE(uncounted.Has<NetworkStatsHistoric>());

    uncounted.Add<NetworkStats>({});
    EXPECT_EQ(relay.network.UniqueEntity<NetworkStats>(), &counted) << "the first, though there are two";
}

}
}
