/*
 * Looks up, names, assigns to factions and deletes users, and gives bots and new accounts their
 * looks. UserMethods binds the handlers to their paths and access levels. The handlers work on the
 * Call they are given and leave the Commit to whoever made it, while DeleteAccount opens a Call of
 * its own and commits it. Players and bots share IsNameTaken as the test for a free name, and
 * handlers that change a user read the record again for their reply.
 */
#include "services/Users.h"

#include <algorithm>
#include <map>
#include <numeric>

#include "avatar.v1.pb.h"
#include "faction.v1.pb.h"
#include "services/Accounts.h"
#include "services/Matchmaking.h"
#include "services/Methods.h"
#include "services/Moderation.h"
#include "services/Worlds.h"
#include "user.v1.pb.h"

namespace Drovix::Services {
namespace {

using enum EStatus;
namespace V1 = ::user::v1;

// The numbers below are positions in the SELECT list, so both must change together. The
// permissions come from the column named level.
std::optional<V1::User> Find(Call& p_call, const std::string& p_id) {
    const auto row = p_call.Db.First("SELECT name, level, faction, created, updated FROM users WHERE id = ?", {p_id});
    if (!row) return std::nullopt;
    V1::User user;
    user.set_id(p_id);
    user.set_display_name(row->Text(0));
    user.set_perms(row->Text(1));
    user.set_faction(row->Text(2));
    SetTime(user.mutable_created_at(), row->Number(3));
    SetTime(user.mutable_updated_at(), row->Number(4));
    return user;
}

// Relies on RequireUser to refuse an id without a row, because dereferencing an empty optional is
// undefined.
V1::User RecordOf(Call& p_call, const std::string& p_id) {
    RequireUser(p_call, p_id);
    return *Find(p_call, p_id);
}

V1::User Get(Call& p_call, const V1::UserID& p_request) { return RecordOf(p_call, p_request.user_id()); }

// An id without a user is simply missing from the reply and doesn't fail the call.
V1::UserMap GetMany(Call& p_call, const V1::UserIDList& p_request) {
    V1::UserMap reply;
    for (const std::string& id : EachOnce(p_call, p_request.user_ids())) {
        if (auto user = Find(p_call, id)) (*reply.mutable_users())[id] = std::move(*user);
    }
    return reply;
}

V1::User SetDisplayName(Call& p_call, const V1::SetUserDisplayNameRequest& p_request) {
    // The exception for test bots needs both the exact name "Bot" and a login that starts with
    // "bot.". It lifts the need for a game server and for a unique name, since many bots may share
    // this one, but not the check for removed names.
    const std::string& id = p_request.user_id();
    // Players get their names through a game server, which checks the rules for names.
    const bool isTestBot = p_request.display_name() == "Bot" &&
                           p_call.Db.First("SELECT 1 FROM users WHERE id = ? AND login LIKE 'bot.%'", {id});
    if (!p_call.IsServer && !isTestBot) throw Refusal(PermissionDenied, "Only a game server may name a player");
    RequireLength("The name", p_request.display_name(), 1, LONGEST_NAME);
    if (!isTestBot) RequireFreeName(p_call, p_request.display_name(), id);
    // Only names taken from this same user count, and case makes no difference: after "FooBar" was
    // removed, "foobar" is refused too.
    if (p_call.Db.First("SELECT 1 FROM removed_names WHERE user = ? AND lower_case(name) = lower_case(?)",
                        {id, p_request.display_name()}))
        throw Refusal(InvalidArgument, "A moderator has removed that name");
    p_call.Db.Run("UPDATE users SET name = ?, updated = ? WHERE id = ?", {p_request.display_name(), p_call.Now, id});
    return RecordOf(p_call, id);
}

// An unknown faction is refused, but a change that isn't allowed now returns the unchanged record
// without an error. The caller must read the faction in the reply to learn whether it was set.
V1::User SetFaction(Call& p_call, const V1::SetUserFactionRequest& p_request) {
    if (std::ranges::count(p_call.Catalogue.World.Factions, p_request.faction()) == 0)
        throw Refusal(InvalidArgument, "The world has no such faction");
    // Players choose a faction only once. To change it later, they need a game server, which doesn't allow it during a
    // match.
    const V1::User user = RecordOf(p_call, p_request.user_id());
    if (!p_call.IsServer && !user.faction().empty()) return user;
    // A match may have begun while the player confirmed the change. During a match, only staff may change sides.
    const bool isOrdinary = user.perms() == "User" || user.perms() == "Mod";
    // This holds for game servers too, and for a first choice: a row in session_users is enough to
    // keep an ordinary user's faction as it is.
    if (isOrdinary && p_call.Db.First("SELECT 1 FROM session_users WHERE user = ?", {user.id()})) return user;
    p_call.Db.Run("UPDATE users SET faction = ?, updated = ? WHERE id = ?",
                  {p_request.faction(), p_call.Now, p_request.user_id()});
    return RecordOf(p_call, p_request.user_id());
}

/// The server that has the player hears of it as of a ban. The user's rows in the tables of players and sessions stay
/// until it removes them.
void Delete(Call& p_call, const V1::UserID& p_request) {
    RequireUser(p_call, p_request.user_id());
    LeaveLine(p_call, {p_request.user_id()});
    p_call.Db.Run("DELETE FROM users WHERE id = ?", {p_request.user_id()});
    AnnounceSoon(p_call, p_request.user_id(), BANNED);
}

// Only proposes a faction and stores nothing for the user, so several newcomers who ask in a row
// can get the same answer.
faction::v1::PickFactionResponse PickFaction(Call& p_call, const faction::v1::PickFactionRequest& p_request) {
    RequireWorld(p_call, p_request.world());
    faction::v1::PickFactionResponse reply;
    reply.set_faction(FactionOfNewcomer(p_call));
    return reply;
}

}

// The access level is not the whole check: SetDisplayName and SetFaction also look at IsServer
// themselves.
Methods UserMethods() {
    using enum EAccess;
    return {
        {"user.v1.Users/Get", User, Get},
        {"user.v1.Users/GetMany", User, GetMany},
        {"user.v1.Users/SetDisplayName", Owner, SetDisplayName},
        {"user.v1.Users/SetFaction", Owner, SetFaction},
        {"user.v1.Users/Delete", Owner, Delete},
        {"faction.v1.Picker/PickFaction", User, PickFaction},
    };
}

// When a step throws, Commit is not reached, and the destructor of the call undoes what was done
// before.
void DeleteAccount(Store& p_store, const std::string& p_email) {
    Call call(p_store);
    V1::UserID user;
    user.set_user_id(UserWithEmail(call, p_email));
    RequireNoServer(call, user.user_id(), "deleted");
    Delete(call, user);
    call.Commit();
}

/// A name is also taken when it only looks like that of another player: a moderator would ban the wrong one.
static bool IsNameTaken(Call& p_call, const std::string& p_name, const std::string& p_user) {
    // The user's own row doesn't count, so a player may change "Ann" to "ann". For a name that
    // nobody has yet, the id only has to differ from all others.
    return p_call.Db
        .First("SELECT 1 FROM users WHERE (lower_name = lower_case(?1) OR look = look_of(?1)) AND id <> ?2",
               {p_name, p_user})
        .has_value();
}

void RequireFreeName(Call& p_call, const std::string& p_name, const std::string& p_user) {
    if (IsNameTaken(p_call, p_name, p_user)) throw Refusal(AlreadyExists, "Another player has the name " + p_name);
}

// The catalogue needs at least one faction, since the minimum of an empty range is undefined.
std::string FactionOfNewcomer(Call& p_call) {
    constexpr int64_t FARTHEST_AHEAD = 10;
    std::map<std::string, int64_t> accounts;
    // COUNT(login) leaves out rows whose login is NULL, and the query for the newest account does
    // the same. Both must agree on who counts as a player.
    for (const std::string& faction : p_call.Catalogue.World.Factions)
        accounts[faction] = p_call.Db.First("SELECT COUNT(login) FROM users WHERE faction = ?", {faction})->Number();
    // Among equally small factions, the first in the catalogue wins.
    const std::string smallest =
        std::ranges::min(p_call.Catalogue.World.Factions, {}, [&](const auto& p_one) { return accounts[p_one]; });
    const auto newest = p_call.Db.First(
        "SELECT faction FROM users WHERE faction <> '' AND login IS NOT NULL ORDER BY rowid DESC LIMIT 1");
    // If nobody has a faction yet, the smallest is taken. With 34 accounts against 25, the newest
    // player's side still wins, because 34 < 25 + 10; with 35 it is the turn of the smallest. A
    // faction that the catalogue no longer has isn't found in the map and also gives way to the
    // smallest.
    const auto side = accounts.find(newest ? newest->Text() : smallest);
    return side != accounts.end() && side->second < accounts[smallest] + FARTHEST_AHEAD ? side->first : smallest;
}

// Unlike its namesake above, this touches no database. It turns a catalogue bot into the
// serialized Avatar message that the avatars table keeps as its record.
static std::string RecordOf(const BotAccount& p_bot) {
    avatar::v1::Avatar look;
    look.set_skin_color(p_bot.SkinColor);
    for (const WornItem& worn : p_bot.Wears) {
        avatar::v1::Customization& item = *look.add_customizations();
        item.set_avatar_asset_id(worn.Item);
        item.set_color(worn.Color);
    }
    for (const BodyShape& shape : p_bot.Shapes) {
        avatar::v1::Deformation& deformation = *look.add_deformations();
        deformation.set_name(shape.Name);
        deformation.set_value(shape.Value);
    }
    return look.SerializeAsString();
}

void GiveStarterLook(Call& p_call, const std::string& p_user, const std::string& p_name) {
    const std::vector<BotAccount>& bots = p_call.Catalogue.Bots;
    // Without bots there is no model to copy, and the remainder below would divide by zero.
    if (bots.empty()) return;
    // The characters are added up from 17, so the same name leads to the same bot as long as the
    // list keeps its length and order. "Al" gives 17 + 65 + 108 = 190, and with 8 bots 190 % 8
    // picks index 6. The bot is copied because the next step removes items from it.
    BotAccount model = bots[std::accumulate(p_name.begin(), p_name.end(), size_t{17}) % bots.size()];
    // Items that the catalogue doesn't know, that cost something or that need a level above 1 are
    // taken off. Skin colour and body shapes stay.
    std::erase_if(model.Wears, [&](const WornItem& p_worn) {
        const AvatarItem* item = FindById(p_call.Catalogue.AvatarItems, p_worn.Item);
        return !item || item->Cost > 0 || item->Level > 1;
    });
    // This is an UPDATE, so the user's row in avatars must exist already; otherwise nothing is
    // stored.
    p_call.Db.Run("UPDATE avatars SET record = ? WHERE user = ?", {Blob{RecordOf(model)}, p_user});
}

void UpdateBotAccounts(Call& p_call) {
    for (const BotAccount& bot : p_call.Catalogue.Bots) {
        // The user must exist before the updates below, which would otherwise match no row. They
        // run for old bots as well, so changes in the catalogue reach them.
        if (!Find(p_call, bot.Id)) CreateUser(p_call, bot.Id, "", "");
        // An update may bring a bot whose name a player already has.
        std::string name = bot.Name;
        while (IsNameTaken(p_call, name, bot.Id)) name += '2';
        // The search starts from the catalogue's name each time: a taken "Rex" becomes "Rex2",
        // then "Rex22". Once the plain name is free again, the next run gives it back to the bot.
        p_call.Db.Run("UPDATE users SET name = ?, faction = ? WHERE id = ?", {name, bot.Faction, bot.Id});
        // The avatar gets an id that content can use, so that a villager can have the same look.
        p_call.Db.Run("UPDATE avatars SET record = ?, id = user || '-look' WHERE user = ?",
                      {Blob{RecordOf(bot)}, bot.Id});
    }
}

}
