// Decides how far a client runs ahead of its server, and checks whether its predictions were right.
#include <cmath>
#include <map>

#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/components/TimeComponents.h"
#include "core/components/TransformComponents.h"
#include "core/loop/GameUpdate.h"
#include "core/math/Numbers.h"
#include "core/systems/Scheduled.h"
#include "data/body/Players.h"
#include "data/net/Clocks.h"
#include "data/net/Connections.h"
#include "data/net/NetworkConfig.h"
#include "data/replication/Snapshots.h"
#include "net/commands/CommandHandler.h"
#include "net/inputs/InputService.h"

namespace Drovix::Networking::Time {

struct PredictionDurationComputer : DrovSystem {
    static constexpr auto Whom = AllOf<Rtt>();

    void Initialize() { Game().UniqueEntity<Times::Tick>()->Replace<PredictionDuration>({}); }
    bool IsReady() { return Config().HasUnique<NetworkConfigComponent>(); }
    void Update(NetworkEntity& p_server) {
        const auto& config = Config().Unique<NetworkConfigComponent>();
        const float ticks = p_server.Get<Rtt>().Value * static_cast<float>(GameUpdate::Instance()->BaseTickRate);
        const auto roundTrip = ToInteger<uint8_t>(ticks);
        const uint8_t amount = std::min(std::max(roundTrip, config.MinPredictionAmount), config.MaxPredictionAmount);
        Game().ReplaceUniqueIfDifferent<PredictionDuration>(
            {static_cast<uint8_t>(config.PaddingPredictionAmount + amount)});
    }
};

/// Tells the server how far this client runs ahead. It does so again after a jump of the clock and to a new connection,
/// because the server has dropped the last message then, or never got it.
struct ClientPredictionSender : DrovSystem {
    static constexpr auto Whom = AllOf<Rtt>();

    void Update(NetworkEntity& p_server) {
        const State now{p_server.Get<Id>().Value, Game().Unique<PredictionDuration>().Value,
                        Game().Unique<Times::Tick>().Current - Game().Unique<Times::LocalTick>().Current};
        if (std::exchange(m_told, now) != now) CreateInput<ClientPrediction>(Role(), {now.Margin});
    }

private:
    struct State {
        uint32_t Connection = 0;
        uint8_t Margin = 0;
        uint32_t ClockOffset = 0;
        bool operator==(const State&) const = default;
    } m_told;
};

struct ClientPredictionHandler : CommandHandler<ClientPrediction> {
    void Handle(const ClientPrediction& p_margin, const Command& p_command) override {
        if (!p_command.Source)
            return JDebug::Log("Entity : " + p_command.Entity.ToText() + " hasn't networkCommandSource");
        NetworkEntity* client = Network().Find<Indices::NetworkClientId>(*p_command.Source);
        if (!client) return JDebug::LogWarning(Format("Client entity not found (ClientID=%d)", *p_command.Source));
        client->Replace<ClientPrediction>(p_margin);
    }
};

namespace {

struct PredictedTransform {
    Vector3 Position;
    Quaternion Rotation = Quaternion::IDENTITY, HeadRotation = Quaternion::IDENTITY;
};

using PredictedTransforms = std::map<uint32_t, PredictedTransform>;  // by tick

PredictedTransform GetPredictedTransform(const GameEntity& p_player) {
    const auto* position = p_player.TryGet<Transforms::Position>();
    const auto* rotation = p_player.TryGet<Transforms::Rotation>();
    return position && rotation ? PredictedTransform{position->Value, rotation->Value} : PredictedTransform();
}

/// Runs after a snapshot has been applied, and before the replay begins.
class ASnapshotChecker : public DrovSystem {
public:
    static constexpr auto Whom = AllOf<Players::LocalPlayer>();
    bool IsReady() {
        return Game().Is<Snapshots::SnapshotApplied>() && Game().HasUnique<Snapshots::LastSnapshotAppliedTick>();
    }

protected:
    /// The prediction for the tick of the snapshot; null when that tick is too long ago. When the clock was corrected,
    /// the client may have skipped the tick. Then its player stood as in the tick before.
    const PredictedTransform* Predicted() const {
        const auto& transforms = Role().State<PredictedTransforms>();
        const auto later = transforms.upper_bound(Game().Unique<Snapshots::LastSnapshotAppliedTick>().Value);
        return later == transforms.begin() ? nullptr : &std::prev(later)->second;
    }
};

}

struct LocalPlayerPredictedPositionSaver : DrovSystem {
    static constexpr auto Whom = AllOf<Players::LocalPlayer>();
    /// A snapshot is as old as the way here, and the client runs ahead by the way there and back. With a round trip of
    /// a second, this makes 50 ticks.
    static constexpr uint32_t TICKS_KEPT = 60;

