#include "replication/snapshots/ForWatchers.h"

#include "core/components/TransformComponents.h"
#include "core/math/Vectors.h"
#include "replication/SyncComponents.h"

namespace Drovix::Networking::Snapshots {

bool IsForPredictorOnly(ComponentNumber p_number) {
    const TypeRecord* type = SyncComponents::OfGame().Types[p_number];
    return type && type->Row.ForPredictor;
}

std::optional<AnyComponent> ForWatchers(EWatched p_entity, ComponentNumber p_number, const AnyComponent& p_value) {
    using Transforms::Position, Transforms::Rotation;
    // The applier puts held items to the place of their holder.
    if (p_entity == EWatched::Held && IsAnyOf<In::Game, Position, Rotation>(p_number)) return AnyComponent();
    if (IsForPredictorOnly(p_number)) return AnyComponent();
    if (p_number == NUMBER<In::Game, Position>) {
        const Vector3 place = p_value.As<Position>().Value;
        // The small movements of the steps are rounded away.
        if (p_entity == EWatched::Head) return MakeComponent<Position>({VectorExtension::Rounded(place, 2)});
        // Many of them walk at the same height, and the grass hides their feet, so the height needs few digits.
        if (p_entity == EWatched::Minion || p_entity == EWatched::Walker)
            return MakeComponent<Position>(
                {VectorExtension::SetY(VectorExtension::Rounded(place, 128), VectorExtension::Rounded(place.Y, 16))});
    }
    const AnyComponent watched = SyncComponents::OfGame().Types[p_number]->ForWatchers(p_value);
    return watched ? std::optional(watched) : std::nullopt;
}

}
