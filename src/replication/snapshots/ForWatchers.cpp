/*
 * Decides what watchers get of a component: nothing, a rounded position, a value that its type
 * makes, or the same as the predictor. The first rule that fits wins.
 */
#include "replication/snapshots/ForWatchers.h"

#include "core/components/TransformComponents.h"
#include "core/math/Vectors.h"

namespace Drovix::Networking::Snapshots {

bool IsForPredictorOnly(ComponentNumber p_number) {
    const TypeRecord* type = SyncComponents::OfGame().Types[p_number];
    return type && type->Row.ForPredictor;
}

std::optional<AnyComponent> ForWatchers(EWatchedPlace p_place, ComponentNumber p_number, const AnyComponent& p_value) {
    using enum EWatchedPlace;
    using Transforms::Position, Transforms::Rotation;
    if (p_place == Untold && IsAnyOf<In::Game, Position, Rotation>(p_number)) return AnyComponent();
    if (IsForPredictorOnly(p_number)) return AnyComponent();
    if (p_number == NUMBER<In::Game, Position>) {
        using namespace VectorExtension;
        const Vector3 place = p_value.As<Position>().Value;
        if (p_place == Rough) return MakeComponent<Position>({Rounded(place, 2)});
        if (p_place == OnGround) return MakeComponent<Position>({SetY(Rounded(place, 128), Rounded(place.Y, 16))});
    }
    const AnyComponent watched = SyncComponents::OfGame().Types[p_number]->ForWatchers(p_value);
    // An empty result means that the type has no special value. It becomes nullopt, because an
    // empty component would tell the caller that watchers get nothing.
    return watched ? std::optional(watched) : std::nullopt;
}

}
