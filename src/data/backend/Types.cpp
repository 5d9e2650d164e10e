/*
 * Enters the types for backend data into the type table that the caller passes in. AddBackendTypes
 * keeps nothing itself: it hands each group to Add as template arguments, so the choice of types
 * is fixed when this is compiled. Declaring a type in one of the included headers does not enter
 * it here; it also has to be named in one of the lists.
 */
#include "data/backend/Types.h"

#include "core/types/TypeTable.h"
#include "data/backend/Channels.h"
#include "data/backend/Clients.h"
#include "data/backend/MetaRecords.h"
#include "data/backend/Onboarding.h"
#include "data/backend/RecordCache.h"
#include "data/backend/Records.h"
#include "data/backend/Requests.h"
#include "data/backend/Rewards.h"
#include "data/backend/Whitelist.h"

namespace Drovix {

// The blocks inside limit each using directive to one call, so that short names such as Reward,
// Shelf or Task from different namespaces cannot clash.
void AddBackendTypes(TypeTable& p_types) {
    {
        using namespace Backend::ProgressionAPI::V3;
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
        // The client types need a directive of their own, because one for DB does not make the
        // names inside DB::Clients visible.
        p_types.Add<AdventurePassClient, AssetsClient, AuthenticationClient, AvatarsClient, BadwordsClient, BankClient,
                    BansClient, BoostersClient, CardShopClient, CollectionsClient, DecksClient, DiscordClient,
                    FactionPickerClient, LoginPasswordConnectionClient, ModerationClient, MutesClient, NamesClient,
                    OAuthConnectionClient, OpenHoursClient, PlayersClient, QuickSigninConnectionClient, ReportsClient,
                    RoutingClient, SessionsClient, SharedStateClient, ShopClient, TemplatesClient,
                    UserProgressionsClient, UsersClient, WaitingLineClient, WhitelistsClient, WorldsClient>();
    }
    // Names are written out here because they come from several namespaces. Asset sits directly in
    // AvatarAPI, while the other avatar types are in its V1.
    p_types
        .Add<Backend::AvatarAPI::Asset, Backend::AvatarAPI::V1::Deformation, Backend::AvatarAPI::V1::Customization,
             Backend::AvatarAPI::V1::Avatar, Backend::CardAPI::V1::Template, Backend::ModerationAPI::BannedUsersRequest,
             Backend::ModerationAPI::LastBannedUsersRequest, Backend::UserAPI::V1::User>();
    p_types.Add<DB::Bank::Wallet, DB::Bank::ReadWalletRequest, DB::Bank::WalletOperationRequest,
                DB::Cards::CardTemplatesList, DB::Cards::CardTemplatesListRequest,
                DB::Progression::AdventurePassStepsList, DB::Progression::UserProgressionRequest,
                DB::Progression::UserPoints, DB::Shop::ShopContent, DB::Universes::WorldIsOpenRequestTimer>();
    p_types.Add<Onboarding::OnboardingFactionSelected, Onboarding::OnboardingChangeFactionRequestSent>();
    // Both are declared with InBackup, since a reward still unpaid at a restart has to be found
    // again.
    p_types.Add<Episodes::MatchId, DB::UnpaidReward>();
}

}
