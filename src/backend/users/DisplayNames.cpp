#include "backend/users/DisplayNames.h"

#include <strings.h>

#include "backend/users/UserDBUtil.h"
#include "core/base/JDebug.h"
#include "core/systems/Scheduled.h"
#include "data/backend/Requests.h"
#include "data/world/Users.h"
#include "engine/Clock.h"
#include "engine/Routine.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Users {

ENameFault CheckDisplayName(std::string_view p_name, const DB::BackendConfigComponent& p_config) {
    int64_t units = 0;  // of 16 bits, as text fields count
    for (const unsigned char byte : p_name) {
        if (byte <= ' ' || byte == 0x7f) return ENameFault::HasSpace;
        units += byte >= 0xf0 ? 2 : (byte & 0xc0) != 0x80;
    }
    if (units == 0 || units < p_config.MinNameCharacters) return ENameFault::TooShort;
    if (units > p_config.MaxNameCharacters) return ENameFault::TooLong;
    for (const char* reserved : {"Bot", "Player"})
        if (p_name[0] == reserved[0] && strcasecmp(std::string(p_name).c_str(), reserved) == 0)
            return ENameFault::Reserved;
    return ENameFault::None;
}

using UI::Inputs::SetUserDisplayName;

struct SetUserDisplayNameHandler : CommandHandler<SetUserDisplayName, {.NeedCommandTarget = true}> {
    void Handle(const SetUserDisplayName& p_rename, const Command& p_command) override {
        const UserRef* user = p_command.Target().TryGet<UserRef>();
        if (!user || IsEmpty(user->UserID)) return;
        if (IsClient()) return m_routines.Start(ReadBack(*user->UserID, p_rename.DisplayName));
        const auto fault = CheckDisplayName(View(p_rename.DisplayName), Config().Unique<DB::BackendConfigComponent>());
        if (fault != ENameFault::None)
            return JDebug::LogWarning("Refused the new name of " + *user->UserID + ": " + std::string(NameOf(fault)));
        DBIO().CreateEntity().Add<DB::SetDisplayNameRequest>({user->UserID, p_rename.DisplayName});
    }

private:
    /// Reads the record until the server has stored the name, or probably never will. This is necessary because nobody
    /// tells a client that its record has changed.
    Engine::Routine ReadBack(std::string p_userId, Text p_name) {
        constexpr double PATIENCE_SECONDS = 10;
        for (const double end = Engine::SecondsSinceStart() + PATIENCE_SECONDS; Engine::SecondsSinceStart() < end;) {
            co_await Engine::Seconds(1);
            const auto* known = DB::UserDBUtil::Find(DB(), p_userId);
            if (known && known->DisplayName == p_name) co_return;
            DB::UserDBUtil::GetUser(DBIO(), p_userId);
        }
    }

    Engine::Routines m_routines;
};

}

SCHEDULED(Users::SetUserDisplayNameHandler)
