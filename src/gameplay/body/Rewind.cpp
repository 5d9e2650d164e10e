// A player aims at the places where the others were some ticks ago. So client and server remember the places of
// everybody who can be hit, and test each attack against those that its attacker saw.
#include "gameplay/body/Rewind.h"

#include <algorithm>

#include "core/components/Components.h"
#include "core/math/Vectors.h"
#include "core/systems/Scheduled.h"
#include "core/views/WorldTransformComputer.h"
#include "data/ai/AIState.h"
#include "data/body/Transforms.h"
#include "data/combat/Health.h"
#include "data/net/Connections.h"
#include "data/net/NetworkConfig.h"
#include "ecs/events/EventSystem.h"
#include "net/time/ShownPast.h"

namespace Drovix::Transforms {

/// Enough for a round trip of 300 ms with its jitter: 10 ticks there and back, 7 that the client runs ahead, 3 between
/// two snapshots, and 3 for the jitter. Whoever has a longer way can't hit people who have long been behind a wall.
static constexpr int32_t LONGEST_PAST = 23;

namespace {

/// Tells the objects of an entity about a position that was set silently.
struct PositionTeller {
    explicit PositionTeller(Contexts& p_role) : Event(MakeEventSystem<Position>(p_role.game)) {
        Event->SetActive(false);
    }
    const std::unique_ptr<EventSystem> Event;
};

int32_t AgeSeenBy(Contexts& p_role, const GameEntity& p_attacker, EAim p_aim) {
    const auto ownAge = static_cast<int32_t>(p_aim);
    // In a replay, nobody is hit (CombatUtility::ApplyDamage).
    if (!p_role.IsServer()) return p_role.IsReplaying ? 0 : ownAge;
    const auto* client = p_attacker.TryGet<Networking::NetworkClientRef>();
    if (!client || p_attacker.Has<AI::BehaviourTree>()) return 0;
    const auto* config = p_role.config.TryUnique<Networking::NetworkConfigComponent>();
    // Below 0 when a client's inputs come late, as after a change from Wi-Fi to a mobile network.
    return std::clamp(ownAge + p_role.State<Networking::Time::ShownPast>().TicksOf(
                                   client->Id, config ? config->SnapshotFrequency : 0),
                      0, LONGEST_PAST);
}

void MoveSilently(Contexts& p_role, GameEntity& p_entity, AnyComponent p_position) {
    p_entity.PutSilently(NUMBER<In::Game, Position>, std::move(p_position));
    p_role.State<PositionTeller>().Event->DeliverTo(p_entity);
}

}

struct PositionBufferAdder : DrovSystem {
    static constexpr auto Whom = AllOf<Combat::Damages::CurrentHealth, Position>().NoneOf<PositionBuffer, Inactive>();
    void Update(GameEntity& p_entity) {
        auto history = std::allocate_shared<Collections::Historic<Vector3>>(
            Engine::Pooled<Collections::Historic<Vector3>>(), LONGEST_PAST);
        for (int32_t i = 0; i < LONGEST_PAST; ++i) history->Push(p_entity.Get<Position>().Value);
        p_entity.Add<PositionBuffer>({std::move(history)});
    }
};

struct PositionBufferUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<PositionBuffer, Position>().NoneOf<Inactive>();
    void Update(GameEntity& p_entity) { p_entity.Get<PositionBuffer>().Buffer->Push(p_entity.Get<Position>().Value); }
};

SeenByAttacker::SeenByAttacker(Contexts& p_role, const GameEntity& p_attacker, Vector3 p_from, Vector3 p_to, EAim p_aim)
    : m_role(p_role) {
    /// From the feet of the largest NPC to any part of it.
    constexpr float REACH = 5;
    const int32_t age = AgeSeenBy(p_role, p_attacker, p_aim);
    if (age == 0) return;
    const Vector3 way = p_to - p_from;
    const auto isNear = [&](Vector3 p_place) {
        const float part = Clamp(Dot(p_place - p_from, way) / std::max(way.SqrLength(), 1e-6f), 0, 1);
        return (p_from + way * part - p_place).SqrLength() < REACH * REACH;
    };
    for (GameEntity& entity : p_role.game.GetGroup(PositionBufferUpdater::Whom)) {
        if (&entity == &p_attacker) continue;
        const Vector3 present = entity.Get<Position>().Value;
        // Entry 0 is the place at the end of the last tick, which is 1 tick old for an attack in this one.
        const Vector3 past = entity.Get<PositionBuffer>().Buffer->Get(age - 1);
        if (Vector3Util::Approximately(past, present)) continue;
        if (entity.Has<Parent>() || isNear(past) || isNear(present)) {
            m_moved.push_back({entity, entity.Share<Position>()});
            MoveSilently(p_role, entity, MakeComponent<Position>({past}));
        }
    }
}

SeenByAttacker::~SeenByAttacker() {
    for (auto& [handle, present] : m_moved)
        if (GameEntity* entity = handle.Get(); entity && entity->Has<Position>())
            MoveSilently(m_role, *entity, std::move(present));
}

}

SCHEDULED(Transforms::PositionBufferAdder)
SCHEDULED(Transforms::PositionBufferUpdater)
