/*
 * Plays matches and checks which analytics events come out of them, for the most part at an HTTP
 * listener in the same process. The listener sets the environment variables that lead the program
 * to it, so a test that wants a match's events makes it before the match. A test then acts on the
 * server or a client, lets ticks run until an event of a given name has arrived, and compares its
 * properties. Tests without a listener look at the analytics context, at flags in the device's key
 * store or at a recorder.
 */
#include <gmock/gmock.h>
#include <httplib.h>

#include <nlohmann/json.hpp>

#include "core/device/KeyStore.h"
#include "core/life/TimeHelpers.h"
#include "core/views/ObjectView.h"
#include "data/ai/Arena.h"
#include "data/audio/Sounds.h"
#include "data/audio/Voice.h"
#include "data/backend/Rewards.h"
#include "data/body/TransformCommands.h"
#include "data/cinematics/Cinematics.h"
#include "data/combat/Damage.h"
#include "data/combat/Health.h"
#include "data/combat/Revive.h"
#include "data/meta/Loots.h"
#include "data/net/Statistics.h"
#include "data/realm/PointOfInterest.h"
#include "data/telemetry/AdventureEvents.h"
#include "data/telemetry/Analytics.h"
#include "data/telemetry/SessionEvents.h"
#include "data/world/Spawning.h"
#include "data/world/Worlds.h"
#include "engine/ComponentTypes.h"
#include "engine/Loop.h"
#include "engine/Provided.h"
#include "telemetry/analytics/AnalyticsUtil.h"
#include "telemetry/analytics/CollectionService.h"
#include "telemetry/analytics/Providers.h"
#include "tests/TestEpisode.h"
#include "tests/TestOnline.h"
#include "tests/support/TestFolder.h"

namespace Drovix::Analytics {
namespace {

using Json = nlohmann::json;

/// A collection service that keeps what it is sent.
class Listener {
    // Has to stand before Url, whose initializer binds it to a port.
    httplib::Server m_server;

public:
    Listener() {
        // One thread, for the thread sanitizer: see FleetTest.cpp.
        m_server.new_task_queue = [] { return new httplib::ThreadPool(1); };
        // Each connection ends after one request. A connection kept open would occupy the only
        // thread, and the next client would wait.
        m_server.set_keep_alive_max_count(1);
        m_server.Post(".*", [this](const httplib::Request& p_request, httplib::Response& p_response) {
            const std::lock_guard lock(Mutex);
            // A request with a wrong token gets a 401 but is kept all the same, so an event found
            // here doesn't prove that its token was right.
            p_response.status = p_request.get_header_value("Authorization") == "Basic c2VjcmV0" ? 200 : 401;
            m_requests.emplace_back(p_request.path, Json::parse(p_request.body));
        });
        // The port is bound already, since members are made before this body runs. The loop below
        // waits for the server to run, because stop() in the destructor takes effect only on a
        // running one.
        m_thread = std::jthread([this] { m_server.listen_after_bind(); });
        while (!m_server.is_running()) std::this_thread::yield();
    }
    // Makes listen_after_bind return, so that m_thread can be joined. As the last member, m_thread
    // is destroyed first, while the server, the mutex and the list that its handler uses still
    // exist.
    ~Listener() { m_server.stop(); }

    // Gives copies in the order of arrival, so that a test can read them without the lock. A body
    // without the place that p_pointer names counts as null there, and matches only if p_value is
    // null.
    std::vector<Json> All(const std::string& p_route, const std::string& p_pointer, const Json& p_value) {
        const std::lock_guard lock(Mutex);
        std::vector<Json> found;
        for (const auto& [path, body] : m_requests)
            if (path == "/v1/" + p_route && body.value(Json::json_pointer(p_pointer), Json()) == p_value)
                found.push_back(body);
        return found;
    }
    std::vector<Json> Events(const std::string& p_name) { return All("track", "/event", p_name); }
    // Traits travel by the identify route and inside the context, not as properties of an event.
    bool HasTrait(const std::string& p_name, const Json& p_value) {
        return !All("identify", "/context/traits/" + p_name, p_value).empty();
    }

