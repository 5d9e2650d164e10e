/*
 * Checks how players get from the hub through the waiting line into sessions on game servers, and
 * how the servers learn of it. A server counts as running while its watch on sessions is open.
 * Sessions start when the line can fill one, when somebody has waited long enough, or on request
 * through Flush. Skip moves the services' clock, so long waits take no real time. Watches hand
 * over their messages in order, so a test has to read them in the order of the changes.
 */
#include "services/Matchmaking.h"
#include "tests/services/Caller.h"
#include "tests/support/Patience.h"

namespace Drovix::Services {
namespace {

using enum EStatus;
using namespace std::chrono_literals;
using Ids = std::set<std::string>;

Json InWorld(Json p_request = Json::object()) {
    p_request["world_instance"] = "1";
    return p_request;
}
Json On(const char* p_server) { return InWorld({{"playground", p_server}}); }
Json On(const char* p_server, const Caller& p_user) {
    return InWorld({{"playground", p_server}, {"user_id", p_user.Id}});
}

class Worlds : public ServicesTest {
protected:
    /// A server that runs watches for its session.
    std::unique_ptr<Caller::Pending> Run(const char* p_server) {
        // The first message says that nothing is being played. It is read here, so that tests find
        // the changes next. Keep the returned watch: without it, the server counts as gone.
        auto watch = m_server.Watch("world.v1.Sessions/Watch", On(p_server));
        EXPECT_EQ(watch->Next().value()["type"], "ENDED");
        return watch;
    }
    /// Players of that faction and team enter the line together.
    void Queue(const char* p_faction, const char* p_team, const std::vector<Caller>& p_users) {
        Json rows, ids;
        for (const Caller& user : p_users) {
            rows.push_back({{"user_id", user.Id}, {"faction", p_faction}, {"team", p_team}});
            ids.push_back(user.Id);
        }
        // Faction and team must be known before the players enter the line, which takes ids alone.
        // Entering may already start a session, without Flush.
        m_server.Ask("world.v1.Players/BatchUpdate", InWorld({{"set_players", rows}}));
        m_server.Ask("world.v1.WaitingLine/AddPlayers", InWorld({{"user_ids", ids}}));
    }
    // With force, a session starts even for one player and on a server that has only just ended
    // another.
    Json Flush() { return m_server.Ask("world.v1.WaitingLine/Flush", InWorld({{"force", true}})); }
    Ids Line() { return m_server.Ask("world.v1.WaitingLine/Get", InWorld())["user_ids"]; }
    Ids SessionOn(const char* p_server) {
        const Json sessions = m_server.Ask("world.v1.Sessions/Get", On(p_server))["sessions"];
        return sessions.empty() ? Ids() : sessions[0]["user_ids"].get<Ids>();
    }
    static int PortOf(const Caller& p_user) { return p_user.Ask("world.v1.Routing/GetServer", InWorld())["port"]; }

    /// Follows the whitelist of a server as servers do that take changes, and as older ones do, which get all of it.
    struct Whitelist {
        std::unique_ptr<Caller::Pending> Changes, Wholes;
        Ids Users;

        void Follow() {
            const Json change = Changes->Next().value();
            // A message that is no change holds the whole list, so what was known before is
            // dropped. The comparison below shows that the changes add up to the list that the
            // other watch gets.
            if (!change["is_change"]) Users.clear();
            for (const std::string user : change["removed_user_ids"]) Users.erase(user);
            for (const std::string user : change["user_ids"]) Users.insert(user);
            EXPECT_EQ(Users, Wholes->Next().value()["user_ids"].get<Ids>());
        }
        /// Says whether the user may come to the server after the next change.
        bool Admits(const Caller& p_user) {
            // Takes one message from both watches, so there must be one call for each change of
            // the list. An extra call would wait for a change that doesn't come.
            Follow();
            return Users.contains(p_user.Id);
        }
    };
    Whitelist WhitelistOf(const char* p_server) {
        Json request = On(p_server);
        auto wholes = m_server.Watch("world.v1.Whitelists/Watch", request);
        request["takes_changes"] = true;
        return {m_server.Watch("world.v1.Whitelists/Watch", request), std::move(wholes), {}};
    }

