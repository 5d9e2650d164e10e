/*
 * Runs the roles of a match inside one process, on simulated time and simulated wires. A new match
 * takes hold of the shared engine, puts its configs in place, fills in the NetworkSetup of each
 * role and only then adds the main features. After that the match moves only through RunTicks, on
 * which RunUntil, Connect and LogIn build. The config lists derive from one another, starting with
 * the authored one, and are kept for the whole process.
 */
#include "tests/TestMatch.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <limits>

#include "core/assets/ArtAssets.h"
#include "core/device/DeviceFile.h"
#include "core/math/Random.h"
#include "core/threads/SafeExceptionHandler.h"
#include "data/ai/Pathfinding.h"
#include "data/cinematics/Cinematics.h"
#include "data/net/Clocks.h"
#include "data/net/Connections.h"
#include "data/realm/Realms.h"
#include "data/ui/Overlays.h"
#include "gameplay/world/WorldBackup.h"
#include "net/sessions/NetworkSetup.h"
#include "tests/backend/TestUser.h"
#include "tests/support/TestFolder.h"

namespace Drovix {

using AI::Pathfinding::PathfindingConfigComponent;

using namespace Networking;

static constexpr int32_t SERVER_PORT = 7000;

/// The dice fall alike in every run of a test, whichever tests ran before it. With --gtest_shuffle they fall otherwise:
/// that finds tests which pass only by luck, and --gtest_random_seed repeats such a run.
struct SameDice : testing::EmptyTestEventListener {
    void OnTestStart(const testing::TestInfo&) override {
        Random::Seed(testing::UnitTest::GetInstance()->random_seed());
    }
};
[[maybe_unused]] static const bool HAS_SAME_DICE = [] {
    testing::UnitTest::GetInstance()->listeners().Append(new SameDice);
    return true;
}();

/// The parts that a process has only once, as long as any match lives.
struct TestMatch::SharedEngine {
    static std::shared_ptr<SharedEngine> Get() {
        // A weak pointer lets the engine end with the last match that holds it: two matches alive
        // together share one, and a match made after both have gone gets a new one.
        static std::weak_ptr<SharedEngine> s_current;
        const auto engine = s_current.expired() ? std::make_shared<SharedEngine>() : s_current.lock();
        s_current = engine;
        return engine;
    }

    SharedEngine() { SafeExceptionHandler::Initialize(); }

