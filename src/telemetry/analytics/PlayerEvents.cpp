// The events that a server reports about its players, in a match or not: who they are, when they come and go, what they
// earn, and what they do together.
#include <set>

#include "backend/users/UserDBUtil.h"
#include "core/base/CLIOptions.h"
#include "data/avatars/Animation.h"
#include "data/avatars/AvatarCustomization.h"
#include "data/avatars/Avatars.h"
#include "data/backend/Requests.h"
#include "data/backend/Rewards.h"
#include "data/combat/Aiming.h"
#include "data/combat/Holdables.h"
#include "data/meta/CardInputs.h"
#include "data/meta/Cards.h"
#include "data/meta/Progression.h"
#include "data/net/Connections.h"
#include "data/realm/Tracking.h"
#include "data/telemetry/Analytics.h"
#include "data/ui/Communication.h"
#include "data/world/Episodes.h"
#include "data/world/Factions.h"
#include "data/world/Spawning.h"
#include "data/world/Worlds.h"
#include "telemetry/analytics/Creators.h"

namespace Drovix::Analytics {

using Backend::UserAPI::V1::User;
using Factions::Faction;
using Factions::FactionRef;
using Networking::NetworkClient;
using Progression::UserProgression;
using Users::UniqueUserRef;

}

namespace Drovix::Analytics::Properties {

// The level and the points are told under the UserID inside the component, so the entity that
// carries the progression need not be the player.
struct ProgressionPropertiesSetter : OnAdded<UserProgression> {
    void Update(GameEntity& p_entity) {
        const UserProgression& progression = p_entity.Get<UserProgression>();
        Tell<ProgressionCurrentLevelProperty>(progression.UserID, {progression.CurrentStep});
        Tell<ProgressionReputationPointsProperty>(progression.UserID, {progression.Points});
    }
};

// A FactionId that matches no known faction tells nothing, so the property then keeps the value it
// had. The name is sent translated here, while ProgressionChangeClubEventHandler sends the
// untranslated Name.
struct UserClubPropertySetter : OnAdded<Player, UserRef, FactionRef> {
    void Update(GameEntity& p_player) {
        if (const Faction* faction = PartOf<Faction>(p_player.Get<FactionRef>().FactionId))
            Tell<UserClubProperty>(&p_player, {Translate(faction->DisplayName)});
    }
};

/// Waits for the record of each user who connects, for as long as the user stays.
class AUserRecordSetter : public OnAdded<NetworkClient, UniqueUserRef> {
public:
    // The record may not have arrived yet, so only the ID is noted here and Cleanup does the
    // telling. A second connection of the same user adds nothing, because the IDs form a set.
    void Update(NetworkEntity& p_connection) { m_awaited.insert(p_connection.Get<UniqueUserRef>().UserID); }
    void Cleanup() {
        // An ID leaves the set when Tells accepts the record or when no connection carries the ID
        // any more. The record is tried first, so a user who has just gone is still told if the
        // record is there. Without the second condition, users who leave before their record is
        // complete would stay in the set.
        std::erase_if(m_awaited, [this](const Text& p_id) {
            const User* user = DB::UserDBUtil::Find(DB(), View(p_id));
            return (user && Tells(*user)) || !Network().Find<Indices::UniqueUserRef>(View(p_id));
        });
    }

protected:
    // Protected and not virtual, so a setter cannot be deleted through this base. The setters
    // derived from it are final for the same reason.
    ~AUserRecordSetter() = default;
    /// Return false to be called again.
    virtual bool Tells(const User& p_user) = 0;

private:
    // Each setter has its own set, so a name that is still awaited does not hold back the admin
    // flag of the same user.
    std::set<Text> m_awaited;
};

// Any record is accepted at once, so the flag shows the permissions at that moment. A later change
// is told only after the user connects again.
struct UserIsAdminPropertySetter final : AUserRecordSetter {
    bool Tells(const User& p_user) override {
        Tell<DebugIsAdminProperty>(Text(p_user.Id), {p_user.GetPerms() == Backend::UserAPI::V1::EUserPerms::Admin});
        return true;
    }
};

struct UserNamePropertySetter final : AUserRecordSetter {
    bool Tells(const User& p_user) override {
        // A record can exist before it has a name. Refusing it keeps the ID in the set, and the
        // next Cleanup tries again.
        if (p_user.DisplayName.empty()) return false;
        Tell<UserDisplayNameProperty>(Text(p_user.Id), {p_user.DisplayName});
        return true;
    }
};

}

