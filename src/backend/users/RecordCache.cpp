// Records of users and avatars stay in the cache as long as an entity refers to them.
#include <map>

#include "backend/api/Accounts.h"
#include "backend/calls/Call.h"
#include "backend/users/UserDBUtil.h"
#include "core/components/Components.h"
#include "core/components/TimeComponents.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/DrovSystem.h"
#include "core/systems/Scheduled.h"
#include "data/avatars/Avatars.h"
#include "data/backend/Requests.h"
#include "data/body/Players.h"
#include "data/meta/Bank.h"
#include "data/meta/Progression.h"
#include "data/replication/Snapshots.h"
#include "data/world/Users.h"
#include "ecs/ContextListener.h"
#include "engine/Routine.h"

namespace Drovix::DB {

using Api::Avatar;
using Api::User;
using Avatars::AvatarId;
using Users::LocalUser;
using Users::UserRef;

/// The ids of a crowd go into one call, because each call copies the request.
template <class TRequest>
static void AddToBatch(DBIOContext& p_dbio, Set<Text> TRequest::*p_ids, const std::vector<std::string>& p_added) {
    if (p_added.empty()) return;
    TRequest request = p_dbio.UniqueOrDefault<TRequest>();
    for (const std::string& id : p_added) (request.*p_ids).Add(id);
    p_dbio.ReplaceUnique<TRequest>(std::move(request));
}

/// Takes the next ids out of the request. Returns none, except in the ticks in which batches are sent.
template <class TRequest>
static std::vector<std::string> TakeBatch(Contexts& p_role, Set<Text> TRequest::*p_ids) {
    const TRequest* request = p_role.dBIO.TryUnique<TRequest>();
    if (!request) return {};
    const int32_t period = std::max(1, p_role.config.Unique<OrvatConfigComponent>().ReadManyDelay.Ticks);
    if (TimeHelpers::RunTicks(p_role) % period != 0) return {};
    constexpr size_t MOST = 1'000;  // the backend refuses more
    std::vector<std::string> ids;
    TRequest later;
    for (const Text& id : request->*p_ids) {
        if (ids.size() < MOST)
            ids.emplace_back(View(id));
        else
            (later.*p_ids).Add(id);
    }
    if (!ids.empty()) p_role.dBIO.ReplaceUnique<TRequest>(std::move(later));
    return ids;
}

void UserDBUtil::GetUser(DBIOContext& p_dbio, const std::string& p_userId) {
    AddToBatch(p_dbio, &GetUsersRequest::UserIds, {p_userId});
}

void AvatarDBUtil::GetAvatar(DBIOContext& p_dbio, const std::string& p_avatarId) {
    AddToBatch(p_dbio, &GetAvatarsRequest::AvatarIds, {p_avatarId});
}

const User* UserDBUtil::Find(DBContext& p_cache, std::string_view p_userId) {
    const DBEntity* entity = p_cache.Find<Indices::DBId>(p_userId);
    return entity ? entity->TryGet<User>() : nullptr;
}

const User* UserDBUtil::Local(DBContext& p_cache) {
    const DBEntity* entity = p_cache.UniqueEntity<LocalUser>();
    return entity ? entity->TryGet<User>() : nullptr;
}

/// When a record is put on a new entity, the entity gets the record's id.
struct DBIdCreator : DrovSystem, AContextListener {
    void Initialize() { Listen(DB()); }

