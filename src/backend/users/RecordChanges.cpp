// Sends new names, changes of faction and saved avatars to the backend.
#include "backend/api/Accounts.h"
#include "backend/calls/ARequestHandler.h"
#include "backend/users/UserDBUtil.h"
#include "core/systems/Scheduled.h"
#include "data/avatars/AvatarCustomization.h"
#include "data/backend/Requests.h"
#include "data/body/Players.h"
#include "data/world/Users.h"
#include "net/inputs/InputService.h"

namespace Drovix::DB {

struct SetDisplayNameRequestHandler final : ARequestHandler<SetDisplayNameRequest, Api::Users::SetDisplayName> {
    Engine::Routine Handle(SetDisplayNameRequest p_request) override {
        const std::string name = p_request.DisplayName.value_or("");
        const auto check = Call(DBIO(), Api::Badwords::Match, {name}, "Failed to check name");
        co_await check;
        if (check.HasFailed()) co_return;
        const std::string id = p_request.UserId.value_or("");
        if (check.Result().Match) {
            TellRefusal(id, {name});
            co_return JDebug::LogWarning("Detected bad word in " + name);
        }
        const auto user = Call(DBIO(), Api::Users::SetDisplayName, {id, name});
        co_await user;
        if (!user.HasFailed())
            Upsert(DB(), user.Result());
        else if (StatusOf(user) == EStatus::AlreadyExists)
            TellRefusal(id, {.DisplayName = name, .IsTaken = true});
        else if (StatusOf(user) == EStatus::InvalidArgument)
            TellRefusal(id, {name});
        else
            ReadBack(id, user.ErrorMessage());
    }

    /// Perhaps only the answer was late. Then the player's client already shows the new name, and this server would go
    /// on without one.
    void ReadBack(const std::string& p_userId, const std::string& p_error) const {
        JDebug::LogError("Failed to set name: " + p_error);
        UserDBUtil::GetUser(DBIO(), p_userId);
    }

    void TellRefusal(const std::string& p_userId, const Users::RefusedName& p_refused) {
        if (GameEntity* player = Game().Find<Indices::PlayerByUser>(p_userId)) player->ReplaceIfDifferent(p_refused);
    }
};

struct SetFactionRequestHandler final : ARequestHandler<SetFactionRequest, Api::Users::SetFaction> {
    /// The player has confirmed the change, and hears of no failure. So it must outlast a restart of the services, and
    /// a minute in which they are slow.
    Engine::Routine Handle(SetFactionRequest p_request) override {
        constexpr int MOST_TRIES = 10;
        const Api::SetUserFactionRequest change{p_request.UserId.value_or(""), p_request.FactionName.value_or("")};
        for (int tries = 1;; ++tries) {
            const auto user = Call(DBIO(), Api::Users::SetFaction, change, "Failed to set faction");
            co_await user;
            if (!user.HasFailed()) Upsert(DB(), user.Result());
            const EStatus status = StatusOf(user);
            if ((status != EStatus::Unavailable && status != EStatus::DeadlineExceeded) || tries == MOST_TRIES)
                co_return;
            co_await Engine::Seconds(RETRY_SECONDS);
        }
    }
};

struct UpdateAvatarRequestHandler final : ARequestHandler<UpdateAvatarRequest, Api::Avatars::Set> {
    Engine::Routine Handle(UpdateAvatarRequest p_request) override {
        const auto saved = Call(DBIO(), Api::Avatars::Set, p_request.Avatar, "Failed to update avatar");
        co_await saved;
        if (saved.HasFailed()) co_return;
        // The server must know the look before its player's client does. Otherwise a new player who leaves the wardrobe
        // would be sent back into it. An older save may end later, so the record is read once more.
        Upsert(DB(), p_request.Avatar);
        AvatarDBUtil::GetAvatar(DBIO(), p_request.Avatar.Id);
        // The clients are told only now, because earlier they would have read the old record again.
        if (IsServer()) CreateInput<Avatars::Custo::AvatarChanged>(Role(), {p_request.Avatar.Id});
    }
};

}

SCHEDULED(DB::SetDisplayNameRequestHandler)
SCHEDULED(DB::SetFactionRequestHandler)
SCHEDULED(DB::UpdateAvatarRequestHandler)