namespace Drovix::Analytics::Events {

using Holdables::HoldableOwner;
using Teams::TeamRef;

// The extra components narrow the trigger: with none, the event is told once a connection knows
// its user, and with Destroyed, when such a connection ends.
template <class TEvent, class... T>
struct WhenConnectionGets : OnAdded<NetworkClient, UniqueUserRef, T...> {
    void Update(NetworkEntity& p_connection) {
        // Without WorldInfos the event still goes out, with default values for the world and the
        // instance. The "this->" and "template" are required because the base class depends on the
        // template parameters.
        const auto [world, instance] = this->DB().template UniqueOrDefault<Worlds::WorldInfos>();
        this->template Tell<TEvent>(p_connection.Get<UniqueUserRef>().UserID,
                                    {world, instance, CLIOptions::ServerName()});
    }
};

// The components sit on the item and not on the player, so the event is told for the owner, who is
// found through OwnerId.
template <class TEvent, class... T>
struct WhenHeldItemGets : OnAdded<HoldableOwner, T...> {
    void Update(GameEntity& p_item) { this->template Tell<TEvent>(this->WithId(p_item.Get<HoldableOwner>().OwnerId)); }
};

// clang-format off
struct NetworkConnectionEventCreator : WhenConnectionGets<NetworkConnectionEvent> {};
// The connection must still carry UniqueUserRef when Destroyed is added, because the user's ID is
// read from it.
struct NetworkDisconnectionEventCreator : WhenConnectionGets<NetworkDisconnectionEvent, Destroyed> {};
struct TimeOneMinuteEventCreator : WhenUserGets<Time1MinuteEvent, Player, Times::Steps::OneMinute> {};
struct TimeFiveMinutesEventCreator : WhenUserGets<Time5MinutesEvent, Player, Times::Steps::FiveMinutes> {};
struct TimeTenMinutesEventCreator : WhenUserGets<Time10MinutesEvent, Player, Times::Steps::TenMinutes> {};
struct TimeThirtyMinutesEventCreator : WhenUserGets<Time30MinutesEvent, Player, Times::Steps::ThirtyMinutes> {};
struct UICustomizeAvatarEventCreator : WhenUserGets<UICustomizeAvatarEvent, Avatars::Custo::InAvatarCustomization> {};
struct ToolsOpenMapEventCreator : WhenHeldItemGets<ToolsOpenMapEvent, Tracking::Map> {};
struct ToolsOpenPolaroidEventCreator : WhenHeldItemGets<ToolsOpenPolaroidEvent, Holdables::Polaroid> {};
// Both components are required, so another item that comes into focus tells nothing.
struct ToolsPolaroidTakenEventCreator : WhenHeldItemGets<ToolsPolaroidTakenEvent, Holdables::Polaroid, Holdables::HoldableInFocus> {};
struct ToolsWeaponEventCreator : WhenHeldItemGets<ToolsWeaponEvent, Combat::Weapon::WeaponRange> {};
// clang-format on

/// Every server knows all players of its world, so only the leader reports them.
struct NetworkPlayerJoinedLeftEventCreator : Creator<> {
    // The collector is built from the group, which is only known here; that is why it is optional.
    // Execute dereferences it without a test, so Initialize must have run first.
    void Initialize() {
        m_players = World().GetGroup(AllOf<Player, UserRef>());
        m_changes.emplace(m_players.Untyped(), ETrigger::AddedOrRemoved);
    }