    void Update(GameEntity& p_player) {
        auto& transforms = Role().State<PredictedTransforms>();
        const uint32_t tick = Game().Unique<Times::Tick>().Current;
        PredictedTransform& present = transforms[tick] = GetPredictedTransform(p_player);
        const GameEntity* head = Game().Find<Indices::PlayerHead>(p_player.Get<Id>().Value);
        if (const auto* turned = head ? head->TryGet<Transforms::Rotation>() : nullptr)
            present.HeadRotation = turned->Value;
        transforms.erase(transforms.begin(), transforms.lower_bound(tick - std::min(tick, TICKS_KEPT)));
    }
};

struct LocalPlayerFailedPredictionChecker : ASnapshotChecker {
    static constexpr float POSITION_THRESHOLD = 0.1f;
    static constexpr float ROTATION_THRESHOLD = 3;  // degrees

    void Update(GameEntity& p_player) {
        const PredictedTransform* predicted = Predicted();
        if (!predicted) return;
        const auto [position, rotation, headRotation] = GetPredictedTransform(p_player);
        Game().Set<PredictionFailed>(Distance(position, predicted->Position) > POSITION_THRESHOLD ||
                                     Angle(rotation, predicted->Rotation) > ROTATION_THRESHOLD);
    }
};

/// Snapshots report only turns of at least 0.16 degrees, and cut angles to tenths. When the difference is smaller than
/// that, the client keeps its own rotation. Otherwise the view would creep back after each turn, and shots would miss
/// the middle of the screen.
struct LocalPlayerRotationKeeper : ASnapshotChecker {
    void Update(GameEntity& p_player) {
        const PredictedTransform* predicted = Predicted();
        if (!predicted) return;
        Keep(&p_player, predicted->Rotation);
        Keep(Game().Find<Indices::PlayerHead>(p_player.Get<Id>().Value), predicted->HeadRotation);
    }

private:
    static void Keep(GameEntity* p_entity, Quaternion p_predicted) {
        const auto* told = p_entity ? p_entity->TryGet<Transforms::Rotation>() : nullptr;
        if (!told) return;
        const Vector3 off = p_predicted.EulerAngles() - told->Value.EulerAngles();
        const auto isUntold = [](float p_degrees) {
            const float turn = std::remainder(p_degrees, 360.f);
            return turn > -0.17f && turn < 0.27f;
        };
        if (isUntold(off.X) && isUntold(off.Y) && isUntold(off.Z))
            p_entity->Replace<Transforms::Rotation>({p_predicted});
    }
};

}

SCHEDULED(Networking::Time::PredictionDurationComputer)
SCHEDULED(Networking::Time::ClientPredictionSender)
SCHEDULED(Networking::Time::ClientPredictionHandler)
SCHEDULED(Networking::Time::LocalPlayerPredictedPositionSaver)
SCHEDULED(Networking::Time::LocalPlayerFailedPredictionChecker)
SCHEDULED(Networking::Time::LocalPlayerRotationKeeper)
