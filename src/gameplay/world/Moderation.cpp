// Carries out the requests of moderators, and the effects of a ban. The backend stores the bans. A server hears from it
// of all bans, also of those that its own moderators have made.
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
#include "data/replication/Snapshots.h"
#include "data/world/Users.h"
#include "engine/Routine.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Moderation {

using Backend::UserAPI::V1::User;
using Networking::Snapshots::Authority;
using Users::UserRef;

/// BannedUsers doesn't exist until the list was read once, because after a restart an empty list would lift all bans.
struct BansListener final : DB::AWatcher<Api::BanEvent, BannedUsers> {
private:
    bool IsReady() override { return DB::CanCall(DBIO(), Api::Bans::Watch); }
    DB::Stream<Api::BanEvent> Watch() override { return {DBIO(), Api::Bans::Watch, {}}; }

    AsyncOperation<BannedUsers> Get() override {
        const AsyncOperation<BannedUsers> list;
        m_scan.Start(Scan(list));
        return list;
    }

    Engine::Routine Scan(AsyncOperation<BannedUsers> p_list) {
        DB::Stream<Api::UserIDList> pages(DBIO(), Api::Bans::Scan, {});
        while (!pages.End()) co_await Engine::NextFrame();
        const DB::Status end = *pages.End();
        if (end.Code != DB::EStatus::OK) {
            p_list.Fail(static_cast<int32_t>(end.Code), end.ToText());
            co_return;
        }
        BannedUsers banned;
        while (const std::optional<Api::UserIDList> page = pages.Take())
            banned.Ids.insert(banned.Ids.end(), page->UserIds.begin(), page->UserIds.end());
        std::ranges::sort(banned.Ids);
        p_list.Complete(std::move(banned));
    }

    void StateReceived(const BannedUsers& p_banned) override { DB().ReplaceUnique<BannedUsers>(p_banned); }

    void DataReceived(const Api::BanEvent& p_event) override {
        BannedUsers banned = DB().Unique<BannedUsers>();
        const Text user = p_event.UserId;
        const auto [first, last] = std::ranges::equal_range(banned.Ids, user);
        const auto place = banned.Ids.erase(first, last);
        if (p_event.EventType == Api::BanEvent::EType::Banned) banned.Ids.insert(place, user);
        DB().ReplaceUnique(std::move(banned));
    }

    Engine::RunningRoutine m_scan;
};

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

template <class T>
class AModerationHandler : public CommandHandler<T, HandlerOptions{.NeedCommandTarget = true}> {
protected:
    virtual void CarryOut(const T& p_command, const std::string& p_senderId) = 0;

    template <class TMethod>
    bool Reaches(const TMethod& p_method, const std::string& p_service) const {
        if (DB::CanCall(this->DBIO(), p_method)) return true;
        JDebug::LogError(p_service + " API client not found");
        return false;
    }

private:
    void Handle(const T& p_value, const Command& p_command) final {
        if (const auto* sender = p_command.Target().template TryGet<UserRef>())
            CarryOut(p_value, sender->UserID.value_or(""));
    }
};

struct BanHandler final : AModerationHandler<Ban> {
    void CarryOut(const Ban& p_ban, const std::string& p_senderId) override {
        if (!Reaches(Api::Bans::Ban, "Bans")) return;
        DB::Call(DBIO(), Api::Bans::Ban, {p_ban.TargetID.value_or(""), p_ban.Reason.value_or(""), p_senderId},
                 "Failed to ban");
    }
};

struct UnbanHandler final : AModerationHandler<Unban> {
    void CarryOut(const Unban& p_unban, const std::string& p_senderId) override {
        if (!Reaches(Api::Bans::Unban, "Bans")) return;
        DB::Call(DBIO(), Api::Bans::Unban, {p_unban.TargetID.value_or(""), "", p_senderId}, "Failed to unban");
    }
};

