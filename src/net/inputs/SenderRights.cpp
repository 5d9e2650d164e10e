// The inputs that a client may send follow from its login and the level of its user. The transport's thread asks for
// this right, so it stands beside the client's connection.
#include "core/systems/Scheduled.h"
#include "data/backend/Records.h"
#include "data/body/Players.h"
#include "data/net/Connections.h"
#include "data/world/Users.h"
#include "net/inputs/NetworkPeerResolver.h"

namespace Drovix::Networking {

using Backend::UserAPI::V1::EUserPerms;
using Backend::UserAPI::V1::User;
using Users::UniqueUserRef;

static ESender RightsOf(const User& p_record) {
    const EUserPerms level = p_record.GetPerms();
    if (level >= EUserPerms::Privileged) return UpTo(ESender::Privileged);
    return UpTo(level >= EUserPerms::Mod ? ESender::Mod : ESender::Player);
}

/// Until the record that was read for this login comes, a user is a player like any other: an earlier record may name
/// an old level.
struct LoginRightsSetter : DrovSystem {
    static constexpr auto Whom = AllOf<NetworkClient, UniqueUserRef>();
    static constexpr ETrigger When = ETrigger::Added;

    void Update(NetworkEntity& p_client) {
        Role().State<NetworkPeerResolver>().SetRights(p_client.Get<NetworkClient>().Id, UpTo(ESender::Player));
    }
};

struct LevelRightsSetter : DrovSystem {
    static constexpr auto Whom = AllOf<User>();
    static constexpr ETrigger When = ETrigger::Added;

    void Update(DBEntity& p_record) {
        const User& record = p_record.Get<User>();
        const NetworkEntity* client = Network().Find<Indices::UniqueUserRef>(record.Id);
        if (client && client->Has<NetworkClient>())
            Role().State<NetworkPeerResolver>().SetRights(client->Get<NetworkClient>().Id, RightsOf(record));
    }
};

/// A relay doesn't see logins, but it sees the client's player.
struct RelayRightsSetter : DrovSystem {
    static constexpr auto Whom = AllOf<Players::Player, NetworkClientRef>();

    void Update(GameEntity& p_player) {
        Role().State<NetworkPeerResolver>().SetRights(p_player.Get<NetworkClientRef>().Id, UpTo(ESender::Player));
    }
};

}

SCHEDULED(Networking::RelayRightsSetter)
SCHEDULED(Networking::LoginRightsSetter)
SCHEDULED(Networking::LevelRightsSetter)
