// Agents walk to their destination: their view computes each step, and reports it as a command.
#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/components/TransformComponents.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/Scheduled.h"
#include "core/views/DrovPhysics.h"
#include "core/views/Listed.h"
#include "data/ai/AIState.h"
#include "data/body/Players.h"
#include "data/world/Factions.h"
#include "engine/Equality.h"
#include "engine/Part.h"
#include "engine/navigation/NavAgent.h"
#include "gameplay/ai/pathfinding/PathfindingUtil.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::AI::Pathfinding {

using Times::Duration;
using Transforms::Position;
using Transforms::Rotation;

struct AgentSpawner : DrovSystem {
    // One of the three components is enough to keep an agent out, so this runs once and doesn't
    // overwrite values set elsewhere.
    static constexpr auto Whom = AllOf<AgentSettings, Position>().NoneOf<AgentMovement, AgentSpeed, AgentDestination>();
    void Update(GameEntity& p_agent) {
        const auto& settings = p_agent.Get<AgentSettings>();
        // Matches the two flags set below. If they differed, AgentMovementHandler would replace
        // the component.
        p_agent.Add<AgentMovement>({true, true});
        p_agent.Add<AgentSpeed>({settings.WalkSpeed, settings.RotationSpeed});
        // Its own place as destination, so a new agent stands still until it is sent somewhere.
        p_agent.Add<AgentDestination>({p_agent.Get<Position>().Value});
        p_agent.Set<AgentWalking>(true);
        p_agent.Set<AgentRunning>(false);
        p_agent.Set<AgentCanMove>(true);
        p_agent.Set<AgentCanRotate>(true);
    }
};

// Other code sets the flags; this gathers them in one component, and AgentMovementView passes that
// on to the NavAgent. Without a change nothing is written, so the view isn't called for nothing.
struct AgentMovementHandler : DrovSystem {
    static constexpr auto Whom = AllOf<AgentSettings, AgentMovement>();
    void Update(GameEntity& p_agent) {
        p_agent.ReplaceIfDifferent<AgentMovement>({p_agent.Is<AgentCanMove>(), p_agent.Is<AgentCanRotate>()});
    }
};

/// Walking only lowers the speed, running only raises it.
struct AgentSpeedHandler : DrovSystem {
    static constexpr auto Whom = AllOf<AgentSettings, AgentSpeed>().AnyOf<AgentWalking, AgentRunning>();
    void Update(GameEntity& p_agent) {
        if (p_agent.Is<AgentWalking>() && p_agent.Is<AgentRunning>())
            JDebug::LogError(
                Format("Both AgentRunning and AgentWalking flag on Entity with id=%u. There should be one "
                       "of those flags only. Running speed will be applied.",
                       p_agent.Get<Id>().Value));
        const auto& settings = p_agent.Get<AgentSettings>();
        // A speed below WalkSpeed stays as it is, so a slowed agent isn't sped up by walking.
        if (p_agent.Is<AgentWalking>() && p_agent.Get<AgentSpeed>().CurMoveSpeed > settings.WalkSpeed)
            p_agent.Replace<AgentSpeed>({settings.WalkSpeed, settings.RotationSpeed});
        // Must come after the walking step, and reads the speed again. With both flags, a walk
        // speed of 2 and a run speed of 5, the first step lowers 5 to 2 and this one raises it to
        // 5, so running wins.
        if (p_agent.Is<AgentRunning>() && p_agent.Get<AgentSpeed>().CurMoveSpeed < settings.RunSpeed)
            p_agent.Replace<AgentSpeed>({settings.RunSpeed, settings.RotationSpeed});
    }
};

/// The origin and the identity stand for "no change".
struct AgentMover : CommandHandler<Inputs::AgentMovement, {.AutoConvertInputToCommand = false}> {
    void Handle(const Inputs::AgentMovement& p_step, const Command&) override {
        GameEntity* agent = Game().Find<Indices::Id>(p_step.AgentId);
        // The agent may be gone by the time its command is handled.
        if (!agent) return;
        const auto* position = agent->TryGet<Position>();
        if (!AreEqual(p_step.Position, Vector3()) && !(position && AreEqual(p_step.Position, position->Value)))
            agent->Replace<Position>({Snapped(*agent, p_step.Position)});
        // The view sends place and rotation together even if only one has changed, so each is
        // compared on its own and written only if it differs.
        const auto* rotation = agent->TryGet<Rotation>();
        if (!AreEqual(p_step.Rotation, Quaternion::IDENTITY) &&
            !(rotation && AreEqual(p_step.Rotation, rotation->Value)))
            agent->Replace<Rotation>({p_step.Rotation});
    }

private:
    Vector3 Snapped(const GameEntity& p_agent, Vector3 p_place) {
        const auto* settings = p_agent.TryGet<AgentSettings>();
        if (!settings || !settings->SnappingEnabled) return p_place;
        // The ray starts that far above the place and reaches as far below it. With a height of 2
        // and a place at 10, it looks for ground from 12 down to 8, and without a hit the place
        // stays unchanged.
        const float height = settings->SnappingRaycastHeight;
        const auto ground =
            DrovPhysics(Role()).Raycast(p_place + UP * height, -UP, 2 * height, {settings->SnappingMask});
        return ground ? ground->Point : p_place;
    }
};

// Runs the NavAgent for one entity. Each late update takes place and rotation from the entity,
// lets the agent step, and sends the result as a command. AgentMover applies it, so the view never
// writes to the entity itself, and the next step starts from what was accepted.
class AgentDestinationView final : public Views::ReactiveObjectView<GameEntity, AgentDestination>, public IAgentView {
public:
    static constexpr float DESTINATION_TOLERANCE = 0.5f;  ///< in metres

