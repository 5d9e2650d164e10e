#include "services/Matchmaking.h"

#include <algorithm>
#include <map>

#include "services/Accounts.h"
#include "services/Methods.h"
#include "services/Worlds.h"
#include "world.v1.pb.h"

namespace Drovix::Services {
namespace {

using enum EStatus;
namespace V1 = ::world::v1;

constexpr const char* LINE = "waiting line";
/// Servers that take changes of their whitelist watch the first of these topics. Older servers watch the second, and
/// get the whole list each time.
std::string WhitelistChangesTopic(const std::string& p_server) { return "whitelist changes " + p_server; }
std::string WhitelistTopic(const std::string& p_server) { return "whitelist " + p_server; }
std::string SessionTopic(const std::string& p_server) { return "session " + p_server; }

const GameServer& ServerOf(const Call& p_call, const auto& p_request) {
    return RequireServer(p_call, p_request.world_instance(), p_request.playground());
}

std::optional<Row> SessionServerOf(Call& p_call, const std::string& p_user) {
    return p_call.Db.First("SELECT server FROM session_users WHERE user = ?", {p_user});
}

const GameServer& Hub(const Call& p_call) { return p_call.Catalogue.World.Servers.front(); }

std::string Whitelist(Call& p_call, const GameServer& p_server) {
    // The hub keeps players whose token has expired, because only the server that has a player can remove it from the
    // world.
    const bool isHub = &p_server == &Hub(p_call);
    V1::Whitelist list;
    list.set_playground(p_server.Name);
    for (const std::string& user :
         p_call.Db.Texts("SELECT user FROM tokens WHERE ?1 AND kind = 'bearer' UNION SELECT user FROM players WHERE ?1 "
                         "EXCEPT SELECT user FROM session_users UNION SELECT user FROM session_users WHERE server = ?2",
                         {int64_t{isHub}, p_server.Name}))
        list.add_user_ids(user);
    return list.SerializeAsString();
}

/// The server whose whitelist has the user; empty when there is none.
std::string WhitelistWith(Call& p_call, const std::string& p_user) {
    if (const auto session = SessionServerOf(p_call, p_user)) return session->Text();
    return IsListed(p_call, p_user) ? Hub(p_call).Name : "";
}

void WatchWhitelist(Call& p_call, const V1::WhitelistRequest& p_request) {
    const GameServer& server = ServerOf(p_call, p_request);
    p_call.Watch(p_request.takes_changes() ? WhitelistChangesTopic(server.Name) : WhitelistTopic(server.Name));
    p_call.Send(Whitelist(p_call, server));
}

V1::RoutingResponse Route(Call& p_call, const V1::WorldInstanceName& p_request) {
    const std::optional<Row> session = SessionServerOf(p_call, p_call.UserId);
    const GameServer& server = RequireServer(p_call, p_request.world_instance(), session ? session->Text() : "");
    // Each call gets the next way to the server. So its relays share the players, and a player who finds one relay
    // dead or full gets in through another.
    const int64_t way =
        server.Relays.empty() ? 0 : ++p_call.Remembered("way " + p_call.UserId) % (std::ssize(server.Relays) + 1);
    V1::RoutingResponse reply;
    reply.set_ip(way == 0 ? server.Address : server.Relays[way - 1].Address);
    reply.set_port(way == 0 ? server.Port : server.Relays[way - 1].Port);
    reply.set_is_elsewhere(&server != &Hub(p_call));
    return reply;
}

std::vector<Row> Line(Call& p_call) { return p_call.Db.All("SELECT user, since FROM waiting ORDER BY place"); }

std::string LineEvent(Call& p_call) {
    V1::WaitingLineEvent event;
    event.set_world_instance(p_call.Catalogue.World.Instance);
    V1::WaitingLineState& state = *event.mutable_waiting_line();
    for (const Row& row : Line(p_call)) {
        if (!state.has_since()) SetTime(state.mutable_since(), row.Number(1));
        V1::WaitingLineState::Player& player = *state.add_players();
        player.set_user_id(row.Text(0));
        SetTime(player.mutable_since(), row.Number(1));
    }
    return event.SerializeAsString();
}

V1::WaitingLineStatus LineStatus(Call& p_call) {
    V1::WaitingLineStatus status;
    status.set_world_instance(p_call.Catalogue.World.Instance);
    for (const Row& row : Line(p_call)) {
        if (!status.has_waiting_since()) SetTime(status.mutable_waiting_since(), row.Number(1));
        status.add_user_ids(row.Text(0));
    }
    return status;
}

std::vector<std::string> UsersOfSession(Call& p_call, const std::string& p_server) {
    return p_call.Db.Texts("SELECT user FROM session_users WHERE server = ? ORDER BY place", {p_server});
}

std::optional<V1::Session> FindSession(Call& p_call, const std::string& p_server) {
    const auto row = p_call.Db.First("SELECT started, is_decided FROM sessions WHERE server = ?", {p_server});
    if (!row) return std::nullopt;
    V1::Session session;
    session.set_world_instance(p_call.Catalogue.World.Instance);
    session.set_playground(p_server);
    SetTime(session.mutable_started_at(), row->Number());
    session.set_is_decided(row->Number(1));
    for (const std::string& user : UsersOfSession(p_call, p_server)) session.add_user_ids(user);
    return session;
}

/// When the users of a session change, the server gets the event STARTED again.
std::string SessionEvent(Call& p_call, const std::string& p_server) {
    V1::SessionEvent event;
    const std::optional<V1::Session> session = FindSession(p_call, p_server);
    event.set_type(session ? V1::SessionEvent::STARTED : V1::SessionEvent::ENDED);
    if (session) *event.mutable_session() = *session;
    return event.SerializeAsString();
}

void PublishSession(Call& p_call, const std::string& p_server) {
    p_call.Publish(SessionTopic(p_server), SessionEvent(p_call, p_server));
}

void EnterSession(Call& p_call, const std::string& p_server, const std::vector<std::string>& p_users) {
    for (const std::string& user : p_users)
        p_call.Db.Run("INSERT INTO session_users (user, server) VALUES (?, ?)", {user, p_server});
    PublishSession(p_call, p_server);
    PublishWhitelists(p_call, p_users);
    LeaveLine(p_call, p_users);
}

int64_t& RestsUntil(Call& p_call, const std::string& p_server) { return p_call.Remembered("rest " + p_server); }
int64_t& LastSeen(Call& p_call, const std::string& p_server) { return p_call.Remembered("seen " + p_server); }
int64_t& SteadySince(Call& p_call, const std::string& p_server) { return p_call.Remembered("steady " + p_server); }

void EndSession(Call& p_call, const std::string& p_server, const std::string& p_why) {
    const std::vector<std::string> users = UsersOfSession(p_call, p_server);
    if (!p_call.Db.Run("DELETE FROM sessions WHERE server = ?", {p_server})) return;
    RestsUntil(p_call, p_server) = p_call.Now + p_call.Catalogue.World.RestSeconds * SECOND;
    PublishSession(p_call, p_server);
    PublishWhitelists(p_call, users);
    p_call.Log("Session on " + p_server + " ended: " + p_why);
}

size_t SeatsOfSession(const WorldSettings& p_world) { return p_world.Factions.size() * p_world.MaxPlayersPerFaction; }

struct Team {
    std::string Faction;
    std::string Name;
    int64_t Since;
    std::vector<std::string> Users;
};

/// The waiting teams, first the one that has waited longest. A player whose team no server has named is a team of one.
std::vector<Team> WaitingTeams(Call& p_call) {
    std::vector<Team> teams;
    for (const Row& row :
         p_call.Db.All("SELECT waiting.user, IFNULL(NULLIF(players.faction, ''), users.faction), players.team, since "
                       "FROM waiting JOIN users ON users.id = waiting.user LEFT JOIN players USING (user) "
                       "ORDER BY place")) {
        auto team = std::ranges::find_if(teams, [&](const Team& p_team) {
            return !p_team.Name.empty() && p_team.Faction == row.Text(1) && p_team.Name == row.Text(2);
        });
        if (team == teams.end()) team = teams.insert(team, {row.Text(1), row.Text(2), row.Number(3), {}});
        team->Users.push_back(row.Text(0));
    }
    return teams;
}

/// The players of the next session. Empty when it is better to wait for more players.
std::vector<std::string> NextPlayers(Call& p_call, bool p_isFlush) {
    const WorldSettings& world = p_call.Catalogue.World;
    std::vector<std::string> users;
    std::map<std::string, int64_t> seats;
    for (const std::string& faction : world.Factions) seats[faction] = world.MaxPlayersPerFaction;
    bool isDue = p_isFlush;
    for (const Team& team : WaitingTeams(p_call)) {
        if (seats[team.Faction] < std::ssize(team.Users)) continue;
        seats[team.Faction] -= std::ssize(team.Users);
        users.insert(users.end(), team.Users.begin(), team.Users.end());
        isDue |= p_call.Now - team.Since >= world.MaxWaitSeconds * SECOND;
    }
    if (!isDue && users.size() < SeatsOfSession(world)) users.clear();
    return users;
}

/// A server that doesn't watch for its session isn't running.
bool IsRunning(Call& p_call, const std::string& p_server) { return p_call.IsWatched(SessionTopic(p_server)); }

bool CanHostSession(Call& p_call, const GameServer& p_server) {
    return p_server.HostsSessions && IsRunning(p_call, p_server.Name) && !FindSession(p_call, p_server.Name);
}

/// Starts a session if possible. Returns its server, or null.
const GameServer* StartSession(Call& p_call, bool p_isFlush) {
    for (const GameServer& server : p_call.Catalogue.World.Servers) {
        if (!CanHostSession(p_call, server)) continue;
        // A rest that is longer than usual began before somebody set the clock back.
        const int64_t rest = RestsUntil(p_call, server.Name) - p_call.Now;
        if (!p_isFlush && rest > 0 && rest <= p_call.Catalogue.World.RestSeconds * SECOND) continue;
        const std::vector<std::string> users = NextPlayers(p_call, p_isFlush);
        if (users.empty()) return nullptr;
        p_call.Db.Run("INSERT INTO sessions (server, started) VALUES (?, ?)", {server.Name, p_call.Now});
        LastSeen(p_call, server.Name) = p_call.Now;
        SteadySince(p_call, server.Name) = 0;
        EnterSession(p_call, server.Name, users);
        p_call.Log("Session on " + server.Name + " started, players: " + std::to_string(users.size()));
        return &server;
    }
    return nullptr;
}

V1::WaitingLineStatus AddToLine(Call& p_call, const V1::WaitingLineRequest& p_request) {
    RequireInstance(p_call, p_request.world_instance());
    for (const std::string& user : p_request.user_ids()) {
        if (SessionServerOf(p_call, user)) continue;
        p_call.Db.Run(
            "INSERT INTO waiting (user, since) SELECT id, ? FROM users WHERE id = ? ON CONFLICT (user) DO NOTHING",
            {p_call.Now, user});
    }
    p_call.Publish(LINE, LineEvent(p_call));
    StartSession(p_call, false);
    return LineStatus(p_call);
}

V1::WaitingLineStatus RemoveFromLine(Call& p_call, const V1::WaitingLineRequest& p_request) {
    RequireInstance(p_call, p_request.world_instance());
    LeaveLine(p_call, {p_request.user_ids().begin(), p_request.user_ids().end()});
    return LineStatus(p_call);
}

V1::WaitingLineStatus GetLine(Call& p_call, const V1::WorldInstanceName& p_request) {
    RequireInstance(p_call, p_request.world_instance());
    return LineStatus(p_call);
}

V1::FlushResponse FlushLine(Call& p_call, const V1::FlushRequest& p_request) {
    RequireInstance(p_call, p_request.world_instance());
    V1::FlushResponse reply;
    if (const GameServer* server = StartSession(p_call, true)) {
        reply.set_session_started(true);
        reply.set_session_playground(server->Name);
    }
    return reply;
}

/// This method and WatchSession first send the present state, because it may have changed since the caller's Get.
void WatchLine(Call& p_call, const V1::WorldInstanceName& p_request) {
    RequireInstance(p_call, p_request.world_instance());
    p_call.Watch(LINE);
    p_call.Send(LineEvent(p_call));
}

void WatchSession(Call& p_call, const V1::SessionRequest& p_request) {
    const std::string& server = ServerOf(p_call, p_request).Name;
    p_call.Watch(SessionTopic(server));
    p_call.Send(SessionEvent(p_call, server));
}

V1::SessionList GetSessions(Call& p_call, const V1::SessionRequest& p_request) {
    const GameServer& named = ServerOf(p_call, p_request);
    V1::SessionList reply;
    for (const GameServer& server : p_call.Catalogue.World.Servers) {
        if (!p_request.playground().empty() && &server != &named) continue;
        if (const auto session = FindSession(p_call, server.Name)) *reply.add_sessions() = *session;
    }
    reply.set_is_busy(std::ranges::none_of(
        p_call.Catalogue.World.Servers, [&](const GameServer& p_server) { return CanHostSession(p_call, p_server); }));
    return reply;
}

void SessionDecided(Call& p_call, const V1::SessionRequest& p_request) {
    p_call.Db.Run("UPDATE sessions SET is_decided = 1 WHERE server = ?", {ServerOf(p_call, p_request).Name});
}

void SessionEnded(Call& p_call, const V1::SessionRequest& p_request) {
    EndSession(p_call, ServerOf(p_call, p_request).Name, "the match is over");
}

void JoinSession(Call& p_call, const V1::SessionPlayer& p_request) {
    const std::string& server = ServerOf(p_call, p_request).Name;
    RequireUser(p_call, p_request.user_id());
    const std::optional<V1::Session> session = FindSession(p_call, server);
    if (!session) throw Refusal(NotFound, "That server has no session");
    if (const auto current = SessionServerOf(p_call, p_request.user_id())) {
        if (current->Text() == server) return;
        throw Refusal(FailedPrecondition, "The user is in another session");
    }
    if (session->is_decided()) throw Refusal(FailedPrecondition, "The match is decided");
    // After a crash, the session stays for those who were in it. Others would only look at the loading screen.
    if (!IsRunning(p_call, server)) throw Refusal(FailedPrecondition, "The server is away");
    // Another server may have filled the last seat in the meantime.
    const Row ofFaction = *p_call.Db.First(
        "SELECT COUNT(*) FROM session_users JOIN players USING (user) JOIN players AS own USING (faction) "
        "WHERE server = ? AND own.user = ?",
        {server, p_request.user_id()});
    if (static_cast<size_t>(session->user_ids_size()) >= SeatsOfSession(p_call.Catalogue.World) ||
        ofFaction.Number() >= p_call.Catalogue.World.MaxPlayersPerFaction)
        throw Refusal(FailedPrecondition, "The session is full");
    EnterSession(p_call, server, {p_request.user_id()});
}

void LeaveSession(Call& p_call, const V1::SessionPlayer& p_request) {
    const std::string& server = ServerOf(p_call, p_request).Name;
    if (!p_call.Db.Run("DELETE FROM session_users WHERE user = ? AND server = ?", {p_request.user_id(), server}))
        return;
    PublishWhitelists(p_call, {p_request.user_id()});
    // If the match has not begun yet, its server would never end it.
    if (FindSession(p_call, server)->user_ids().empty()) return EndSession(p_call, server, "everybody has left");
    PublishSession(p_call, server);
}

}

Methods MatchmakingMethods() {
    using enum EAccess;
    return {
        {"world.v1.Routing/GetServer", User, Route},
        Stream({"world.v1.Whitelists/Watch", Server, WatchWhitelist}),
        {"world.v1.WaitingLine/AddPlayers", Server, AddToLine},
        {"world.v1.WaitingLine/RemovePlayers", Server, RemoveFromLine},
        {"world.v1.WaitingLine/Get", Server, GetLine},
        {"world.v1.WaitingLine/Flush", Server, FlushLine},
        Stream({"world.v1.WaitingLine/Watch", Server, WatchLine}),
        {"world.v1.Sessions/Get", Server, GetSessions},
        Stream({"world.v1.Sessions/Watch", Server, WatchSession}),
        {"world.v1.Sessions/SessionDecided", Server, SessionDecided},
        // The server may already have its next session when a call comes again whose answer was late.
        Once({"world.v1.Sessions/SessionEnded", Server, SessionEnded}),
        {"world.v1.Sessions/JoinPlayer", Server, JoinSession},
        {"world.v1.Sessions/RemovePlayer", Server, LeaveSession},
    };
}

bool IsListed(Call& p_call, const std::string& p_user) {
    return p_call.Db
        .First(
            "SELECT 1 FROM tokens WHERE user = ?1 AND kind = 'bearer' UNION ALL SELECT 1 FROM players "
            "WHERE user = ?1 LIMIT 1",
            {p_user})
        .has_value();
}

void PublishWhitelists(Call& p_call, const std::vector<std::string>& p_users) {
    if (p_users.empty()) return;
    std::vector<std::string> places;
    for (const std::string& user : p_users) places.push_back(WhitelistWith(p_call, user));
    for (const GameServer& server : p_call.Catalogue.World.Servers) {
        V1::Whitelist change;
        change.set_playground(server.Name);
        change.set_is_change(true);
        for (size_t i = 0; i < p_users.size(); ++i)
            (places[i] == server.Name ? change.add_user_ids() : change.add_removed_user_ids())->assign(p_users[i]);
        p_call.Publish(WhitelistChangesTopic(server.Name), change.SerializeAsString());
        const std::string topic = WhitelistTopic(server.Name);
        if (p_call.IsWatched(topic)) p_call.Publish(topic, Whitelist(p_call, server));
    }
}

void TellHubOfGain(Call& p_call, const std::string& p_user) {
    if (!SessionServerOf(p_call, p_user)) PublishWhitelists(p_call, {p_user});
}

void LeaveLine(Call& p_call, const std::vector<std::string>& p_users) {
    bool isChanged = false;
    for (const std::string& user : p_users) isChanged |= p_call.Db.Run("DELETE FROM waiting WHERE user = ?", {user});
    if (isChanged) p_call.Publish(LINE, LineEvent(p_call));
}

void ForgetMatches(Store& p_store) {
    Call call(p_store);
    call.Db.Run("DELETE FROM sessions", {});
    call.Db.Run("DELETE FROM waiting", {});
    // Otherwise, the players of yesterday evening would stand in the village for two minutes, and still be in their
    // teams. Those who have just been here find their places again.
    call.Db.Run("DELETE FROM players WHERE user NOT IN (SELECT user FROM tokens WHERE kind = 'bearer' AND expires > ?)",
                {call.Now});
    call.Db.Run(
        "DELETE FROM shared_state WHERE key IN (SELECT key FROM "
        "(SELECT key, CAST(value AS TEXT) AS state FROM shared_state) "
        "WHERE CASE WHEN json_valid(state) THEN json_extract(state, '$.UserRef.UserID') END "
        "NOT IN (SELECT user FROM players UNION SELECT ''))",
        {});
    call.Commit();
}

void AdvanceMatchmaking(Call& p_call) {
    const WorldSettings& world = p_call.Catalogue.World;
    // When somebody sets the clock back, earlier times lie in the future. They count as now, or players would wait for
    // hours.
    p_call.Db.Run("UPDATE waiting SET since = ?1 WHERE since > ?1", {p_call.Now});
    for (const std::string& server : p_call.Db.Texts("SELECT server FROM sessions")) {
        int64_t& seen = LastSeen(p_call, server);
        int64_t& since = SteadySince(p_call, server);
        if (!IsRunning(p_call, server) || since > p_call.Now) since = p_call.Now;
        // A match may crash its server at each start, and its players would be sent back into it for ever. So the
        // server counts as seen only when it has run without a break for a sixth of the time after which it is lost.
        const bool isSteady = p_call.Now - since >= world.LostServerSeconds * SECOND / 6;
        if (isSteady || seen > p_call.Now) seen = p_call.Now;
        if (p_call.Now - seen >= world.LostServerSeconds * SECOND ||
            std::ranges::count(world.Servers, server, &GameServer::Name) == 0)
            EndSession(p_call, server, "the server is lost");
    }
    while (StartSession(p_call, false)) {
    }
}

}
