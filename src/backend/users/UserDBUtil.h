// The cache of the backend's records in the DB context, and the functions that fill it.
#pragma once
#include <string>

#include "core/systems/Contexts.h"
#include "data/backend/RecordCache.h"
#include "data/backend/Records.h"

namespace Drovix::DB {

/// Puts a user, an avatar or an asset on the entity of its id, which is made if there is none.
template <class TRecord>
DBEntity& Upsert(DBContext& p_cache, const TRecord& p_record) {
    DBEntity* entity = p_cache.Find<Indices::DBId>(p_record.Id);
    if (!entity) {
        entity = &p_cache.CreateEntity();
        entity->Add<DBId>({p_record.Id});
    }
    entity->Replace<TRecord>(p_record);
    return *entity;
}

namespace UserDBUtil {

/// The record comes with one of the next batches, and stays for as long as an entity refers to the user.
void GetUser(DBIOContext& p_dbio, const std::string& p_userId);

/// Null when it is not in the cache.
const Backend::UserAPI::V1::User* Find(DBContext& p_cache, std::string_view p_userId);
/// The record of the user who is signed in here; null when nobody is.
const Backend::UserAPI::V1::User* Local(DBContext& p_cache);

}

namespace AvatarDBUtil {

/// Works like GetUser.
void GetAvatar(DBIOContext& p_dbio, const std::string& p_avatarId);

}

}
