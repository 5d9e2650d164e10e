// Carries out the requests of moderators, and the effects of bans and mutes. The backend stores these. A server hears
// from it of all of them, also of those that its own moderators have made.
#include "data/world/Moderation.h"

#include "backend/api/Moderation.h"
#include "backend/calls/AWatcher.h"
#include "backend/users/UserDBUtil.h"
#include "core/components/Components.h"
#include "core/components/TransformComponents.h"
#include "core/systems/Scheduled.h"
#include "data/avatars/Avatars.h"
#include "data/body/PlayerController.h"
#include "data/body/Players.h"
#include "data/body/TransformCommands.h"
#include "data/net/Connections.h"
#include "data/replication/Snapshots.h"
#include "data/world/Users.h"
#include "engine/Routine.h"
#include "gameplay/world/teams/TeamsUtil.h"
#include "net/commands/CommandHandler.h"
#include "net/sessions/EntityConnection.h"

namespace Drovix::Moderation {

using Backend::UserAPI::V1::User;
using Networking::Snapshots::Authority;
using Users::UserRef;

/// Keeps a list of users equal to that of the backend. The list doesn't exist until it was read once, because after a
/// restart an empty one would lift all bans.
template <class TList, const auto& SCAN, const auto& WATCH>
struct AListListener : DB::AWatcher<Api::BanEvent, TList> {
private:
    bool IsReady() final { return DB::CanCall(this->DBIO(), WATCH); }
    DB::Stream<Api::BanEvent> Watch() final { return {this->DBIO(), WATCH, {}}; }

    AsyncOperation<TList> Get() final {
        const AsyncOperation<TList> list;
        m_scan.Start(Scan(list));
        return list;
    }

    Engine::Routine Scan(AsyncOperation<TList> p_list) {
        DB::Stream<Api::UserIDList> pages(this->DBIO(), SCAN, {});
        while (!pages.End()) co_await Engine::NextFrame();
        const DB::Status end = *pages.End();
        if (end.Code != DB::EStatus::OK) {
            p_list.Fail(static_cast<int32_t>(end.Code), end.ToText());
            co_return;
        }
        TList users;
        while (const std::optional<Api::UserIDList> page = pages.Take())
            users.Ids.insert(users.Ids.end(), page->UserIds.begin(), page->UserIds.end());
        std::ranges::sort(users.Ids);
        p_list.Complete(std::move(users));
    }

    void StateReceived(const TList& p_users) final { this->DB().template ReplaceUnique<TList>(p_users); }

    void DataReceived(const Api::BanEvent& p_event) final {
        TList users = this->DB().template Unique<TList>();
        const Text user = p_event.UserId;
        const auto [first, last] = std::ranges::equal_range(users.Ids, user);
        const auto place = users.Ids.erase(first, last);
        if (p_event.EventType == Api::BanEvent::EType::Banned) users.Ids.insert(place, user);
        this->DB().ReplaceUnique(std::move(users));
    }

    Engine::RunningRoutine m_scan;
};
struct BansListener final : AListListener<BannedUsers, Api::Bans::Scan, Api::Bans::Watch> {};
struct MutesListener final : AListListener<MutedUsers, Api::Mutes::Scan, Api::Mutes::Watch> {};

struct BanApplier : DrovSystem {
    static constexpr auto Whom = AllOf<Players::Player, UserRef>();