struct ReportHandler final : AModerationHandler<Report> {
    void CarryOut(const Report& p_report, const std::string& p_senderId) override {
        if (!Reaches(Api::Reports::ReportUser, "Reports")) return;
        DB::Call(DBIO(), Api::Reports::ReportUser,
                 {p_senderId, p_report.TargetID.value_or(""), p_report.Reason.value_or("")}, "Failed to report");
    }
};

struct ForceChangeNameHandler final : AModerationHandler<ForceChangeName> {
    void CarryOut(const ForceChangeName& p_change, const std::string& p_senderId) override {
        if (Reaches(Api::Names::RequestChange, "Names"))
            m_requests.Start(Request({p_change.TargetID.value_or(""), p_senderId}));
    }

private:
    Engine::Routine Request(Api::RequestNameChange p_request) {
        const auto call = DB::Call(DBIO(), Api::Names::RequestChange, p_request, "Failed to force change");
        co_await call;
        if (!call.HasFailed()) DB::UserDBUtil::GetUser(DBIO(), p_request.UserId);
    }

    Engine::Routines m_requests;
};

/// For players who lose their name while they play. A player who arrives without a name is asked like a new player.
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

template <class T, bool IS_MUTED>
struct AMuteHandler : AModerationHandler<T> {
    void CarryOut(const T& p_command, const std::string& p_senderId) override {
        // The backend checks the same for the other requests. No moderator can end a mute of his own.
        const std::string_view target = View(p_command.TargetID);
        if (target == p_senderId || LevelOf(target) > LevelOf(p_senderId)) return;
        if (GameEntity* player = this->Game().template Find<Indices::PlayerByUser>(target))
            player->Set<ForceMuted>(IS_MUTED);
    }

private:
    auto LevelOf(std::string_view p_userId) const {
        const User* record = DB::UserDBUtil::Find(this->DB(), p_userId);
        return record ? record->GetPerms() : Backend::UserAPI::V1::EUserPerms::None;
    }
};
struct ForceMuteHandler final : AMuteHandler<ForceMute, true> {};
struct CancelForceMuteHandler final : AMuteHandler<CancelForceMute, false> {};

/// A mute lasts until a moderator lifts it, but a player who stays away is destroyed. Then the World context keeps an
/// entity that has only the user and the mute. All servers of the world have it, and the backend too.
struct MuteKeeper : DrovSystem {
    static constexpr auto Whom = AllOf<Players::Player, UserRef, ForceMuted, Destroyed>();
    void Update(WorldEntity& p_leaving) {
        WorldEntity& mute = World().CreateEntity();
        mute.Put(p_leaving.Share<UserRef>());
        mute.Set<ForceMuted>(true);
    }
};

/// Mutes the player again when the user comes back.
struct MuteReturner : DrovSystem {
    static constexpr auto Whom = AllOf<UserRef, ForceMuted>().NoneOf<Players::Player, Destroyed>();
    void Update(WorldEntity& p_mute) {
        const std::string_view user = View(p_mute.Get<UserRef>().UserID);
        GameEntity* player = Game().Find<Indices::PlayerByUser>(user);
        if (!player || !player->Is<Authority>() || player->Is<Destroyed>()) return;
        player->Set<ForceMuted>(true);
        // Until the player's World entity has the mute, a crash of this server could lose it.
        const WorldEntity* shared = World().Find<Indices::WorldPlayerByUser>(user);
        if (shared && shared->Is<ForceMuted>()) p_mute.Set<Destroyed>(true);
    }
};

}

SCHEDULED(Moderation::BansListener)
SCHEDULED(Moderation::BanApplier)
SCHEDULED(Moderation::BanHandler)
SCHEDULED(Moderation::UnbanHandler)
SCHEDULED(Moderation::ReportHandler)
SCHEDULED(Moderation::ForceChangeNameHandler)
SCHEDULED(Moderation::NameChangeRequiredAdder)
SCHEDULED(Moderation::ForceMuteHandler)
SCHEDULED(Moderation::CancelForceMuteHandler)
SCHEDULED(Moderation::MuteKeeper)
SCHEDULED(Moderation::MuteReturner)
