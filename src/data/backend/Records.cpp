/*
 * Turns the Perms text of a user into a level that can be compared, ignoring case.
 */
#include "data/backend/Records.h"

#include <strings.h>

namespace Drovix::Backend::UserAPI::V1 {

EUserPerms User::GetPerms() const {
    EUserPerms result = EUserPerms::None;
    VisitValues(&result, [&](const char* p_name, EUserPerms p_level) {
        const std::string_view name(p_name);
        // Without the size check, "Moderator" would pass as Mod, since only the first three
        // characters would be compared.
        if (name.size() == Perms.size() && strncasecmp(name.data(), Perms.data(), name.size()) == 0) result = p_level;
    });
    return result;
}

}
