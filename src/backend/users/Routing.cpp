#include "backend/users/Routing.h"

#include "backend/api/Worlds.h"
#include "backend/calls/Call.h"
#include "backend/calls/Endpoints.h"
#include "backend/users/Whitelist.h"
#include "core/components/Components.h"
#include "data/world/Moderation.h"
#include "data/world/Users.h"
#include "net/sessions/NetworkSetup.h"

namespace Drovix::DB {

using Answer = std::function<void(Networking::RoutingAnswer)>;

/// A ban may come while the client has no game server: between two of them, or while the device sleeps. Then only the
/// refusal of the services tells of it. The screen for banned players is there as long as this note is.
static void NoteBan(GameContext& p_game, bool p_isBanned) {
    const auto& notes = p_game.GetGroup(AllOf<Moderation::Banned>().NoneOf<Users::UserRef>());
    if (p_isBanned && notes.empty()) p_game.CreateEntity().Set<Moderation::Banned>(true);
    if (!p_isBanned)
        for (GameEntity& note : notes) note.Set<Destroyed>(true);
}

static Engine::Routine AnswerWith(AsyncOperation<Api::RoutingResponse> p_route, Contexts& p_client,
                                  std::weak_ptr<Networking::NetworkSetup> p_asker, Answer p_answer) {
    co_await p_route;
    if (p_asker.expired()) co_return;
    const EStatus status = StatusOf(p_route);
    const bool isRefused = status == EStatus::PermissionDenied || status == EStatus::Unauthenticated;
    const bool isUnasked = status == EStatus::Unavailable || status == EStatus::DeadlineExceeded;
    // Without a token, the player has left the account meanwhile.
    if (!isUnasked && p_client.dBIO.HasUnique<AuthToken>()) NoteBan(p_client.game, status == EStatus::PermissionDenied);
    if (p_route.HasFailed())
        co_return p_answer({.Failure = p_route.ErrorMessage(), .IsRefused = isRefused, .IsUnasked = isUnasked});
    const auto& [address, port, isElsewhere] = p_route.Result();
    if (port > UINT16_MAX) co_return p_answer({.Failure = "there is no port " + std::to_string(port)});
    p_answer({.Server = {address, static_cast<uint16_t>(port)}, .IsElsewhere = isElsewhere});
}

static void GetServer(Contexts& p_role, const std::string& p_worldInstance, Answer p_answer) {
    const auto route = Call(p_role.dBIO, Api::Routing::GetServer, {p_worldInstance});
    Engine::LetRun(AnswerWith(route, p_role, p_role.ShareState<Networking::NetworkSetup>(), std::move(p_answer)));
}

void ConnectNetworkToBackend(Contexts& p_role) {
    auto& setup = p_role.State<Networking::NetworkSetup>();
    setup.HasAuthority = HasAuthority;
    if (*BackendOfProcess) setup.GetServer = GetServer;
}

}
