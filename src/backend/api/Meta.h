// The backend's methods for what lasts beyond a match: the adventure pass, cards, clothes and the shop.
#pragma once
#include <map>
#include <vector>

#include "backend/calls/Method.h"
#include "data/backend/MetaRecords.h"
#include "data/backend/Records.h"

namespace Drovix::Api {

struct AdventurePassSteps {
    std::vector<Backend::ProgressionAPI::V3::AdventurePassStep> Steps;
};
FIELDS(AdventurePassSteps, Steps)

namespace AdventurePass {
inline constexpr Method<AdventurePassClient, Empty, AdventurePassSteps> GetAllSteps{
    CallTo("progression.v3.AdventurePass", "GetAllSteps")};
}

struct UserProgression {
    std::string UserId;
    int32_t Xp = 0;
    int32_t ClaimedStep = 0;
};
FIELDS(UserProgression, UserId, Xp, ClaimedStep)

struct UserXPMap {
    std::map<std::string, int32_t> UserXp;
};
FIELDS(UserXPMap, UserXp)

struct UserProgressionMap {
    std::map<std::string, UserProgression> UserProgressions;
};
FIELDS(UserProgressionMap, UserProgressions)

namespace UserProgressions {
inline constexpr Method<UserProgressionsClient, UserID, UserProgression> Get{
    CallTo("progression.v3.UserProgressions", "Get")};
inline constexpr Method<UserProgressionsClient, UserXPMap, UserProgressionMap> AddXP{
    CallTo("progression.v3.UserProgressions", "AddXP"), NO_DEADLINE};
}

struct TemplateMap {
    std::map<std::string, Backend::CardAPI::V1::Template> Templates;
};
FIELDS(TemplateMap, Templates)

namespace Templates {
inline constexpr Method<TemplatesClient, Empty, TemplateMap> GetAll{CallTo("card.v1.Templates", "GetAll")};
}

namespace Shop {
using Backend::ShopAPI::V1::Shelf;
inline constexpr Method<ShopClient, UserID, Shelf> GetDailyOffer{CallTo("shop.v1.Shop", "GetDailyOffer")};
inline constexpr Method<ShopClient, UserID, Shelf> GetBoosterPacks{CallTo("shop.v1.Shop", "GetBoosterPacks")};
}

struct IDRequest {
    std::string Id;
};
FIELDS(IDRequest, Id)

struct IDList {
    std::vector<std::string> Ids;
};
FIELDS(IDList, Ids)

struct AssetList {
    std::vector<Backend::AvatarAPI::Asset> Assets;
};
FIELDS(AssetList, Assets)

namespace Assets {
inline constexpr Method<AssetsClient, IDRequest, IDList> GetOwned{CallTo("avatar.Assets", "GetOwned")};
inline constexpr Method<AssetsClient, Empty, AssetList> List{CallTo("avatar.Assets", "List")};
}

}
