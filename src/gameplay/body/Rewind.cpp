// A player aims at the others as they were some ticks ago. So client and server remember how everybody who can be hit
// stood, and test each attack against what its attacker saw.
#include "gameplay/body/Rewind.h"

#include <algorithm>
#include <map>

#include "core/components/Components.h"
#include "core/components/TimeComponents.h"
#include "core/math/Vectors.h"
#include "core/systems/Scheduled.h"
#include "core/views/WorldTransformComputer.h"
#include "data/ai/AIState.h"
#include "data/avatars/Animation.h"
#include "data/body/Transforms.h"
#include "data/combat/Health.h"
#include "data/net/Connections.h"
#include "data/net/NetworkConfig.h"
#include "ecs/events/EventSystem.h"
#include "net/time/ShownPast.h"

namespace Drovix::Transforms {

using Avatars::Animation::AvatarPose;

/// This is enough for a round trip of 300 ms with its jitter: 10 ticks there and back, 7 that the client runs ahead, 3
/// between two snapshots, 3 for the jitter, and 1 for the click. Players with a longer way can't hit people who have
/// long been behind a wall.
static constexpr int32_t LONGEST_PAST = 24;

namespace {

/// Sets components of entities for a moment: only the objects of the entity hear of it.
class SilentSetter {
public:
    explicit SilentSetter(Contexts& p_role) {
        Add<Position>(p_role);
        Add<Rotation>(p_role);
        Add<AvatarPose>(p_role);
    }
    void Put(GameEntity& p_entity, ComponentNumber p_number, AnyComponent p_component) const {
        p_entity.PutSilently(p_number, std::move(p_component));
        m_events.at(p_number)->DeliverTo(p_entity);
    }

private:
    template <class T>
    void Add(Contexts& p_role) {
        (m_events[NUMBER<In::Game, T>] = MakeEventSystem<T>(p_role.game))->SetActive(false);
    }
    std::map<ComponentNumber, std::unique_ptr<EventSystem>> m_events;
};

int32_t SnapshotInterval(Contexts& p_role) {
    return std::max<int32_t>(p_role.config.UniqueOrDefault<Networking::NetworkConfigComponent>().SnapshotFrequency, 1);
}

/// Clients show a new pose at once, but move an entity to its new place in the time from one snapshot to the next. So
/// the pose that an attacker sees is not as old as the place.
int32_t AgeOfPose(Contexts& p_role, int32_t p_ageOfPlace) {
    if (!p_role.IsServer()) return p_ageOfPlace;
    const int32_t interval = SnapshotInterval(p_role), newest = std::max(p_ageOfPlace - interval, 0);
    const uint32_t known = p_role.game.Unique<Times::Tick>().Current - newest;
    return std::max(newest + static_cast<int32_t>(known % interval), 1);
}

AnyComponent TryShare(const GameEntity& p_entity, ComponentNumber p_number) {
    return p_entity.Entity::Has(p_number) ? p_entity.Entity::Get(p_number) : AnyComponent();
}

}

int32_t AgeSeenBy(Contexts& p_role, const GameEntity& p_attacker, EAim p_aim) {
    const auto ownAge = static_cast<int32_t>(p_aim);
    // In a replay, nobody is hit (CombatUtility::ApplyDamage).
    if (!p_role.IsServer()) return p_role.IsReplaying ? 0 : ownAge;
    const auto* client = p_attacker.TryGet<Networking::NetworkClientRef>();
    if (!client || p_attacker.Has<AI::BehaviourTree>()) return 0;
    // The age is below 0 when a client's inputs come late, as after a change from Wi-Fi to a mobile network.
    const int32_t age = p_role.State<Networking::Time::ShownPast>().TicksOf(client->Id, SnapshotInterval(p_role));
    return std::clamp(ownAge + age, 0, LONGEST_PAST);
}

struct PositionBufferAdder : DrovSystem {
    static constexpr auto Whom = AllOf<Combat::Damages::CurrentHealth, Position>().NoneOf<PositionBuffer, Inactive>();
    void Update(GameEntity& p_entity) {
        // A client tests only the attacks of its own player, who sees the last tick.
        const int32_t length = IsServer() ? LONGEST_PAST : static_cast<int32_t>(EAim::AtPicture);
        auto history = std::allocate_shared<Collections::Historic<PastBody>>(
            Engine::Pooled<Collections::Historic<PastBody>>(), length);
        p_entity.Add<PositionBuffer>({std::move(history)});
    }
};

struct PositionBufferUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<PositionBuffer, Position>().NoneOf<Inactive>();
    void Update(GameEntity& p_entity) {
        p_entity.Get<PositionBuffer>().Buffer->Push({p_entity.Get<Position>().Value,
                                                     TryShare(p_entity, NUMBER<In::Game, Rotation>),
                                                     TryShare(p_entity, NUMBER<In::Game, AvatarPose>)});
    }
};

