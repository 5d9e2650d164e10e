/*
 * Enters the backend's types in the type table it is given: records of the services, requests,
 * clients and the marks of onboarding. Nothing is found automatically: the function adds what its
 * lists name, so a new type has to be written into one of them. The lists are grouped by
 * namespace, and the groups share nothing but the table.
 */
#include "backend/Types.h"

#include "backend/Channels.h"
#include "backend/Clients.h"
#include "backend/MetaRecords.h"
#include "backend/Onboarding.h"
#include "backend/RecordCache.h"
#include "backend/Requests.h"
#include "backend/protocol/Records.h"
#include "core/types/TypeTable.h"

namespace Drovix {

void AddBackendTypes(TypeTable& p_types) {
    {
        using namespace Backend::ProgressionAPI::V3;
        // The braces end the using directive with the group. Without them the names of all these
        // namespaces would be visible together further down, and a name that two of them declare
        // would become ambiguous.
        p_types.Add<CardReward, MoneyReward, BoosterReward, AvatarAssetReward, Reward, AdventurePassStep>();
    }
    {
        using namespace Backend::ShopAPI::V1;
        p_types.Add<PurchasableCard, PurchasableBooster, PurchasableAvatarAsset, PurchasableItem, ShelfBucket, Shelf>();
    }
    {
        using namespace DB;
        p_types.Add<BackendEndpoint, BackendConfigComponent, OrvatConfigComponent, GrpcChannel, AuthToken, DBId,
                    UserAvatarId, OwnedItems, WhitelistUsers, Task, ManyReadTask, CreateRequest, ReadRequest,
                    UpdateRequest, DeleteRequest, ListRequest, AssetCRUDRequest, RequestTargetId, RequestTargetIds,
                    GetAvatarsRequest, GetUsersRequest, UpdateAvatarRequest, SetDisplayNameRequest, SetFactionRequest,
                    OwnedItemsRequest>();
    }
    {
        using namespace DB::Clients;
        // Clients go into the same table as the data they deal with, through the same call.
        p_types.Add<AdventurePassClient, AssetsClient, AuthenticationClient, AvatarsClient, BadwordsClient, BankClient,
                    BansClient, BoostersClient, CardShopClient, CollectionsClient, DecksClient, DiscordClient,
                    FactionPickerClient, LoginPasswordConnectionClient, ModerationClient, NamesClient,
                    OAuthConnectionClient, OpenHoursClient, PlayersClient, QuickSigninConnectionClient, ReportsClient,
                    RoutingClient, SessionsClient, SharedStateClient, ShopClient, TemplatesClient,
                    UserProgressionsClient, UsersClient, WaitingLineClient, WhitelistsClient, WorldsClient>();
    }
    // These come from several namespaces, so they are named in full instead of opening a block for
    // each.
    p_types
        .Add<Backend::AvatarAPI::Asset, Backend::AvatarAPI::V1::Deformation, Backend::AvatarAPI::V1::Customization,
             Backend::AvatarAPI::V1::Avatar, Backend::CardAPI::V1::Template, Backend::ModerationAPI::BannedUsersRequest,
             Backend::ModerationAPI::LastBannedUsersRequest, Backend::UserAPI::V1::User>();
    p_types.Add<DB::Bank::Wallet, DB::Bank::ReadWalletRequest, DB::Bank::WalletOperationRequest,
                DB::Cards::CardTemplatesList, DB::Cards::CardTemplatesListRequest,
                DB::Progression::AdventurePassStepsList, DB::Progression::UserProgressionRequest,
                DB::Progression::UserPoints, DB::Shop::ShopContent, DB::Universes::WorldIsOpenRequestTimer>();
    p_types.Add<Onboarding::OnboardingFactionSelected, Onboarding::OnboardingChangeFactionRequestSent>();
}

}
