#include "services/Removed.h"

#include <map>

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
    for (const Row& row : call.Db.All("SELECT template, COUNT(DISTINCT user) FROM cards GROUP BY template"))
        if (!FindById(call.Catalogue.Cards, row.Text(0))) tell("the card " + row.Text(0), row.Number(1));

    std::map<std::string, int64_t> worn;
    for (const Row& row : call.Db.All("SELECT record FROM avatars")) {
        ::avatar::v1::Avatar avatar;
        if (!avatar.ParseFromString(row.Text())) continue;
        for (const auto& item : avatar.customizations()) ++worn[item.avatar_asset_id()];
    }
    for (const auto& [item, users] : worn)
        if (!FindById(call.Catalogue.AvatarItems, item)) tell("the item of clothing " + item, users);
    return lines;
}

}
