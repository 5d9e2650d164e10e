// The clients of the backend's services. The services are declared here by their names only: the generated protocol is
// heavy, and only the files that call it include it.
#pragma once
#include <memory>

#include "engine/Fields.h"

#define SERVICE(PACKAGE, NAME) \
    namespace PACKAGE {        \
    class NAME;                \
    }
SERVICE(auth::v1, Authentication)
SERVICE(auth::v1, LoginPasswordConnection)
SERVICE(auth::v1, OAuthConnection)
SERVICE(auth::v1, QuickSigninConnection)
SERVICE(avatar, Assets)
SERVICE(avatar::v1, Avatars)
SERVICE(card::v1, Boosters)
SERVICE(card::v1, Collections)
SERVICE(card::v1, Decks)
SERVICE(card::v1, Templates)
SERVICE(faction::v1, Picker)
SERVICE(moderation::v1, Badwords)
SERVICE(moderation::v1, Bans)
SERVICE(moderation::v1, Names)
SERVICE(moderation::v1, Reports)
SERVICE(progression::v3, AdventurePass)
SERVICE(progression::v3, UserProgressions)
SERVICE(progression_v2, CardShop)
SERVICE(shop::v1, Bank)
SERVICE(shop::v1, Shop)
SERVICE(user, Discord)
SERVICE(user, Moderation)
SERVICE(user::v1, Users)
SERVICE(world::v1, OpenHours)
SERVICE(world::v1, Players)
SERVICE(world::v1, Routing)
SERVICE(world::v1, Sessions)
SERVICE(world::v1, SharedState)
SERVICE(world::v1, WaitingLine)
SERVICE(world::v1, Whitelists)
SERVICE(world::v1, Worlds)
#undef SERVICE

namespace Drovix::DB::Clients {

/// Calls one service over the channel it was made with.
template <class TService>
class ServiceClient;

#define CLIENT(NAME, SERVICE)                           \
    struct NAME {                                       \
        std::shared_ptr<ServiceClient<SERVICE>> Client; \
    };                                                  \
    FIELDS(NAME, Client)
CLIENT(AdventurePassClient, progression::v3::AdventurePass)
CLIENT(AssetsClient, avatar::Assets)
CLIENT(AuthenticationClient, auth::v1::Authentication)
CLIENT(AvatarsClient, avatar::v1::Avatars)
CLIENT(BadwordsClient, moderation::v1::Badwords)
CLIENT(BankClient, shop::v1::Bank)
CLIENT(BansClient, moderation::v1::Bans)
CLIENT(BoostersClient, card::v1::Boosters)
CLIENT(CardShopClient, progression_v2::CardShop)
CLIENT(CollectionsClient, card::v1::Collections)
CLIENT(DecksClient, card::v1::Decks)
CLIENT(DiscordClient, user::Discord)
CLIENT(FactionPickerClient, faction::v1::Picker)
CLIENT(LoginPasswordConnectionClient, auth::v1::LoginPasswordConnection)
CLIENT(ModerationClient, user::Moderation)
CLIENT(NamesClient, moderation::v1::Names)
CLIENT(OAuthConnectionClient, auth::v1::OAuthConnection)
CLIENT(OpenHoursClient, world::v1::OpenHours)
CLIENT(PlayersClient, world::v1::Players)
CLIENT(QuickSigninConnectionClient, auth::v1::QuickSigninConnection)
CLIENT(ReportsClient, moderation::v1::Reports)
CLIENT(RoutingClient, world::v1::Routing)
CLIENT(SessionsClient, world::v1::Sessions)
CLIENT(SharedStateClient, world::v1::SharedState)
CLIENT(ShopClient, shop::v1::Shop)
CLIENT(TemplatesClient, card::v1::Templates)
CLIENT(UserProgressionsClient, progression::v3::UserProgressions)
CLIENT(UsersClient, user::v1::Users)
CLIENT(WaitingLineClient, world::v1::WaitingLine)
CLIENT(WhitelistsClient, world::v1::Whitelists)
CLIENT(WorldsClient, world::v1::Worlds)
#undef CLIENT

}