    bool IsReady() const { return DB().HasUnique<BannedUsers>(); }
    void UpdateAll(GameEntities p_players) {
        const BannedUsers& users = DB().Unique<BannedUsers>();
        for (GameEntity* player : p_players) {
            const bool isBanned = users.Has(player->Get<UserRef>().UserID);
            // A banned player who comes from another server is marked already, but the others here could see it.
            const bool isIsolated = player->Is<Banned>() && player->Has<Networking::Snapshots::PrivateToPlayer>();
            if (isBanned && !isIsolated) Isolate(*player);
            if (!isBanned && player->Is<Banned>() && player->Is<Authority>()) Pardon(*player);
        }
    }

private:
    static void Pardon(GameEntity& p_player) {
        p_player.Set<Banned>(false);
        // The player stood there before the ban. Now it waits in the air until it gets a place.
        p_player.Set<Controls::PlayerControllerGrounded>(false);
    }
    void Isolate(GameEntity& p_player) const {
        const uint32_t id = p_player.Get<Id>().Value;
        p_player.Set<Banned>(true);
        p_player.Replace<Networking::Snapshots::PrivateToPlayer>({id});
        p_player.Replace<Transforms::Position>({});
        CreateCommand<Transforms::Teleport>(Role(), {}, id);
    }
};

/// The client then asks the backend for its server, and is refused until somebody lifts the ban.
struct BannedUserDisconnector : DrovSystem {
    static constexpr auto Whom = AllOf<Networking::NetworkClient, Users::UniqueUserRef>().NoneOf<Destroyed>();

    bool IsReady() const { return DB().HasUnique<BannedUsers>(); }
    void Update(NetworkEntity& p_client) {
        const Text& user = p_client.Get<Users::UniqueUserRef>().UserID;
        if (DB().Unique<BannedUsers>().Has(user)) Networking::Disconnect(Role(), p_client, "Banned", user.value_or(""));
    }
};

struct MuteApplier : DrovSystem {
    static constexpr auto Whom = AllOf<Players::Player, UserRef>();

    bool IsReady() const { return DB().HasUnique<MutedUsers>(); }
    void UpdateAll(GameEntities p_players) {
        const MutedUsers& users = DB().Unique<MutedUsers>();
        for (GameEntity* player : p_players) player->Set<ForceMuted>(users.Has(player->Get<UserRef>().UserID));
    }
};

template <class T>
class AModerationHandler : public CommandHandler<T, HandlerOptions{.NeedCommandTarget = true}> {
protected:
    virtual void CarryOut(const T& p_command, const std::string& p_senderId) = 0;

    /// The backend checks the sender's level. p_instead does the work if the backend doesn't have the method.
    template <class TMethod>
    void Ask(const TMethod& p_method, const std::string& p_service, const typename TMethod::Request& p_request,
             const std::string& p_failure, std::function<void()> p_instead = {}) {
        if (DB::CanCall(this->DBIO(), p_method))
            m_calls.Start(Send(p_method, p_request, p_failure, std::move(p_instead), m_sender));
        else
            JDebug::LogError(p_service + " API client not found");
    }

private:
    void Handle(const T& p_value, const Command& p_command) final {
        const auto* sender = p_command.Target().template TryGet<UserRef>();
        if (!sender) return;
        m_sender = sender->UserID.value_or("");
        CarryOut(p_value, m_sender);
    }

    template <class TMethod>
    Engine::Routine Send(TMethod p_method, typename TMethod::Request p_request, std::string p_failure,
                         std::function<void()> p_instead, std::string p_sender) {
        const auto call = DB::Call(this->DBIO(), p_method, p_request, p_failure);
        co_await call;
        if (!call.HasFailed())
            DB::UserDBUtil::GetUser(this->DBIO(), p_request.UserId);  // the name may be gone
        else if (p_instead && DB::StatusOf(call) == DB::EStatus::Unimplemented)
            p_instead();
        else
            Teams::Notify(this->Role(), this->Game().template Find<Indices::PlayerByUser>(p_sender),
                          {"Moderation.Failed"});
    }

