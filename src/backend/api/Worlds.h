// The backend's methods for worlds: the server on which each player plays, and the state that the servers of a world
// share.
#pragma once
#include <map>
#include <vector>

#include "backend/calls/Method.h"

namespace Drovix::Api {

struct WorldName {
    std::string Name;
};
FIELDS(WorldName, Name)

struct World {
    // Versions are text. Compared as strings, "1.10" would come before "1.9", so compare them
    // number by number.
    std::string MinVersion;  ///< of the programs that may enter
    std::string CurrentVersion;
};
FIELDS(World, MinVersion, CurrentVersion)

namespace Worlds {
inline constexpr Method<WorldsClient, WorldName, World> Get{CallTo("world.v1.Worlds", "Get")};
}

struct PickFactionRequest {
    std::string World;
};
FIELDS(PickFactionRequest, World)

struct PickFactionResponse {
    std::string Faction;
};
FIELDS(PickFactionResponse, Faction)

namespace Picker {
// Names a faction but gets no user, so it cannot assign one; Users::SetFaction does that.
inline constexpr Method<FactionPickerClient, PickFactionRequest, PickFactionResponse> PickFaction{
    CallTo("faction.v1.Picker", "PickFaction")};
}

struct WorldInstanceName {
    std::string WorldInstance;
};
FIELDS(WorldInstanceName, WorldInstance)

struct RoutingResponse {
    std::string Ip;
    // Has more bits than a port number, so check the range before narrowing: 65,536 would become
    // 0.
    uint32_t Port = 0;
    bool IsElsewhere = false;  ///< true for any server but the hub
};
FIELDS(RoutingResponse, Ip, Port, IsElsewhere)

namespace Routing {
inline constexpr Method<RoutingClient, WorldInstanceName, RoutingResponse> GetServer{
    CallTo("world.v1.Routing", "GetServer")};
}

struct WhitelistRequest {
    std::string WorldInstance;
    std::string Playground;  ///< the name of a server
    bool TakesChanges = false;
};
FIELDS(WhitelistRequest, WorldInstance, Playground, TakesChanges)

struct Whitelist {
    std::vector<std::string> UserIds;
    bool IsChange = false;  ///< false: `UserIds` has all users who may play
    // For a change, take these out and add `UserIds`: from a and b, removing a and adding c leaves
    // b and c. If `IsChange` is false, `UserIds` with c alone leaves just c.
    std::vector<std::string> RemovedUserIds;
};
FIELDS(Whitelist, UserIds, IsChange, RemovedUserIds)

namespace Whitelists {
inline constexpr Method<WhitelistsClient, WhitelistRequest, Whitelist> Watch{CallTo("world.v1.Whitelists", "Watch")};
}

struct PlayerRow {
    std::string UserId;
    std::string Faction;
    std::string Team;
};
FIELDS(PlayerRow, UserId, Faction, Team)

struct PlayerBatchUpdateRequest {
    std::string WorldInstance;
    std::vector<PlayerRow> SetPlayers;
    // Needs ids only, unlike `SetPlayers`. Nothing here says which list wins, so do not put a user
    // in both.
    std::vector<std::string> DeletePlayers;
};
FIELDS(PlayerBatchUpdateRequest, WorldInstance, SetPlayers, DeletePlayers)

namespace Players {
inline constexpr Method<PlayersClient, PlayerBatchUpdateRequest, Empty> BatchUpdate{
    CallTo("world.v1.Players", "BatchUpdate")};
}

struct SharedStateRequest {
    std::string WorldInstance;
    uint32_t Categories = 0;  ///< 0: all
};
FIELDS(SharedStateRequest, WorldInstance, Categories)

struct SharedStateResponse {
    // The keys come without their category, so a caller that must tell categories apart has to ask
    // for them separately.
    std::map<std::string, std::string> State;
};
FIELDS(SharedStateResponse, State)

struct SharedStateUpdate {
    uint32_t Category = 0;
    std::map<std::string, std::string> UpdatedKeys;
    // Deleting a key is not the same as giving it an empty value. With a=1 and b=2, updating a to
    // 3 and deleting b leaves a=3.
    std::vector<std::string> DeletedKeys;
};
FIELDS(SharedStateUpdate, Category, UpdatedKeys, DeletedKeys)

struct SharedStateUpdateRequest {
    std::string WorldInstance;
    // An update has one category, so a change to two of them takes two entries, which can go in
    // one request.
    std::vector<SharedStateUpdate> Batches;
};
FIELDS(SharedStateUpdateRequest, WorldInstance, Batches)

namespace SharedState {
inline constexpr Method<SharedStateClient, SharedStateRequest, SharedStateResponse> GetAll{
    CallTo("world.v1.SharedState", "GetAll")};
inline constexpr Method<SharedStateClient, SharedStateRequest, SharedStateUpdate> Watch{
    CallTo("world.v1.SharedState", "Watch")};
inline constexpr Method<SharedStateClient, SharedStateUpdateRequest, Empty> BatchUpdate{
    CallTo("world.v1.SharedState", "BatchUpdate")};
}

}
