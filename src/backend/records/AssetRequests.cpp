// Handles requests that create, read, update, delete and list the records of clothes. Such a request is an entity with
// AssetCRUDRequest, the flag of the operation, and the record or its RequestTargetId.
#include "backend/api/Meta.h"
#include "backend/calls/Call.h"
#include "backend/users/UserDBUtil.h"
#include "core/components/Components.h"
#include "core/systems/DrovSystem.h"
#include "core/systems/Scheduled.h"
#include "data/backend/Requests.h"
#include "engine/Routine.h"

namespace Drovix::DB {

using Backend::AvatarAPI::Asset;

namespace {

// These calls are not in CALLS, which every backend must answer, because the game itself never changes the catalogue.
consteval Backend::Call AssetsRow(std::string_view p_method) {
    Backend::Call row = Api::Assets::List.Row;
    row.Method = p_method;
    return row;
}
constexpr Backend::Call ROWS[] = {AssetsRow("Create"), AssetsRow("Read"), AssetsRow("Update"), AssetsRow("Delete")};
constexpr Api::Method<Api::AssetsClient, Asset, Asset> CREATE{ROWS[0]}, UPDATE{ROWS[2]};
constexpr Api::Method<Api::AssetsClient, Api::IDRequest, Asset> READ{ROWS[1]};
constexpr Api::Method<Api::AssetsClient, Api::IDRequest, Api::Empty> DELETE{ROWS[3]};

/// Runs one call at a time, even if many requests wait.
template <class TOperation, const auto& METHOD, class... TArgument>
class AAssetRequestHandler : public DrovSystem {
public:
    static constexpr auto Whom = AllOf<AssetCRUDRequest, TOperation, TArgument...>().template NoneOf<Destroyed>();
    bool IsReady() const { return !m_routine.IsRunning() && CanCall(DBIO(), METHOD); }
    void UpdateAll(std::span<DBIOEntity* const> p_requests) { m_routine.Start(Handle(*p_requests.front())); }

private:
    Engine::Routine Handle(EntityHandle<DBIOEntity> p_request) {
        const DBIOEntity& entity = *p_request.Get();
        const typename std::remove_cvref_t<decltype(METHOD)>::Request message{ArgumentOf(entity.Get<TArgument>())...};
        const auto call =
            Call(DBIO(), METHOD, message, "Orvat Error on entity " + std::to_string(entity.Get<Id>().Value));
        co_await call;
        if (!call.HasFailed()) Keep(message, call.Result());
        if (p_request) p_request.Get()->Set<Destroyed>(true);
    }

    static const Asset& ArgumentOf(const Asset& p_record) { return p_record; }
    static std::string ArgumentOf(const RequestTargetId& p_target) { return p_target.DBId.value_or(""); }

    void Keep(const auto&, const Asset& p_record) const { Upsert(DB(), p_record); }
    void Keep(const Api::Empty&, const Api::AssetList& p_list) const {
        for (const Asset& record : p_list.Assets) Upsert(DB(), record);
    }
    void Keep(const Api::IDRequest& p_deleted, const Api::Empty&) const {
        if (DBEntity* cached = DB().template Find<Indices::DBId>(p_deleted.Id)) cached->Set<Destroyed>(true);
    }

    Engine::RunningRoutine m_routine;
};

}

struct CreateRequestHandler : AAssetRequestHandler<CreateRequest, CREATE, Asset> {};
struct ReadRequestHandler : AAssetRequestHandler<ReadRequest, READ, RequestTargetId> {};
struct UpdateRequestHandler : AAssetRequestHandler<UpdateRequest, UPDATE, Asset> {};
struct DeleteRequestHandler : AAssetRequestHandler<DeleteRequest, DELETE, RequestTargetId> {};
struct ListRequestHandler : AAssetRequestHandler<ListRequest, Api::Assets::List> {};

}

SCHEDULED(DB::CreateRequestHandler)
SCHEDULED(DB::ReadRequestHandler)
SCHEDULED(DB::UpdateRequestHandler)
SCHEDULED(DB::DeleteRequestHandler)
SCHEDULED(DB::ListRequestHandler)
