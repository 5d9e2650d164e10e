// Frees players who are stuck: between two rocks, in something that was built where they stood, or behind others who
// stand in the only way out.
#include <algorithm>
#include <cmath>

#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/components/TransformComponents.h"
#include "core/life/TimeHelpers.h"
#include "core/math/Numbers.h"
#include "core/math/Vectors.h"
#include "core/systems/Scheduled.h"
#include "core/views/DrovPhysics.h"
#include "data/body/Physics.h"
#include "data/body/PlayerController.h"
#include "data/body/Players.h"
#include "data/body/TransformCommands.h"
#include "data/replication/Snapshots.h"
#include "engine/physics/CharacterController.h"
#include "engine/physics/Collider.h"
#include "gameplay/ai/pathfinding/PathfindingUtil.h"
#include "gameplay/body/PlayerShape.h"
#include "gameplay/combat/CombatUtility.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::AI::Pathfinding {

using Controls::PlayerControllerMovement;

static constexpr int DIRECTIONS = 8;
static Vector3 Direction(int p_number) {
    const float angle = 2 * PI * static_cast<float>(p_number) / DIRECTIONS;
    return {std::cos(angle), 0, std::sin(angle)};
}

/// The distance on the ground. Height doesn't count, because somebody who only jumps up and down doesn't get away.
static float LevelDistance(Vector3 p_from, Vector3 p_to) {
    return Distance(Vector2{p_from.X, p_from.Z}, Vector2{p_to.X, p_to.Z});
}

/// Tries where a player's body can go, and puts it back.
class Attempts {
public:
    Attempts(Contexts& p_role, const GameEntity& p_player, Engine::Object& p_body)
        : m_body(p_body), m_controller(*p_body.Find<Engine::CharacterController>()), m_start(p_body.LocalPosition()) {
        const auto& capsule = p_body.Find<Engine::CapsuleCollider>()->Get();
        m_shape = Controls::ShapeOf(p_role, p_player, capsule.Radius, capsule.Height);
    }
    ~Attempts() { m_body.SetLocalPosition(m_start); }
    Attempts(const Attempts&) = delete;
    Attempts& operator=(const Attempts&) = delete;

    /// True when a step or a jump in any direction leads away from there.
    bool CanLeave(Vector3 p_place, LayerMask p_obstacles) {
        constexpr float JUMP = 1, STEP = 0.8f;
        m_shape.Obstacles = p_obstacles;
        m_controller.Set(m_shape);
        for (const float rise : {0.f, JUMP}) {
            for (int i = 0; i < DIRECTIONS; ++i) {
                m_body.SetLocalPosition(p_place);
                m_controller.SetGrounded(true);
                m_controller.Move(UP * rise);
                m_controller.Move(Direction(i) * STEP);
                if (LevelDistance(m_body.LocalPosition(), p_place) > STEP / 2) return true;
            }
        }
        return false;
    }

private:
    Engine::Object& m_body;
    Engine::CharacterController& m_controller;
    const Vector3 m_start;
    Engine::CharacterControllerSettings m_shape;
};

/// Takes a player who wants to go somewhere, but can't go anywhere, to the nearest place that one can leave.
struct StuckPlayerFreer : DrovSystem {
    static constexpr auto Whom =
        AllOf<Players::Player, Transforms::Position, Transforms::Rotation, PlayerControllerMovement,
              Views::ViewPrefabInstance, Networking::Snapshots::Authority>()
            .NoneOf<Parent>();

    bool IsReady() { return Config().HasUnique<Physics::LayersConfigComponent>(); }