    const Caller m_ann = Player("Ann"), m_bob = Player("Bob"), m_cyd = Player("Cyd"), m_dan = Player("Dan");
};

TEST_F(Worlds, APlayerWhoseMatchHasBegunStaysOnTheOldSide) {
    const auto choose = [&](const char* p_side) {
        return m_server.Ask("user.v1.Users/SetFaction", {{"user_id", m_ann.Id}, {"faction", p_side}})["faction"];
    };
    EXPECT_EQ(choose("fixers"), "fixers");
    const auto sessions = Run("north");
    Queue("fixers", "Foxes", {m_ann});
    Flush();
    // The request isn't refused. The answer gives the side that she keeps until the session has
    // ended.
    EXPECT_EQ(choose("occult"), "fixers");
    m_server.Ask("world.v1.Sessions/SessionEnded", On("north"));
    EXPECT_EQ(choose("occult"), "occult");
}

TEST_F(Worlds, AUserIsOnTheHubFromSignInAndDuringASessionOnItsServerOnly) {
    Whitelist hub = WhitelistOf("hub"), north = WhitelistOf("north");
    const auto sessions = Run("north");
    EXPECT_TRUE(hub.Admits(m_ann));
    EXPECT_FALSE(north.Admits(m_ann));
    Player("Ann");  // changes no list, so it sends none
    const Caller eve = Player("Eve");
    EXPECT_TRUE(hub.Admits(eve));
    EXPECT_FALSE(north.Admits(eve));
    EXPECT_EQ(PortOf(eve), 2000);

    m_server.Ask("world.v1.WaitingLine/AddPlayers", InWorld({{"user_ids", {eve.Id}}}));
    EXPECT_EQ(Flush(), Json({{"session_started", true}, {"session_playground", "north"}}));
    EXPECT_EQ(sessions->Next().value()["session"]["user_ids"], Json::array({eve.Id}));
    EXPECT_FALSE(hub.Admits(eve));
    EXPECT_TRUE(north.Admits(eve));
    EXPECT_EQ(PortOf(eve), 2001);
    EXPECT_EQ(PortOf(m_ann), 2000);

    for (int repetition = 0; repetition < 2; ++repetition) m_server.Ask("world.v1.Sessions/SessionEnded", On("north"));
    EXPECT_EQ(sessions->Next().value()["type"], "ENDED");
    EXPECT_TRUE(hub.Admits(eve));
    EXPECT_FALSE(north.Admits(eve));
    EXPECT_EQ(PortOf(eve), 2000);

    m_server.Ask("world.v1.WaitingLine/AddPlayers", InWorld({{"user_ids", {eve.Id}}}));
    Flush();
    EXPECT_TRUE(north.Admits(eve));
    m_server.Ask("world.v1.Sessions/RemovePlayer", On("north", eve));
    EXPECT_FALSE(north.Admits(eve));
    // The hub's list has changed twice since it was last read: it lost Eve when the session
    // started and got her back when she was removed. The two messages come in that order.
    EXPECT_FALSE(hub.Admits(eve));
    EXPECT_TRUE(hub.Admits(eve));

    m_services.Skip(61min);
    // A sign-in of somebody new sends a list, in which Eve can be looked up.
    Player("Fay");
    EXPECT_TRUE(hub.Admits(eve)) << "the whole machine may have slept, and the player still be there";
    m_services.Skip(15min);
    EXPECT_FALSE(hub.Admits(eve));
}

TEST_F(Worlds, ACallerGetsEachWayToTheHubInTurnAndHearsWhenHePlaysElsewhere) {
    m_services.Catalogue().World.Servers.front().Relays = {{"127.0.0.1", 3000}, {"127.0.0.1", 3001}};
    m_services.Stop();
    m_services.Start();
    m_anybody = Caller(m_services.Address());
    m_server = m_anybody.SignedIn(m_services.Server());
    const Caller ann = Player("Ann"), bob = Player("Bob");
    std::set<int> ways;
    // Three calls give three different ports, so no way was repeated, although Bob asks in
    // between.
    for (int call = 0; call < 3; ++call) ways.insert(PortOf(ann)), PortOf(bob);
    EXPECT_EQ(ways, (std::set{2000, 3000, 3001}));
    const auto isElsewhere = [&] { return ann.Ask("world.v1.Routing/GetServer", InWorld())["is_elsewhere"]; };
    EXPECT_EQ(isElsewhere(), false);
    const auto north = Run("north");
    m_server.Ask("world.v1.WaitingLine/AddPlayers", InWorld({{"user_ids", {ann.Id}}}));
    Flush();
    EXPECT_EQ(isElsewhere(), true);
}

TEST_F(Worlds, ASessionStartsWhenTheLineCouldFillItAndTeamsStayTogether) {
    const auto north = Run("north");
    const Caller eve = Player("Eve"), fay = Player("Fay");
    Queue("fixers", "a", {m_ann});
    Queue("fixers", "b", {m_bob, m_cyd});
    Queue("occult", "b", {m_dan, eve});
    // Four players fill a session, two of each side. Ann came first and takes one of the fixers'
    // places, and Bob and Cyd, who stay together, don't fit into the other. Fay does, which makes
    // two against two.
    EXPECT_EQ(SessionOn("north"), Ids());
    Queue("fixers", "c", {fay});
    EXPECT_EQ(SessionOn("north"), Ids({m_ann.Id, m_dan.Id, eve.Id, fay.Id}));
    EXPECT_EQ(Line(), Ids({m_bob.Id, m_cyd.Id}));
    EXPECT_EQ(m_server.Try("world.v1.Sessions/JoinPlayer", On("north", m_bob)), FailedPrecondition) << "it is full";
}

TEST_F(Worlds, APlayerWhoHasWaitedLongEnoughPlaysOnAServerThatRunsAndIsFree) {
    const auto hub = Run("hub"), south = Run("south");
    const auto line = m_server.Watch("world.v1.WaitingLine/Watch", InWorld());
    const auto waiting = [&] { return line->Next().value()["waiting_line"]["players"].size(); };
    EXPECT_EQ(Flush()["session_started"], false);
    EXPECT_EQ(waiting(), 0);
    Queue("fixers", "a", {m_ann});
    EXPECT_EQ(waiting(), 1);
    m_services.Skip(200s);
    EXPECT_EQ(Line(), Ids({m_ann.Id}));
    m_services.Skip(100s);
    // After 200 + 100 = 300 seconds, Ann may play without opponents. The north doesn't run and the
    // hub has no matches, which leaves the south.
    EXPECT_EQ(SessionOn("south"), Ids({m_ann.Id}));
    EXPECT_EQ(waiting(), 0);

    Queue("fixers", "a", {m_ann});
    Queue("fixers", "b", {m_bob});
    m_services.Skip(300s);
    // Ann is still in her session and so isn't kept in the line. Bob has waited long enough, but
    // no server is free.
    EXPECT_EQ(Line(), Ids({m_bob.Id}));
    m_server.Ask("world.v1.Sessions/SessionEnded", On("south"));
    m_services.Skip(1s);
    EXPECT_EQ(SessionOn("south"), Ids()) << "it rests";
    // Bob's wait is over already, so it is the rest that holds him up. It lasts more than 1 second
    // and at most 201.
    m_services.Skip(200s);
    EXPECT_EQ(SessionOn("south"), Ids({m_bob.Id}));
}

TEST_F(Worlds, PlayersJoinOneSessionAtMostAndTheLastToLeaveEndsIt) {
    const auto north = Run("north"), south = Run("south");
    for (const Caller& user : {m_ann, m_bob}) {
        Queue("fixers", "", {user});
        Flush();
    }
    Queue("occult", "c", {m_cyd});
    for (int repetition = 0; repetition < 2; ++repetition)
        m_server.Ask("world.v1.Sessions/JoinPlayer", On("north", m_cyd));
    EXPECT_EQ(m_server.Try("world.v1.Sessions/JoinPlayer", On("south", m_cyd)), FailedPrecondition);
    EXPECT_EQ(Line(), Ids());
    EXPECT_EQ(m_server.Ask("world.v1.Sessions/Get", InWorld())["sessions"].size(), 2);

    for (const Caller& user : {m_bob, m_ann, m_cyd}) m_server.Ask("world.v1.Sessions/RemovePlayer", On("north", user));
    // The north sends a message for each real change: Ann starts, Cyd joins, Ann leaves. Cyd's
    // second join and the removal of Bob, who plays in the south, send none.
    for (const Ids& users : {Ids{m_ann.Id}, Ids{m_ann.Id, m_cyd.Id}, Ids{m_cyd.Id}})
        EXPECT_EQ(north->Next().value()["session"]["user_ids"].get<Ids>(), users);
    EXPECT_EQ(north->Next().value()["type"], "ENDED");
    EXPECT_EQ(SessionOn("south"), Ids({m_bob.Id}));
}

TEST_F(Worlds, APlayerWhoLeavesTheWorldOrGivesUpLeavesTheLine) {
    Queue("fixers", "", {m_ann, m_bob, m_cyd, m_dan});
    m_server.Ask("world.v1.Players/BatchUpdate", InWorld({{"delete_players", {m_ann.Id}}}));
    m_server.Ask("world.v1.WaitingLine/RemovePlayers", InWorld({{"user_ids", {m_bob.Id}}}));
    m_cyd.Ask("user.v1.Users/Delete", {{"user_id", m_cyd.Id}});
    EXPECT_EQ(Line(), Ids({m_dan.Id}));
}

TEST_F(Worlds, ServersHearWhetherOneIsFreeAndWhichMatchIsDecided) {
    const auto sessions = [&] { return m_server.Ask("world.v1.Sessions/Get", InWorld()); };
    const auto north = Run("north");
    EXPECT_EQ(sessions()["is_busy"], false);
    Queue("fixers", "a", {m_ann});
    Flush();
    EXPECT_EQ(sessions()["is_busy"], true) << "the south doesn't run, and the hub has no matches";
    const auto south = Run("south");
    EXPECT_EQ(sessions()["is_busy"], false);

    m_server.Ask("world.v1.Sessions/SessionDecided", On("north"));
    EXPECT_EQ(sessions()["sessions"][0]["is_decided"], true);
    m_server.Ask("world.v1.Sessions/SessionEnded", On("north"));
    m_services.Skip(200s);
    Queue("fixers", "b", {m_bob});
    Flush();
    EXPECT_EQ(sessions()["sessions"][0]["is_decided"], false) << "it is the next match";
}

TEST_F(Worlds, AnEndThatIsReportedAgainLeavesTheNextSessionAlone) {
    const auto north = Run("north");
    Queue("fixers", "a", {m_ann});
    Flush();
    Caller server = m_server;
    // Calls with the same key count as one that is repeated. The second comes when Bob's session
    // has begun and must not end it.
    server.Key = "end";
    server.Ask("world.v1.Sessions/SessionEnded", On("north"));
    Queue("fixers", "b", {m_bob});
    Flush();
    server.Ask("world.v1.Sessions/SessionEnded", On("north"));
    EXPECT_EQ(SessionOn("north"), Ids{m_bob.Id});
}

TEST_F(Worlds, NobodyWaitsForHoursWhenTheClockIsSetBack) {
    const auto north = Run("north");
    Queue("fixers", "a", {m_ann});
    Flush();
    m_server.Ask("world.v1.Sessions/SessionEnded", On("north"));
    Queue("fixers", "b", {m_bob});
    EXPECT_EQ(SessionOn("north"), Ids()) << "the server rests";
    m_services.Skip(-3600s);
    // The clock is now 2600 seconds behind the moment when Bob began to wait and the north to
    // rest. Both ages are negative, and taken as they are, they would hold him up for 2600 seconds
    // more than usual.
    m_services.Skip(1000s);
    EXPECT_EQ(SessionOn("north"), Ids({m_bob.Id}));
}

TEST_F(Worlds, ASessionOutlivesARestartButNotTheLossOfItsServer) {
    auto north = Run("north");
    Queue("fixers", "a", {m_ann});
    Flush();
    Queue("occult", "b", {m_bob});
    m_services.Skip(600s);
    m_services.Stop();
    // The services stop first, so they don't see this watch end. After the start, nobody watches
    // for the north.
    north.reset();
    m_services.Start();
    m_server = Caller(m_services.Address()).SignedIn(m_services.Server());
    m_services.Skip(-3600s);  // somebody sets the clock back
    m_services.Skip(400s);
    // At 400 seconds after the restart, the session is still kept for a server that may come back.
    // At 500 it is given up. The hour by which the clock went back must not lengthen this.
    EXPECT_EQ(SessionOn("north"), Ids({m_ann.Id}));
    EXPECT_EQ(Line(), Ids({m_bob.Id}));
    EXPECT_EQ(m_server.Try("world.v1.Sessions/JoinPlayer", On("north", m_bob)), FailedPrecondition)
        << "nobody is there";
    m_services.Skip(100s);
    EXPECT_EQ(SessionOn("north"), Ids());
}

TEST_F(Worlds, PlayersGetOutOfAMatchThatCrashesItsServerAgainAndAgain) {
    auto north = Run("north");
    Queue("fixers", "a", {m_ann});
    Flush();
    const auto crash = [&] {
        north.reset();
        // Waits until the services have noticed the loss. Otherwise, the new watch might begin
        // before the old one is gone, and the crash would not be seen.
        return StepUntil([&] { return !Call(m_services.Store()).IsWatched("session north"); },
                         [] { std::this_thread::sleep_for(1ms); });
    };
    for (const auto& [pause, isOver] : {std::pair(200s, false), {50s, true}}) {
        // A pause of 200 seconds makes 3 crashes in 600 seconds, and the match goes on. One of 50
        // makes 12, and the same match ends. The server is away for a second each time, so what
        // counts is how soon it crashes again.
        for (std::chrono::seconds time = 0s; time < 600s; time += pause) {
            ASSERT_TRUE(crash());
            m_services.Skip(1s);
            north = m_server.Watch("world.v1.Sessions/Watch", On("north"));
            north->Next();
            m_services.Skip(pause);
        }
        EXPECT_EQ(SessionOn("north").empty(), isOver);
    }
}

TEST_F(Worlds, ANewEveningBeginsWithoutThePlayersOfTheLastOne) {
    Queue("fixers", "a", {m_ann, m_bob});
    const auto keep = [&](const char* p_key, const std::string& p_state) {
        // The row goes straight into the table. The call ends with the lambda, because an open one
        // keeps others from the store.
        Call call(m_services.Store());
        call.Db.Run("INSERT INTO shared_state VALUES (?, 2, ?)", {p_key, Blob{p_state}});
        call.Commit();
    };
    keep("ann", R"({"Player": {}, "UserRef": {"UserID": ")" + m_ann.Id + "\"}}");
    keep("bob", R"({"Player": {}, "UserRef": {"UserID": ")" + m_bob.Id + "\"}}");
    keep("clock", R"({"WorldClock": {}})");
    m_services.Skip(2h);
    (void)Player("Bob");
    // Bob has signed in after the two hours and Ann hasn't, so what refers to her goes. The clock
    // names no user and stays.
    ForgetMatches(m_services.Store());
    Call call(m_services.Store());
    EXPECT_EQ(call.Db.Texts("SELECT user FROM players"), std::vector{m_bob.Id});
    EXPECT_EQ(call.Db.Texts("SELECT key FROM shared_state ORDER BY key"), (std::vector<std::string>{"bob", "clock"}));
}

