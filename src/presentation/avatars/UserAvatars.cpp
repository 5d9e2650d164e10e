/*
 * Finds the avatar of a user in two steps, first the avatar's id and then its record, and makes an
 * Avatar of that record. Each step looks among the client's cached entities before it calls a
 * service. The results are written through references, so the caller's optional must live until
 * the routine has ended.
 */
#include "presentation/avatars/UserAvatars.h"

#include "backend/api/Accounts.h"
#include "backend/calls/Call.h"
#include "data/backend/RecordCache.h"
#include "gameplay/avatars/AvatarDBUtil.h"

namespace Drovix::Avatars {

using DB::AvatarDBUtil::Record;

template <class T>
static const T* Cached(Contexts& p_client, const std::string& p_id) {
    const DBEntity* entity = p_client.dB.Find<Indices::DBId>(p_id);
    return entity ? entity->TryGet<T>() : nullptr;
}

// The references are to values held by LoadAvatarOf, which waits for this routine. An empty
// p_record tells it that nothing was found.
static Engine::Routine FetchRecord(std::string p_user, const std::function<Contexts*()>& p_client,
                                   std::optional<Record>& p_record) {
    std::string id;
    if (const auto* known = Cached<DB::UserAvatarId>(*p_client(), p_user)) {
        id = View(known->AvatarId);
    } else if (!DB::CanCall(p_client()->dBIO, Api::Avatars::GetIDForUser)) {
        co_return;  // a game without services
    } else {
        const auto answer =
            DB::Call(p_client()->dBIO, Api::Avatars::GetIDForUser, {p_user}, "Failed to get user avatar Id");
        co_await answer;
        // The client may have ended during the wait, and its contexts are needed again below.
        if (answer.HasFailed() || !p_client()) co_return;
        id = answer.Result().AvatarId;
    }
    if (const auto* known = Cached<Record>(*p_client(), id)) {
        p_record = *known;
        co_return;
    }
    const auto answer = DB::Call(p_client()->dBIO, Api::Avatars::Get, {id}, "Failed to get avatar");
    co_await answer;
    if (!answer.HasFailed()) p_record = answer.Result();
}

Engine::Routine LoadAvatarOf(std::string p_user, std::function<Contexts*()> p_client, std::optional<Avatar>& p_avatar) {
    std::optional<Record> record;
    co_await FetchRecord(p_user, p_client, record);
    if (!record) co_return;
    const auto avatar = DB::AvatarDBUtil::LoadDBAsync(*record);
    co_await avatar;
    p_avatar = avatar.Result();
}

}
