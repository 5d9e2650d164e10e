#pragma once
#include "data/replication/SnapshotMessage.h"

namespace Drovix::Networking::Snapshots {

/// Only the client that predicts an entity needs its state to the last digit. All others watch: they get movements
/// rounded to less than anybody can see, and nothing in place of numbers that only the simulation reads. So more bytes
/// are equal, and a snapshot of a match is a third smaller. None for a component that everybody gets as it is.
/// Any thread.
AnyComponent ForWatchers(ComponentNumber p_number, const AnyComponent& p_value);

}
