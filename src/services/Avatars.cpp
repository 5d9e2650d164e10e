/*
 * Answers calls about avatars. Looks are serialized records in the avatars table, the items on
 * offer come from the catalogue, and items given to a user come from owned_items. Lookups of a
 * single id refuse an unknown one, while lookups of many leave it out of the reply. The table at
 * the end binds method names to handlers and the access they need.
 */
#include <cmath>

#include "avatar.pb.h"
#include "avatar.v1.pb.h"
#include "services/Accounts.h"
#include "services/Methods.h"

namespace Drovix::Services {
namespace {

using enum EStatus;
namespace V1 = ::avatar::v1;

constexpr const char* NO_AVATAR = "There is no such avatar";

std::optional<V1::Avatar> Find(Call& p_call, const std::string& p_id) {
    const auto row = p_call.Db.First("SELECT record FROM avatars WHERE id = ?", {p_id});
    if (!row) return std::nullopt;
    V1::Avatar record;
    // Bytes that do not parse raise a runtime_error, not a Refusal, so damaged data is not
    // mistaken for a missing avatar.
    if (!record.ParseFromString(row->Text())) throw std::runtime_error("avatar " + p_id + " is damaged");
    record.set_id(p_id);
    return record;
}

std::optional<Row> IdOf(Call& p_call, const std::string& p_user) {
    return p_call.Db.First("SELECT id FROM avatars WHERE user = ?", {p_user});
}

void Set(Call& p_call, const V1::Avatar& p_request) {
    // The size is limited, because every client that meets the player loads the record.
    const std::string record = p_request.SerializeAsString();
    RequireLength("An avatar", record, 0, 16 * 1024);
    for (const V1::Deformation& deformation : p_request.deformations()) {
        // Protobuf accepts NaN and infinity in a floating-point field, so they must be caught
        // here, before the record is stored for other clients.
        if (!std::isfinite(deformation.value())) throw Refusal(InvalidArgument, "A deformation is no number");
    }
    // The result is false when no row has this id: Set changes existing avatars and creates none.
    if (!p_call.Db.Run("UPDATE avatars SET record = ? WHERE id = ?", {Blob{record}, p_request.id()}))
        throw Refusal(NotFound, NO_AVATAR);
}

V1::Avatar Get(Call& p_call, const V1::AvatarID& p_request) {
    if (auto record = Find(p_call, p_request.avatar_id())) return *record;
    throw Refusal(NotFound, NO_AVATAR);
}

V1::AvatarMap GetMany(Call& p_call, const V1::AvatarIDList& p_request) {
    V1::AvatarMap reply;
    for (const std::string& id : EachOnce(p_call, p_request.avatar_ids())) {
        if (auto record = Find(p_call, id)) (*reply.mutable_avatars())[id] = std::move(*record);
    }
    return reply;
}

V1::AvatarID GetIdForUser(Call& p_call, const V1::UserID& p_request) {
    RequireUser(p_call, p_request.user_id());
    V1::AvatarID reply;
    // Relies on CreateUser, which stores an avatar along with the user. Without that row value()
    // would throw.
    reply.set_avatar_id(IdOf(p_call, p_request.user_id()).value().Text());
    return reply;
}

V1::AvatarIDMap GetManyIdsForUsers(Call& p_call, const V1::UserIDList& p_request) {
    V1::AvatarIDMap reply;
    for (const std::string& user : EachOnce(p_call, p_request.user_ids())) {
        if (const auto id = IdOf(p_call, user)) (*reply.mutable_user_avatar_ids())[user] = id->Text();
    }
    return reply;
}

avatar::AssetList ListItems(Call& p_call, const avatar::ListRequest&) {
    avatar::AssetList reply;
    for (const AvatarItem& item : p_call.Catalogue.AvatarItems) {
        avatar::Asset& asset = *reply.add_assets();
        asset.set_id(item.Id);
        // The new asset is already counted, so the first gets index 0 and the second 1.
        asset.set_display_index(reply.assets_size() - 1);
        asset.set_body_type(item.BodyType);
        asset.set_body_part(item.BodyPart);
        asset.set_body_part_mask(item.BodyPartMask);
        asset.set_npc_only(item.NpcOnly);
        asset.set_cost(item.Cost);
        asset.set_display_name(item.DisplayName);
        asset.set_level(item.Level);
    }
    return reply;
}

avatar::IDList GetOwnedItems(Call& p_call, const avatar::IDRequest& p_request) {
    RequireUser(p_call, p_request.id());
    const auto granted = p_call.Db.Texts("SELECT item FROM owned_items WHERE user = ?", {p_request.id()});
    avatar::IDList reply;
    for (const AvatarItem& item : p_call.Catalogue.AvatarItems) {
        // Free items belong to everybody without a row in owned_items, unless they are for NPCs
        // only. An item with a cost, or for NPCs, is listed only if it was granted.
        if ((item.Cost == 0 && !item.NpcOnly) || std::ranges::count(granted, item.Id) > 0) reply.add_ids(item.Id);
    }
    return reply;
}

}

Methods AvatarMethods() {
    using enum EAccess;
    return {
        {"avatar.Assets/List", User, ListItems},
        {"avatar.Assets/GetOwned", Owner, GetOwnedItems},
        {"avatar.v1.Avatars/Set", Server, Set},
        {"avatar.v1.Avatars/Get", User, Get},
        {"avatar.v1.Avatars/GetMany", User, GetMany},
        {"avatar.v1.Avatars/GetIDForUser", User, GetIdForUser},
        {"avatar.v1.Avatars/GetManyIDsForUsers", User, GetManyIdsForUsers},
    };
}

}