    // Compares the users now in the world with those of the last comparison. A player who goes and
    // returns between two runs therefore causes no event.
    void Execute() {
        const bool hasChanged = !m_changes->Entities().empty();
        // Cleared before the early return, so that changes seen while another server leads do not
        // pile up and count later. It must follow the test above, which reads the same entities.
        m_changes->Clear();
        // The exchange stores the new state and returns the old one. A server that has just taken
        // the lead goes on even without a change, and compares with the IDs from the last time it
        // led, which are none at first.
        const bool led = std::exchange(m_leads, DB().Is<Worlds::WorldLeader>());
        if (!m_leads || (led && !hasChanged)) return;

        const auto [world, instance] = DB().UniqueOrDefault<Worlds::WorldInfos>();
        // With A and B known and B and C now present, B is erased from "gone", C is not found
        // there and has joined, and A remains and has left.
        std::set<Text> gone = std::exchange(m_userIds, {});
        for (const WorldEntity& player : m_players) {
            const Text& user = player.Get<UserRef>().UserID;
            // The insertion comes first so that a second entity of the same user stops here.
            // Otherwise its erase would find nothing and report a join that did not happen.
            if (m_userIds.insert(user).second && gone.erase(user) == 0)
                Tell<NetworkPlayerJoinedEvent>(user, {world, instance});
        }
        for (const Text& user : gone) Tell<NetworkPlayerLeftEvent>(user, {world, instance});
    }

private:
    GroupOf<In::World> m_players;
    std::optional<Collector> m_changes;
    // IDs and not entities, so a player whose entity is replaced between two runs counts as
    // staying.
    std::set<Text> m_userIds;
    bool m_leads = false;
};

// The choice is compared with the faction that the player still has, so this must run before the
// change is applied; afterwards both IDs would be equal and nothing would be told. A first choice,
// with no FactionRef yet, counts as a change.
struct ProgressionChangeClubEventHandler : OnCommand<Factions::Inputs::ChangeFaction> {
    void Handle(const Factions::Inputs::ChangeFaction& p_change, const Command& p_command) override {
        const auto* present = p_command.Target().TryGet<FactionRef>();
        const Faction* faction = PartOf<Faction>(p_change.FactionId);
        if (faction && !(present && present->FactionId == p_change.FactionId))
            Tell<ProgressionChangeClubEvent>(&p_command.Target(), {faction->Name});
    }
};

// Only gains without a key count: 50 is told, while -20 or a 50 with a key is not. UnpaidReward
// also carries a key, and RewardEventsCreator tells those amounts itself.
struct ProgressionGetMoneyEventCreator : OnAdded<DB::Bank::WalletOperationRequest> {
    void Update(DBIOEntity& p_request) {
        const auto& [user, value, key] = p_request.Get<DB::Bank::WalletOperationRequest>();
        if (value > 0 && !key) Tell<ProgressionGetMoneyEvent>(user, {value});
    }
};

// Unlike money, a loss of points is told too, as a negative number. Requests with a key are left
// out as they are for money.
struct ProgressionGetReputationEventCreator : OnAdded<DB::Progression::UserPoints> {
    void Update(DBIOEntity& p_request) {
        const auto& [user, points, key] = p_request.Get<DB::Progression::UserPoints>();
        if (points != 0 && !key) Tell<ProgressionGetReputationEvent>(user, {static_cast<int32_t>(points)});
    }
};

/// A server that was restarted asks for its unpaid rewards again. They count only when they are earned.
struct RewardEventsCreator : OnAdded<DB::UnpaidReward> {
    // One reward can tell two events: 100 money and 0 points tell only the money, while 100 and 20
    // tell both.
    void Update(GameEntity& p_reward) {
        const auto& [key, user, money, points] = p_reward.Get<DB::UnpaidReward>();
        if (money != 0) Tell<ProgressionGetMoneyEvent>(user, {money});
        if (points != 0) Tell<ProgressionGetReputationEvent>(user, {points});
    }
};

// Any difference in the step is told, a drop as well as a rise: from 4 to 5 tells 5, while new
// points within step 4 tell nothing. A first progression has no previous one and does not match.
struct ProgressionLevelUpEventCreator : OnAdded<UserProgression, Progression::PreviousUserProgression> {
    void Update(GameEntity& p_entity) {
        const UserProgression& now = p_entity.Get<UserProgression>();
        if (now.CurrentStep != p_entity.Get<Progression::PreviousUserProgression>().CurrentStep)
            Tell<ProgressionLevelUpEvent>(now.UserID, {now.CurrentStep});
    }
};

struct SocialAsktojoinateamEventCreator : OnAdded<Teams::PendingJoinTeamRequest> {
    void Update(GameEntity& p_entity) {
        // The component is replaced each time a member refuses.
        const auto& request = p_entity.Get<Teams::PendingJoinTeamRequest>();
        // A version with a refuser belongs to a request that was already told, so the empty list
        // keeps it to one event per request. The event goes to the player who asks.
        if (request.Refusers.empty()) Tell<SocialAsktojoinateamEvent>(WithId(request.PlayerId));
    }
};

struct SocialCommunemoteEventCreator : OnAdded<UserRef, Communication::ActiveCommunemote> {
    void Update(GameEntity& p_player) {
        const Communication::Communemote& phrase = p_player.Get<Communication::ActiveCommunemote>().Communemote;
        Text type;
        // The search does not stop at a match, so the last category that holds the phrase gives
        // the type. A phrase in no category leaves the type unset, and the test below drops the
        // event.
        for (const auto& category : Config().Unique<Communication::CommunemotesConfigComponent>().Categories)
            if (std::ranges::count(category.Communemotes, phrase) > 0) type = TextOf(category.Type);
        if (type) Tell<SocialCommunemoteEvent>(&p_player, {type, Translate(phrase.Text)});
    }
};

struct SocialEmoteEventCreator : OnAdded<Player, UserRef, Avatars::Animation::Emote> {
    void Update(GameEntity& p_player) {
        Tell<SocialEmoteEvent>(&p_player, {p_player.Get<Avatars::Animation::Emote>().EmoteName});
    }
};

struct SocialJoinLeaveaTeamEventCreator : OnAdded<UserRef, TeamRef> {
    // Removals trigger Update as well, so it must first find out which component is left. Without
    // UserRef there is no user to report; with UserRef but no TeamRef the player has left the
    // team.
    static constexpr ETrigger When = ETrigger::AddedOrRemoved;
    void Update(GameEntity& p_player) {
        if (!p_player.Has<UserRef>()) return;
        if (!p_player.Has<TeamRef>()) return Tell<SocialLeaveaTeamEvent>(&p_player);
        const Teams::TeamPlayers* team = TeamOf(p_player);
        if (!team) return;
        const Text& user = p_player.Get<UserRef>().UserID;
        std::vector<Text> others;
        // The list includes the player who joins. If C joins A and B, C gets the join event, and A
        // and B each get one that names C. A player alone in a new team causes no event.
        for (const Teams::TeamPlayerData& member : team->PlayersData)
            if (member.UserId != user) others.push_back(member.UserId);
        if (!others.empty()) Tell<SocialJoinaTeamEvent>(user);
        for (const Text& member : others) Tell<SocialNewTeammateEvent>(member, {user});
    }
};

/// This system runs before the press of the button has its effect.
struct UIClickedPlayCancelEventCreator : OnCommand<Episodes::Spawning::Inputs::ToggleWantToPlay> {
    void Handle(const Episodes::Spawning::Inputs::ToggleWantToPlay&, const Command& p_command) override {
        const GameEntity& player = p_command.Target();
        // Both events carry the size of the team, and the lookup of the waiting line reads
        // TeamRef, so a player without a team stops here.
        if (!TeamOf(player)) return;
        const auto size = static_cast<int32_t>(TeamOf(player)->PlayersData.size());
        // A team that is already in the line is cancelling; otherwise the press means play. The
        // wait is cut to whole seconds, so 12.7 becomes 12.
        if (const auto* line = PartOf<Episodes::InWaitingLine>(player.Get<TeamRef>().TeamId))
            Tell<UIClickedCancelEvent>(&player, {size, std::trunc(SecondsSince(line->StartTick))});
        else
            Tell<UIClickedPlayEvent>(&player, {size});
    }
};

// A missing ID, record or avatar counts the same as an avatar without customizations: nothing was
// saved before. The stored record must not yet hold the new avatar, or a first save would look
// like a later one.
struct FTUECustomizationEventCreator : OnCommand<Avatars::Custo::Inputs::SaveAvatar, true, true> {
    void Handle(const Avatars::Custo::Inputs::SaveAvatar&, const Command& p_command) override {
        const auto* id = p_command.Target().TryGet<Avatars::AvatarId>();
        const DBEntity* record = id ? DB().Find<Indices::DBId>(View(id->DBId)) : nullptr;
        const auto* stored = record ? record->TryGet<Backend::AvatarAPI::V1::Avatar>() : nullptr;
        if (!stored || stored->Customizations.empty()) Tell<FTUECustomizationEvent>(&p_command.Target());
    }
};

// The card is looked up in the deck itself, so this must run before the removal takes effect. The
// search goes by InstanceId, which tells apart two copies of the same card.
struct CardsDiscardedEventCreator : OnCommand<Cards::Inputs::RemoveCardFromDeck, true, true> {
    void Handle(const Cards::Inputs::RemoveCardFromDeck& p_removal, const Command& p_command) override {
        const GameEntity* deck = Game().Find<Indices::CardsDeck>(p_command.Target().Get<Id>().Value);
        const auto* known = DB().TryUnique<DB::Cards::CardTemplatesList>();
        if (!deck || !known) return;
        const auto& cards = deck->Get<Cards::CardsDeck>().Cards;
        const auto card = std::ranges::find(cards, p_removal.InstanceId, &Cards::CardInstance::InstanceId);
        if (card == cards.end()) return;
        // The card in the deck gives only a template ID; its name and rarity come from the list in
        // the database. A template that is not in the list tells nothing.
        const auto found = known->CardTemplates.find(card->TemplateId.value_or(""));
        if (found != known->CardTemplates.end())
            Tell<CardsDiscardedEvent>(
                &p_command.Target(),
                {found->second.Name, TextOf(static_cast<Cards::ECardRarity>(found->second.Rarity)), 0});
    }
};

}