    void UpdateAll(GameEntities p_players) {
        std::erase_if(m_efforts, [&](const auto& p_known) { return !Game().Find<Indices::Id>(p_known.first); });
        for (GameEntity* player : p_players) {
            if (player->Get<PlayerControllerMovement>().Movement == Vector3{}) continue;
            const Vector3 place = player->Get<Transforms::Position>().Value;
            Effort& effort = m_efforts[player->Get<Id>().Value];
            if (LevelDistance(place, effort.Place) > NARROW) effort = {place};
            // After a restart, hundreds may push each other from the same moment on. To look for a way out takes half a
            // millisecond for each of them, so they take turns.
            const bool isItsTurn = (TimeHelpers::Now(Role()) + player->Get<Id>().Value) % PAUSE == 0;
            if (++effort.Ticks >= PATIENCE && isItsTurn) FreeIfStuck(*player, place);
        }
    }

private:
    static constexpr float NARROW = 0.5f, FARTHEST = 5;       // metres
    static constexpr uint32_t PATIENCE = 4 * 30, PAUSE = 30;  // ticks

    /// Counts the ticks in which a player wanted to leave a place.
    struct Effort {
        Vector3 Place;
        uint32_t Ticks = 0;
    };

    void FreeIfStuck(GameEntity& p_player, Vector3 p_place) {
        const auto& body = p_player.Get<Views::ViewPrefabInstance>().Instance;
        if (!body || !body->Find<Engine::CharacterController>() || !body->Find<Engine::CapsuleCollider>()) return;
        Attempts attempts(Role(), p_player, *body);
        if (attempts.CanLeave(p_place, {-1})) return;
        const LayerMask solid = Config().Unique<Physics::LayersConfigComponent>().ObstacleLayers;
        if (!attempts.CanLeave(p_place, solid)) Report(p_place);
        const std::optional<Vector3> goal = NearestFree(attempts, p_player, p_place);
        if (!goal) return;
        CreateCommand<Transforms::Teleport>(Role(), {*goal, p_player.Get<Transforms::Rotation>().Value},
                                            p_player.Get<Id>().Value);
    }

    /// Prefers places in sight, so that nobody gets through a wall without need.
    std::optional<Vector3> NearestFree(Attempts& p_attempts, const GameEntity& p_player, Vector3 p_place) const {
        const Engine::NavMesh* mesh = PathfindingUtil::ActiveMesh(Role());
        std::optional<Vector3> hidden;
        for (float distance = 1; mesh && distance <= FARTHEST; ++distance) {
            for (int i = 0; i < DIRECTIONS; ++i) {
                const std::optional<Vector3> goal = mesh->Nearest(p_place + Direction(i) * distance);
                if (!goal || LevelDistance(*goal, p_place) <= NARROW) continue;
                const bool isInSight = IsInSight(p_player, p_place, *goal);
                if ((!isInSight && hidden) || !p_attempts.CanLeave(*goal, {-1})) continue;
                if (isInSight) return goal;
                hidden = goal;
            }
        }
        return hidden;
    }

    bool IsInSight(const GameEntity& p_player, Vector3 p_place, Vector3 p_goal) const {
        const LayerMask solid = Config().Unique<Physics::LayersConfigComponent>().ObstacleLayers;
        const Vector3 eyes = p_place + UP * Combat::CombatUtility::GetEyesOffset(Role(), p_player).Y;
        const Vector3 way = p_goal + UP * (eyes.Y - p_place.Y) - eyes;
        return !DrovPhysics(Role()).Raycast(eyes, way.Normalized(), way.Length(), {solid});
    }

    void Report(Vector3 p_place) {
        const auto isNear = [&](Vector3 p_known) { return Distance(p_known, p_place) < 1; };
        if (std::ranges::any_of(m_traps, isNear)) return;
        m_traps.push_back(p_place);
        JDebug::LogError(Format("There is no way out of (%.2f, %.2f, %.2f): a player was stuck there", p_place.X,
                                p_place.Y, p_place.Z));
    }

    Engine::PooledMap<uint32_t, Effort> m_efforts;  // by player
    std::vector<Vector3> m_traps;                   // the traps that the log has named
};

}

SCHEDULED(AI::Pathfinding::StuckPlayerFreer)
