// Tells the fleet manager about this server: "ready" while nobody is here, "allocated" while somebody is, and which
// players these are. When the manager refuses a call, the fleet entity ends, and everything begins again.
#include "net/fleet/Fleet.h"

#include <algorithm>

#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/systems/Scheduled.h"
#include "data/body/Players.h"
#include "data/net/Connections.h"
#include "data/world/Users.h"
#include "engine/Object.h"
#include "net/fleet/FleetManagerSdk.h"
#include "net/transport/NetworkManager.h"

namespace Drovix::Networking::Infra {

using Sdk = FleetManagerSdk;
using FleetHandle = EntityHandle<NetworkEntity>;

void ReleaseSdk(const FleetSdk& p_sdk, Contexts&, Entity&) {
    // The object was kept across scenes, so no change of scene would remove it.
    if (p_sdk.Sdk) p_sdk.Sdk->Owner().Destroy();
}

/// A system that has at most one call to the manager at a time.
class AFleetCaller : public DrovSystem {
protected:
    bool IsCalling() const { return m_call.IsRunning(); }
    void Start(Engine::Routine p_call) { m_call.Start(std::move(p_call)); }
    bool HasClients() const {
        // Only players and relays count. Any other kind of connection leaves the server "ready".
        return !Network().GetGroup(AllOf<NetworkClient>().AnyOf<ClientTypeClient, ClientTypeRelay>()).empty();
    }

    /// An answer for an entity that has ended meanwhile is dropped.
    static Engine::Routine Await(Sdk::Answer p_answer, FleetHandle p_fleet, const char* p_failure,
                                 std::function<void(NetworkEntity&)> p_onSuccess) {
        co_await p_answer;
        // The entity may have ended while the call was under way, so the handle is checked after
        // each wait, here and again below.
        if (!p_fleet) co_return;
        if (!p_answer.HasFailed()) co_return p_onSuccess(*p_fleet.Get());
        JDebug::LogError(p_failure);
        // During this pause the routine still runs, so IsCalling stays true and the ready maker
        // and the allocator start no new call.
        co_await Engine::Seconds(1);  // a manager that refuses at once must not be asked in every tick
        // The systems below exclude Destroyed, so they leave this entity alone from now on. Once
        // it is gone, FleetSpawner finds no FleetSettings and creates the next one.
        if (p_fleet) p_fleet.Get()->Set<Destroyed>(true);
    }

private:
    Engine::RunningRoutine m_call;
};

struct FleetSpawner : DrovSystem {
    void Initialize() {
        if (!m_hasFleet) JDebug::Log("No fleet: AGONES_SDK_HTTP_PORT names no port");
    }
    void Execute() {
        // Asked in every tick and not only at the start, because this is also the way back after a
        // failed call.
        if (m_hasFleet && !Network().HasUnique<FleetSettings>()) Network().SetUnique<FleetSettings>({true, 2});
    }
    const bool m_hasFleet = Sdk::IsThere();
};

struct FleetSdkCreator : DrovSystem {
    // Adding FleetSdk ends the match, so each fleet entity gets one SDK object.
    static constexpr auto Whom = AllOf<FleetSettings>().NoneOf<FleetSdk, Destroyed>();
    void Update(NetworkEntity& p_fleet) {
        Engine::Object& object = Engine::Object::Create("[Fleet]");
        object.KeepAcrossScenes();
        p_fleet.Add<FleetSdk>({object.Add<Sdk>(p_fleet.Get<FleetSettings>())});
    }
};

struct FleetConnector : AFleetCaller {
    static constexpr auto Whom = AllOf<FleetSdk>().NoneOf<FleetConnected, Destroyed>();
    // One attempt for each new SDK. A failure isn't repeated here: Await ends the entity, and its
    // successor triggers this again.
    static constexpr ETrigger When = ETrigger::Added;
    void Update(NetworkEntity& p_fleet) {
        Start(Await(Sdk::Connect(), p_fleet, "Fleet: Connection failed",
                    [](NetworkEntity& p_done) { p_done.Set<FleetConnected>(true); }));
    }
};

// The two flags are always opposite. FleetReadyMaker waits for FleetReady to be missing and
// FleetAllocator for FleetAllocated, so each success hands over to the other system, and the
// server can go back and forth as players come and leave.
static void SetAllocated(NetworkEntity& p_fleet, bool p_isAllocated) {
    p_fleet.Set<FleetAllocated>(p_isAllocated);
    p_fleet.Set<FleetReady>(!p_isAllocated);
}

struct FleetReadyMaker : AFleetCaller {
    static constexpr auto Whom = AllOf<FleetSdk, FleetConnected>().NoneOf<FleetReady, Destroyed>();
    void Update(NetworkEntity& p_fleet) {
        // These conditions can change without a change of the fleet entity, so they are checked in
        // every tick until one call succeeds.
        if (IsCalling() || HasClients() || !IsServerStarted()) return;
        Start(Await(Sdk::Ready(), p_fleet, "Fleet: Ready failed", [](auto& p_done) { SetAllocated(p_done, false); }));
    }
    bool IsServerStarted() const {
        // A holder may have no manager yet, and a manager may run without being a server. Neither
        // makes us ready.
        for (const NetworkEntity& holder : Network().GetGroup(AllOf<NetworkHolder>()))
            if (const auto& manager = holder.Get<NetworkHolder>().NetworkManager; manager && manager->IsServer())
                return true;
        return false;
    }
};

struct FleetAllocator : AFleetCaller {
    static constexpr auto Whom = AllOf<FleetSdk, FleetConnected, FleetReady>().NoneOf<FleetAllocated, Destroyed>();
    void Update(NetworkEntity& p_fleet) {
        if (IsCalling() || !HasClients()) return;
        Start(Await(Sdk::Allocate(), p_fleet, "Fleet: Allocation failed",
                    [](auto& p_done) { SetAllocated(p_done, true); }));
    }
};

struct FleetPlayersCapacityGetter : AFleetCaller {
    static constexpr auto Whom = AllOf<FleetSdk, FleetConnected>().NoneOf<FleetPlayersCapacity, Destroyed>();
    static constexpr ETrigger When = ETrigger::Added;
    void Update(NetworkEntity& p_fleet) { Start(Agree(p_fleet, IsServer() ? 100 : 25)); }