// A new system needs its own line here. AUserRecordSetter, WhenConnectionGets and WhenHeldItemGets
// are only bases and take part through the structs derived from them.
SCHEDULED(Analytics::Properties::ProgressionPropertiesSetter)
SCHEDULED(Analytics::Properties::UserClubPropertySetter)
SCHEDULED(Analytics::Properties::UserIsAdminPropertySetter)
SCHEDULED(Analytics::Properties::UserNamePropertySetter)
SCHEDULED(Analytics::Events::NetworkConnectionEventCreator)
SCHEDULED(Analytics::Events::NetworkDisconnectionEventCreator)
SCHEDULED(Analytics::Events::TimeOneMinuteEventCreator)
SCHEDULED(Analytics::Events::TimeFiveMinutesEventCreator)
SCHEDULED(Analytics::Events::TimeTenMinutesEventCreator)
SCHEDULED(Analytics::Events::TimeThirtyMinutesEventCreator)
SCHEDULED(Analytics::Events::UICustomizeAvatarEventCreator)
SCHEDULED(Analytics::Events::ToolsOpenMapEventCreator)
SCHEDULED(Analytics::Events::ToolsOpenPolaroidEventCreator)
SCHEDULED(Analytics::Events::ToolsPolaroidTakenEventCreator)
SCHEDULED(Analytics::Events::ToolsWeaponEventCreator)
SCHEDULED(Analytics::Events::NetworkPlayerJoinedLeftEventCreator)
SCHEDULED(Analytics::Events::ProgressionChangeClubEventHandler)
SCHEDULED(Analytics::Events::ProgressionGetMoneyEventCreator)
SCHEDULED(Analytics::Events::RewardEventsCreator)
SCHEDULED(Analytics::Events::ProgressionGetReputationEventCreator)
SCHEDULED(Analytics::Events::ProgressionLevelUpEventCreator)
SCHEDULED(Analytics::Events::SocialAsktojoinateamEventCreator)
SCHEDULED(Analytics::Events::SocialCommunemoteEventCreator)
SCHEDULED(Analytics::Events::SocialEmoteEventCreator)
SCHEDULED(Analytics::Events::SocialJoinLeaveaTeamEventCreator)
SCHEDULED(Analytics::Events::UIClickedPlayCancelEventCreator)
SCHEDULED(Analytics::Events::FTUECustomizationEventCreator)
SCHEDULED(Analytics::Events::CardsDiscardedEventCreator)
