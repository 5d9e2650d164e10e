#include "replication/snapshots/ForWatchers.h"

#include <algorithm>
#include <cmath>

#include "core/components/TransformComponents.h"
#include "core/math/Vectors.h"
#include "data/ai/Arena.h"
#include "data/avatars/Animation.h"
#include "data/body/Cameras.h"
#include "data/body/PlayerController.h"
#include "data/combat/Aiming.h"
#include "data/combat/AttackGate.h"
#include "data/combat/Attacks.h"
#include "ecs/catalogue/Numbers.h"

namespace Drovix::Networking::Snapshots {

/// With a power of two, the last bytes of the number are zero. Adding 0 removes a negative zero, which has other bytes.
static float Rounded(float p_value, float p_stepsPerUnit) {
    return std::round(p_value * p_stepsPerUnit) / p_stepsPerUnit + 0.f;
}
static Vector3 Rounded(Vector3 p_value, float p_stepsPerUnit) {
    return {Rounded(p_value.X, p_stepsPerUnit), Rounded(p_value.Y, p_stepsPerUnit), Rounded(p_value.Z, p_stepsPerUnit)};
}

static Transforms::Position Watched(const Transforms::Position& p_position) { return {Rounded(p_position.Value, 128)}; }
/// The avatar's steps follow this value, with a delay, so it needs no more digits.
static Animations::Motion Watched(const Animations::Motion& p_motion) {
    return {{Rounded(p_motion.Value.X, 16), 0, Rounded(p_motion.Value.Z, 16)}};
}
/// Watchers only need to know whether the player jumps or falls.
static Controls::PlayerControllerVelocity Watched(const Controls::PlayerControllerVelocity& p_velocity) {
    const float rise = p_velocity.Velocity.Y;
    return {{0, std::abs(rise) > 1 ? std::copysign(2.f, rise) : 0, 0}};
}
/// The trail begins at the muzzle, whose place each client knows itself.
static Combat::Weapon::HitscanShootTrail Watched(const Combat::Weapon::HitscanShootTrail& p_trail) {
    const Vector3 end = Rounded(p_trail.EndPosition, p_trail.Collided ? 16 : 1);
    return {end, end, p_trail.Collided, p_trail.EndTick};
}
/// Watchers only see whether the magazine is empty.
static Combat::Weapon::WeaponMagazine Watched(const Combat::Weapon::WeaponMagazine& p_magazine) {
    return {std::min<uint8_t>(p_magazine.Current, 1)};
}
/// Only the server needs the minion's way.
static Arena::Minion Watched(const Arena::Minion&) { return {}; }

template <class... T>
static std::optional<AnyComponent> WatchedIfAny(ComponentNumber p_number, const AnyComponent& p_value) {
    std::optional<AnyComponent> watched;
    ((p_number == NUMBER<In::Game, T> && (watched = MakeComponent<T>(Watched(p_value.As<T>())), true)) || ...);
    return watched;
}

bool IsForPredictorOnly(ComponentNumber p_number) {
    using namespace Combat::Weapon;
    return IsAnyOf<In::Game, WeaponAttack, WeaponInCooldown, ActiveRecoil, Cameras::HeadBobbing>(p_number);
}

std::optional<AnyComponent> ForWatchers(EWatched p_entity, ComponentNumber p_number, const AnyComponent& p_value) {
    using namespace Combat::Weapon;
    using Transforms::Position, Transforms::Rotation;
    // The applier puts held items to the place of their holder.
    if (p_entity == EWatched::Held && IsAnyOf<In::Game, Position, Rotation>(p_number)) return AnyComponent();
    if (IsForPredictorOnly(p_number)) return AnyComponent();
    if (p_number == NUMBER<In::Game, Position>) {
        const Vector3 place = p_value.As<Position>().Value;
        // The small movements of the steps are rounded away.
        if (p_entity == EWatched::Head) return MakeComponent<Position>({Rounded(place, 2)});
        // Many of them walk at the same height, and the grass hides their feet, so the height needs few digits.
        if (p_entity == EWatched::Minion || p_entity == EWatched::Walker)
            return MakeComponent<Position>({VectorExtension::SetY(Rounded(place, 128), Rounded(place.Y, 16))});
    }
    return WatchedIfAny<Position, Animations::Motion, Controls::PlayerControllerVelocity, HitscanShootTrail,
                        WeaponMagazine, Arena::Minion>(p_number, p_value);
}

}
