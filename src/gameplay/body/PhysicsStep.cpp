// A role's physics world makes one step in each tick, also in replayed ticks.
#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/components/TimeComponents.h"
#include "core/components/TransformComponents.h"
#include "core/components/ViewComponents.h"
#include "core/life/EventSystems.h"
#include "core/systems/Scheduled.h"
#include "core/views/DrovPhysics.h"
#include "core/views/ObjectView.h"
#include "data/avatars/Animation.h"
#include "data/body/Physics.h"
#include "data/body/Players.h"
#include "data/realm/Realms.h"
#include "gameplay/realm/RealmUtil.h"

namespace Drovix::Physics {

static bool IsGroundLoaded(GameContext& p_game) {
    using namespace Realms;
    return RealmUtil::AreTilesLoaded(p_game.GetGroup(AllOf<Views::ShouldLoadView>().AnyOf<Tile, HQTile>()), p_game);
}

/// Tells the views of changes now, because the objects must be in their places before the physics step.
template <class T>
struct EarlyEvents : Systems {
    EarlyEvents(Contexts& p_role, std::string_view p_name) : Systems(p_name) { Add(MakeEventSystem<T>(p_role.game)); }
};
struct GameParentEventSystem : EarlyEvents<Parent> {
    explicit GameParentEventSystem(Contexts& p_role)
        : EarlyEvents(p_role, "GameParentEventSystem"),
          m_removal(p_role.State<MatchEvents>().All.OfRemoval<Parent, In::Game>()) {}

    /// An object must be free before it hears of its new position, which would count from the former parent otherwise.
    void Execute() override {
        EarlyEvents::Execute();
        m_removal.Execute();
    }

private:
    EventSystem& m_removal;
};
/// Hundreds of players move in each tick, so this tells each of their movements once, and not again at the end of the
/// tick.
/// When a client replays ticks, others stand where the last snapshot says, and afterwards they go back to where they
/// are shown. Only those near the own player can be in its way, so the objects of all others stay where they are.
template <class T>
struct EarlyMoves : Systems {
    EarlyMoves(Contexts& p_role, std::string_view p_name)
        : Systems(p_name), m_role(p_role), m_event(p_role.State<MatchEvents>().All.Of<T, In::Game>()) {}

    void Execute() override {
        const GameEntity* player = m_role.IsReplaying ? LocalPlayerOf(m_role.game) : nullptr;
        if (!player || !player->Has<Transforms::Position>()) return m_event.Execute();
        const Vector3 place = player->Get<Transforms::Position>().Value;
        m_event.ExecuteUnless([&](const Entity& p_entity) {
            constexpr float IN_REACH = 8;  // further than anybody gets in a replay
            const auto& other = static_cast<const GameEntity&>(p_entity);
            return other.Has<Players::Player>() && !other.Is<Networking::Snapshots::Authority>() &&
                   !other.Has<Parent>() && other.Has<Transforms::Position>() &&
                   Distance(place, other.Get<Transforms::Position>().Value) > IN_REACH;
        });
    }

private:
    Contexts& m_role;
    EventSystem& m_event;
};
struct PositionEventSystem : EarlyMoves<Transforms::Position> {
    explicit PositionEventSystem(Contexts& p_role) : EarlyMoves(p_role, "PositionEventSystem") {}
};
struct RotationEventSystem : EarlyMoves<Transforms::Rotation> {
    explicit RotationEventSystem(Contexts& p_role) : EarlyMoves(p_role, "RotationEventSystem") {}
};
/// The pose decides how high a player is, and so where it can go.
struct PoseEventSystem : EarlyEvents<Avatars::Animation::AvatarPose> {
    explicit PoseEventSystem(Contexts& p_role) : EarlyEvents(p_role, "PoseEventSystem") {}
};
struct RigidbodyEventSystem : EarlyEvents<Rigidbody> {
    explicit RigidbodyEventSystem(Contexts& p_role) : EarlyEvents(p_role, "RigidbodyEventSystem") {}
};

template <class TListener>
static void CallEnabled(Listeners<TListener>& p_listeners, void (TListener::*p_hook)()) {
    p_listeners.Call([&](TListener& p_listener) {
        const Engine::Component* view = p_listener.LinkedView;
        if (view && (!view->Anchor().IsAlive() || !view->IsEnabled())) return;
        try {
            (p_listener.*p_hook)();
        } catch (...) {
            JDebug::LogError(Engine::TextOf(std::current_exception()));
        }
    });
}

struct PhysicsListenersUpdater : DrovSystem {
    void Execute() {
        CallEnabled(Role().State<Views::ViewsManager>().PhysicsListeners, &Views::IPhysicsListener::PhysicsUpdate);
    }
};

struct PostPhysicsListenersUpdater : DrovSystem {
    void Initialize() { m_wait = IsServer(); }
    void Execute() {
        // After a restart from a backup, players exist before the ground on which they stand.
        m_wait = m_wait && !IsGroundLoaded(Game());
        if (!m_wait)
            CallEnabled(Role().State<Views::ViewsManager>().PostPhysicsListeners,
                        &Views::IPostPhysicsListener::PostPhysicsUpdate);
    }

private:
    bool m_wait = false;
};

struct PhysicsSystem : DrovSystem {
    void Initialize() { m_wait = IsServer(); }
    void Execute() {
        // Bodies would fall through ground that is still loading.
        if (m_wait)
            m_wait = !Game().Is<Realms::RealmSpawned>() || !IsGroundLoaded(Game());
        else
            DrovPhysics(Role()).Step(Game().Unique<Times::Time>().Dt);
    }

private:
    bool m_wait = false;
};

}

SCHEDULED(Physics::GameParentEventSystem)
SCHEDULED(Physics::PositionEventSystem)
SCHEDULED(Physics::RotationEventSystem)
SCHEDULED(Physics::PoseEventSystem)
SCHEDULED(Physics::RigidbodyEventSystem)
SCHEDULED(Physics::PhysicsListenersUpdater)
SCHEDULED(Physics::PostPhysicsListenersUpdater)
SCHEDULED(Physics::PhysicsSystem)