    /// Without threads, a loaded asset arrives in the same tick of each run.
    const Replaced Threads{AIOThreadPool::ThreadingDisabled, true};
    const Replaced Content{Assets::KeepsAllContent, true};
    /// Tests neither read nor change the settings of the person who runs them.
    const TestFolder Folder;
    // Folder must stay declared above: it is needed to make this member, and reverse destruction
    // keeps the folder until this member has gone.
    const Replaced Device{DeviceFolders::Current, DeviceFolders::Below(Folder)};
    std::optional<Replaced> Configs;
    Engine::LogCapture Log;
    double Seconds = 0;
    GameUpdate Pacer{30, 150, {[this] { return Seconds; }, [](double) {}}};
};

TestMatch::TestMatch(std::vector<ETarget> p_roles, const std::vector<AnyComponent>& p_configs)
    : m_engine(SharedEngine::Get()), Log(m_engine->Log), m_lastPort(SERVER_PORT) {
    // The list belongs to the shared engine: with two matches alive, the one made last replaces
    // the configs of the first as well.
    m_engine->Configs.emplace(Configs::RuntimeConfigCollection::Configs, p_configs);
    m_roles.emplace(PartsOfProgram(), ETarget{});
    for (const ETarget role : p_roles) AddState(role);
    m_roles->AddMainFeatures();
}

TestMatch::~TestMatch() {
    m_roles->TearDown();
    EXPECT_FALSE(Log.Contains("did not end cleanly")) << Errors();
    m_roles.reset();
    // A count of one means that no other match holds the engine; scenes are cleared only then,
    // after the roles have gone.
    if (m_engine.use_count() == 1) Engine::ClearScenes();
}

const std::vector<AnyComponent>& TestMatch::ConfigsOfGame() {
    // Built on the first call and never destroyed, so the reference stays valid even while other
    // statics are torn down at exit.
    static const auto& configs = *new std::vector<AnyComponent>([] {
        std::vector<AnyComponent> all = ConfigsWithRealm();
        // The loading screen would wait for the realm for ever.
        std::erase_if(all,
                      [](const auto& p_config) { return p_config.template Is<UI::LoadingScreenConfigComponent>(); });
        for (AnyComponent& config : all) {
            if (config.Is<Realms::RealmConfigComponent>()) config = MakeComponent(Realms::RealmConfigComponent());
            if (config.Is<PathfindingConfigComponent>()) config = MakeComponent(PathfindingConfigComponent());
        }
        return all;
    }());
    return configs;
}

const std::vector<AnyComponent>& TestMatch::ConfigsWithRealm() {
    static const auto& configs =
        *new std::vector<AnyComponent>(WithGuidance(WithOnboarding(AuthoredConfigs(), false), false));
    return configs;
}

/// Takes these references from the first list, or clears them.
template <class T>
static void Switch(const std::vector<AnyComponent>& p_authored, std::vector<AnyComponent>& p_configs, bool p_isOn,
                   std::initializer_list<AssetReference T::*> p_references) {
    // Both lists must contain a config of type T, and only the first one found is changed.
    // Clearing Onboarding, for example, leaves Hints and Instructions of the same config as they
    // were.
    const auto isIt = [](const AnyComponent& p_config) { return p_config.Is<T>(); };
    const T& authored = std::ranges::find_if(p_authored, isIt)->template As<T>();
    AnyComponent& config = *std::ranges::find_if(p_configs, isIt);
    T changed = config.As<T>();
    for (const auto reference : p_references) changed.*reference = p_isOn ? authored.*reference : AssetReference();
    config = MakeComponent(std::move(changed));
}

std::vector<AnyComponent> TestMatch::WithOnboarding(std::vector<AnyComponent> p_configs, bool p_hasIt) {
    Switch(AuthoredConfigs(), p_configs, p_hasIt, {&UI::OverlayConfigComponent::Onboarding});
    return p_configs;
}

std::vector<AnyComponent> TestMatch::WithGuidance(std::vector<AnyComponent> p_configs, bool p_hasIt) {
    using Films = Cinematics::CinematicConfigComponent;
    Switch(AuthoredConfigs(), p_configs, p_hasIt,
           {&UI::OverlayConfigComponent::Hints, &UI::OverlayConfigComponent::Instructions});
    Switch(AuthoredConfigs(), p_configs, p_hasIt,
           {&Films::FtueCinematic, &Films::SessionStartCinematic, &Films::ClosedHoursCinematic,
            &Films::ResultsCinematicWin, &Films::ResultsCinematicFail});
    return p_configs;
}

const std::vector<AnyComponent>& TestMatch::AuthoredConfigs() {
    static const auto& configs = *new std::vector<AnyComponent>([] {
        const Engine::RunningRoutine loading(InvokeHooksAndWait(PartsOfProgram().MainPreInit));
        while (loading.IsRunning()) Engine::RunFrame(0);
        if (!Configs::RuntimeConfigCollection::IsLoaded()) {
            std::puts("No test can run without the game's content: the lines above say what is wrong with it");
            // _Exit runs no destructors and need not flush streams, so the message is flushed
            // first.
            std::fflush(nullptr);
            std::_Exit(EXIT_FAILURE);
        }
        return *Configs::RuntimeConfigCollection::Configs;
    }());
    return configs;
}

Contexts& TestMatch::AddState(ETarget p_role) {
    Contexts& role = *m_states.emplace_back(&m_roles->Add(p_role));
    NetworkSetup& setup = role.State<NetworkSetup>();
    // All roles tick in step, as in a process that has a client and a server.
    setup.RolesOfProcess = ETarget::ClientServer;
    // The order of adding decides whom a client calls: before any relay it gets 7000, while after
    // the first relay, whose PortRelay is 7001, it gets 7001. A second relay takes 7002, and so do
    // the clients added after it.
    setup.Port = role.IsClient() ? m_lastPort : SERVER_PORT;
    if (role.IsRelay()) setup.PortRelay = ++m_lastPort;
    setup.WaitsUntilReady = false;
    setup.LoginSeconds = std::numeric_limits<double>::infinity();
    setup.MakeProvider = [this] { return Wires.MakeProvider(); };
    setup.Now = [this] { return Wires.Now(); };
    if (role.IsServer() && CLIOptions::BackupPath()) Backup::LoadBackup(role);
    return role;
}

Contexts& TestMatch::Add(ETarget p_role) {
    Contexts& role = AddState(p_role);
    m_roles->AddMainFeatures();
    return role;
}

Contexts& TestMatch::Find(ETarget p_role, int p_index) {
    // The index counts only roles of the wanted kind, as it falls only when the role matches: in a
    // match of server, client, client, index 1 for a client gives the third state.
    for (Contexts* role : m_states)
        if (role->Role() == p_role && p_index-- == 0) return *role;
    throw std::logic_error("The match has no such " + std::string(NameOf(p_role)));
}

void TestMatch::RunTicks(int p_ticks) {
    const double seconds = m_engine->Pacer.TickDurationSeconds;
    for (int tick = 0; tick < p_ticks; ++tick) {
        m_engine->Seconds += seconds;
        m_engine->Pacer.Stats.TickDurations.Push(seconds * 1000);
        // Time moves on and due packets are delivered before the roles execute, so a packet can be
        // handled in the very tick in which it arrives.
        Wires.Advance(seconds);
        Engine::RunFrame(seconds);
        // With ClientsRunEvery at 3, clients execute when the tick count reaches 3, 6 and 9, while
        // servers and relays execute in each tick. It must not be 0.
        const ETarget running = ++m_tick % ClientsRunEvery == 0 ? ETarget::All : ETarget::ServerRelay;
        m_roles->Execute(running);
        m_roles->PostExecute(running);
    }
}

bool TestMatch::RunUntil(const std::function<bool()>& p_isSo, int p_maxTicks) {
    // The condition is tested before the first tick and again after the last: a limit of 2 allows
    // two ticks and three tests, and a limit of 0 tests once without running anything.
    for (; !p_isSo(); RunTicks(1))
        if (p_maxTicks-- == 0) return false;
    return true;
}

void TestMatch::Connect() {
    const auto isSettled = [this](int p_client) {
        // Both sides must be ready: the server's entity for this client has its prediction, and
        // the client has measured a round trip above zero.
        const NetworkEntity* connection = Connection(p_client);
        const NetworkEntity* server = Client(p_client).network.UniqueEntity<Time::Rtt>();
        return connection && connection->Has<Time::ClientPrediction>() && server && server->Get<Time::Rtt>().Value > 0;
    };
    const auto clients = std::ranges::count(m_states, ETarget::Client, &Contexts::Role);
    for (int client = 0; client < clients; ++client)
        if (!RunUntil([&] { return isSettled(client); }))
            throw std::runtime_error("Client " + std::to_string(client) + " did not connect\n" + Errors());
}

void TestMatch::LogIn(int p_client, const std::string& p_userId) {
    if (!Connection(p_client)) Connect();
    SignInWithoutBackend(Client(p_client), TestUser(p_userId));
    BindWithoutBackend(Server(), *Connection(p_client), TestUser(p_userId));
}

uint16_t TestMatch::ClientId(int p_client) {
    const NetworkEntity* near = Client(p_client).network.UniqueEntity<NetworkPeer>();
    if (!near) return 0;
    // Both ends of a wire carry the same peer id, so the far end is found by comparing ids in the
    // roles that are not clients. A result of 0 means that the client has no peer or that no far
    // end knows it yet.
    for (Contexts* role : m_states) {
        if (role->IsClient()) continue;
        for (const NetworkEntity& far : role->network.GetGroup(AllOf<NetworkPeer>()))
            if (far.Get<NetworkPeer>().Peer->Id() == near->Get<NetworkPeer>().Peer->Id())
                return far.Get<NetworkPeer>().DefaultNetworkClientId;
    }
    return 0;
}

NetworkEntity* TestMatch::Connection(int p_client) {
    return Server().network.Find<Indices::NetworkClientId>(ClientId(p_client));
}

void TestMatch::Disconnect(int p_client) { Client(p_client).network.Unique<NetworkPeer>().Peer->Disconnect(); }

std::string TestMatch::Errors() const {
    std::string errors;
    for (const Engine::LogLine& line : Log.Lines())
        if (line.Level == Engine::ELogLevel::Error) errors += line.Text + "\n";
    return errors;
}

}