    // The manager's own capacity wins, and ours is sent only when it has none. If it reports 40,
    // 40 is noted without a second call. If it reports 0, a server sends 100 and notes that.
    static Engine::Routine Agree(FleetHandle p_fleet, int32_t p_ours) {
        const Sdk::Answer players = Sdk::GetPlayers();
        co_await players;
        const int32_t theirs = Sdk::PlayersIn(players).Capacity, capacity = theirs != 0 ? theirs : p_ours;
        const auto note = [capacity](NetworkEntity& p_done) { p_done.Add<FleetPlayersCapacity>({capacity}); };
        // With a capacity of theirs, Await gets the answer that has already come and goes on to
        // the note. If GetPlayers failed, the capacity reads as 0, so ours is sent, and the
        // outcome of that call decides.
        Engine::Routine setting = Await(theirs != 0 ? players : Sdk::SetPlayerCapacity(p_ours), p_fleet,
                                        "Fleet: failed setting players capacity", note);
        co_await setting;
    }
};

/// If players change during an update, or before the manager is reached, another update follows.
struct FleetPlayerTracking : AFleetCaller {
    static constexpr auto Whom = AllOf<Players::Player, Users::UserRef, NetworkClientRef>();
    static constexpr ETrigger When = ETrigger::AddedOrRemoved;
    bool IsReady() {
        const NetworkEntity* fleet = Network().UniqueEntity<FleetSdk>();
        // Stays true once a fleet was seen. While a failed fleet is being replaced, this system
        // then waits and keeps the changes instead of dropping them.
        m_hasFleet = m_hasFleet || fleet;
        // Without a fleet manager, the collected changes must not pile up.
        return !m_hasFleet || (fleet && fleet->Has<FleetPlayersCapacity>() && !IsCalling());
    }
    void UpdateAll(GameEntities) {
        if (m_hasFleet) Start(UpdateConnectedPlayers());
    }

private:
    // Compares whole lists instead of following single changes, so an update also makes up for
    // what an earlier one missed. If the manager has A and B, and B and C are here, A is removed
    // and C is added.
    Engine::Routine UpdateConnectedPlayers() {
        const Sdk::Answer answer = Sdk::GetPlayers();
        co_await answer;
        // The users are collected after the wait, so that they are as recent as possible. A failed
        // answer counts as an empty list: then nobody is removed, and all current users are sent.
        const std::vector<std::string> previous = Sdk::PlayersIn(answer).Ids, current = ConnectedUsers();
        // Removals go first, because they make room in a list of limited capacity. A failed call
        // here doesn't end the fleet entity, as it doesn't go through Await.
        for (const std::string& id : previous)
            if (std::ranges::count(current, id) == 0) co_await Sdk::PlayerDisconnect(id);
        for (const std::string& id : current)
            if (std::ranges::count(previous, id) == 0) co_await Sdk::PlayerConnect(id);
    }

    std::vector<std::string> ConnectedUsers() const {
        std::vector<std::string> users;
        // A player entity can still exist when its client has gone, so only those whose client is
        // found count as connected.
        for (const GameEntity& player : Game().GetGroup(Whom))
            if (Network().Find<Indices::NetworkClientId>(player.Get<NetworkClientRef>().Id))
                users.emplace_back(View(player.Get<Users::UserRef>().UserID));
        return users;
    }

    bool m_hasFleet = false;
};

}

SCHEDULED(Networking::Infra::FleetSpawner)
SCHEDULED(Networking::Infra::FleetSdkCreator)
SCHEDULED(Networking::Infra::FleetConnector)
SCHEDULED(Networking::Infra::FleetReadyMaker)
SCHEDULED(Networking::Infra::FleetAllocator)
SCHEDULED(Networking::Infra::FleetPlayersCapacityGetter)
SCHEDULED(Networking::Infra::FleetPlayerTracking)
