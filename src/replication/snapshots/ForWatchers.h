#pragma once
#include <optional>

#include "replication/SyncComponents.h"

namespace Drovix::Networking::Snapshots {

/// Says how exactly watchers learn the place of an entity, which may be a living or a mirrored one.
EWatchedPlace WatchedPlaceOf(const auto& p_entity) {
    for (const auto& [place, number] : SyncComponents::OfGame().Places)
        if (p_entity.Has(number)) return place;
    return EWatchedPlace::Usual;
}

/// The value of a component for clients that only watch its entity. Only the client that predicts an entity needs the
/// exact state. For watchers, movements are rounded so little that nobody can see it, and numbers that only the
/// simulation reads are left out. Then more bytes are equal, and a snapshot of a match is two fifths smaller. None when
/// all clients get the same value; an empty component when watchers get nothing. Any thread.
std::optional<AnyComponent> ForWatchers(EWatchedPlace p_place, ComponentNumber p_number, const AnyComponent& p_value);

/// True when watchers never get the component, on any entity.
bool IsForPredictorOnly(ComponentNumber p_number);

}
