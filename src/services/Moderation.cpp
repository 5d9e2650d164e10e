#include <algorithm>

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

void Ban(Call& p_call, const V1::UserBan& p_request) {
    RequireUser(p_call, p_request.user_id());
    RequireLength("The reason", p_request.reason(), 0, LONGEST_REASON);
    // Only a server can lift a ban.
    if (p_call.Db.First("SELECT 1 FROM users WHERE id = ? AND level = 'Server'", {p_request.user_id()}))
        throw Refusal(EStatus::FailedPrecondition, "A server's account cannot be banned");
    p_call.Db.Run("REPLACE INTO bans VALUES (?, ?, ?, ?)",
                  {p_request.user_id(), p_request.reason(), p_request.moderator_id(), p_call.Now});
    PublishBan(p_call, p_request.user_id(), V1::BanEvent::BANNED);
}

void Unban(Call& p_call, const V1::UserBan& p_request) {
    p_call.Db.Run("DELETE FROM bans WHERE user = ?", {p_request.user_id()});
    PublishBan(p_call, p_request.user_id(), V1::BanEvent::UNBANNED);
}

void ScanBans(Call& p_call, const V1::Empty&) {
    V1::UserIDList list;
    for (const std::string& user : p_call.Db.Texts("SELECT user FROM bans")) list.add_user_ids(user);
    p_call.Send(list.SerializeAsString());
}

void WatchBans(Call& p_call, const V1::Empty&) { p_call.Watch(BANS); }

/// The name is deleted, because the game asks a player without a name for a new one.
void RequestNameChange(Call& p_call, const V1::RequestNameChange& p_request) {
    RequireUser(p_call, p_request.user_id());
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

}
