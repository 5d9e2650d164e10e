#include "services/Moderation.h"

#include <algorithm>
#include <ctime>

#include "moderation.v1.pb.h"
#include "services/Accounts.h"
#include "services/Methods.h"
#include "services/Secrets.h"

namespace Drovix::Services {
namespace {

namespace V1 = ::moderation::v1;

constexpr const char* BANS = "bans";
constexpr size_t LONGEST_REASON = 4096;
/// No honest player needs more reports, and moderators must still find those of the others.
constexpr int64_t REPORTS_A_DAY = 50;

void PublishBan(Call& p_call, const std::string& p_user, V1::BanEvent::EventType p_type) {
    V1::BanEvent event;
    event.set_user_id(p_user);
    event.set_event_type(p_type);
    p_call.Publish(BANS, event.SerializeAsString());
}

/// A server that acts by itself names no moderator.
void RequireRank(Call& p_call, const std::string& p_moderator, const std::string& p_user) {
    constexpr int RANK_OF_MOD = 1;  // the first above User
    if (p_moderator.empty()) return;
    if (p_call.Db.First("SELECT 1 FROM bans WHERE user = ?", {p_moderator}))
        throw Refusal(EStatus::PermissionDenied, "A banned user moderates nobody");
    const int rank = RankOf(p_call, p_moderator);
    if (rank < RANK_OF_MOD) throw Refusal(EStatus::PermissionDenied, "Only moderators act on other users");
    if (RankOf(p_call, p_user) > rank)
        throw Refusal(EStatus::PermissionDenied, "Nobody acts on a user of a higher level");
}

void Ban(Call& p_call, const V1::UserBan& p_request) {
    RequireUser(p_call, p_request.user_id());
    RequireRank(p_call, p_request.moderator_id(), p_request.user_id());
    RequireLength("The reason", p_request.reason(), 0, LONGEST_REASON);
    // Without its account, a game server lets nobody play.
    if (p_call.Db.First("SELECT 1 FROM users WHERE id = ? AND level = 'Server'", {p_request.user_id()}))
        throw Refusal(EStatus::FailedPrecondition, "A server's account cannot be banned");
    p_call.Db.Run("REPLACE INTO bans VALUES (?, ?, ?, ?)",
                  {p_request.user_id(), p_request.reason(), p_request.moderator_id(), p_call.Now});
    PublishBan(p_call, p_request.user_id(), V1::BanEvent::BANNED);
}

void Unban(Call& p_call, const V1::UserBan& p_request) {
    RequireRank(p_call, p_request.moderator_id(), p_request.user_id());
    p_call.Db.Run("DELETE FROM bans WHERE user = ?", {p_request.user_id()});
    PublishBan(p_call, p_request.user_id(), V1::BanEvent::UNBANNED);
}

void ScanBans(Call& p_call, const V1::Empty&) {
    V1::UserIDList list;
    for (const std::string& user : p_call.Db.Texts("SELECT user FROM bans")) list.add_user_ids(user);
    p_call.Send(list.SerializeAsString());
}

void WatchBans(Call& p_call, const V1::Empty&) { p_call.Watch(BANS); }

/// The name is deleted, because the game asks a player without a name for a new one. The user can't take it again.
void RequestNameChange(Call& p_call, const V1::RequestNameChange& p_request) {
    RequireUser(p_call, p_request.user_id());
    RequireRank(p_call, p_request.moderator_id(), p_request.user_id());
    p_call.Db.Run("INSERT OR IGNORE INTO removed_names SELECT id, name FROM users WHERE id = ? AND name <> ''",
                  {p_request.user_id()});
    p_call.Db.Run("UPDATE users SET name = '', updated = ? WHERE id = ?", {p_call.Now, p_request.user_id()});
}

V1::Report ReportUser(Call& p_call, const V1::CreateUserReport& p_request) {
    RequireUser(p_call, p_request.user_id());
    RequireLength("The reason", p_request.reason(), 0, LONGEST_REASON);
    const Row today = *p_call.Db.First("SELECT COUNT(*) FROM reports WHERE reporter = ? AND created > ?",
                                       {p_request.reporter_id(), p_call.Now - DAY});
    if (today.Number() >= REPORTS_A_DAY) throw Refusal(EStatus::ResourceExhausted, "Too many reports in one day");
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

/// Turns "Sh_1.t" into "shit": lower case, letters instead of signs that look like them, and no punctuation.
std::string Unmasked(std::string_view p_text) {
    constexpr std::string_view MASKS = "013457@$!", LETTERS = "oieastasi";
    std::string plain;
    for (const unsigned char character : p_text) {
        if (const size_t mask = MASKS.find(static_cast<char>(character)); mask != MASKS.npos) {
            plain += LETTERS[mask];
        } else if (character > 127 || std::isalpha(character)) {
            plain += static_cast<char>(std::tolower(character));
        }
    }
    return plain;
}

V1::MatchResponse MatchBadWords(Call& p_call, const V1::MatchRequest& p_request) {
    RequireLength("The name", p_request.input(), 0, LONGEST_NAME);
    const std::string input = Unmasked(p_request.input());
    const BadWords& words = p_call.Catalogue.BadWords;
    const auto isPart = [&](const std::string& p_word) { return input.find(Unmasked(p_word)) != input.npos; };
    const auto isAll = [&](const std::string& p_word) { return input == Unmasked(p_word); };
    V1::MatchResponse reply;
    reply.set_match(std::ranges::any_of(words.Anywhere, isPart) || std::ranges::any_of(words.Alone, isAll));
    return reply;
}

}

Methods ModerationMethods() {
    using enum EAccess;
    return {
        {"moderation.v1.Bans/Ban", Server, Ban},
        {"moderation.v1.Bans/Unban", Server, Unban},
        Stream({"moderation.v1.Bans/Scan", Server, ScanBans}),
        Stream({"moderation.v1.Bans/Watch", Server, WatchBans}),
        {"moderation.v1.Names/RequestChange", Server, RequestNameChange},
        {"moderation.v1.Reports/ReportUser", Server, ReportUser},
        {"moderation.v1.Badwords/Match", User, MatchBadWords},
    };
}

static std::string DateOf(int64_t p_milliseconds) {
    const std::time_t time = p_milliseconds / SECOND;
    std::tm date{};
    gmtime_r(&time, &date);
    char text[32];
    return {text, std::strftime(text, sizeof text, "%Y-%m-%d %H:%M", &date)};
}

/// Players write these texts, and a terminal would obey the control characters in them.
static std::string Printable(std::string p_text) {
    std::ranges::replace_if(
        p_text, [](unsigned char p_one) { return p_one < ' ' || p_one == 127; }, ' ');
    // The second half of the control characters, in UTF-8.
    for (size_t i = 0; i + 1 < p_text.size(); ++i)
        if (p_text[i] == '\xC2' && static_cast<unsigned char>(p_text[i + 1]) < 0xA0) p_text.replace(i, 2, "  ");
    return p_text;
}

static std::string Who(const std::string& p_name, const std::string& p_email) {
    const std::string name = p_name.empty() ? "somebody without a name" : p_name;
    return p_email.empty() ? name : name + " <" + p_email + ">";
}

std::vector<std::string> ListBans(Store& p_store) {
    Call call(p_store);
    std::vector<std::string> lines;
    for (const Row& row :
         call.Db.All("SELECT bans.created, users.name, users.login, IFNULL(moderators.name, ''), "
                     "IFNULL(moderators.login, ''), reason FROM bans JOIN users ON users.id = bans.user "
                     "LEFT JOIN users AS moderators ON moderators.id = moderator ORDER BY bans.created DESC"))
        lines.push_back(Printable(DateOf(row.Number(0)) + "  " + Who(row.Text(1), row.Text(2)) + ", banned by " +
                                  Who(row.Text(3), row.Text(4)) + ": " + row.Text(5)));
    return lines;
}

std::vector<std::string> ListReports(Store& p_store) {
    Call call(p_store);
    std::vector<std::string> lines;
    for (const Row& row :
         call.Db.All("SELECT reports.created, reports.name, users.login, IFNULL(reporters.name, ''), "
                     "IFNULL(reporters.login, ''), reason FROM reports JOIN users ON users.id = reports.user "
                     "LEFT JOIN users AS reporters ON reporters.id = reporter ORDER BY reports.created DESC"))
        lines.push_back(Printable(DateOf(row.Number(0)) + "  " + Who(row.Text(1), row.Text(2)) + ", reported by " +
                                  Who(row.Text(3), row.Text(4)) + ": " + row.Text(5)));
    return lines;
}

void LiftBan(Store& p_store, const std::string& p_email) {
    Call call(p_store);
    const std::string user = UserWithEmail(call, p_email);
    if (!call.Db.Run("DELETE FROM bans WHERE user = ?", {user}))
        throw Refusal(EStatus::NotFound, p_email + " is not banned");
    call.Db.Run("REPLACE INTO lifted_bans VALUES (?)", {user});
    call.Commit();
}

void AnnounceLiftedBans(Call& p_call) {
    const std::vector<std::string> users = p_call.Db.Texts("SELECT user FROM lifted_bans");
    for (const std::string& user : users)
        if (!p_call.Db.First("SELECT 1 FROM bans WHERE user = ?", {user}))
            PublishBan(p_call, user, V1::BanEvent::UNBANNED);
    if (!users.empty()) p_call.Db.Run("DELETE FROM lifted_bans");
}

}
