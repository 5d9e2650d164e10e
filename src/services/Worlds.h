// These services have one world with one instance.
#pragma once
#include <string>

#include "services/Store.h"

namespace Drovix::Services {

/// These functions refuse a name that is not in the catalogue, and say which names there are.
void RequireWorld(const Call& p_call, const std::string& p_name);
void RequireInstance(const Call& p_call, const std::string& p_name);
/// A server that was started without a name is the hub.
const GameServer& RequireServer(const Call& p_call, const std::string& p_instance, const std::string& p_name);

}