    const std::string Url = "http://127.0.0.1:" + std::to_string(m_server.bind_to_any_port("127.0.0.1")) + "/v1";
    std::mutex Mutex;  ///< a test that holds it makes the service hang

private:
    const Replaced m_url{EnvironmentVariable{"DROVIX_ANALYTICS_URL"}, Url},
        m_token{EnvironmentVariable{"DROVIX_ANALYTICS_TOKEN"}, "c2VjcmV0"};
    std::vector<std::pair<std::string, Json>> m_requests;
    std::jthread m_thread;
};

/// That moment by the test's clock, as the services' tables store it.
int64_t DaysAgo(int p_days) { return Worlds::ClockAPI::GetTimestamp() * Services::SECOND - p_days * Services::DAY; }

TEST(Analytics, AMatchIsToldFromTheStartOfTheAppToTheDisconnection) {
    Listener listener;
    TestOnline online(TestMatch::ConfigsWithRealm());
    Contexts& client = online.AddPlayer("Ann");
    Contexts& server = online.Server();
    const std::string ann = online.IdOf("Ann");
    WAIT(online, client.game.Is<Players::LocalPlayer>());
    WAIT(online, !listener.Events("Adventure - Entered HQ").empty());
    GameEntity& player = *server.game.Find<Indices::PlayerByUser>(ann);
    const uint32_t id = player.Get<Id>().Value;
    const std::string session = std::to_string(player.Get<SessionId>().Value);
    WAIT(online, player.Has<Teams::TeamRef>());
    // Keeps the film going until the test itself takes it away further down.
    player.Add<Cinematics::CinematicRef>({1});  // the film before the match, which is a long one
    CreateCommand<Episodes::Spawning::Inputs::ToggleWantToPlay>(server, {}, id);
    WAIT(online, player.Has<Episodes::InWaitingLine>());
    CreateCommand<Episodes::Matchmaking::Inputs::FlushWaitingLine>(server);
    WAIT(online, player.Is<Episodes::InExploration>());
    online.RunTicks(330);
    player.Remove<Cinematics::CinematicRef>();
    WAIT(online, HasArrived(player));

    const GameEntity* poi = nullptr;
    for (const GameEntity& one : server.game.GetGroup(AllOf<PointOfInterest::PoI, PointOfInterest::PoIQuality>()))
        poi = &one;
    ASSERT_TRUE(poi);
    // Is noted before the teleport, as it is the way back out of the point of interest.
    const Vector3 base = player.Get<Transforms::Position>().Value;
    CreateCommand<Transforms::Teleport>(server, {poi->Get<Transforms::Position>().Value + Vector3{0, 1, 0}}, id);
    WAIT(online, player.Has<PointOfInterest::InPoIRange>());
    CreateCommand<Transforms::Teleport>(server, {base}, id);
    WAIT(online, !player.Has<PointOfInterest::InPoIRange>());
    // The damage names nobody who dealt it, and the event must give its source as "PvE".
    CreateCommand<Combat::Damages::Damage>(
        server, {.TargetId = id, .Tick = server.game.Unique<Times::Tick>().Current, .Value = 1e4f});
    online.RunTicks(5);
    // The event for the end of the session must repeat these values: 70 points as
    // ReputationEarned, level 3 and "victory".
    player.Replace<Episodes::EpisodeResults>({.TotalPoints = 70, .Victory = true, .LevelReached = 3});
    WAIT(online, !listener.Events("Adventure - First Session End ").empty());
    online.Match().Connection()->Set<Destroyed>(true);
    WAIT(online, player.Has<Players::PlayerDespawnTimer>());
    // A lost connection first starts a timer for the player. An empty one in its place runs out at
    // once, so the test needn't sit out the real delay before "Network - Player Left".
    server.game.Find<Indices::Id>(player.Get<Players::PlayerDespawnTimer>().TimerId)->Replace<Times::Timer>({});

    const Json world{{"World", *server.dB.Unique<Worlds::WorldInfos>().World}, {"ServerName", "main"}};
    // Only the properties named here are compared, and an empty object asks just for the event.
    // Names must agree to the letter, with the blank at the end of some.
    const std::pair<const char*, Json> EXPECTED[] = {
        {"App - Open", Json::object()},
        {"Network - Connection", world},
        {"Network - Player Joined", Json::object()},
        {"UI - Clicked Play", {{"TeamSize", 1}}},
        {"Adventure - Session Started", {{"Allies", 1}, {"Enemies", 0}, {"AlliesOverTotal", 1}, {"TeamSize", 1}}},
        {"Adventure - First Session Start ", Json::object()},
        {"Adventure - Enter POI", {{"Difficulty", NameOf(poi->Get<PointOfInterest::PoIQuality>().Value)}}},
        {"Adventure - Leave POI", {{"Diffculty", NameOf(poi->Get<PointOfInterest::PoIQuality>().Value)}}},
        {"Combat - Knocked Out", {{"Source", "PvE"}, {"InPOI", false}, {"POIName", ""}}},
        {"Adventure - Session Ended",
         {{"Result", "victory"}, {"ReputationEarned", 70}, {"Level", 3}, {"Eliminated", false}}},
        {"Network - Disconnection", world},
        {"Network - Player Left", Json::object()},
    };
    for (const auto& [name, properties] : EXPECTED) {
        SCOPED_TRACE(name);
        WAIT(online, !listener.Events(name).empty());
        // An event told twice by now fails here, which waiting for a list that isn't empty
        // wouldn't notice.
        ASSERT_EQ(listener.Events(name).size(), 1);
        const Json sent = listener.Events(name)[0];
        // The null given as a default makes a missing key fail as a wrong value, with the key's
        // name, instead of throwing.
        for (const auto& [key, value] : properties.items())
            EXPECT_EQ(sent["properties"].value(key, Json()), value) << key;
    }
    WAIT(online, listener.HasTrait("User - Display Name", "Ann"));
    WAIT(online, listener.HasTrait("Debug - Is Admin", false));

    const auto& device = client.network.Unique<Networking::SystemInfo>();
    const Json context{{"locale", *device.Language},
                       {"app", {{"name", "Marrowvale"}, {"version", *device.AppVersion}}},
                       {"os", {{"name", "Linux"}, {"version", ""}}},
                       {"device",
                        {{"id", *device.DeviceId},
                         {"model", *device.DeviceModel},
                         {"type", "Linux"},
                         {"advertisingId", ""},
                         {"attTrackingStatus", 2}}}};
    // Compares the whole body, unlike the loop above, so a field too many fails as well.
    EXPECT_EQ(listener.Events("UI - Clicked Play")[0], (Json{{"event", "UI - Clicked Play"},
                                                             {"properties", {{"TeamSize", 1}}},
                                                             {"userId", ann},
                                                             {"session_id", session},
                                                             {"anonymousId", *device.DeviceId},
                                                             {"context", context}}));
    // The listener also keeps what it refuses, so a wrong token would pass the checks above; this
    // one looks for refusals in the log.
    EXPECT_THAT(online.Match().Errors(), testing::Not(testing::HasSubstr("Server returned")));
}

/// The entries stand in the order in which they happen. Each does something, and says which events must report it.
TEST(Analytics, WhatTwoPlayersDoTogetherIsToldOfEach) {
    using namespace Episodes;
    using Combat::Damages::LastDamageReceived;
    Listener listener;
    TestOnline online(TestMatch::ConfigsWithRealm());
    const std::string annId = online.IdOf("Ann"), boId = online.IdOf("Bo");
    {
        Services::Call call(online.Services.Store());
        // Without a WHERE this reaches every account in the store. It is committed before the
        // clients are added, so both players come in with accounts that are three days old, as
        // "Retention - D3" needs.
        call.Db.Run("UPDATE users SET faction = 'fixers', created = ?", {DaysAgo(3)});
        call.Commit();
    }
    Contexts &ann = online.AddPlayer("Ann"), &bo = online.AddPlayer("Bo"), &server = online.Server();
    // Looks the player up anew at each call and gives null while the server has none, which the
    // first WAIT below relies on.
    const auto player = [&](const std::string& p_id) { return server.game.Find<Indices::PlayerByUser>(p_id); };
    for (const std::string& id : {annId, boId}) {
        WAIT(online, player(id));
        WAIT(online, player(id)->Has<Teams::TeamRef>());
    }
    WAIT(online, ann.game.Is<Players::LocalPlayer>());
    const uint32_t annsPlayer = IdOf(*player(annId)), bosPlayer = IdOf(*player(boId));
    // Puts Ann down as the last one who dealt damage, so that what is destroyed next counts as
    // hers.
    const auto hit = [&](GameEntity& p_target) { p_target.Replace<LastDamageReceived>({annsPlayer}); };

    const auto hearRadio = [&](bool p_isOn) {
        ann.game.UniqueEntity<Audio::AudioSettingsComponent>()->Change<Audio::AudioSettingsComponent>(
            [&](auto& p_settings) { p_settings.WalkieTalkieActivated = p_isOn; });
    };

    struct Step {
        std::function<void()> Do;
        std::vector<std::pair<const char*, Json>> Told;
    };
    // The first step does nothing, since its event follows from joining with an account of that
    // age.
    const Step BEFORE_THE_MATCH[] = {
        {[] {}, {{"Retention - D3", Json::object()}}},
        {[&] {
             CreateCommand<Teams::Inputs::JoinTeamRequest>(server, {player(annId)->Get<Teams::TeamRef>().TeamId},
                                                           bosPlayer);
         },
         {{"Social - Ask to join a team", Json::object()}}},
        {[&] {
             // Takes the first pending request without looking further, so it depends on the step
             // before having made one.
             const GameEntity& request = *server.game.GetGroup(AllOf<Teams::PendingJoinTeamRequest>()).begin();
             CreateCommand<Teams::Inputs::AcceptJoinTeamRequest>(server, {IdOf(request)}, annsPlayer);
         },
         {{"Social - Join a Team", Json::object()}, {"Social - New Teammate", {{"UserId", boId}}}}},
        {[&] { CreateCommand<Spawning::Inputs::ToggleWantToPlay>(server, {}, annsPlayer); },
         {{"UI - Clicked Play", {{"TeamSize", 2}}}}},
        {[&] {
             online.RunTicks(30);
             // The input is the same with which Ann queued the team, but now the team is waiting,
             // so it cancels. The ticks before it let her request take effect first.
             CreateCommand<Spawning::Inputs::ToggleWantToPlay>(server, {}, bosPlayer);
             online.RunTicks(30);
         },
         {{"UI - Clicked Cancel", {{"TeamSize", 2}}}}},
    };
    const Step IN_THE_MATCH[] = {
        {[&] {
             using Audio::Voice::WalkieTalkie::TransmittingWalkieTalkie;
             // Lets the transmission begin 44 ticks ago. The command that ends it takes effect a
             // tick later, so it lasted 45 ticks, which at 30 a second are the 1.5 seconds
             // expected below.
             player(annId)->Replace<TransmittingWalkieTalkie>({server.game.Unique<Times::Tick>().Current - 44});
             CreateCommand<Audio::Voice::WalkieTalkie::SetWalkieTalkieTransmission>(server, {false}, annsPlayer);
         },
         {{"UI - Walkie Talkie Out", {{"MessageDuration", 1.5}}},
          {"UI - Walkie Talkie In", {{"PlayerID", annId}, {"PlayerName", "Ann"}, {"MessageDuration", 1.5}}}}},
        {[&] { hearRadio(false); }, {{"UI - Muted Walkie Talkie", Json::object()}}},
        {[&] { hearRadio(true); }, {{"UI - Unmuted Walkie Talkie", Json::object()}}},
        {[&] {
             const uint32_t now = server.game.Unique<Times::Tick>().Current;
             // At an age of 31 minutes, Bo passes the marks of 10 and of 30 minutes in one go. If
             // the match is younger than that, the subtraction wraps around, and an age taken as
             // an unsigned difference still comes out right.
             player(boId)->Replace<Times::CreationTick>({now - Times::Duration::FromMinutes(31).Ticks});
         },
         {{"Time - 10 Minutes", Json::object()}, {"Time - 30 Minutes", Json::object()}}},
        {[&] {
             player(boId)->Replace<Combat::Damages::KnockedOut>({});
             // Builds a revive of Bo by Ann by hand. Its timer of length 0 runs out at once, so
             // nobody has to be held for the usual time.
             GameEntity& revive = server.game.CreateEntity();
             revive.Add<Combat::Revive::ReviveTimer>({annsPlayer, bosPlayer});
             TimeHelpers::AddTimer(revive, server, 0);
         },
         {{"Combat - Revive", {{"TeamMembers", true}}}, {"Combat - Revived", {{"TeamMembers", true}}}}},
        {[&] {
             for (GameEntity& robot : server.game.GetGroup(AllOf<PointOfInterest::PoIRobot, Loots::LootContainer>())) {
                 // Both changes are made before the next tick, so the server meets a robot with no
                 // health left whose last damage came from Ann.
                 hit(robot);
                 robot.Change<Combat::Damages::CurrentHealth>([](auto& p_health) { p_health.Value = 0; });
                 break;
             }
         },
         {{"Combat - Robot Destruction", {{"InPOI", true}}}}},
        {[&] {
             for (GameEntity& turret : server.game.GetGroup(AllOf<Arena::Turret>())) {
                 // Lane 1 is the one that the event must call "Mid".
                 if (turret.Get<Arena::Turret>().LaneIndex != 1) continue;
                 hit(turret);
                 turret.Set<Destroyed>(true);
                 break;
             }
         },
         {{"Combat - Destroy Turrets", {{"Position", "Mid"}}}}},
        {[&] {
             player(boId)->Replace<Combat::Damages::CurrentHealth>({0});
             EXPECT_TRUE(online.Wait([&] { return player(boId)->Has<Spawning::RespawnTime>(); }));
             // The client asks again until it has happened. The first request comes too early.
             for (const uint32_t tick : {UINT32_MAX, 0u, 0u, 0u}) {
                 // UINT32_MAX is a tick that hasn't come, and 0 is one that has passed, so the
                 // second request can succeed. After that Bo has no RespawnTime to set, and the
                 // requests left over must not tell of another respawn; the count after the steps
                 // checks this.
                 if (player(boId)->Has<Spawning::RespawnTime>()) player(boId)->Replace<Spawning::RespawnTime>({tick});
                 CreateCommand<Spawning::Inputs::Respawn>(server, {}, bosPlayer);
                 online.RunTicks(1);
             }
         },
         {{"Adventure - Respawn", Json::object()}}},
        {[&] { CreateCommand<Spawning::Inputs::TeleportToSpawn>(server, {}, annsPlayer); },
         {{"Adventure - Teleport To Base", Json::object()}}},
        {[&] { ann.game.ReplaceUnique<Times::LocalTick>({8998}); }, {{"Debug - Memory", {{"Context", "Exploration"}}}}},
        {[&] { player(annId)->Add<EpisodeResults>({}); }, {{"Adventure - First Session End ", Json::object()}}},
        {[&] {
             player(annId)->Remove<EpisodeResults>();
             const GameEntity& seen = *LocalPlayerOf(ann.game);
             // Ann's client must see the first results go before new ones come. Otherwise both
             // changes could reach it as one, and it would notice no second end.
             EXPECT_TRUE(online.Wait([&] { return !seen.Has<EpisodeResults>(); }));
             player(annId)->Add<EpisodeResults>({});
         },
         {{"Adventure - Second Session End", Json::object()}}},
        {[&] {
             // One reward holds only money and the other only experience, so each must lead to its
             // own event: 7 as money, 9 as reputation.
             server.game.CreateEntity().Add<DB::UnpaidReward>({"money", annId, 7, 0});
             server.game.CreateEntity().Add<DB::UnpaidReward>({"xp", annId, 0, 9});
         },
         {{"Progression - Get Money", {{"Quantity", 7}}}, {"Progression - Get Reputation", {{"Quantity", 9}}}}},
        {[&] {
             // Stands last because the match may end once a core is gone, and the steps above need
             // it running.
             GameEntity& core = *server.game.GetGroup(AllOf<Arena::Core>()).begin();
             hit(core);
             core.Set<Destroyed>(true);
         },
         {{"Combat - Destroy Core", Json::object()}}},
    };
    // Acts once and then waits for each event in turn. The comparison takes the first event of
    // that name since the start of the test, so a step proves little about an event that an
    // earlier one has already caused.
    const auto take = [&](const Step& p_step) {
        p_step.Do();
        for (const auto& [name, properties] : p_step.Told) {
            SCOPED_TRACE(name);
            WAIT(online, !listener.Events(name).empty());
            for (const auto& [key, value] : properties.items())
                EXPECT_EQ(listener.Events(name)[0]["properties"].value(key, Json()), value) << key;
        }
    };
    // A fatal failure inside take only returns from take. This macro ends the test, so that no
    // later step builds on one that failed.
    for (const Step& step : BEFORE_THE_MATCH) ASSERT_NO_FATAL_FAILURE(take(step));
    ASSERT_TRUE(SendIntoMatch(online, *player(annId)));
    WAIT(online, HasArrived(*player(boId)));
    WAIT(online, LocalPlayerOf(ann.game)->Is<InExploration>());
    for (const Step& step : IN_THE_MATCH) ASSERT_NO_FATAL_FAILURE(take(step));
    // The match may have ended by now, and paid its own reward.
    EXPECT_EQ(std::ranges::count(listener.Events("Progression - Get Money"), 7,
                                 [](const Json& p_event) { return p_event["properties"].value("Quantity", 0); }),
              1)
        << "not again for the request to the backend";
    EXPECT_EQ(listener.Events("Adventure - Respawn").size(), 1u);
    EXPECT_EQ(listener.Events("UI - Clicked Cancel").size(), 1u);
    EXPECT_EQ(listener.Events("UI - Muted Walkie Talkie").size(), 1u);
    // The events must also go out under the right user: Ann is told of her new teammate, while Bo
    // is the one who hears the radio.
    EXPECT_EQ(listener.Events("Social - New Teammate")[0]["userId"], annId);
    EXPECT_EQ(listener.Events("Time - 30 Minutes")[0]["userId"], boId);
    // The parser makes a float only of a number written with a fraction or an exponent, so 12.0
    // would pass and 12 would not.
    EXPECT_TRUE(listener.Events("UI - Unmuted Walkie Talkie")[0]["properties"]["TimeInSession"].is_number_float());
    EXPECT_EQ(listener.Events("UI - Walkie Talkie In")[0]["userId"], boId);
    EXPECT_TRUE(bo.game.Is<Players::LocalPlayer>());
}

/// After a lost connection, a client makes its player anew, with everything that it has.
TEST(Analytics, AMatchCountsOnceForAPlayerWhoComesBackToIt) {
    TestOnline online;
    Contexts& client = online.AddClient();
    DB::Upsert(client.dB, Backend::UserAPI::V1::User{.Id = "ann"}).Set<Users::LocalUser>(true);
    // Plays one stay in the client's world. The ticks in between let the systems see the beginning
    // before the results come, and the player is destroyed at the end, as a lost connection does
    // it.
    const auto see = [&](bool p_isInMatch) {
        GameEntity& player = client.game.CreateEntity();
        player.Set<Players::Player>(true);
        player.Add<Users::UserRef>({"ann"});
        player.Set<Episodes::InHQ>(!p_isInMatch);
        player.Set<Episodes::InExploration>(p_isInMatch);
        online.RunTicks(2);
        if (p_isInMatch) player.Add<Episodes::EpisodeResults>({});
        online.RunTicks(1);
        client.game.Destroy(player);
    };
    // Opens the entry anew at each call, so it reads what is stored on the device and not what an
    // earlier object remembers.
    const auto hasSent = [](const char* p_key) { return KeyChainBool(p_key, false, false).Value(); };
    for (const bool isSecond : {false, true}) {
        // The stay in the HQ separates the two matches. In the loop below there is none between
        // the stays, so its second pass is a return to the same match: in the first round it must
        // leave both flags of the second session unset.
        see(false);
        for (int connection = 0; connection < 2; ++connection) {
            see(true);
            EXPECT_TRUE(hasSent("Analytics.FirstSessionStart"));
            EXPECT_TRUE(hasSent("Analytics.FirstSessionEnd"));
            EXPECT_EQ(hasSent("Analytics.SecondSessionStart"), isSecond);
            EXPECT_EQ(hasSent("Analytics.SecondSessionEnd"), isSecond);
        }
    }
}

TEST(Analytics, ALostConnectionInTheOpeningTellsItNeitherAgainNorAsOver) {
    TestOnline online;
    Contexts& client = online.AddClient();
    // The argument serves only to name the type; its value isn't used.
    const auto count = [&]<class T>(T) { return std::ssize(client.analytics.GetGroup(AllOf<T>())); };
    // In the first round the player vanishes while the opening runs, in the second the opening
    // ends with the player still there. The beginning is counted once after either round, while
    // the end goes from 0 to 1.
    for (const bool isLost : {true, false}) {
        GameEntity& player = client.game.CreateEntity();
        player.Set<Players::LocalPlayer>(true);
        Engine::Object& sequence = Engine::Object::Create("Opening");
        sequence.Add<Views::EntityView>().Link(client, &player);
        Engine::ComponentTypes::Find("FTUECinematic1EventCreator")->Add(sequence);
        Engine::RunFrame(0);
        // Goes before the sequence does, which is how a lost connection differs from an opening
        // that is over.
        if (isLost) client.game.Destroy(player);
        sequence.Destroy();
        Engine::RunFrame(0);
        EXPECT_EQ(count(Events::FTUECinematic1Event()), 1);
        EXPECT_EQ(count(Events::FTUEEndOfFTUEEvent()), !isLost);
    }
}

TEST(Analytics, APlayerWhoComesBackAfterOneThreeSevenOrThirtyDaysCounts) {
    Listener listener;
    TestOnline online;
    for (const int day : {1, 3, 7, 30}) {
        const std::string name = "Player" + std::to_string(day), event = "Retention - D" + std::to_string(day);
        const std::string id = online.IdOf(name);
        {
            Services::Call call(online.Services.Store());
            // Changes the age of this one account, and does so before the player signs in, since
            // the event follows from the joining.
            call.Db.Run("UPDATE users SET created = ? WHERE id = ?", {DaysAgo(day), id});
            call.Commit();
        }
        online.AddPlayer(name);
        WAIT(online, !listener.Events(event).empty());
        EXPECT_EQ(listener.Events(event)[0]["userId"], id);
    }
}

TEST(Analytics, AnEventOfAUserWhoIsNotHereWaitsAWhileAndOneOfABotIsDropped) {
    Listener listener;
    TestMatch match({ETarget::Server});
    Contexts& server = match.Server();
    const Text bot = server.config.Unique<AI::PlayerBotConfigComponent>().FixersAccounts.at(0);
    // The empty second value is the instance of the world, which must arrive as null in the body
    // below.
    for (const Text& user : {Text("gone"), bot}) ReportOf<Events::NetworkPlayerLeftEvent>(server, user, {"vale", {}});
    // After 250 ticks the bot's event is gone and the other still waits. After 60 more that one
    // has gone too, so the wait ends between 250 and 310 ticks.
    match.RunTicks(250);
    EXPECT_EQ(server.analytics.Count(), 1);
    match.RunTicks(60);
    EXPECT_EQ(server.analytics.Count(), 0);

    // The match needn't tick any more, because the event has left the context and only has to
    // travel. The body holds what the event itself knew: no session, no device and no context.
    ASSERT_TRUE(StepUntil([&] { return !listener.Events("Network - Player Left").empty(); },
                          [] { std::this_thread::yield(); }));
    EXPECT_EQ(listener.Events("Network - Player Left")[0], Json::parse(R"({"event": "Network - Player Left",
        "userId": "gone", "properties": {"World": "vale", "WorldInstance": null}})"));
}

TEST(Analytics, AMatchThatGoesOnAfterARestartHasBegunOnce) {
    const TestFolder folder;
    StartOptions options = LocalWorld();
    options.BackupPath = folder / "world.json";
    options.OnlineBackup = false;
    const Replaced world(CLIOptions::Current, options);
    // The first round finds an empty file and thus no world to go on with.
    WriteDeviceFile(*options.BackupPath, "");
    Listener listener;
    for (const bool isRestart : {false, true}) {
        TestPlayers players;
        GameEntity& player = players.OnServer();
        player.Replace<Teams::TeamRef>({});
        player.Replace<Factions::FactionNameRef>({"fixers"});
        player.Set<Realms::InRealm>(true);
        if (!isRestart) StartEpisode(players.Match);
        players.Match.RunTicks(2);
        const auto begun = players.Match.Server().analytics.GetGroup(AllOf<Events::AdventureSessionStartedEvent>());
        EXPECT_EQ(begun.size(), isRestart ? 0u : 1u);
        // Only the first round starts an episode. The list in the second must therefore come from
        // the backup, which shows that no event was told although a match is there.
        EXPECT_TRUE(players.Match.Server().game.HasUnique<Episodes::EpisodeUserList>());
    }
}

TEST(Analytics, AServiceThatHangsCostsBoundedMemoryAndHoldsNobodyUp) {
    TestMatch match({ETarget::Server});
    Listener listener;
    // The handler needs this mutex before it can answer, so the first request hangs. The service
    // is declared after the lock and destroyed before it, so its end must not wait for an answer
    // either.
    const std::lock_guard hang(listener.Mutex);
    CollectionService service(listener.Url, "");
    size_t taken = 0;
    // Send says whether it took the event, and the sum counts those taken out of three times as
    // many as may wait.
    for (size_t i = 0; i < 3 * CollectionService::MAX_WAITING; ++i) taken += service.Send("track", "{}");
    EXPECT_GE(taken, CollectionService::MAX_WAITING);
    // The margin leaves room for events that are taken out of the queue for sending while the loop
    // runs.
    EXPECT_LT(taken, CollectionService::MAX_WAITING + 100);
}

TEST(SessionRecording, MarksMomentsAndEndsWithTheSignInOfADeveloper) {
    // Writes each call into one string, so that a single comparison checks which calls came, how
    // often and in which order.
    struct Recorder : ISessionRecording {
        void Setup(const std::string&) override {}
        void SetRecording(bool p_isRecording) override { Calls += p_isRecording ? "start " : "stop"; }
        void SetUserIdentifier(const std::string&) override { Calls += "user "; }
        void TrackCustomEvent(std::string_view p_name) override {
            // An AppInstall leaves no trace, so the expected string holds whether or not one is
            // reported.
            Calls += p_name == "AppInstall" ? "" : std::string(p_name) + " ";
        }
        std::string Calls;
    };
    TestOnline online;
    const auto recorder = std::make_shared<Recorder>();
    const Replaced provider(Providers::SessionRecording, recorder);
    KeyChainBool shouldRecord("SessionRecordingService.ShouldRecord", false, false);
    // Recording is switched on beforehand, so the service starts it by itself. After the sign-in
    // the stored value must be false as well.
    shouldRecord.SetValue(true);
    Contexts& client = online.AddClient();
    Engine::RunningRoutine service(Providers::SessionRecordingService(client));
    online.RunTicks(2);
    Report<Events::FTUETrySignInEvent>(client, {"Password"});
    // This event is reported too but is missing in the expected string: not every event marks a
    // moment.
    Report<Events::AppOpenEvent>(client);

    const auto [email, password] = online.Services.Player("Ann");
    // The right is granted before the sign-in, so the account is a developer's from its first
    // moment in the client.
    online.Services.Grant(email, "Privileged");
    online.Ended(client.State<DB::Auth::AuthService>().SignInWithPassword(email, password));
    EXPECT_TRUE(online.Wait([&] { return !service.IsRunning(); }));
    // The routine has ended by itself already, and stopping it again must not add a second "stop".
    service.Stop();
    EXPECT_EQ(recorder->Calls, "start FTUETrySignIn stop");
    EXPECT_FALSE(shouldRecord.Value());
}

}
}
