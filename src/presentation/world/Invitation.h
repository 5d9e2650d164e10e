#pragma once
#include "core/systems/Contexts.h"

namespace Drovix::Worlds {

/// Copies a message with which friends can join this world, and tells the player what to do with it.
void InviteFriends(Contexts& p_client);

}
