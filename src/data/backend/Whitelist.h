#pragma once
#include <functional>
#include <memory>
#include <string>
#include <unordered_set>

#include "ecs/ComponentRow.h"
#include "ecs/IndexKey.h"
#include "engine/Fields.h"

namespace Drovix::DB {

/// The users who may play on this server: on a hub, all signed-in users of the world. Absent until the backend has sent
/// its first list. When the list changes, the new component shares the set of the old one. Otherwise, each sign-in
/// would copy 40,000 ids.
struct WhitelistUsers {
    using Users = std::unordered_set<std::string, KeyHash, std::equal_to<>>;
    std::shared_ptr<Users> UserIds = std::make_shared<Users>();
};
FIELDS(WhitelistUsers, UserIds)
COMPONENT(WhitelistUsers, .DB = {13}, .IsUnique = true)

}
