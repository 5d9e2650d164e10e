// Measures the distance of entities from the local player, and their angle from the middle of its view. It writes only
// real changes, because pins listen to both values.
#include <cmath>

#include "core/systems/Scheduled.h"
#include "core/views/WorldTransformComputer.h"
#include "data/body/Following.h"
#include "data/body/Players.h"
#include "data/body/Transforms.h"
#include "presentation/rendering/CameraHolders.h"

namespace Drovix::Transforms {

// The two overloads let one template measure both kinds of entities: the place of a game entity is
// computed, that of a UI entity is read from its component.
static Vector3 PlaceOf(const GameEntity& p_entity) { return WorldTransformComputer::GetWorldPosition(&p_entity); }
static Vector3 PlaceOf(const UIEntity& p_entity) { return p_entity.Get<WorldPosition>().Value; }

// TEntity selects the context and the overload of PlaceOf. TPosition only decides which entities
// are taken.
template <class TEntity, class TPosition>
struct DistanceToLocalPlayerComputer : DrovSystem {
    static constexpr auto Whom = AllOf<ComputeDistanceToLocalPlayer, TPosition>();

    // UpdateAll dereferences the local player without a check and relies on this. The player is
    // looked up in the game context for UI entities too.
    bool IsReady() { return Game().template Is<Players::LocalPlayer>(); }

    void UpdateAll(std::span<TEntity* const> p_entities) {
        const Vector3 player = PlaceOf(*LocalPlayerOf(Game()));
        for (TEntity* entity : p_entities) {
            const float distance = Distance(player, PlaceOf(*entity));
            const float precision = entity->template Get<ComputeDistanceToLocalPlayer>().Precision;
            const auto* known = entity->template TryGet<DistanceToLocalPlayer>();
            // Compares with the value last written, not last measured, so slow movement adds up
            // until it counts. With a precision of 0.5 and a known distance of 10, 10.4 is skipped
            // and 10.6 is written. An entity without a known distance gets one at once.
            if (!known || std::abs(known->Distance - distance) > precision)
                entity->Replace(DistanceToLocalPlayer{distance});
        }
    }
};

// Here the result is also the request: an entity must already have an AngleToLocalPlayer to be
// measured, whereas the distance has a separate component for that.
template <class TEntity, class TPosition>
struct AngleToLocalPlayerComputer : DrovSystem {
    static constexpr auto Whom = AllOf<AngleToLocalPlayer, TPosition>();

    bool IsReady() { return Game().template Is<Players::LocalPlayer>() && Cameras::PlayerCamera::Instance; }

    void UpdateAll(std::span<TEntity* const> p_entities) {
        // The angle starts at the camera, not at the player's position. An entity straight ahead
        // of the camera gets 0.
        const Engine::Object& camera = Cameras::PlayerCamera::Instance->Owner();
        const Vector3 eyes = camera.WorldPosition(), forward = camera.WorldRotation() * FORWARD;
        for (TEntity* entity : p_entities) {
            const float angle = Angle(forward, entity->template Get<TPosition>().Value - eyes);
            // The limit is the same for all entities and belongs to the change: from 20, an angle
            // of 20.4 is skipped and 20.5 is written.
            if (std::abs(entity->template Get<AngleToLocalPlayer>().Value - angle) >= 0.5f)
                entity->Replace(AngleToLocalPlayer{angle});
        }
    }
};

struct GameDistanceToLocalPlayerComputer : DistanceToLocalPlayerComputer<GameEntity, Position> {};
struct UIDistanceToLocalPlayerComputer : DistanceToLocalPlayerComputer<UIEntity, WorldPosition> {};
struct GameAngleToLocalPlayerComputer : AngleToLocalPlayerComputer<GameEntity, Position> {};
struct UIAngleToLocalPlayerComputer : AngleToLocalPlayerComputer<UIEntity, WorldPosition> {};

}

SCHEDULED(Transforms::GameDistanceToLocalPlayerComputer)
SCHEDULED(Transforms::UIDistanceToLocalPlayerComputer)
SCHEDULED(Transforms::GameAngleToLocalPlayerComputer)
SCHEDULED(Transforms::UIAngleToLocalPlayerComputer)
