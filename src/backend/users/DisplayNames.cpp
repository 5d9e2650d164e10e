/*
 * Checks the names that players choose and carries out the command to change one. The same handler
 * runs on both sides. On a server it checks the name and hands a request on for the backend, while
 * on a client it only polls the user's record until the new name shows up.
 */
#include "backend/users/DisplayNames.h"

#include <strings.h>

#include <algorithm>

#include "backend/users/UserDBUtil.h"
#include "core/base/JDebug.h"
#include "core/life/Deadline.h"
#include "core/systems/Scheduled.h"
#include "data/backend/Requests.h"
#include "data/world/Users.h"
#include "engine/Routine.h"
#include "engine/ui/text/Markup.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Users {

bool IsInvisible(char32_t p_letter) {
    // Both ends of a range belong to it. The zero width space 0x200b lies between 0x2000 and
    // 0x200f, so it counts as invisible, while the letter A, 0x41, is in no range.
    static constexpr std::pair<char32_t, char32_t> KINDS[] = {{0, ' '},         {0x7f, 0xa0},     {0x1680, 0x1680},
                                                              {0x2000, 0x200f}, {0x2028, 0x202f}, {0x205f, 0x206f},
                                                              {0x3000, 0x3000}};
    return std::ranges::any_of(KINDS,
                               [&](auto p_kind) { return p_letter >= p_kind.first && p_letter <= p_kind.second; });
}

ENameFault CheckDisplayName(std::string_view p_name, const DB::BackendConfigComponent& p_config) {
    const std::u32string letters = Engine::DecodeUtf8(p_name);
    if (std::ranges::any_of(letters, IsInvisible)) return ENameFault::HasSpace;
    // Text fields count units of 16 bits.
    const int64_t units =
        std::ssize(letters) + std::ranges::count_if(letters, [](char32_t p_letter) { return p_letter > 0xffff; });
    // An empty name is refused even if the configured minimum is 0, and the access to `p_name[0]`
    // below relies on that. Three plain letters and one emoji above 0xffff are 4 letters but 5
    // units.
    if (units == 0 || units < p_config.MinNameCharacters) return ENameFault::TooShort;
    if (units > p_config.MaxNameCharacters) return ENameFault::TooLong;
    // The first letter must match exactly, the others in either case. So "BOT" is refused, but
    // "bot" and "Bottle" are not.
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
        // A client leaves here, so the check and the request below belong to the server.
        if (IsClient()) return m_readBack.Start(ReadBack(*user->UserID, p_rename.DisplayName));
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
        for (const Deadline deadline(PATIENCE_SECONDS); !deadline.HasPassed();) {
            co_await Engine::Seconds(1);
            const auto* known = DB::UserDBUtil::Find(DB(), p_userId);
            if (known && known->DisplayName == p_name) co_return;
            // This only puts the id into the next batch. The answer arrives in the cache later,
            // where `Find` sees it in one of the following rounds.
            DB::UserDBUtil::GetUser(DBIO(), p_userId);
        }
    }

    Engine::RunningRoutine m_readBack;  // of the last name: nobody waits for an earlier one
};

}

SCHEDULED(Users::SetUserDisplayNameHandler)
