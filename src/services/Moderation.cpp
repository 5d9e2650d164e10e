/*
 * Keeps penalties, reports and removed names in the database, and spreads the news of changes.
 * Game servers come in through the methods, operators through the functions that take a `Store`,
 * and both write the same tables. A change that servers must hear of is noted with `AnnounceSoon`
 * in the same transaction. `AnnounceChanges` later collects these notes, reads the state as it is
 * by then, and publishes it. The functions that list something turn rows into lines for a
 * terminal.
 */
#include "services/Moderation.h"

#include <algorithm>
#include <ctime>

#include "engine/ui/text/LowerCase.h"
#include "moderation.v1.pb.h"
#include "services/Accounts.h"
#include "services/Lookalikes.h"
#include "services/Matchmaking.h"
#include "services/Methods.h"
#include "services/Secrets.h"
#include "services/Users.h"

namespace Drovix::Services {
namespace {

namespace V1 = ::moderation::v1;

constexpr size_t LONGEST_REASON = 4096;
/// No honest player needs more reports, and moderators must still find those of the others.
constexpr int64_t REPORTS_A_DAY = 50;

/// A server that acts by itself names no moderator.
void RequireRank(Call& p_call, const std::string& p_moderator, const std::string& p_user) {
    constexpr int RANK_OF_MOD = 1;  // the first above User
    if (p_moderator.empty()) return;
    if (p_moderator == p_user)  // otherwise, a muted moderator could end the mute
        throw Refusal(EStatus::PermissionDenied, "Nobody acts on oneself");
    if (IsPunished(p_call, p_moderator, BANNED))
        throw Refusal(EStatus::PermissionDenied, "A banned user moderates nobody");
    const int rank = RankOf(p_call, p_moderator);
    if (rank < RANK_OF_MOD) throw Refusal(EStatus::PermissionDenied, "Only moderators act on other users");
    // Equal ranks may act on each other: a moderator of rank 1 can punish another of rank 1, but
    // not one of rank 2. A deleted user has a rank below 0, as `AnnounceChanges` relies on, and so
    // passes.
    if (RankOf(p_call, p_user) > rank)
        throw Refusal(EStatus::PermissionDenied, "Nobody acts on a user of a higher level");
}

// The kind is a template parameter because `Method` takes a plain function pointer, which can't
// carry a captured value. The same text is the kind in the tables and the channel that `Watch`
// listens to.
template <const char* KIND>
void Punish(Call& p_call, const V1::UserBan& p_request) {
    RequireUser(p_call, p_request.user_id());
    RequireRank(p_call, p_request.moderator_id(), p_request.user_id());
    RequireLength("The reason", p_request.reason(), 0, LONGEST_REASON);
    RequireNoServer(p_call, p_request.user_id(), KIND);
    // Where this conflicts with an earlier row, the new reason, moderator and time take its place.
    // `Penalize` does the opposite and leaves the earlier row alone.
    p_call.Db.Run("REPLACE INTO penalties VALUES (?, ?, ?, ?, ?)",
                  {p_request.user_id(), KIND, p_request.reason(), p_request.moderator_id(), p_call.Now});
    AnnounceSoon(p_call, p_request.user_id(), KIND);
}

// Lifting a penalty that doesn't exist is no error here, unlike in `LiftPenalty`. The news is
// noted all the same, and `AnnounceChanges` then finds out from the table what holds.
template <const char* KIND>
void Pardon(Call& p_call, const V1::UserBan& p_request) {
    RequireRank(p_call, p_request.moderator_id(), p_request.user_id());
    p_call.Db.Run("DELETE FROM penalties WHERE user = ? AND kind = ?", {p_request.user_id(), KIND});
    AnnounceSoon(p_call, p_request.user_id(), KIND);
}

/// Users whose account was deleted while they played are on both lists, so that their players leave the game.
template <const char* KIND>
void Scan(Call& p_call, const V1::Empty&) {
    // The whole list goes out as one message, even when it is empty. UNION drops duplicates, so a
    // deleted player who also has a penalty is listed once.
    V1::UserIDList list;
    for (const std::string& user : p_call.Db.Texts("SELECT user FROM penalties WHERE kind = ? UNION "
                                                   "SELECT user FROM players WHERE user NOT IN (SELECT id FROM users)",
                                                   {KIND}))
        list.add_user_ids(user);
    p_call.Send(list.SerializeAsString());
}

// Brings the changes that `AnnounceChanges` publishes under this kind. The users who are punished
// already come from `Scan`.
template <const char* KIND>
void Watch(Call& p_call, const V1::Empty&) {
    p_call.Watch(KIND);
}

/// The name is deleted, because the game asks a player without a name for a new one. The user can't take it again.
void RequestNameChange(Call& p_call, const V1::RequestNameChange& p_request) {
    RequireUser(p_call, p_request.user_id());
    RequireRank(p_call, p_request.moderator_id(), p_request.user_id());
    // Must run before the name is cleared, since it copies the name out of `users`. A user who has
    // no name at the moment adds no row, so a repeated request stores no empty name that
    // `RestoreName` would later find.
    p_call.Db.Run("INSERT OR IGNORE INTO removed_names SELECT id, name, ?, ? FROM users WHERE id = ? AND name <> ''",
                  {p_request.moderator_id(), p_call.Now, p_request.user_id()});
    p_call.Db.Run("UPDATE users SET name = '', updated = ? WHERE id = ?", {p_call.Now, p_request.user_id()});
    AnnounceSoon(p_call, p_request.user_id(), RECORD);
}

V1::Report ReportUser(Call& p_call, const V1::CreateUserReport& p_request) {
    RequireUser(p_call, p_request.user_id());
    RequireLength("The reason", p_request.reason(), 0, LONGEST_REASON);
    // Counts over the last 24 hours and not per calendar day. With 49 reports in that time one
    // more is accepted, with 50 it is refused. COUNT gives a row even when there are no reports,
    // so the result can be dereferenced.
    const Row today = *p_call.Db.First("SELECT COUNT(*) FROM reports WHERE reporter = ? AND created > ?",
                                       {p_request.reporter_id(), p_call.Now - DAY});
    if (today.Number() >= REPORTS_A_DAY) throw Refusal(EStatus::ResourceExhausted, "Too many reports in one day");
    // Relies on `RequireUser` above, because the row is dereferenced without a test. The name is
    // copied into the report, so `ListReports` still shows the reported one after a rename.
    const Row user = *p_call.Db.First("SELECT name, faction FROM users WHERE id = ?", {p_request.user_id()});
    V1::Report report;
    report.set_report_id(NewId());
    report.set_reason(p_request.reason());
    report.set_reporter_id(p_request.reporter_id());
    report.mutable_user()->set_user_id(p_request.user_id());
    report.mutable_user()->set_name(user.Text(0));
    report.mutable_user()->set_faction(user.Text(1));
    SetTime(report.mutable_created_at(), p_call.Now);
    p_call.Db.Run("INSERT INTO reports VALUES (?, ?, ?, ?, ?, ?)",
                  {report.report_id(), p_request.user_id(), user.Text(0), p_request.reporter_id(), p_request.reason(),
                   p_call.Now});
    return report;
}

/// Signs that look like letters, and these letters.
constexpr std::string_view MASKS = "013457@$!", LETTERS = "oieastasi";

// Bytes above 127 belong to the longer characters of UTF-8 and are kept, so words in other scripts
// survive. The parameter is unsigned because `isalpha` is undefined for negative values.
bool IsLetter(unsigned char p_byte) { return p_byte > 127 || std::isalpha(p_byte); }

/// Turns "Sh_1.t" into "shit": lower case, letters instead of signs that look like them, and no punctuation.
std::string Unmasked(std::string_view p_text) {
    std::string plain;
    // A sign and its letter share an index, so both strings need the same length: "4" is at 3 in
    // `MASKS`, and `LETTERS[3]` is "a". Digits without a partner are dropped like punctuation, so
    // "b2b" becomes "bb".
    for (const char character : Engine::LowerCase(p_text)) {
        if (const size_t mask = MASKS.find(character); mask != MASKS.npos) {
            plain += LETTERS[mask];
        } else if (IsLetter(character)) {
            plain += character;
        }
    }
    return plain;
}

/// A bad word is looked for in the name as it was typed, and in the unmasked one. So a word may have digits, too.
V1::MatchResponse MatchBadWords(Call& p_call, const V1::MatchRequest& p_request) {
    RequireLength("The name", p_request.input(), 0, LONGEST_NAME);
    const BadWords& words = p_call.Catalogue.BadWords;
    V1::MatchResponse reply;
    // A name that `IsLegible` rejects counts as a match whatever the lists say, for the loop below
    // can only set the result to true.
    reply.set_match(!IsLegible(p_request.input()));
    for (const std::string& name : {Engine::LowerCase(p_request.input()), Unmasked(p_request.input())}) {
        // With "ham" in `Anywhere`, "Hamster" matches. With "ham" in `Alone` it doesn't, but "Ham"
        // and "h4m" do, the latter through its unmasked form.
        const auto isPart = [&](const std::string& p_word) {
            return name.find(Engine::LowerCase(p_word)) != name.npos;
        };
        const auto isAll = [&](const std::string& p_word) { return name == Engine::LowerCase(p_word); };
        if (std::ranges::any_of(words.Anywhere, isPart) || std::ranges::any_of(words.Alone, isAll))
            reply.set_match(true);
    }
    return reply;
}

}

// All rows but the last are for servers only. The functions take the ids of moderators and
// reporters from the request, so a player must not be able to call them.
Methods ModerationMethods() {
    using enum EAccess;
    return {
        {"moderation.v1.Bans/Ban", Server, Punish<BANNED>},
        {"moderation.v1.Bans/Unban", Server, Pardon<BANNED>},
        Stream({"moderation.v1.Bans/Scan", Server, Scan<BANNED>}),
        Stream({"moderation.v1.Bans/Watch", Server, Watch<BANNED>}),
        {"moderation.v1.Mutes/Mute", Server, Punish<MUTED>},
        {"moderation.v1.Mutes/Unmute", Server, Pardon<MUTED>},
        Stream({"moderation.v1.Mutes/Scan", Server, Scan<MUTED>}),
        Stream({"moderation.v1.Mutes/Watch", Server, Watch<MUTED>}),
        {"moderation.v1.Names/RequestChange", Server, RequestNameChange},
        {"moderation.v1.Reports/ReportUser", Server, ReportUser},
        {"moderation.v1.Badwords/Match", User, MatchBadWords},
    };
}

// Gives the time in UTC, to the minute: 90,000 ms become "1970-01-01 00:01". `strftime` returns
// the number of characters written, which is the length of the string.
static std::string DateOf(int64_t p_milliseconds) {
    const std::time_t time = p_milliseconds / SECOND;
    std::tm date{};
    gmtime_r(&time, &date);
    char text[32];
    return {text, std::strftime(text, sizeof text, "%Y-%m-%d %H:%M", &date)};
}

/// Players write these texts, and a terminal would obey the control characters in them.
static std::string Printable(std::string p_text) {
    // Line breaks and tabs are below the space as well, so a text can't pass for a second entry in
    // a list. Each byte is replaced by one space, which keeps the length.
    std::ranges::replace_if(
        p_text, [](unsigned char p_one) { return p_one < ' ' || p_one == 127; }, ' ');
    // The second half of the control characters, in UTF-8.
    for (size_t i = 0; i + 1 < p_text.size(); ++i)
        if (p_text[i] == '\xC2' && static_cast<unsigned char>(p_text[i + 1]) < 0xA0) p_text.replace(i, 2, "  ");
    return p_text;
}

/// Operators paste an address into the next command. So it is quoted when a shell could take a part of it for a
/// command.
static std::string InShell(const std::string& p_email) {
    constexpr std::string_view SIGNS = ".+-_@";
    const auto isPlain = [&](unsigned char p_one) { return std::isalnum(p_one) || SIGNS.find(p_one) != SIGNS.npos; };
    // An empty address would pass this test and come back without quotes, but `Who` calls this
    // only with one that isn't empty.
    if (std::ranges::all_of(p_email, isPlain)) return p_email;
    std::string quoted = "'";
    // Between single quotes a shell takes everything literally except the quote itself. So that
    // one closes the quotes, adds an escaped quote and opens them again: a'b becomes 'a'\''b'.
    for (const char one : p_email) quoted += one == '\'' ? R"('\'')" : std::string(1, one);
    return quoted + "'";
}

/// The address comes first, because a name can look like the address of somebody else.
static std::string Who(const std::string& p_name, const std::string& p_email) {
    const std::string name = p_name.empty() ? "no name" : p_name;
    return p_email.empty() ? name : InShell(p_email) + " (" + name + ")";
}

/// The columns of a row: when, name and address of the user, name and address of the moderator, and why.
static std::vector<std::string> LinesOf(const std::vector<Row>& p_rows, const std::string& p_deed) {
    std::vector<std::string> lines;
    for (const Row& row : p_rows) {
        // Nobody is named when a server did it, or when the account was deleted.
        const bool isKnown = !row.Text(3).empty() || !row.Text(4).empty();
        // `Printable` is applied to the finished line, so it covers names, addresses and reasons
        // alike. The parts for the moderator and the reason vanish when they are empty, together
        // with their " by " and ": ".
        lines.push_back(Printable(DateOf(row.Number(0)) + "  " + Who(row.Text(1), row.Text(2)) + ", " + p_deed +
                                  (isKnown ? " by " + Who(row.Text(3), row.Text(4)) : "") +
                                  (row.Text(5).empty() ? "" : ": " + row.Text(5))));
    }
    return lines;
}

// A penalty has no end date: it holds as long as its row exists.
bool IsPunished(Call& p_call, const std::string& p_user, const char* p_kind) {
    return p_call.Db.First("SELECT 1 FROM penalties WHERE user = ? AND kind = ?", {p_user, p_kind}).has_value();
}

std::vector<std::string> ListPenalties(Store& p_store, const char* p_kind) {
    Call call(p_store);
    // The order of the columns is the one that `LinesOf` expects. Penalties of deleted users are
    // left out by the inner join. The outer join keeps those without a known moderator, and IFNULL
    // gives them the empty texts that `LinesOf` tests for.
    return LinesOf(call.Db.All("SELECT penalties.created, users.name, users.login, IFNULL(moderators.name, ''), "
                               "IFNULL(moderators.login, ''), reason FROM penalties "
                               "JOIN users ON users.id = penalties.user "
                               "LEFT JOIN users AS moderators ON moderators.id = moderator "
                               "WHERE kind = ? ORDER BY penalties.created DESC",
                               {p_kind}),
                   p_kind);
}

std::vector<std::string> ListLevels(Store& p_store) {
    Call call(p_store);
    std::vector<std::string> lines;
    // Sorted by the text of the level, which needn't be the order of the ranks.
    for (const Row& row :
         call.Db.All("SELECT level, name, IFNULL(login, '') FROM users WHERE level <> 'User' ORDER BY level, name"))
        lines.push_back(Printable(row.Text(0) + "  " + Who(row.Text(1), row.Text(2))));
    return lines;
}

std::vector<std::string> ListRemovedNames(Store& p_store) {
    Call call(p_store);
    // The last column is the removed name, which `LinesOf` prints where other lists have the
    // reason. The user appears under the present name, or as "no name" until there is a new one.
    return LinesOf(call.Db.All("SELECT removed_names.created, users.name, users.login, IFNULL(moderators.name, ''), "
                               "IFNULL(moderators.login, ''), removed_names.name FROM removed_names "
                               "JOIN users ON users.id = removed_names.user "
                               "LEFT JOIN users AS moderators ON moderators.id = moderator "
                               "ORDER BY removed_names.created DESC"),
                   "renamed");
}

std::vector<std::string> ListReports(Store& p_store) {
    Call call(p_store);
    return LinesOf(call.Db.All("SELECT reports.created, reports.name, users.login, IFNULL(reporters.name, ''), "
                               "IFNULL(reporters.login, ''), reason FROM reports JOIN users ON users.id = reports.user "
                               "LEFT JOIN users AS reporters ON reporters.id = reporter ORDER BY reports.created DESC"),
                   "reported");
}

void Penalize(Store& p_store, const char* p_kind, const std::string& p_email) {
    Call call(p_store);
    const std::string user = UserWithEmail(call, p_email);
    RequireNoServer(call, user, p_kind);
    // The empty reason and moderator make `ListPenalties` show neither. No rank is checked here,
    // as no moderator is named.
    call.Db.Run("INSERT OR IGNORE INTO penalties VALUES (?, ?, '', '', ?)", {user, p_kind, call.Now});
    AnnounceSoon(call, user, p_kind);
    call.Commit();
}

void LiftPenalty(Store& p_store, const char* p_kind, const std::string& p_email) {
    Call call(p_store);
    const std::string user = UserWithEmail(call, p_email);
    // When no row was deleted, the operator is told so, and the exception skips the news and the
    // commit.
    if (!call.Db.Run("DELETE FROM penalties WHERE user = ? AND kind = ?", {user, p_kind}))
        throw Refusal(EStatus::NotFound, p_email + " is not " + p_kind);
    AnnounceSoon(call, user, p_kind);
    call.Commit();
}

void RestoreName(Store& p_store, const std::string& p_email) {
    Call call(p_store);
    const std::string user = UserWithEmail(call, p_email);
    // Takes the name that was removed last. The rowid decides between two removals in the same
    // millisecond.
    const auto removed =
        call.Db.First("SELECT name FROM removed_names WHERE user = ? ORDER BY created DESC, rowid DESC", {user});
    if (!removed) throw Refusal(EStatus::NotFound, "No moderator has removed a name of " + p_email);
    RequireFreeName(call, removed->Text(), user);
    call.Db.Run("UPDATE users SET name = ?, updated = ? WHERE id = ?", {removed->Text(), call.Now, user});
    // Removes the entry of this name only. If "A" and later "B" were removed, the first call
    // restores "B", and another call would find "A".
    call.Db.Run("DELETE FROM removed_names WHERE user = ? AND name = ?", {user, removed->Text()});
    AnnounceSoon(call, user, RECORD);
    call.Commit();
}

// Writes into the transaction of the caller, who must commit, so that the change and its news are
// stored together. The note doesn't say whether a penalty was imposed or lifted.
void AnnounceSoon(Call& p_call, const std::string& p_user, const char* p_kind) {
    p_call.Db.Run("REPLACE INTO news VALUES (?, ?)", {p_user, p_kind});
}

void AnnounceChanges(Call& p_call) {
    const auto changed = [&](const char* p_kind) {
        // Reads and removes the notes in one statement, so none can slip in between and be deleted
        // unread.
        return p_call.Db.Texts("DELETE FROM news WHERE kind = ? RETURNING user", {p_kind});
    };
    for (const char* kind : {BANNED, MUTED})
        for (const std::string& user : changed(kind)) {
            // The event tells the state of now, not each step: a ban that was lifted before this
            // runs gives just UNBANNED. Deleted users count as punished for both kinds, as in
            // `Scan`. On the channel for mutes, BANNED means muted.
            const bool isDeleted = RankOf(p_call, user) < 0;
            V1::BanEvent event;
            event.set_user_id(user);
            event.set_event_type(isDeleted || IsPunished(p_call, user, kind) ? V1::BanEvent::BANNED
                                                                             : V1::BanEvent::UNBANNED);
            p_call.Publish(kind, event.SerializeAsString());
        }
    PublishWhitelists(p_call, changed(RECORD));  // the player's server reads the record again
}

}
