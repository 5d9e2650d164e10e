// Nobody falls for ever, whatever hole there is in the ground.
#include <algorithm>

#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/components/TransformComponents.h"
#include "core/systems/Scheduled.h"
#include "core/views/DrovPhysics.h"
#include "data/body/Physics.h"
#include "data/body/PlayerController.h"
#include "data/body/Players.h"
#include "data/body/TransformCommands.h"
#include "data/replication/Snapshots.h"
#include "engine/MemoryPool.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Players {

/// Puts a player who is below the ground, or beside the world, back to the place where it last stood. A new player
/// hasn't stood anywhere yet: it waits far below the ground.
struct FallenPlayerReturner : DrovSystem {
    static constexpr auto Whom = AllOf<Player, Transforms::Position, Transforms::Rotation,
                                       Controls::PlayerControllerMovement, Networking::Snapshots::Authority>()
                                     .NoneOf<Parent>();

    bool IsReady() { return Config().HasUnique<Physics::LayersConfigComponent>(); }

    void UpdateAll(GameEntities p_players) {
        std::erase_if(m_footings, [&](const auto& p_known) { return !Game().Find<Indices::Id>(p_known.first); });
        for (GameEntity* player : p_players) {
            const uint32_t id = player->Get<Id>().Value;
            const Vector3 place = player->Get<Transforms::Position>().Value;
            const auto footing = m_footings.find(id);
            if (player->Is<Controls::PlayerControllerGrounded>())
                m_footings[id] = place;
            else if (footing != m_footings.end() && HasFallen(place, footing->second))
                Return(*player, footing->second);
        }
    }

private:
    bool HasFallen(Vector3 p_place, Vector3 p_footing) const {
        constexpr float SUSPICIOUS = 3, DEEPEST = 500;  // metres
        if (p_place.Y > p_footing.Y - SUSPICIOUS) return false;
        const LayerMask solid = Config().Unique<Physics::LayersConfigComponent>().ObstacleLayers;
        // The feet may be a little below the ground.
        return !DrovPhysics(Role()).Raycast(p_place + UP, -UP, DEEPEST, {solid});
    }

    void Return(GameEntity& p_player, Vector3 p_footing) {
        CreateCommand<Transforms::Teleport>(Role(), {p_footing, p_player.Get<Transforms::Rotation>().Value},
                                            p_player.Get<Id>().Value);
        p_player.TryRemove<Controls::PlayerControllerVelocity>();
        const auto isNear = [&](Vector3 p_hole) { return Distance(p_hole, p_footing) < 1; };
        if (std::ranges::any_of(m_holes, isNear)) return;
        m_holes.push_back(p_footing);
        JDebug::LogError(Format("There is a hole in the ground near (%.2f, %.2f, %.2f): a player fell through it",
                                p_footing.X, p_footing.Y, p_footing.Z));
    }

    Engine::PooledMap<uint32_t, Vector3> m_footings;  // by player
    std::vector<Vector3> m_holes;                     // those that the log has named
};

}

SCHEDULED(Players::FallenPlayerReturner)