TEST_F(Worlds, ACallThatHoldsUpTheOthersIsNamedInTheLog) {
    // Declared outside the block, so that the request still waits for its answer when slowDisk
    // ends and lets it go on.
    std::unique_ptr<Caller::Pending> call;
    {
        const Call slowDisk(m_services.Store());
        const auto start = std::chrono::steady_clock::now();
        call = m_server.Start("world.v1.Sessions/Get", {{"world_instance", "1"}}, false);
        Await("more than a second", [&] { return std::chrono::steady_clock::now() - start > 1500ms; });
    }
    Await("the warning", [&] { return m_log.Contains(" took "); });
}

TEST_F(Worlds, SharedStateReachesThoseWhoFollowItsCategoryWholeOrNotAtAll) {
    const auto update = [&](const char* p_batches) {
        return m_server.Try("world.v1.SharedState/BatchUpdate", InWorld({{"batches", Json::parse(p_batches)}}));
    };
    const auto state = [&](int p_categories) {
        return m_server.Ask("world.v1.SharedState/GetAll", InWorld({{"categories", p_categories}}))["state"];
    };
    const auto clocks = m_server.Watch("world.v1.SharedState/Watch", InWorld({{"categories", 8 | 16}}));
    // A category is a single bit. 3 is two of them, so the whole request is refused, and the valid
    // batch with lost must not be stored either.
    EXPECT_EQ(update(R"([{"category": 8, "updated_keys": {"lost": "AA=="}}, {"category": 3}])"), InvalidArgument);
    update(R"([{"category": 2, "updated_keys": {"ann": "AP8A"}}, {"category": 8, "updated_keys": {"clock": ""}}])");
    // The watch follows 8 and 16, so it hears of clock but not of ann, whose category is 2.
    // Further down, 10 is 2 | 8 and brings both.
    EXPECT_EQ(clocks->Next().value()["updated_keys"], Json({{"clock", ""}}));
    EXPECT_EQ(state(2), Json({{"ann", "AP8A"}}));
    EXPECT_EQ(state(10).size(), 2);
    update(R"([{"category": 8, "deleted_keys": ["clock"]}])");
    EXPECT_EQ(clocks->Next().value()["deleted_keys"], Json::array({"clock"}));
    EXPECT_TRUE(state(8).empty());
    EXPECT_EQ(m_server.Try("world.v1.SharedState/GetAll", {{"world_instance", "2"}}), NotFound);
}

