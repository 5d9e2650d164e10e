/*
 * Runs a server process and its relays on free ports of this machine, next to services that live
 * inside this process. The constructor picks the ports, opens the store and starts the processes
 * with environment variables made from both; only then does it put simulated networks in front of
 * the ports. Accounts and decks go straight into the store, while signing in and looks are real
 * calls, for which Ask runs frames of the engine until the answer is there. The first port and the
 * first process are the server's, and the later ones belong to the relays in the same order.
 */
#include "tools/crowd/World.h"

#include <unistd.h>

#include <map>
#include <numeric>
#include <random>
#include <ranges>

#include "backend/calls/Call.h"
#include "core/base/ContentFolder.h"
#include "core/base/Format.h"
#include "engine/Loop.h"
#include "services/Accounts.h"
#include "services/Belongings.h"
#include "tests/support/FreePort.h"

namespace Drovix::Crowd {

using namespace Networking;

/// How many players the server itself and each relay get. They have about a hundred ids: a player who has lost the
/// connection takes a new id before the old one is free.
static constexpr int PLAYERS_OF_PORT = 90;
// A relay of the usual size has ten ids more than the 90 players it can get. The small one has 20,
// however many players stand behind it.
static constexpr int IDS_OF_RELAY = 100, IDS_OF_SMALL_RELAY = 20;

static std::vector<uint16_t> FreePorts(int p_count) {
    std::vector<uint16_t> ports(p_count);
    std::ranges::generate(ports, FreePort);
    return ports;
}

static Services::Settings SettingsOfServices(const std::filesystem::path& p_folder, uint16_t p_hubPort) {
    Services::Settings settings{.Folder = p_folder / "services",
                                .Catalogue = Services::ReadCatalogue(ContentFolder() / "services"),
                                .HashesCheaply = true};
    // The port from the content gives way to that of this world's server. The catalogue must have
    // at least one server, since front() needs one.
    settings.Catalogue.World.Servers.front().Port = p_hubPort;
    return settings;
}

// The ports are the players divided by PLAYERS_OF_PORT, rounded up: 90 players need 1 + 89 / 90 =
// 1 port and no relay, 91 need 1 + 90 / 90 = 2. The order of the members in the header matters:
// the store takes the first port, the hosts take the store, and the channel asks the first host
// for its port.
World::World(const std::filesystem::path& p_folder, int p_players, const NetworkProfile* p_network, bool p_isMatch,
             int p_snapshotFrequency, bool p_hasSmallRelay)
    : m_folder(p_folder),
      m_ports(FreePorts(p_hasSmallRelay ? 2 : 1 + (p_players - 1) / PLAYERS_OF_PORT)),
      m_adminPort(FreePort()),
      m_wardrobe(Services::ReadCatalogue(ContentFolder() / "services").AvatarItems),
      m_store(SettingsOfServices(p_folder, m_ports[0])),
      m_services(m_store, {.Addresses = {"127.0.0.1:0"}}),
      m_servicesFromAfar(m_store,
                         {.Addresses = {"127.0.0.1:0"}, .PlaceOf = [](const std::string&) { return "192.0.2.1"; }}),
      m_channel(std::make_shared<DB::Connection>(DB::BackendEndpoint{{}, "127.0.0.1", m_services.Port()})) {
    // Starts before the relays, because Server() takes the front of the list. Outside a match, the
    // number of its players is passed as 0.
    Start("server", {Format("DROVIX_ADMIN_PORT=%d", m_adminPort), "DROVIX_MODE=server", "DROVIX_SERVERNAME=main",
                     "DROVIX_LEADER=main", "DROVIX_BACKUP=none", "DROVIX_TCP_BRIDGE=1",
                     Format("%s=%d", GameProcess::PLAYERS_OF_MATCH, p_isMatch ? p_players : 0),
                     Format("%s=%d", GameProcess::SNAPSHOT_FREQUENCY, p_snapshotFrequency)});
    // Counts from 1, so that a relay's number is also the index of its port.
    for (int relay = 1; relay <= Relays(); ++relay)
        Start(Format("relay%d", relay),
              {"DROVIX_MODE=relay", "DROVIX_ADDRESS=127.0.0.1", Format("DROVIX_PORT_RELAY=%d", m_ports[relay]),
               Format("DROVIX_MAX_CLIENTS=%d", p_hasSmallRelay ? IDS_OF_SMALL_RELAY : IDS_OF_RELAY)});
    if (!p_network) return;
    // Comes after every Start, because the processes must get their real ports. Each network leads
    // to the port that stood here and then takes its place, so PortFor sends the players through
    // it.
    for (uint16_t& port : m_ports) port = m_networks.emplace_back(*p_network, 0, MakeEndpoint(LOOPBACK, port)).Port();
}

// Adds the settings that all processes share. DROVIX_PORT is the server's port for relays too; a
// relay's own one comes in p_settings.
void World::Start(const std::string& p_name, std::vector<std::string> p_settings) {
    const auto [email, password] = Services::ServerAccount(m_store);
    p_settings.insert(p_settings.end(),
                      {Format("DROVIX_PORT=%d", m_ports[0]), Format("DROVIX_BACKEND=127.0.0.1:%d", m_services.Port()),
                       "DROVIX_EMAIL=" + email, "DROVIX_PASSWORD=" + password, "XDG_DATA_HOME=" + m_folder.string()});
    // LogSize finds the logs by this extension.
    m_processes.emplace_back(std::move(p_settings), m_folder / (p_name + ".log"));
}

void World::GiveWay() {
    constexpr int LESS_URGENT = 5;
    // nice adds to the present value, so a second call would lower the priority once more.
    nice(LESS_URGENT);
}

template <class TMethod>
auto World::Ask(const TMethod& p_method, const typename TMethod::Request& p_request, const std::string& p_token) {
    // The token is captured as a copy, so the callback doesn't depend on the caller's string.
    const auto call = DB::Call(DB::CallOptions{m_channel, [=] { return p_token; }}, p_method, p_request);
    // Sleeps between the frames, so that waiting doesn't take a whole core. The loop has no time
    // limit of its own.
    for (; !call.IsDone(); Engine::RunFrame(0)) Engine::SleepFor(std::chrono::milliseconds(1));
    if (call.HasFailed()) throw std::runtime_error("The services refuse: " + call.ErrorMessage());
    return call.Result();
}

/// Gives a full deck to a player. A new player's first cards take the server some thirty calls, and hundreds of new
/// players never come at once.
static void GiveDeck(Services::Store& p_store, const std::string& p_user) {
    constexpr size_t DECK_SIZE = 12;
    Services::Call call(p_store);
    // Starts again from the first card when the catalogue has fewer than twelve: with 8 cards, the
    // last four are the first four again. It needs at least one.
    for (size_t i = 0; i < DECK_SIZE; ++i)
        Services::GiveCard(call, p_user, call.Catalogue.Cards[i % call.Catalogue.Cards.size()].Id);
    call.Db.Run("UPDATE cards SET in_deck = 1 WHERE user = ?", {p_user});
    call.Commit();
}

// Player 0 is Walker1. SettingsOfPlayer makes the same name, so both mean the same account.
Api::AuthResponse World::SignIn(int p_player) {
    const auto [email, password] = Services::PlayerAccount(m_store, Format("Walker%d", p_player + 1));
    const Api::AuthResponse signedIn = Ask(Api::LoginPasswordConnection::Signin, {email, password});
    GiveDeck(m_store, signedIn.UserId);
    return signedIn;
}

void World::Dress(const Api::AuthResponse& p_user, int p_player) {
    // Fetched for the first player only and then kept for the others.
    if (m_serverToken.empty()) {
        const auto [email, password] = Services::ServerAccount(m_store);
        m_serverToken = Ask(Api::LoginPasswordConnection::Signin, {email, password}).AuthorizationToken;
    }
    // The same player gets the same look again while the wardrobe stays the same. Without the 1,
    // players 0 and 1 would look alike, because this generator turns a seed of 0 into 1.
    std::minstd_rand random(p_player + 1);
    std::map<int32_t, std::vector<std::string>> wardrobe;  // by part of the body
    for (const Services::AvatarItem& item : m_wardrobe)
        if (!item.NpcOnly) wardrobe[item.BodyPart].push_back(item.Id);
    Api::Avatar look{.Id = Ask(Api::Avatars::GetIDForUser, {p_user.UserId}, m_serverToken).AvatarId,
                     .SkinColor = static_cast<int32_t>(random() % 5)};
    // Takes one item for each part. No list is empty here, as a part gets its entry together with
    // its first item.
    for (const auto& [part, items] : wardrobe)
        look.Customizations.push_back({items[random() % items.size()], static_cast<int32_t>(random() % 4)});
    for (const char* shape : {"Masculine", "Feminine", "Stout"})
        look.Deformations.push_back({shape, std::uniform_real_distribution(0.f, 1.f)(random)});
    Ask(Api::Avatars::Set, look, m_serverToken);
}

double World::Megabytes() const {
    return std::accumulate(m_processes.begin(), m_processes.end(), 0.0,
                           [](double p_sum, const GameProcess& p_one) { return p_sum + p_one.Megabytes(); });
}

uintmax_t World::LogSize() const {
    uintmax_t size = 0;
    for (const auto& file : std::filesystem::directory_iterator(m_folder))
        if (file.path().extension() == ".log") size += file.file_size();
    return size;
}

std::vector<std::string> World::SettingsOfPlayer(int p_player) {
    const auto [email, password] = Services::PlayerAccount(m_store, Format("Walker%d", p_player + 1));
    return {"DROVIX_MODE=client", "DROVIX_EMAIL=" + email, "DROVIX_PASSWORD=" + password,
            Format("DROVIX_BACKEND=127.0.0.1:%d", m_services.Port())};
}

World::Reports World::TakeReports() {
    Reports reports{.OfServer = Server().TakeReports()};
    // Skips the server and joins the reports of the relays in the order of their start, without
    // saying which relay sent which.
    for (GameProcess& relay : m_processes | std::views::drop(1))
        std::ranges::copy(relay.TakeReports(), std::back_inserter(reports.OfRelays));
    return reports;
}

}
