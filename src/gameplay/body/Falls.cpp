// Nobody falls for ever, whatever hole there is in the ground.
#include <algorithm>
#include <cmath>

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
#include "data/cinematics/Cinematics.h"
#include "data/net/Commands.h"
#include "data/replication/Snapshots.h"
#include "data/world/Moderation.h"
#include "engine/MemoryPool.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Players {

/// Puts a player who is below the ground, or beside the world, back to the place where it last stood. A new player
/// hasn't stood anywhere yet: it waits far below the ground. During a cinematic or a ban, a player has no place in the
/// world.
struct FallenPlayerReturner : DrovSystem {
    static constexpr auto Whom = AllOf<Player, Transforms::Position, Transforms::Rotation,
                                       Controls::PlayerControllerMovement, Networking::Snapshots::Authority>()
                                     .NoneOf<Parent, Cinematics::CinematicRef, Moderation::Banned>();

    void Initialize() {
        m_teleports = Commands().GetGroup(AllOf<Transforms::Teleport, Commands::CommandTarget, Destroyed>());
        for (const GameEntity& restored : Game().GetGroup(Whom))
            m_footings[restored.Get<Id>().Value] = {restored.Get<Transforms::Position>().Value, true};
    }
    bool IsReady() { return Config().HasUnique<Physics::LayersConfigComponent>(); }

    void UpdateAll(GameEntities p_players) {
        // After a teleport, a player who falls must not go back to the place before it.
        for (const CommandsEntity& done : m_teleports) {
            const Vector3 goal = done.Get<Transforms::Teleport>().Destination;
            if (!IsOutOfTheWorld(goal)) m_footings[done.Get<Commands::CommandTarget>().TargetID] = {goal};
        }
        std::erase_if(m_footings, [&](const auto& p_known) {
            const GameEntity* player = Game().Find<Indices::Id>(p_known.first);
            return !player || player->Is<Moderation::Banned>();
        });
        for (GameEntity* player : p_players) {
            const uint32_t id = player->Get<Id>().Value;
            const Vector3 place = player->Get<Transforms::Position>().Value;
            const auto footing = m_footings.find(id);
            const bool isKnown = footing != m_footings.end();
            if (isKnown && place == footing->second.Place) continue;
            // A player who is higher than before, or only a step lower, has not fallen.
            const bool isSafe = isKnown && place.Y > footing->second.Place.Y - LOWEST_FALL;
            if (!isSafe && IsOutOfTheWorld(place)) {
                if (isKnown) Return(*player, footing->second);
            } else if (player->Is<Controls::PlayerControllerGrounded>() && IsAboveGround(place)) {
                m_footings[id] = {place};
            }
        }
    }

private:
    struct Footing {
        Vector3 Place;
        bool IsFromBackup = false;  ///< an update may have raised the ground since
    };

    // In metres.
    static constexpr float LOWEST_FALL = 0.5f, FAR = 500, HEART = 0.4f, HIGHEST_STEP = 2;

    /// The surface that covers a player who is below the ground or inside of something, even if the player stands
    /// there: rocks and houses reach down into the ground. From there, the next surface above is the top of a thing,
    /// and not the underside of a roof. None when the player is in the open, or in a room.
    std::optional<Vector3> CoverOf(Vector3 p_feet) const {
        const Vector3 heart = p_feet + UP * HEART;
        const auto roof = Cast(heart, UP, FAR);
        const float room = roof ? std::max(roof->Distance - 0.02f, 0.f) : FAR;
        const auto cover = Cast(heart + UP * room, -UP, room);
        return cover ? std::optional(cover->Point) : std::nullopt;
    }
    /// Also true where nothing would end a fall.
    bool IsOutOfTheWorld(Vector3 p_feet) const { return CoverOf(p_feet) || !IsAboveGround(p_feet); }
    /// False also for a player who stands on the world's edge with one foot: it would soon fall again from there.
    bool IsAboveGround(Vector3 p_feet) const { return Cast(p_feet + UP, -UP, FAR).has_value(); }
    std::optional<Engine::Hit> Cast(Vector3 p_from, Vector3 p_direction, float p_length) const {
        const LayerMask solid = Config().Unique<Physics::LayersConfigComponent>().ObstacleLayers;
        return DrovPhysics(Role()).Raycast(p_from, p_direction, p_length, {solid});
    }

    void Return(GameEntity& p_player, const Footing& p_footing) {
        const Vector3 place = p_footing.Place;
        if (!p_footing.IsFromBackup) {
            Teleport(p_player, place);
            Report(place);
        } else if (const auto nearest = PlaceAfterUpdate(place)) {
            Teleport(p_player, *nearest);
        }
    }
    /// Returns the same place if it is still free. Otherwise it returns the nearest ground of about that height: a
    /// house may stand there now, and nobody belongs on its roof. Without such ground, it returns the top of everything
    /// there.
    std::optional<Vector3> PlaceAfterUpdate(Vector3 p_place) const {
        const auto cover = CoverOf(p_place);
        if (!cover && IsAboveGround(p_place)) return p_place;
        if (cover && IsFreeGround(*cover, p_place)) return cover;
        for (int metres = 1; metres <= 30; ++metres)
            for (int angle = 0; angle < 360; angle += 45) {
                const Vector3 way = Quaternion::FromAxisAngle(UP, static_cast<float>(angle)) * FORWARD;
                const auto top = Cast(p_place + way * static_cast<float>(metres) + UP * FAR, -UP, FAR + HIGHEST_STEP);
                if (top && IsFreeGround(top->Point, p_place)) return top->Point;
            }
        const auto top = Cast(p_place + UP * FAR, -UP, FAR);
        return top ? std::optional(top->Point) : std::nullopt;
    }
    bool IsFreeGround(Vector3 p_surface, Vector3 p_former) const {
        const LayerMask solid = Config().Unique<Physics::LayersConfigComponent>().ObstacleLayers;
        return std::abs(p_surface.Y - p_former.Y) <= HIGHEST_STEP &&
               !DrovPhysics(Role()).OverlapsBox(p_surface + UP, {0.4f, 0.8f, 0.4f}, {}, {solid});
    }
    void Teleport(GameEntity& p_player, Vector3 p_goal) const {
        CreateCommand<Transforms::Teleport>(Role(), {p_goal, p_player.Get<Transforms::Rotation>().Value},
                                            p_player.Get<Id>().Value);
        p_player.TryRemove<Controls::PlayerControllerVelocity>();
    }
    void Report(Vector3 p_footing) {
        const auto isNear = [&](Vector3 p_hole) { return Distance(p_hole, p_footing) < 1; };
        if (std::ranges::any_of(m_holes, isNear)) return;
        m_holes.push_back(p_footing);
        JDebug::LogError(Format("There is a hole in the ground near (%.2f, %.2f, %.2f): a player fell through it",
                                p_footing.X, p_footing.Y, p_footing.Z));
    }

    GroupOf<In::Commands> m_teleports;                // the teleports that were carried out in this tick
    Engine::PooledMap<uint32_t, Footing> m_footings;  // by player
    std::vector<Vector3> m_holes;                     // the holes that the log has named
};

}

SCHEDULED(Players::FallenPlayerReturner)
