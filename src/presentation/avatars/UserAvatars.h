// The avatars of users, also of those whose players this client doesn't see. Main thread only.
#pragma once
#include <functional>
#include <optional>
#include <string>

#include "core/systems/Contexts.h"
#include "data/avatars/Avatars.h"
#include "engine/Routine.h"

namespace Drovix::Avatars {

/// Asks the services for what the client doesn't know yet. p_avatar stays empty when there is no answer. p_client gives
/// null after the client has ended.
Engine::Routine LoadAvatarOf(std::string p_user, std::function<Contexts*()> p_client, std::optional<Avatar>& p_avatar);

}
