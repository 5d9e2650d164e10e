/*
 * Answers remote calls about the game's single world: its versions, its opening hours, its players
 * and the keyed state that its servers share. WorldMethods lists the handlers in a table, each
 * with the access it needs. A handler first checks the name in the request with RequireWorld or
 * RequireInstance, which throw a Refusal on a mismatch, and only then reads or writes. Updates of
 * the shared state are stored and then published, so that a server can fetch the state or watch
 * its changes.
 */
#include "services/Worlds.h"

#include <algorithm>
#include <bit>

#include "services/Matchmaking.h"
#include "services/Methods.h"
#include "world.v1.pb.h"

namespace Drovix::Services {
namespace {

namespace V1 = ::world::v1;

constexpr const char* SHARED_STATE = "shared state";

V1::World GetWorld(Call& p_call, const V1::WorldName& p_request) {
    RequireWorld(p_call, p_request.name());
    V1::World reply;
    reply.set_name(p_request.name());
    reply.set_min_version(p_call.Catalogue.World.MinVersion);
    reply.set_current_version(p_call.Catalogue.World.CurrentVersion);
    return reply;
}

// The closing minute itself counts as closed. A range that closes no later than it opens runs past
// midnight: for 22:00 to 02:00, open is 1320 and close 120, so minute 1380 passes the first test,
// 60 the second and 600 neither. Equal times, like an empty list, mean open all day.
bool IsOpenAt(const std::vector<OpenHours>& p_hours, int64_t p_time) {
    const int64_t minute = p_time % DAY / MINUTE;
    return p_hours.empty() || std::ranges::any_of(p_hours, [&](const OpenHours& p_range) {
               const int open = MinuteOfDay(p_range.Open), close = MinuteOfDay(p_range.Close);
               return open < close ? open <= minute && minute < close : open <= minute || minute < close;
           });
}

V1::IsOpenResponse IsOpen(Call& p_call, const V1::WorldName& p_request) {
    RequireWorld(p_call, p_request.name());
    const std::vector<OpenHours>& hours = p_call.Catalogue.World.Hours;
    V1::IsOpenResponse reply;
    reply.set_is_open(IsOpenAt(hours, p_call.Now));
    // Checks every minute, because ranges may touch or overlap.
    for (int64_t time = p_call.Now / MINUTE * MINUTE; time < p_call.Now + DAY; time += MINUTE) {
        // The search begins in the current minute, whose state is the reply's own, and ends at the
        // first minute that differs. If none does within a day, the reply has no time.
        if (IsOpenAt(hours, time) == reply.is_open()) continue;
        SetTime(reply.mutable_until(), time);
        break;
    }
    return reply;
}

void UpdatePlayers(Call& p_call, const V1::PlayerBatchUpdateRequest& p_request) {
    RequireInstance(p_call, p_request.world_instance());
    std::vector<std::string> changed;
    for (const V1::Player& player : p_request.set_players()) {
        // Has to be asked before the row is written. A listed user who only changes faction or
        // team is not reported as changed.
        if (!IsListed(p_call, player.user_id())) changed.push_back(player.user_id());
        p_call.Db.Run("REPLACE INTO players VALUES (?, ?, ?)", {player.user_id(), player.faction(), player.team()});
    }
    for (const std::string& user : p_request.delete_players()) {
        p_call.Db.Run("DELETE FROM players WHERE user = ?", {user});
        // Asked after the deletion, so a user who is still listed is not reported. Deletions
        // follow the additions: a user in both lists ends up deleted.
        if (!IsListed(p_call, user)) changed.push_back(user);
    }
    LeaveLine(p_call, {p_request.delete_players().begin(), p_request.delete_players().end()});
    PublishWhitelists(p_call, changed);
}

void UpdateSharedState(Call& p_call, const V1::SharedStateUpdateRequest& p_request) {
    RequireInstance(p_call, p_request.world_instance());
    for (const V1::SharedStateUpdate& batch : p_request.batches()) {
        // GetSharedState selects rows by a bitwise AND with the requested mask: category 4 matches
        // mask 6 but not mask 3. A category of 0 would match no mask, so its rows could not be
        // read back.
        if (!std::has_single_bit(batch.category())) throw Refusal(EStatus::InvalidArgument, "A category is one bit");
        for (const auto& [key, value] : batch.updated_keys())
            p_call.Db.Run("REPLACE INTO shared_state VALUES (?, ?, ?)", {key, batch.category(), Blob{value}});
        // A key in both parts of a batch ends up deleted.
        for (const std::string& key : batch.deleted_keys())
            p_call.Db.Run("DELETE FROM shared_state WHERE key = ?", {key});
        p_call.Publish(SHARED_STATE, batch.SerializeAsString(), batch.category());
    }
}

/// A request without categories asks for all of them.
uint32_t CategoriesOf(const V1::SharedStateRequest& p_request) {
    return p_request.categories() != 0 ? p_request.categories() : ~0u;
}

V1::SharedStateResponse GetSharedState(Call& p_call, const V1::SharedStateRequest& p_request) {
    RequireInstance(p_call, p_request.world_instance());
    V1::SharedStateResponse reply;
    reply.set_categories(p_request.categories());
    for (const Row& row :
         p_call.Db.All("SELECT key, value FROM shared_state WHERE category & ?", {CategoriesOf(p_request)}))
        (*reply.mutable_state())[row.Text(0)] = row.Text(1);
    return reply;
}

/// A server is also told its own updates.
void WatchSharedState(Call& p_call, const V1::SharedStateRequest& p_request) {
    RequireInstance(p_call, p_request.world_instance());
    p_call.Watch(SHARED_STATE, CategoriesOf(p_request));
}

}

Methods WorldMethods() {
    using enum EAccess;
    return {
        {"world.v1.Worlds/Get", Anyone, GetWorld},
        {"world.v1.OpenHours/IsOpen", User, IsOpen},
        {"world.v1.Players/BatchUpdate", Server, UpdatePlayers},
        {"world.v1.SharedState/BatchUpdate", Server, UpdateSharedState},
        {"world.v1.SharedState/GetAll", Server, GetSharedState},
        Stream({"world.v1.SharedState/Watch", Server, WatchSharedState}),
    };
}

void RequireWorld(const Call& p_call, const std::string& p_name) {
    const std::string& name = p_call.Catalogue.World.Name;
    if (p_name != name) throw Refusal(EStatus::NotFound, "The only world here is \"" + name + "\"");
}

void RequireInstance(const Call& p_call, const std::string& p_name) {
    const std::string& name = p_call.Catalogue.World.Instance;
    if (p_name != name) throw Refusal(EStatus::NotFound, "The only world instance here is \"" + name + "\"");
}

// An empty name matches in the first step of the loop, so the hub has to be the first server in
// the catalogue. When no server is listed, even an empty name is refused. The reference points
// into p_call.Catalogue and must not outlive it.
const GameServer& RequireServer(const Call& p_call, const std::string& p_instance, const std::string& p_name) {
    RequireInstance(p_call, p_instance);
    for (const GameServer& server : p_call.Catalogue.World.Servers) {
        if (p_name.empty() || server.Name == p_name) return server;
    }
    throw Refusal(EStatus::NotFound, "services/World.json lists no server with the name \"" + p_name + "\"");
}

}
