// A client pings its server. From the answers it learns the delay, and the time on the server's clock.
#include <cmath>
#include <numeric>

#include "core/base/JDebug.h"
#include "core/collections/Historic.h"
#include "core/components/Components.h"
#include "core/components/TimeComponents.h"
#include "core/loop/GameUpdate.h"
#include "core/math/Geometry.h"
#include "core/math/Numbers.h"
#include "core/systems/Scheduled.h"
#include "data/net/Clocks.h"
#include "data/net/NetworkConfig.h"
#include "net/commands/CommandHandler.h"
#include "net/inputs/InputService.h"
#include "net/sessions/NetworkSetup.h"

namespace Drovix::Networking::Time {

/// Pings carry their time in single precision, which after a week can't tell two ticks apart. So the clock of pings
/// begins again at 0 after somewhat more than an hour.
static constexpr float PERIOD_SECONDS = 4096;

static float Now(Contexts& p_role) {
    return static_cast<float>(std::fmod(p_role.State<NetworkSetup>().Now(), PERIOD_SECONDS));
}
static float RoundTripOf(const LastPingResponse& p_answer) {
    const float seconds = p_answer.ResponseReceiverLocalTime - p_answer.RequestSenderLocalTime;
    return seconds < 0 ? seconds + PERIOD_SECONDS : seconds;
}

struct PingSender : DrovSystem {
    void Execute() {
        const auto* tick = Game().TryUnique<Times::LocalTick>();
        const auto* config = Config().TryUnique<NetworkConfigComponent>();
        if (!tick || !config) return;
        if (const uint8_t frequency = config->PingFrequency; frequency != 0 && tick->Current % frequency == 0)
            CreateInput<PingRequest>(Role(), {Now(Role())});
    }
};

struct PingRequestHandler : CommandHandler<PingRequest> {
    void Handle(const PingRequest& p_ping, const Command& p_command) override {
        if (!p_command.Source || !Role().State<NetworkPeerResolver>().TryResolveClient(*p_command.Source)) return;
        CreateInput<PingResponse>(Role(), {p_ping.SenderLocalTime, Game().Unique<Times::Tick>().Current},
                                  *p_command.Source);
    }
};

struct PingResponseHandler : CommandHandler<PingResponse> {
    void Handle(const PingResponse& p_answer, const Command& p_command) override {
        if (!p_command.Source)
            return JDebug::Log("pingResEntity : " + p_command.Entity.ToText() + " has no NetworkCommandSource");
        if (NetworkEntity* server = Network().Find<Indices::NetworkClientId>(*p_command.Source))
            server->Replace<LastPingResponse>(
                {p_answer.RequestSenderLocalTime, p_answer.ResponseSenderTick, Now(Role())});
    }
};

struct RTTComputer : DrovSystem {
    static constexpr auto Whom = AllOf<LastPingResponse>();

    void Update(NetworkEntity& p_server) {
        const auto& config = Config().Unique<NetworkConfigComponent>();
        if (!p_server.Has<RttBuffer>())
            p_server.Add<RttBuffer>({std::vector<float>(std::max<size_t>(config.RttBufferSize, 1))});
        p_server.Change<RttBuffer>([&](RttBuffer& p_ring) {
            p_ring.Values[p_ring.CurrentIndex] = RoundTripOf(p_server.Get<LastPingResponse>());
            p_ring.CurrentIndex = (p_ring.CurrentIndex + 1) % static_cast<int32_t>(p_ring.Values.size());
        });
        p_server.Replace<Rtt>({MathExtension::GetPercentile(p_server.Get<RttBuffer>().Values, config.RttPercentile)});
    }
};

/// Corrects a small error by ticking a little faster or slower, which nobody sees, and a large one by a jump.
struct ServerTimeFollower : DrovSystem {
    static constexpr auto Whom = AllOf<LastPingResponse>();
    static constexpr float MAX_ERROR = 5;  // ticks
    static constexpr float MAX_DRIFT = 2;  // ticks a second

    void Update(NetworkEntity& p_server) {
        // The measurements of the last server would hide for seconds that the clock is wrong for the new one.
        const uint32_t connection = p_server.Get<Id>().Value;
        if (std::exchange(m_connection, connection) != connection) m_serverDiffs.Clear();

        GameUpdate& loop = *GameUpdate::Instance();
        const auto rate = static_cast<float>(loop.BaseTickRate);
        const LastPingResponse& answer = p_server.Get<LastPingResponse>();
        // A client handles in its next tick what has arrived, and a server in the one after it.
        const float bothWays = std::max(RoundTripOf(answer) * rate - 1, 0.f);
        const auto wayBack = RoundToInteger<uint8_t>(bothWays * 0.5f);
        const uint32_t estimate = answer.ResponseSenderTick + wayBack;
        uint32_t serverTick = Game().Unique<ServerTick>().Current;
        m_serverDiffs.Push(static_cast<float>(int64_t{estimate} - serverTick));
        const float mean = std::accumulate(m_serverDiffs.begin(), m_serverDiffs.end(), 0.f) /
                           static_cast<float>(m_serverDiffs.Count());

        if (std::abs(mean) > MAX_ERROR) {
            m_serverDiffs.Clear();
            Game().ReplaceUnique<ServerTick>({estimate});
            serverTick = static_cast<uint32_t>(serverTick + ToInteger<int64_t>(mean));
        } else if (!Overlaps(Role().State<NetworkSetup>().RolesOfProcess, ETarget::Server)) {
            // In a process that also has the server, changing the rate would change the server's clock too.
            loop.SetTargetTickRate(rate + Clamp(mean, -MAX_DRIFT, MAX_DRIFT));
        }
        p_server.Replace<NetworkInfo>(
            {ToInteger<int32_t>(mean), static_cast<int32_t>(serverTick - Game().Unique<Times::Tick>().Current)});
    }

private:
    Collections::Historic<float> m_serverDiffs{10};
    uint32_t m_connection = 0;
};

struct LastPingRemover : DrovSystem {
    static constexpr auto Whom = AllOf<LastPingResponse>();
    void Cleanup(NetworkEntity& p_server) { p_server.Remove<LastPingResponse>(); }
};

}

SCHEDULED(Networking::Time::PingSender)
SCHEDULED(Networking::Time::PingRequestHandler)
SCHEDULED(Networking::Time::PingResponseHandler)
SCHEDULED(Networking::Time::RTTComputer)
SCHEDULED(Networking::Time::ServerTimeFollower)
SCHEDULED(Networking::Time::LastPingRemover)