    Engine::Routines m_calls;
    std::string m_sender;  // of the command that is carried out
};

struct BanHandler final : AModerationHandler<Ban> {
    void CarryOut(const Ban& p_ban, const std::string& p_senderId) override {
        Ask(Api::Bans::Ban, "Bans", {p_ban.TargetID.value_or(""), p_ban.Reason.value_or(""), p_senderId},
            "Failed to ban");
    }
};

struct UnbanHandler final : AModerationHandler<Unban> {
    void CarryOut(const Unban& p_unban, const std::string& p_senderId) override {
        Ask(Api::Bans::Unban, "Bans", {p_unban.TargetID.value_or(""), "", p_senderId}, "Failed to unban");
    }
};

struct ReportHandler final : AModerationHandler<Report> {
    void CarryOut(const Report& p_report, const std::string& p_senderId) override {
        Ask(Api::Reports::ReportUser, "Reports",
            {p_senderId, p_report.TargetID.value_or(""), p_report.Reason.value_or("")}, "Failed to report");
    }
};

struct ForceChangeNameHandler final : AModerationHandler<ForceChangeName> {
    void CarryOut(const ForceChangeName& p_change, const std::string& p_senderId) override {
        Ask(Api::Names::RequestChange, "Names", {p_change.TargetID.value_or(""), p_senderId}, "Failed to force change");
    }
};

/// Asks players for a new name when a moderator takes theirs away while they play. A player who arrives without a name
/// is asked like a new player.
struct NameChangeRequiredAdder : DrovSystem {
    static constexpr auto Whom = AllOf<User>();
    static constexpr ETrigger When = ETrigger::Added;

    void Update(DBEntity& p_record) {
        const User& user = p_record.Get<User>();
        std::erase_if(m_named, [](const EntityHandle<DBEntity>& p_one) { return !p_one; });
        const bool hadName = std::erase_if(m_named, [&](const auto& p_one) { return p_one.Get() == &p_record; }) > 0;
        if (!user.DisplayName.empty()) m_named.emplace_back(p_record);

        GameEntity* player =
            hadName && user.DisplayName.empty() ? Game().Find<Indices::PlayerByUser>(user.Id) : nullptr;
        if (!player || !player->Has<Avatars::AvatarId>() || player->Has<Players::InFTUe>()) return;
        const DBEntity* record = DB().Find<Indices::DBId>(View(player->Get<Avatars::AvatarId>().DBId));
        const auto* avatar = record ? record->TryGet<Api::Avatar>() : nullptr;
        if (avatar && !avatar->Customizations.empty()) player->Set<NameChangeRequired>(true);
    }

private:
    std::vector<EntityHandle<DBEntity>> m_named;
};

/// A backend may have no service for mutes. Then this server mutes players, for as long as they are in the world.
template <class T, const auto& METHOD, bool IS_MUTED>
struct AMuteHandler : AModerationHandler<T> {
    void CarryOut(const T& p_command, const std::string& p_senderId) final {
        const std::string user = p_command.TargetID.value_or("");
        this->Ask(METHOD, "Mutes", {user, "", p_senderId}, IS_MUTED ? "Failed to mute" : "Failed to unmute",
                  [this, user] {
                      if (GameEntity* player = this->Game().template Find<Indices::PlayerByUser>(user))
                          player->template Set<ForceMuted>(IS_MUTED);
                  });
    }
};
struct ForceMuteHandler final : AMuteHandler<ForceMute, Api::Mutes::Mute, true> {};
struct CancelForceMuteHandler final : AMuteHandler<CancelForceMute, Api::Mutes::Unmute, false> {};

}

SCHEDULED(Moderation::BansListener)
SCHEDULED(Moderation::BanApplier)
SCHEDULED(Moderation::BannedUserDisconnector)
SCHEDULED(Moderation::MutesListener)
SCHEDULED(Moderation::MuteApplier)
SCHEDULED(Moderation::BanHandler)
SCHEDULED(Moderation::UnbanHandler)
SCHEDULED(Moderation::ReportHandler)
SCHEDULED(Moderation::ForceChangeNameHandler)
SCHEDULED(Moderation::NameChangeRequiredAdder)
SCHEDULED(Moderation::ForceMuteHandler)
SCHEDULED(Moderation::CancelForceMuteHandler)