/// The screens of others still show the body of somebody who has just got up. Shots at that body must not hit.
struct PastOfFallenForgetter : DrovSystem {
    static constexpr auto Whom = AllOf<Combat::Damages::KnockedOut>();
    static constexpr ETrigger When = ETrigger::Removed;
    void Update(GameEntity& p_entity) {
        if (p_entity.IsEnabled() && p_entity.Has<PositionBuffer>()) p_entity.Get<PositionBuffer>().Buffer->Clear();
    }
};

SeenByAttacker::SeenByAttacker(Contexts& p_role, const GameEntity& p_attacker, int32_t p_age, Vector3 p_from,
                               Vector3 p_to)
    : m_role(p_role) {
    // An NPC's body reaches so far from its feet, even the largest one.
    constexpr float REACH = 5, OUT_OF_REACH = 10000;
    if (p_age == 0) return;
    const int32_t ageOfPose = AgeOfPose(p_role, p_age);
    const Vector3 way = p_to - p_from;
    const auto isNear = [&](Vector3 p_place) {
        const float part = Clamp(Dot(p_place - p_from, way) / std::max(way.SqrLength(), 1e-6f), 0, 1);
        return (p_from + way * part - p_place).SqrLength() < REACH * REACH;
    };
    for (GameEntity& entity : p_role.game.GetGroup(PositionBufferUpdater::Whom)) {
        if (&entity == &p_attacker) continue;
        const Vector3 present = entity.Get<Position>().Value;
        const auto& history = *entity.Get<PositionBuffer>().Buffer;
        // Without a past body, the attacker saw the entity lying, or at a place that it has left by a jump, or not at
        // all. Nobody was seen where it is now, so nobody is hit there. Entry 0 is the end of the last tick, which is 1
        // tick old for an attack in this one.
        const PastBody* body = history.Count() >= p_age ? &history.Get(p_age - 1) : nullptr;
        const Vector3 past = body ? body->Position : present - UP * OUT_OF_REACH;
        if (!entity.Has<Parent>() && !isNear(past) && !isNear(present)) continue;
        if (!Vector3Util::Approximately(past, present))
            MoveBack(entity, NUMBER<In::Game, Position>, MakeComponent<Position>({past}));
        if (!body) continue;
        MoveBack(entity, NUMBER<In::Game, Rotation>, body->Rotation);
        MoveBack(entity, NUMBER<In::Game, AvatarPose>, history.Get(ageOfPose - 1).Pose);
    }
}

void SeenByAttacker::MoveBack(GameEntity& p_entity, ComponentNumber p_number, const AnyComponent& p_past) {
    const AnyComponent present = TryShare(p_entity, p_number);
    if (!p_past || !present || p_past == present) return;
    m_moved.push_back({p_entity, p_number, present});
    m_role.State<SilentSetter>().Put(p_entity, p_number, p_past);
}

SeenByAttacker::~SeenByAttacker() {
    for (auto& [handle, number, present] : m_moved)
        if (GameEntity* entity = handle.Get(); entity && entity->Entity::Has(number))
            m_role.State<SilentSetter>().Put(*entity, number, std::move(present));
}

}

SCHEDULED(Transforms::PositionBufferAdder)
SCHEDULED(Transforms::PositionBufferUpdater)
SCHEDULED(Transforms::PastOfFallenForgetter)
