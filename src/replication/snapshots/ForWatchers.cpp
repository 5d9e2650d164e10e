#include "replication/snapshots/ForWatchers.h"

#include <cmath>

#include "core/components/TransformComponents.h"
#include "data/ai/Arena.h"
#include "data/avatars/Animation.h"
#include "data/body/Cameras.h"
#include "data/body/PlayerController.h"
#include "data/combat/Attacks.h"
#include "ecs/catalogue/Numbers.h"

namespace Drovix::Networking::Snapshots {

/// With a power of two the last bytes of the number are zero. + 0: a negative zero has other bytes.
static float Rounded(float p_value, float p_stepsPerUnit) {
    return std::round(p_value * p_stepsPerUnit) / p_stepsPerUnit + 0.f;
}
static Vector3 Rounded(Vector3 p_value, float p_stepsPerUnit) {
    return {Rounded(p_value.X, p_stepsPerUnit), Rounded(p_value.Y, p_stepsPerUnit), Rounded(p_value.Z, p_stepsPerUnit)};
}

static Transforms::Position Watched(const Transforms::Position& p_position) { return {Rounded(p_position.Value, 128)}; }
/// The avatar takes its steps from it, with delay.
static Animations::Motion Watched(const Animations::Motion& p_motion) {
    return {{Rounded(p_motion.Value.X, 64), 0, Rounded(p_motion.Value.Z, 64)}};
}
/// It tells whether somebody jumps or falls.
static Controls::PlayerControllerVelocity Watched(const Controls::PlayerControllerVelocity& p_velocity) {
    return {{0, Rounded(p_velocity.Velocity.Y, 4), 0}};
}
/// It is in the position of the head.
static Cameras::HeadBobbing Watched(const Cameras::HeadBobbing&) { return {}; }
/// It begins at the muzzle, if that is in sight.
static Combat::Weapon::HitscanShootTrail Watched(const Combat::Weapon::HitscanShootTrail& p_trail) {
    return {Rounded(p_trail.StartPosition, 1), Rounded(p_trail.EndPosition, 16), p_trail.Collided, p_trail.EndTick};
}
/// Its way is the server's business.
static Arena::Minion Watched(const Arena::Minion&) { return {}; }

template <class... T>
static AnyComponent WatchedIfAny(ComponentNumber p_number, const AnyComponent& p_value) {
    AnyComponent watched;
    ((p_number == NUMBER<In::Game, T> && (watched = MakeComponent<T>(Watched(p_value.As<T>())), true)) || ...);
    return watched;
}

AnyComponent ForWatchers(ComponentNumber p_number, const AnyComponent& p_value) {
    return WatchedIfAny<Transforms::Position, Animations::Motion, Controls::PlayerControllerVelocity,
                        Cameras::HeadBobbing, Combat::Weapon::HitscanShootTrail, Arena::Minion>(p_number, p_value);
}

}