TEST(OpenHours, TellWhenTheyChangeAlsoOverMidnightAndWhereRangesTouch) {
    TestServices services([](Catalogue& p_catalogue) {
        p_catalogue.World.Hours = {{"22:00", "02:00"}, {"02:00", "03:30"}, {"12:00", "13:00"}};
    });
    const auto now = std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now());
    // Goes to the next midnight in UTC. As the present time was rounded down, the clock ends up
    // slightly after midnight and not before it.
    services.Skip(24h - now.time_since_epoch() % 24h);
    const Json world = {{"name", "marrowvale"}};
    EXPECT_EQ(Caller(services.Address()).Ask("world.v1.Worlds/Get", world)["name"], "marrowvale");
    // The skips lead to 01:00, 04:00, 12:00, 13:00 and 23:00. At 01:00 the world stays open until
    // 03:30, because the ranges that touch at 02:00 count as one. A range includes its first
    // moment but not its end, so 12:00 is open and 13:00 closed. At 23:00 the end lies on the next
    // day.
    for (const auto& [skip, isOpen, until] : {std::tuple{1h, true, "T03:30:00Z"},
                                              {3h, false, "T12:00:00Z"},
                                              {8h, true, "T13:00:00Z"},
                                              {1h, false, "T22:00:00Z"},
                                              {10h, true, "T03:30:00Z"}}) {
        services.Skip(skip);
        const Json reply =
            Caller(services.Address()).SignedIn(services.Server()).Ask("world.v1.OpenHours/IsOpen", world);
        EXPECT_EQ(reply["is_open"], isOpen) << reply;
        EXPECT_TRUE(reply["until"].get<std::string>().ends_with(until)) << reply;
    }
}

}
}