    void OnAdded(Entity& p_entity, ComponentNumber, const AnyComponent& p_component) override {
        auto& entity = static_cast<DBEntity&>(p_entity);
        if (entity.Has<DBId>()) return;
        if (p_component.Is<User>()) entity.Add<DBId>({p_component.As<User>().Id});
        if (p_component.Is<Avatar>()) entity.Add<DBId>({p_component.As<Avatar>().Id});
        if (p_component.Is<Api::Asset>()) entity.Add<DBId>({p_component.As<Api::Asset>().Id});
    }
};

template <class TEntity>
struct UserAutoGet : DrovSystem {
    static constexpr auto Whom = AllOf<UserRef>().NoneOf<Users::UserReadRequestSent>();
    void UpdateAll(std::span<TEntity* const> p_entities) {
        std::vector<std::string> missing;
        for (TEntity* entity : p_entities) {
            const Text& id = entity->template Get<UserRef>().UserID;
            if (IsEmpty(id)) continue;
            if (!UserDBUtil::Find(DB(), *id)) missing.push_back(*id);
            entity->template Set<Users::UserReadRequestSent>(true);
        }
        AddToBatch(DBIO(), &GetUsersRequest::UserIds, missing);
    }
};

struct AvatarAutoGet : DrovSystem {
    static constexpr auto Whom = AllOf<AvatarId>().NoneOf<Avatars::AvatarReadRequestSent>();
    bool IsReady() const { return !CLIOptions::IsBot(); }
    void UpdateAll(GameEntities p_entities) {
        std::vector<std::string> missing;
        for (GameEntity* entity : p_entities) {
            const Text& id = entity->Get<AvatarId>().DBId;
            if (IsEmpty(id)) continue;
            const DBEntity* cached = DB().Find<Indices::DBId>(*id);
            if (!cached || !cached->Has<Avatar>()) missing.push_back(*id);
            entity->Set<Avatars::AvatarReadRequestSent>(true);
        }
        AddToBatch(DBIO(), &GetAvatarsRequest::AvatarIds, missing);
    }
};

/// The message that somebody has changed clothes doesn't reach a player whose connection is lost at that moment. Such
/// a player gets a new entity when the connection is back.
struct AvatarRefresher : DrovSystem {
    static constexpr auto Whom = AllOf<Players::LocalPlayer>();
    static constexpr ETrigger When = ETrigger::Added;
    bool IsReady() const { return !CLIOptions::IsBot(); }
    void Initialize() { m_known = DB().GetGroup(AllOf<Avatar>()); }
    void Update(GameEntity&) {
        std::vector<std::string> ids;
        for (const DBEntity& record : m_known) ids.push_back(record.Get<Avatar>().Id);
        AddToBatch(DBIO(), &GetAvatarsRequest::AvatarIds, ids);
    }

private:
    GroupOf<In::DB> m_known;
};

struct UserAvatarAdder : DrovSystem {
    static constexpr auto Whom = AllOf<UserRef>().NoneOf<AvatarId>();
    void Update(GameEntity& p_entity) {
        const Text& id = p_entity.Get<UserRef>().UserID;
        const DBEntity* user = IsEmpty(id) ? nullptr : DB().Find<Indices::DBId>(*id);
        if (user && user->Has<UserAvatarId>()) p_entity.Add<AvatarId>({user->Get<UserAvatarId>().AvatarId});
    }
};

/// Records of players who have left may stay for a moment. In a full hub it takes a while to look at all records, so
/// this happens only once a second.
struct ARecordDeleter : DrovSystem {
    static constexpr uint32_t PERIOD_TICKS = 30;
    bool IsReady() const {
        const auto* tick = Game().TryUnique<Times::LocalTick>();
        return tick && tick->Current % PERIOD_TICKS == 0;
    }
};

struct UserAutoDelete : ARecordDeleter {
    static constexpr auto Whom = AllOf<User>().NoneOf<LocalUser>();
    void Update(DBEntity& p_record) {
        const std::string& id = p_record.Get<User>().Id;
        if (Game().Find<Indices::UserRef>(id).empty() && UI().Find<Indices::UserRef>(id).empty() &&
            !World().Find<Indices::WorldPlayerByUser>(id))
            p_record.Set<Destroyed>(true);
    }
};

struct AvatarAutoDelete : ARecordDeleter {
    static constexpr auto Whom = AllOf<Avatar>().NoneOf<LocalUser>();
    void Update(DBEntity& p_record) {
        if (Game().Find<Indices::AvatarId>(p_record.Get<Avatar>().Id).empty()) p_record.Set<Destroyed>(true);
    }
};

/// The entities with a user's money and progress stay when the player leaves this server, because it may be on another
/// server of the world. They are destroyed when the user leaves the world. A user who comes back gets new ones.
struct PrivateRecordAutoDelete : ARecordDeleter {
    static constexpr auto Whom = AllOf<Networking::Snapshots::PrivateToUser>()
                                     .AnyOf<Drovix::Bank::UserWallet, Drovix::Progression::UserProgression>()
                                     .NoneOf<Destroyed>();

