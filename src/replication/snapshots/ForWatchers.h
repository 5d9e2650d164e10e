#pragma once
#include <optional>

#include "data/ai/Arena.h"
#include "data/avatars/Animation.h"
#include "data/body/Players.h"
#include "data/combat/Holdables.h"
#include "data/replication/SnapshotMessage.h"

namespace Drovix::Networking::Snapshots {

/// What kind of entity somebody watches.
enum class EWatched : uint8_t { Other, Head, Held, Minion, Walker };

EWatched WatchedAs(const auto& p_entity) {
    if (p_entity.Has(NUMBER<In::Game, Players::PlayerHead>)) return EWatched::Head;
    if (p_entity.Has(NUMBER<In::Game, Holdables::HoldableOwner>)) return EWatched::Held;
    if (p_entity.Has(NUMBER<In::Game, Arena::Minion>)) return EWatched::Minion;
    return p_entity.Has(NUMBER<In::Game, Animations::Motion>) ? EWatched::Walker : EWatched::Other;
}

/// Only the client that predicts an entity needs its state to the last digit. All others watch: they get movements
/// rounded to less than anybody can see, and nothing in place of numbers that only the simulation reads. So more bytes
/// are equal, and a snapshot of a match is two fifths smaller. None for a component that everybody gets as it is, and
/// an empty one for what they aren't told at all. Any thread.
std::optional<AnyComponent> ForWatchers(EWatched p_entity, ComponentNumber p_number, const AnyComponent& p_value);

/// Whether watchers aren't told of it on any entity.
bool IsForPredictorOnly(ComponentNumber p_number);

}
