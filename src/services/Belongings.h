// Gives things to users and takes them away, for the shop, the adventure pass and servers. Failures are Refusals.
#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "services/Store.h"

namespace Drovix::Services {

/// Both functions return the new balance.
int64_t Credit(Call& p_call, const std::string& p_user, uint64_t p_amount);
int64_t Debit(Call& p_call, const std::string& p_user, uint64_t p_amount);

struct OwnedCard {
    std::string Id;
    std::string Template;
};
const CardTemplate& DrawCard(const Catalogue& p_catalogue, const Draw& p_draw);
OwnedCard GiveCard(Call& p_call, const std::string& p_user, const std::string& p_template);
std::vector<OwnedCard> GiveBooster(Call& p_call, const std::string& p_user, const std::string& p_booster);

/// False when the user has it already.
bool GiveAvatarItem(Call& p_call, const std::string& p_user, const std::string& p_item);

}
