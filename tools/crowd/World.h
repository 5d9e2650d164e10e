#pragma once
#include <list>

#include "backend/api/Accounts.h"
#include "backend/calls/Connection.h"
#include "services/Host.h"
#include "tools/BadNetwork.h"
#include "tools/crowd/GameProcess.h"

namespace Drovix::Crowd {

/// Everything that a number of players need, on free ports of this machine: the services, a server, and relays for the
/// players for whom the server has no ids left. Main thread only.
class World {
public:
    /// Database and logs go into the folder. With a profile, the players are connected through a network like that.
    /// With p_hasSmallRelay, half of the players stand behind a relay that has only the places of a real one.
    World(const std::filesystem::path& p_folder, int p_players, const Networking::NetworkProfile* p_network,
          bool p_isMatch, int p_snapshotFrequency, bool p_hasSmallRelay);

    /// Makes this process less urgent than those of the world: it does what players do on machines of their own.
    static void GiveWay();

    /// Signs the player in, and makes the account if there is none. Runs frames of the engine meanwhile, and throws
    /// when the services refuse.
    Api::AuthResponse SignIn(int p_player);
    /// Gives the player a look that hardly anybody else has.
    void Dress(const Api::AuthResponse& p_user, int p_player);
    /// Environment variables for a client of the real game that plays as that player.
    std::vector<std::string> SettingsOfPlayer(int p_player);
    /// The port to which that player connects.
    uint16_t PortFor(int p_player) const { return m_ports[p_player % m_ports.size()]; }

    uintmax_t LogSize() const;                          ///< of all processes together, in bytes
    double Megabytes() const;                           ///< of memory, for all processes together
    uint16_t AdminPort() const { return m_adminPort; }  ///< of the server
    /// The port of services that take all their callers for strangers from afar. The players' services have no limits
    /// for this machine.
    uint16_t PortFromAfar() const { return static_cast<uint16_t>(m_servicesFromAfar.Port()); }

    GameProcess& Server() { return m_processes.front(); }
    int Relays() const { return static_cast<int>(m_ports.size()) - 1; }
    struct Reports {
        std::vector<TickReport> OfServer, OfRelays;
    };
    /// The reports since the last call. Throws when a process has ended.
    Reports TakeReports();

private:
    /// Waits for the answer to a call, and throws when the services refuse it.
    template <class TMethod>
    auto Ask(const TMethod& p_method, const typename TMethod::Request& p_request, const std::string& p_token = "");
    void Start(const std::string& p_name, std::vector<std::string> p_settings);

    const std::filesystem::path m_folder;
    std::vector<uint16_t> m_ports;  // the server's, then those of the relays
    const uint16_t m_adminPort;
    const std::vector<Services::AvatarItem> m_wardrobe;
    Services::Store m_store;
    Services::Host m_services, m_servicesFromAfar;
    std::shared_ptr<DB::Connection> m_channel;
    std::string m_serverToken;  // may dress others
    std::list<GameProcess> m_processes;
    std::list<Networking::BadNetwork> m_networks;
};

}