    void Update(GameEntity& p_record) {
        const std::string_view id = View(p_record.Get<Networking::Snapshots::PrivateToUser>().UserId);
        if (!Game().Find<Indices::PlayerByUser>(id) && !World().Find<Indices::WorldPlayerByUser>(id))
            p_record.Set<Destroyed>(true);
    }
};

/// Systems ask for a record only once. So when a batch fails, its ids go into the next batch.
struct GetUsersRequestHandler : DrovSystem {
    void Execute() {
        if (!CanCall(DBIO(), Api::Users::GetMany)) return;
        std::vector<std::string> ids = TakeBatch(Role(), &GetUsersRequest::UserIds);
        if (!ids.empty()) m_routines.Start(Read(std::move(ids)));
    }

private:
    Engine::Routine Read(std::vector<std::string> p_ids) {
        std::map<std::string, Shared<User>> before;
        for (const std::string& id : p_ids) before[id] = Cached(id);
        const auto users = Call(DBIO(), Api::Users::GetMany, {p_ids}, "Failed to get users");
        co_await users;
        if (users.HasFailed()) co_return AskAgain(p_ids);
        Api::UserIDList found;
        for (const auto& [id, user] : users.Result().Users) found.UserIds.push_back(id);
        const auto avatars = Call(DBIO(), Api::Avatars::GetManyIDsForUsers, found, "Failed to get users' avatars");
        co_await avatars;
        if (avatars.HasFailed()) co_return AskAgain(p_ids);

        const auto& avatarIds = avatars.Result().UserAvatarIds;
        for (const auto& [id, user] : users.Result().Users) {
            // If the name or the faction was changed meanwhile, the cached record may be newer than the one that was
            // read.
            if (const Shared<User> now = Cached(id); now && now != before[id])
                UserDBUtil::GetUser(DBIO(), id);
            else if (avatarIds.contains(id))
                Upsert(DB(), user).Replace<UserAvatarId>({avatarIds.at(id)});
        }
    }
    Shared<User> Cached(const std::string& p_id) const {
        const DBEntity* record = DB().Find<Indices::DBId>(p_id);
        return record ? record->TryShare<User>() : Shared<User>();
    }
    void AskAgain(const std::vector<std::string>& p_ids) const { AddToBatch(DBIO(), &GetUsersRequest::UserIds, p_ids); }

    Engine::Routines m_routines;
};

struct GetAvatarsRequestHandler : DrovSystem {
    void Execute() {
        if (!CanCall(DBIO(), Api::Avatars::GetMany)) return;
        std::vector<std::string> ids = TakeBatch(Role(), &GetAvatarsRequest::AvatarIds);
        if (!ids.empty()) m_routines.Start(Read(std::move(ids)));
    }

private:
    Engine::Routine Read(std::vector<std::string> p_ids) {
        const auto avatars = Call(DBIO(), Api::Avatars::GetMany, {p_ids}, "Failed to get avatars");
        co_await avatars;
        if (avatars.HasFailed())
            AddToBatch(DBIO(), &GetAvatarsRequest::AvatarIds, p_ids);
        else
            for (const auto& [id, avatar] : avatars.Result().Avatars) {
                // An equal record must not count as a change: to dress somebody takes long, also in the clothes that
                // the player already wears.
                if (DBEntity* known = DB().Find<Indices::DBId>(id))
                    known->ReplaceIfDifferent(avatar);
                else
                    Upsert(DB(), avatar);
            }
    }

    Engine::Routines m_routines;
};

}

SCHEDULED(DB::DBIdCreator)
SCHEDULED_FOR(DB::UserAutoGet, GameEntity, UIEntity)
SCHEDULED(DB::AvatarAutoGet)
SCHEDULED(DB::AvatarRefresher)
SCHEDULED(DB::UserAvatarAdder)
SCHEDULED(DB::UserAutoDelete)
SCHEDULED(DB::AvatarAutoDelete)
SCHEDULED(DB::PrivateRecordAutoDelete)
SCHEDULED(DB::GetUsersRequestHandler)
SCHEDULED(DB::GetAvatarsRequestHandler)
