/*
 * Compares what users have with the catalogue and makes a line for each missing thing, with the
 * number of its users. Cards are compared inside the database, which gets the known ids as one
 * JSON array. Clothes are gathered in memory, because worn ones are inside serialized avatars that
 * SQL cannot search.
 */
#include "services/Removed.h"

#include <map>
#include <set>

#include "avatar.v1.pb.h"
#include "services/Store.h"

namespace Drovix::Services {

std::vector<std::string> ListRemoved(Store& p_store) {
    Call call(p_store);
    std::vector<std::string> lines;
    const auto tell = [&](const std::string& p_thing, int64_t p_users) {
        lines.push_back("The content no longer has " + p_thing + " (users who have it: " + std::to_string(p_users) +
                        ")");
    };
    // An old world has millions of cards, so only the unknown ones are counted. Bots have no login. They get new decks
    // and looks by themselves.
    std::string known = R"([""])";
    // Each id goes in behind the opening bracket and brings its own comma, so the text is a valid
    // array after every step: the id c1 makes ["c1",""].
    for (const CardTemplate& card : call.Catalogue.Cards) known.insert(1, '"' + card.Id + "\",");
    for (const Row& row :
         call.Db.All("SELECT template, COUNT(DISTINCT user) FROM cards JOIN users ON users.id = user "
                     "WHERE template NOT IN (SELECT value FROM json_each(?)) AND login IS NOT NULL GROUP BY template",
                     {known}))
        tell("the card " + row.Text(0), row.Number(1));

    // The users are a set, so somebody who both owns and wears an item counts once.
    std::map<std::string, std::set<std::string>> clothes;
    const auto note = [&](const std::string& p_item, const std::string& p_user) {
        if (!FindById(call.Catalogue.AvatarItems, p_item)) clothes[p_item].insert(p_user);
    };
    for (const Row& row : call.Db.All("SELECT item, user FROM owned_items")) note(row.Text(0), row.Text(1));
    // Free clothes are owned by nobody, but worn.
    for (const Row& row :
         call.Db.All("SELECT record, user FROM avatars JOIN users ON users.id = user WHERE login IS NOT NULL")) {
        ::avatar::v1::Avatar avatar;
        // A record that cannot be read is passed over, so that it does not stop the whole list.
        if (!avatar.ParseFromString(row.Text(0))) continue;
        for (const auto& item : avatar.customizations()) note(item.avatar_asset_id(), row.Text(1));
    }
    for (const auto& [item, users] : clothes) tell("the item of clothing " + item, std::ssize(users));
    return lines;
}

}
