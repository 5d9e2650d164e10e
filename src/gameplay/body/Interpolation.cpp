// On a client, entities that it doesn't simulate move smoothly from the pose of one snapshot to the pose of the next.
#include "core/components/Components.h"
#include "core/components/TransformComponents.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/Scheduled.h"
#include "replication/authority/SyncComponentChecker.h"

namespace Drovix::Transforms {

static Vector3 Blend(Vector3 p_start, Vector3 p_end, float p_fraction) { return Lerp(p_start, p_end, p_fraction); }

static Quaternion Blend(Quaternion p_start, Quaternion p_end, float p_fraction) {
    const float shortWay = Dot(p_start, p_end) < 0 ? -1 : 1;
    const auto blend = [&](float Quaternion::*p_part) {
        return Lerp(p_start.*p_part, p_end.*p_part * shortWay, p_fraction);
    };
    return Quaternion{blend(&Quaternion::X), blend(&Quaternion::Y), blend(&Quaternion::Z), blend(&Quaternion::W)}
        .Normalized();
}

template <class TValue, class TWay>
struct Interpolator : DrovSystem {
    static constexpr auto Whom = AllOf<TValue, TWay>();

    void UpdateAll(GameEntities p_entities) {
        const Networking::Snapshots::SyncComponentChecker::Suspension unchecked;
        const uint32_t now = TimeHelpers::Now(Role());
        for (GameEntity* entity : p_entities) {
            const TWay& way = entity->Get<TWay>();
            if (now > way.EndTick) continue;
            // The numbers are unsigned on purpose: a replayed tick before the start gives the end value, which the
            // server had at that time.
            const uint32_t length = way.EndTick - way.StartTick;
            const float fraction = length == 0 ? 1 : static_cast<float>(now - way.StartTick) / length;
            const auto value = fraction < 1 ? Blend(way.Start, way.End, fraction) : way.End;
            // Replayed ticks all have the same value: views needn't hear of it again and again.
            if (entity->Get<TValue>().Value != value) entity->Replace<TValue>({value});
        }
    }
};

struct PositionInterpolator : Interpolator<Position, InterpolatePosition> {};
struct RotationInterpolator : Interpolator<Rotation, InterpolateRotation> {};

}

SCHEDULED(Transforms::PositionInterpolator)
SCHEDULED(Transforms::RotationInterpolator)