    /// An agent that is sent to the place where it stands needs no path.
    bool IsPathCompleted() const override {
        return Agent.ReachedEndOfPath() ||
               (!Agent.HasPath() && Distance(Agent.Position, Agent.Destination()) < DESTINATION_TOLERANCE);
    }

    Engine::NavAgent Agent;

private:
    // With a path, small shifts are ignored, so a slowly moving destination doesn't cause a new
    // search each time: 0.3 metres keep the path, 0.5 replace it.
    void OnChanged(GameEntity&, const AgentDestination& p_destination) override {
        // An agent without a path needs a new one even for its old destination: after a respawn it may stand elsewhere.
        if (!Agent.HasPath() || Distance(Agent.Destination(), p_destination.Position) >= DESTINATION_TOLERANCE)
            Agent.SetDestination(p_destination.Position);
    }
    void OnRemoved(GameEntity&, Removed<AgentDestination>) override {
        // Destination and place now coincide, so without a path IsPathCompleted holds. Clearing
        // comes last, so that no path from the new destination remains.
        Agent.SetDestination(Owner().WorldPosition());
        Agent.ClearPath();
    }

    // The step depends on ticks, not on frames, so that a seed gives the same match on every machine. A late server
    // runs several ticks in one frame, and its NPCs must not become slower than its players.
    void OnLateUpdate() override {
        if (!IsLinked()) return;
        // The tick is stored before the early returns below, so an agent that waits for a mesh or
        // a destination doesn't make up for that time with a leap.
        const uint32_t now = TimeHelpers::Now(Role()), last = std::exchange(m_lastTick, now);
        // The first step counts as one tick. Later ones cover the ticks since the last call, at
        // most a second, which limits the leap after a long pause. A second frame within the same
        // tick gives 0 and does nothing.
        const float seconds = last == 0 ? Duration{1}.Seconds() : Clamp(Duration::Between(last, now).Seconds(), 0, 1);
        if (seconds == 0 || !Entity().Has<AgentDestination>() || !Entity().Has<Position>()) return;
        const Engine::NavMesh* mesh = PathfindingUtil::ActiveMesh(Role());
        if (!mesh) return;
        const Vector3 from = Agent.Position = Entity().Get<Position>().Value;
        // Normalized before it is stored on both sides, so the comparison after the step sees only
        // what the step has turned.
        const Quaternion facing = Agent.Rotation = Entity().GetOrDefault<Rotation>().Value.Normalized();
        // Half the time means half the way, which lets the other bot get ahead.
        Agent.Step(*mesh, IsInsideFriend(from) ? seconds / 2 : seconds);
        // An agent that stands still sends no commands.
        if (Agent.Position != from || Agent.Rotation != facing)
            CreateCommand<Inputs::AgentMovement>(Role(), {Entity().Get<Id>().Value, Agent.Position, Agent.Rotation});
    }

    /// Bots that came together at a corner would run on inside each other's bodies. So one of them falls back.
    bool IsInsideFriend(Vector3 p_place) {
        constexpr float BODY = 1;
        if (!Entity().Is<PlayerBot>() || !Entity().Has<Factions::FactionRef>()) return false;
        const uint32_t faction = Entity().Get<Factions::FactionRef>().FactionId;
        // Only the one with the higher id yields, so two never slow each other down: of 4 and 9 at
        // a distance of 0.6, 9 falls back. Real players of the faction count as well, though they
        // aren't slowed here.
        for (const GameEntity& other : Role().game.Find<Indices::PlayersByFaction>(faction))
            if (other.Get<Id>().Value < Entity().Get<Id>().Value && other.Has<Position>() &&
                Distance(other.Get<Position>().Value, p_place) < BODY)
                return true;
        return false;
    }

    // 0 means that no step has been made yet.
    uint32_t m_lastTick = 0;
};

class AgentMovementView final : public Views::ReactiveObjectView<GameEntity, AgentMovement> {
    void OnChanged(GameEntity&, const AgentMovement& p_movement) override {
        if (!m_view) return;
        m_view->Agent.CanMove = p_movement.CanMove;
        m_view->Agent.EnableRotation = p_movement.CanRotate;
    }

    // The NavAgent belongs to the destination view. Where that part is missing, changes of
    // AgentMovement have no effect.
    OptionalPart<AgentDestinationView> m_view{*this};
};

class AgentSpeedView final : public Views::ReactiveObjectView<GameEntity, AgentSpeed> {
    void OnChanged(GameEntity&, const AgentSpeed& p_speed) override {
        if (!m_view) return;
        m_view->Agent.MaxSpeed = p_speed.CurMoveSpeed;
        // The component holds the rotation per tick, but the agent steps in seconds. At 30 ticks
        // per second, 6 per tick would become 180. The speed of movement is passed on as it is.
        m_view->Agent.RotationSpeed = p_speed.CurRotSpeed * Duration::TICKS_PER_SECOND;
    }

    OptionalPart<AgentDestinationView> m_view{*this};
};

}

SCHEDULED(AI::Pathfinding::AgentSpawner)
SCHEDULED(AI::Pathfinding::AgentMovementHandler)
SCHEDULED(AI::Pathfinding::AgentSpeedHandler)
SCHEDULED(AI::Pathfinding::AgentMover)
LISTED(AI::Pathfinding::AgentDestinationView)
LISTED(AI::Pathfinding::AgentMovementView)
LISTED(AI::Pathfinding::AgentSpeedView)
