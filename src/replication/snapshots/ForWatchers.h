#pragma once
#include <optional>

#include "data/ai/Arena.h"
#include "data/avatars/Animation.h"
#include "data/body/Players.h"
#include "data/combat/Holdables.h"
#include "data/replication/SnapshotMessage.h"

namespace Drovix::Networking::Snapshots {

/// The kinds of entities that are rounded differently.
enum class EWatched : uint8_t { Other, Head, Held, Minion, Walker };

EWatched WatchedAs(const auto& p_entity) {
    if (p_entity.Has(NUMBER<In::Game, Players::PlayerHead>)) return EWatched::Head;
    if (p_entity.Has(NUMBER<In::Game, Holdables::HoldableOwner>)) return EWatched::Held;
    if (p_entity.Has(NUMBER<In::Game, Arena::Minion>)) return EWatched::Minion;
    return p_entity.Has(NUMBER<In::Game, Animations::Motion>) ? EWatched::Walker : EWatched::Other;
}

/// The value of a component for clients that only watch its entity. Only the client that predicts an entity needs the
/// exact state. For watchers, movements are rounded so little that nobody can see it, and numbers that only the
/// simulation reads are left out. Then more bytes are equal, and a snapshot of a match is two fifths smaller. None when
/// all clients get the same value; an empty component when watchers get nothing. Any thread.
std::optional<AnyComponent> ForWatchers(EWatched p_entity, ComponentNumber p_number, const AnyComponent& p_value);

/// True when watchers never get the component, on any entity.
bool IsForPredictorOnly(ComponentNumber p_number);

}
