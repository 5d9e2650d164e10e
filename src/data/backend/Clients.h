// The clients of the backend's services. The services are declared here by their names only: the generated protocol is
// heavy, and only the files that call it include it.
#pragma once
#include <memory>

#include "ecs/ComponentRow.h"
#include "engine/Fields.h"

// SERVICE(shop::v1, Bank) becomes namespace shop::v1 { class Bank; }. An incomplete class is
// enough, because the clients below use it only as a template argument. The lines stand outside
// Drovix, and package and name must match the generated class exactly: otherwise they would
// declare an unrelated type, and a client made for the real service would not fit.
#define SERVICE(PACKAGE, NAME) \
    namespace PACKAGE {        \
    class NAME;                \
    }
// The package is part of the type, so progression_v2 is a namespace of its own and not a version
// inside progression. A declaration here does not allow a call yet: CallTo finds a method only by
// its row in CALLS, where the package is written with dots, as in "avatar.v1.Avatars".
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
SERVICE(moderation::v1, Mutes)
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

// CLIENT(BankClient, shop::v1::Bank) becomes a struct BankClient whose only field is a shared_ptr
// to ServiceClient<shop::v1::Bank>. A struct per service gives each client a component type of its
// own. ServiceClient is only declared here, which shared_ptr permits: holding, copying and
// destroying the pointer compile without the definition, but making a client or calling through it
// needs the full type. Copies share one client, and a default-made struct holds null.
#define CLIENT(NAME, SERVICE)                           \
    struct NAME {                                       \
        std::shared_ptr<ServiceClient<SERVICE>> Client; \
    };                                                  \
    FIELDS(NAME, Client)
// Each client needs both lines, CLIENT first, because COMPONENT names the struct that it defines.
// The DBIO numbers run from 13 to 43, except that MutesClient has 69. A new client cannot simply
// take the next number: 44 belongs to CreateRequest in Requests.h. Numbers of .DB are counted
// apart, so DBId and AssetCRUDRequest can both have 8.
CLIENT(AdventurePassClient, progression::v3::AdventurePass)
COMPONENT(AdventurePassClient, .DBIO = {13}, .IsUnique = true)
CLIENT(AssetsClient, avatar::Assets)
COMPONENT(AssetsClient, .DBIO = {14}, .IsUnique = true)
CLIENT(AuthenticationClient, auth::v1::Authentication)
COMPONENT(AuthenticationClient, .DBIO = {15}, .IsUnique = true)
CLIENT(AvatarsClient, avatar::v1::Avatars)
COMPONENT(AvatarsClient, .DBIO = {16}, .IsUnique = true)
CLIENT(BadwordsClient, moderation::v1::Badwords)
COMPONENT(BadwordsClient, .DBIO = {17}, .IsUnique = true)
CLIENT(BankClient, shop::v1::Bank)
COMPONENT(BankClient, .DBIO = {18}, .IsUnique = true)
CLIENT(BansClient, moderation::v1::Bans)
COMPONENT(BansClient, .DBIO = {19}, .IsUnique = true)
CLIENT(BoostersClient, card::v1::Boosters)
COMPONENT(BoostersClient, .DBIO = {20}, .IsUnique = true)
CLIENT(CardShopClient, progression_v2::CardShop)
COMPONENT(CardShopClient, .DBIO = {21}, .IsUnique = true)
CLIENT(CollectionsClient, card::v1::Collections)
COMPONENT(CollectionsClient, .DBIO = {22}, .IsUnique = true)
CLIENT(DecksClient, card::v1::Decks)
COMPONENT(DecksClient, .DBIO = {23}, .IsUnique = true)
CLIENT(DiscordClient, user::Discord)
COMPONENT(DiscordClient, .DBIO = {24}, .IsUnique = true)
CLIENT(FactionPickerClient, faction::v1::Picker)
COMPONENT(FactionPickerClient, .DBIO = {25}, .IsUnique = true)
CLIENT(LoginPasswordConnectionClient, auth::v1::LoginPasswordConnection)
COMPONENT(LoginPasswordConnectionClient, .DBIO = {26}, .IsUnique = true)
CLIENT(ModerationClient, user::Moderation)
COMPONENT(ModerationClient, .DBIO = {27}, .IsUnique = true)
CLIENT(MutesClient, moderation::v1::Mutes)
COMPONENT(MutesClient, .DBIO = {69}, .IsUnique = true)
CLIENT(NamesClient, moderation::v1::Names)
COMPONENT(NamesClient, .DBIO = {28}, .IsUnique = true)
CLIENT(OAuthConnectionClient, auth::v1::OAuthConnection)
COMPONENT(OAuthConnectionClient, .DBIO = {29}, .IsUnique = true)
CLIENT(OpenHoursClient, world::v1::OpenHours)
COMPONENT(OpenHoursClient, .DBIO = {30}, .IsUnique = true)
CLIENT(PlayersClient, world::v1::Players)
COMPONENT(PlayersClient, .DBIO = {31}, .IsUnique = true)
CLIENT(QuickSigninConnectionClient, auth::v1::QuickSigninConnection)
COMPONENT(QuickSigninConnectionClient, .DBIO = {32}, .IsUnique = true)
CLIENT(ReportsClient, moderation::v1::Reports)
COMPONENT(ReportsClient, .DBIO = {33}, .IsUnique = true)
CLIENT(RoutingClient, world::v1::Routing)
COMPONENT(RoutingClient, .DBIO = {34}, .IsUnique = true)
CLIENT(SessionsClient, world::v1::Sessions)
COMPONENT(SessionsClient, .DBIO = {35}, .IsUnique = true)
CLIENT(SharedStateClient, world::v1::SharedState)
COMPONENT(SharedStateClient, .DBIO = {36}, .IsUnique = true)
CLIENT(ShopClient, shop::v1::Shop)
COMPONENT(ShopClient, .DBIO = {37}, .IsUnique = true)
CLIENT(TemplatesClient, card::v1::Templates)
COMPONENT(TemplatesClient, .DBIO = {38}, .IsUnique = true)
CLIENT(UserProgressionsClient, progression::v3::UserProgressions)
COMPONENT(UserProgressionsClient, .DBIO = {39}, .IsUnique = true)
CLIENT(UsersClient, user::v1::Users)
COMPONENT(UsersClient, .DBIO = {40}, .IsUnique = true)
CLIENT(WaitingLineClient, world::v1::WaitingLine)
COMPONENT(WaitingLineClient, .DBIO = {41}, .IsUnique = true)
CLIENT(WhitelistsClient, world::v1::Whitelists)
COMPONENT(WhitelistsClient, .DBIO = {42}, .IsUnique = true)
CLIENT(WorldsClient, world::v1::Worlds)
COMPONENT(WorldsClient, .DBIO = {43}, .IsUnique = true)
#undef CLIENT

}
