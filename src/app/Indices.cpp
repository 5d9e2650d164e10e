// Makes the entity indices of each context.
#include "app/Program.h"
#include "core/components/AssetComponents.h"
#include "core/components/Components.h"
#include "core/components/ViewComponents.h"
#include "data/ai/AIState.h"
#include "data/ai/Aggro.h"
#include "data/ai/Arena.h"
#include "data/audio/Voice.h"
#include "data/avatars/Avatars.h"
#include "data/backend/Channels.h"
#include "data/backend/RecordCache.h"
#include "data/backend/Requests.h"
#include "data/body/Controls.h"
#include "data/body/Players.h"
#include "data/combat/Aiming.h"
#include "data/combat/Attacks.h"
#include "data/combat/Damage.h"
#include "data/combat/Holdables.h"
#include "data/combat/Revive.h"
#include "data/meta/Abilities.h"
#include "data/meta/Bank.h"
#include "data/meta/Cards.h"
#include "data/meta/Modifiers.h"
#include "data/meta/Progression.h"
#include "data/net/Connections.h"
#include "data/realm/GameDesign.h"
#include "data/realm/Markers.h"
#include "data/realm/PointOfInterest.h"
#include "data/realm/Realms.h"
#include "data/realm/Tracking.h"
#include "data/realm/Zones.h"
#include "data/ui/Elements.h"
#include "data/ui/Hud.h"
#include "data/ui/Notifications.h"
#include "data/ui/Overlays.h"
#include "data/ui/Pins.h"
#include "data/world/Factions.h"
#include "data/world/Spawning.h"
#include "data/world/Teams.h"
#include "data/world/Users.h"
#include "data/world/Worlds.h"

namespace Drovix {
namespace {

using namespace Indices;
using Factions::FactionRef;
using Networking::NetworkClientRef;
using Players::Player;
using Users::UserRef;

/// An index gets this when something changes: the component that was added or removed. The entity already has its new
/// state.
template <class TContext>
struct Change {
    // Both members are references, so a Change is only good for the duration of the key call that
    // it is made for.
    const EntityOf<TContext>& Who;
    const AnyComponent& Component;

    // T has to be the changed component or one that the entity still has. That is why the rules
    // below build their keys only from components named in their AllOf.
    template <class T>
    const T& Get() const {
        // A removed component is no longer on the entity, so its last value can only come from the
        // event. Example: when an equipped card loses its CardOwner, the key is still the old
        // owner's UserId, under which the card was filed. When it loses CardEquipped instead,
        // CardOwner is read from the entity.
        return Component.Is<T>() ? Component.As<T>() : Who.template Get<T>();
    }
};

using CardChange = Change<In::Cards>;
using CommandChange = Change<In::Commands>;
using GameChange = Change<In::Game>;

/// The rule of an index: which entities it has, and their keys.
template <class TIndex>
struct Rule;

// An index has either a Rule here or a FIELD of its own, and MakeOne tells them apart. The Key
// function's parameter also ties the rule to one context: naming the index in the list of another
// context does not compile.
template <>
struct Rule<CardEquipped> {
    static constexpr const char* NAME = "DrovixCardsCardEquippedIndex";
    static constexpr auto Whom = AllOf<Cards::Card, Cards::CardOwner, Cards::CardEquipped>();
    static std::string_view Key(const CardChange& p_change) { return View(p_change.Get<Cards::CardOwner>().UserId); }
};
template <>
struct Rule<CardTemplate> {
    static constexpr const char* NAME = "DrovixCardsCardTemplateIndex";
    // A card with an owner is left out. When a CardOwner is added, the card leaves this group, and
    // the changed component is then the CardOwner, so Key reads the Card from the entity.
    static constexpr auto Whom = AllOf<Cards::Card>().NoneOf<Cards::CardOwner>();
    static std::string_view Key(const CardChange& p_change) { return View(p_change.Get<Cards::Card>().TemplateId); }
};
template <>
struct Rule<Indices::Damage> {
    static constexpr const char* NAME = "DrovixCombatDamagesDamageIndex";
    static constexpr auto Whom = AllOf<Combat::Damages::Damage>();
    static DamageKey Key(const CommandChange& p_change) {
        const auto& value = p_change.Get<Combat::Damages::Damage>();
        // The tick is part of the key, so repeated hits between the same two stay apart: attacker
        // 7 on target 9 gives {7, 9, 120} at tick 120 and {7, 9, 121} one tick later.
        return {value.AttackerId, value.TargetId, value.Tick};
    }
};
template <>
struct Rule<Indices::SpawnExplosion> {
    static constexpr const char* NAME = "DrovixCombatExplosionSpawnExplosionIndex";
    static constexpr auto Whom = AllOf<Combat::Explosion::SpawnExplosion>();
    static SpawnExplosionKey Key(const CommandChange& p_change) {
        const auto& value = p_change.Get<Combat::Explosion::SpawnExplosion>();
        // Two explosions of one shooter at the same tick have the same key; the position plays no
        // part in it.
        return {value.ShooterId, value.ExplosionTick};
    }
};
template <>
struct Rule<Core> {
    static constexpr const char* NAME = "DrovixArenaCoreIndex";
    // Both components are required, since the key comes from the FactionRef: a core without a
    // faction is not in the index until it gets one.
    static constexpr auto Whom = AllOf<Arena::Core, FactionRef>();
    static uint32_t Key(const GameChange& p_change) { return p_change.Get<FactionRef>().FactionId; }
};
template <>
struct Rule<CoreSpawner> {
    static constexpr const char* NAME = "DrovixArenaCoreSpawnerIndex";
    static constexpr auto Whom = AllOf<Arena::CoreSpawner, FactionRef>();
    static uint32_t Key(const GameChange& p_change) { return p_change.Get<FactionRef>().FactionId; }
};
template <>
struct Rule<MinionSpawner> {
    static constexpr const char* NAME = "DrovixArenaMinionSpawnerIndex";
    static constexpr auto Whom = AllOf<Arena::MinionSpawner, FactionRef>();
    static LaneKey Key(const GameChange& p_change) {
        // The lane comes first, then the faction: lane 1 of faction 2 is {1, 2}. Callers have to
        // build their key in the same order, as {2, 1} is another lane. The turret spawners below
        // follow the same order.
        return {p_change.Get<Arena::MinionSpawner>().LaneIndex, p_change.Get<FactionRef>().FactionId};
    }
};
template <>
struct Rule<TurretSpawner> {
    static constexpr const char* NAME = "DrovixArenaTurretSpawnerIndex";
    static constexpr auto Whom = AllOf<Arena::TurretSpawner, FactionRef>();
    static LaneKey Key(const GameChange& p_change) {
        return {p_change.Get<Arena::TurretSpawner>().LaneIndex, p_change.Get<FactionRef>().FactionId};
    }
};
template <>
struct Rule<VoiceChatMember> {
    static constexpr const char* NAME = "DrovixAudioVoiceVoiceChatMemberIndex";
    static constexpr auto Whom = AllOf<Audio::Voice::VoiceChatMember>();
    static VoiceChatMemberKey Key(const GameChange& p_change) {
        const auto& value = p_change.Get<Audio::Voice::VoiceChatMember>();
        // One member entity stands for one player in one channel, so a player in two channels has
        // two keys here.
        return {value.PlayerId, value.ChannelInfoId};
    }
};
template <>
struct Rule<VoiceParticipantByUser> {
    static constexpr const char* NAME = "DrovixAudioVoiceVoiceParticipantByUserIndex";
    static constexpr auto Whom = AllOf<Audio::Voice::VoiceChatParticipant, UserRef>();
    // The key is a view into the text of the UserRef, not a copy of it.
    static std::string_view Key(const GameChange& p_change) { return View(p_change.Get<UserRef>().UserID); }
};
template <>
struct Rule<WalkieTalkieChannel> {
    static constexpr const char* NAME = "DrovixAudioVoiceWalkieTalkieWalkieTalkieChannelIndex";
    static constexpr auto Whom = AllOf<Audio::Voice::WalkieTalkieVoiceChat, FactionRef>();
    static uint32_t Key(const GameChange& p_change) { return p_change.Get<FactionRef>().FactionId; }
};
template <>
struct Rule<ReviveTimerOfReviver> {
    // The name is written out because it differs from the type's. ReviveTimer in the list of
    // MakeAll is another index, which has no Rule and so goes by its FIELD.
    static constexpr const char* NAME = "DrovixCombatReviveReviveTimerIndex";
    static constexpr auto Whom = AllOf<Combat::Revive::ReviveTimer>();
    static ReviveTimerKey Key(const GameChange& p_change) {
        const auto& value = p_change.Get<Combat::Revive::ReviveTimer>();
        return {value.ReviverId, value.TargetId};
    }
};
template <>
struct Rule<BallisticProjectileIdle> {
    static constexpr const char* NAME = "DrovixCombatWeaponBallisticProjectileIdleIndex";
    // Idle means without a trajectory. When a projectile gets one, it leaves the group, and its
    // WeaponId is still there on the entity to find the key with.
    static constexpr auto Whom =
        AllOf<Combat::Weapon::BallisticProjectile>().NoneOf<Combat::Weapon::BallisticProjectileTrajectory>();
    static uint32_t Key(const GameChange& p_change) {
        return p_change.Get<Combat::Weapon::BallisticProjectile>().WeaponId;
    }
};
template <>
struct Rule<EntityInZone> {
    static constexpr const char* NAME = "DrovixEntityInZoneIndex";
    static constexpr auto Whom = AllOf<Zones::EntityInZone>();
    static EntityInZoneKey Key(const GameChange& p_change) {
        const auto& value = p_change.Get<Zones::EntityInZone>();
        // The pair answers whether one entity is in one zone. The two separate indices
        // EntityInZoneZoneId and EntityInZoneEntityId are named in MakeAll as well.
        return {value.ZoneId, value.EntityId};
    }
};
template <>
struct Rule<SpawnPointEnabled> {
    static constexpr const char* NAME = "DrovixEpisodesSpawningSpawnPointEnabledIndex";
    static constexpr auto Whom = AllOf<Episodes::Spawning::SpawnPoint, FactionRef>();
    static uint32_t Key(const GameChange& p_change) { return p_change.Get<FactionRef>().FactionId; }
};
template <>
struct Rule<PlayersByFaction> {
    static constexpr const char* NAME = "DrovixFactionsPlayersByFactionIndex";
    static constexpr auto Whom = AllOf<Player, FactionRef>();
    static uint32_t Key(const GameChange& p_change) { return p_change.Get<FactionRef>().FactionId; }
};
template <>
struct Rule<TeamsByFaction> {
    static constexpr const char* NAME = "DrovixFactionsTeamsByFactionIndex";
    static constexpr auto Whom = AllOf<Teams::TeamPlayers, FactionRef>();
    static uint32_t Key(const GameChange& p_change) { return p_change.Get<FactionRef>().FactionId; }
};
template <>
struct Rule<HoldableToolOfOwner> {
    static constexpr const char* NAME = "DrovixHoldablesHoldableToolOwnerIndex";
    static constexpr auto Whom = AllOf<Holdables::HoldableToolOwner, Templates::EntityTemplateInstance>();
    // This key is made from two components, and only one of them can be the changed one. Get takes
    // that one from the event and the other from the entity.
    static HoldableToolKey Key(const GameChange& p_change) {
        // The id is copied into a string to become part of the key, unlike the plain text keys of
        // other rules, which stay views.
        return {p_change.Get<Holdables::HoldableToolOwner>().OwnerId,
                std::string(View(p_change.Get<Templates::EntityTemplateInstance>().Id))};
    }
};
template <>
struct Rule<MovedByJoystick> {
    static constexpr const char* NAME = "DrovixMovedByJoystickIndex";
    // No Player is asked for, so whatever has a client and is moved by a joystick counts.
    // PlayerByClient below has the same key, but for players only.
    static constexpr auto Whom = AllOf<Controls::MovedByJoystick, NetworkClientRef>();
    static uint16_t Key(const GameChange& p_change) { return p_change.Get<NetworkClientRef>().Id; }
};
template <>
struct Rule<MovedBySwipe> {
    static constexpr const char* NAME = "DrovixMovedBySwipeIndex";
    static constexpr auto Whom = AllOf<Controls::MovedBySwipe, NetworkClientRef>();
    static uint16_t Key(const GameChange& p_change) { return p_change.Get<NetworkClientRef>().Id; }
};
template <>
struct Rule<PlayerByClient> {
    static constexpr const char* NAME = "DrovixPlayerByClientIndex";
    static constexpr auto Whom = AllOf<Player, NetworkClientRef>();
    static uint16_t Key(const GameChange& p_change) { return p_change.Get<NetworkClientRef>().Id; }
};
template <>
struct Rule<PlayerByUser> {
    static constexpr const char* NAME = "DrovixPlayerByUserIndex";
    // WorldPlayerByUser below has the same matcher and the same key, but for the world context.
    // Two rules are needed because each Key takes the Change of one context.
    static constexpr auto Whom = AllOf<Player, UserRef>();
    static std::string_view Key(const GameChange& p_change) { return View(p_change.Get<UserRef>().UserID); }
};
template <>
struct Rule<PlayersByTeam> {
    static constexpr const char* NAME = "DrovixTeamsPlayersByTeamIndex";
    static constexpr auto Whom = AllOf<Player, Teams::TeamRef>();
    static uint32_t Key(const GameChange& p_change) { return p_change.Get<Teams::TeamRef>().TeamId; }
};
template <>
struct Rule<WorldPointIdentified> {
    static constexpr const char* NAME = "DrovixTrackingWorldPointIdentifiedIndex";
    static constexpr auto Whom = AllOf<Tracking::WorldPointIdentified>();
    static WorldPointIdentifiedKey Key(const GameChange& p_change) {
        const auto& value = p_change.Get<Tracking::WorldPointIdentified>();
        // A point that two teams have identified gives two keys: point 12 with teams 1 and 2
        // becomes {12, 1} and {12, 2}.
        return {value.PointId, value.TeamId};
    }
};
template <>
struct Rule<VisibleBy> {
    static constexpr const char* NAME = "DrovixVisibleByIndex";
    static constexpr auto Whom = AllOf<AI::Aggro::VisibleBy>();
    static VisibleByKey Key(const GameChange& p_change) {
        const auto& value = p_change.Get<AI::Aggro::VisibleBy>();
        // The direction counts: {4, 8} and {8, 4} are different entries, so sight in both
        // directions needs two entities.
        return {value.EntityRef, value.TargetRef};
    }
};
template <>
struct Rule<Modifier> {
    static constexpr const char* NAME = "DrovixModifiersModifierIndex";
    // Modifier in the angle brackets above is the index; the full name here is the component.
    static constexpr auto Whom = AllOf<Drovix::Modifiers::Modifier>();
    static ModifierKey Key(const Change<In::Modifiers>& p_change) {
        const auto& value = p_change.Get<Drovix::Modifiers::Modifier>();
        // All three parts must be known for a lookup. Modifiers of the same origin on one target
        // stay apart when their creators differ.
        return {value.Origin, value.CreatorId, value.TargetId};
    }
};
template <>
struct Rule<VisibleNotifications> {
    static constexpr const char* NAME = "DrovixUINotificationsVisibleNotificationsIndex";
    // A notification is in here only while it has ShouldLoadView. When that is removed, the
    // changed component is not the Notification, so the type is read from the entity.
    static constexpr auto Whom = AllOf<UI::Notifications::Notification, Views::ShouldLoadView>();
    static UI::Notifications::ENotificationType Key(const Change<In::UI>& p_change) {
        return p_change.Get<UI::Notifications::Notification>().Type;
    }
};
template <>
struct Rule<PlayersByTeamName> {
    static constexpr const char* NAME = "DrovixTeamsPlayersByTeamName";
    static constexpr auto Whom = AllOf<Player, Teams::TeamNameRef>();
    static std::string_view Key(const Change<In::World>& p_change) {
        return View(p_change.Get<Teams::TeamNameRef>().TeamName);
    }
};
template <>
struct Rule<WorldPlayerByUser> {
    static constexpr const char* NAME = "DrovixWorldsWorldPlayerByUserIndex";
    static constexpr auto Whom = AllOf<Player, UserRef>();
    static std::string_view Key(const Change<In::World>& p_change) { return View(p_change.Get<UserRef>().UserID); }
};

// Turns a component's field into the form in which an index takes its key. For text the result
// points into p_field, so it must not outlive the component.
template <class TKey, class TField>
KeyView<TKey> ToKey(const TField& p_field) {
    // Only Text for a string key needs View. Other fields have to convert to the key's view by
    // themselves, or the call does not compile.
    if constexpr (std::same_as<TField, Text> && std::same_as<TKey, std::string>)
        return View(p_field);
    else
        return p_field;
}

// Both ways of MakeOne end here. IS_ONE of the index decides between PrimaryEntityIndex and
// EntityIndex; group, name and key getter are handed over the same way for both.
template <class TContext, class TIndex>
void MakeIndex(Context& p_context, std::string p_name, const MatcherOf<TContext>& p_whom,
               IndexKeyGetter<typename TIndex::Key> p_key) {
    using Key = typename TIndex::Key;
    using Index = std::conditional_t<TIndex::IS_ONE, PrimaryEntityIndex<Key>, EntityIndex<Key>>;
    // The place is taken before the index is added: with three indices there, the new one gets
    // place 3, while the size afterwards would be one too many. There is one PLACE for each pair
    // of context type and index, shared by all contexts of that type, so each of them has to get
    // its indices in the same order.
    PLACE<TContext, TIndex> = p_context.AllIndices().size();
    // The index works on the group of the matcher, so the key getter can count on the components
    // that the matcher demands.
    p_context.AddIndex(std::make_unique<Index>(std::move(p_name), p_context.GetGroup(p_whom), p_key));
}

template <class TContext, class TIndex>
void MakeOne(Context& p_context) {
    using Key = typename TIndex::Key;
    // Asks at compile time whether the index names a field. The other branch is dropped, so an
    // index with a FIELD needs no Rule, and one with neither fails to compile.
    if constexpr (requires { TIndex::FIELD; }) {
        using Component = typename TIndex::Component;
        MakeIndex<TContext, TIndex>(p_context, std::string(SimpleTypeName<TIndex>()), AllOf<Component>(),
                                    [](const Entity&, ComponentNumber, const AnyComponent& p_component) {
                                        // No Change is needed here: the matcher has a single
                                        // component, so the component that brings an entity in or
                                        // out is that one, and it holds the key.
                                        return ToKey<Key>(p_component.As<Component>().*TIndex::FIELD);
                                    });
    } else {
        MakeIndex<TContext, TIndex>(p_context, Rule<TIndex>::NAME, Rule<TIndex>::Whom,
                                    [](const Entity& p_entity, ComponentNumber, const AnyComponent& p_component) {
                                        // The cast relies on Make, which has checked that the
                                        // context is one of TContext before any index is made in
                                        // it.
                                        const auto& entity = static_cast<const EntityOf<TContext>&>(p_entity);
                                        // The Change ends with this expression, but a text key
                                        // does not point into it: Get gives a reference to the
                                        // component itself.
                                        return KeyView<Key>(Rule<TIndex>::Key(Change<TContext>{entity, p_component}));
                                    });
    }
}

/// Nothing happens for another context.
template <class TContext, class... TIndex>
void Make(Context& p_context) {
    // The comma fold runs from left to right, so the order of the template arguments is the order
    // of the places.
    if (dynamic_cast<ContextOf<TContext>*>(&p_context)) (MakeOne<TContext, TIndex>(p_context), ...);
}

}

namespace Indices {
/// Makes the indices of one context, in this order.
static void MakeAll(Context& p_context) {
    // Each context goes through all these calls, and the check in Make lets through the one for
    // its type. This function lies in namespace Indices so that names such as UserRef and
    // NetworkClientRef mean the indices here, not the components from the using declarations
    // above.
    Make<In::Analytics, CascadeDestroyed, UserRef>(p_context);
    // CascadeDestroyed is in the list of each context, at different places: starting from a
    // context without indices, it is 0 in Analytics and 3 in Cards. This is why PLACE depends on
    // the context as well.
    Make<In::Cards, CardEffect, CardOwnerUserId, CardOwnerInstanceId, CascadeDestroyed, CardEquipped, CardTemplate, Id>(
        p_context);
    Make<In::Commands, CascadeDestroyed, DamageAttackerId, DamageTargetId, Damage, SpawnExplosion>(p_context);
    Make<In::Config, CascadeDestroyed>(p_context);
    Make<In::DB, CascadeDestroyed, DBId>(p_context);
    Make<In::DBIO, CascadeDestroyed, GrpcChannel, Id, RequestTargetId, RequestTargetIds>(p_context);
    // A Rule above has no effect until its index is named in one of these lists. An index put in
    // the middle moves the places of all that follow it in this context.
    Make<In::Game, AggroScoreEntityRef, AggroScoreTargetRef, AISwitchTarget, AvatarId, CardsCollection, CardsDeck,
         CascadeDestroyed, CreatorRef, CurrentLane, CurrentMarker, DamageTaken, EntityInZoneZoneId,
         EntityInZoneEntityId, Faction, Core, CoreSpawner, MinionSpawner, TurretSpawner, VoiceChatMember,
         VoiceParticipantByUser, WalkieTalkieChannel, ReviveTimerOfReviver, BallisticProjectileIdle, EntityInZone,
         SpawnPointEnabled, PlayersByFaction, TeamsByFaction, HoldableToolOfOwner, MovedByJoystick, MovedBySwipe,
         PlayerByClient, PlayerByUser, PlayersByTeam, WorldPointIdentified, VisibleBy, GdId, HoldableOwner,
         HoldableToolOwner, Id, Lane, NetworkClientRef, Parent, ParentBackup, PendingJoinTeamRequest, PlayerAbility,
         PlayerHead, PlayerInfoUserId, PlayerInfoFactionName, PlayerInvitation, PoILootContainerSpawner, PoIRef,
         PoIRobotSpawner, PoiWorldPoint, ReviveTimer, Road, RoadPart, SpawnPointRef, TargetLane, Team, TeamRef, Tile,
         UserProgression, UserRef, UserWallet, VisibleByEntityRef, VisibleByTargetRef, VoiceChatChannelInfo,
         VoiceChatMemberPlayerId, VoiceChatMemberChannelInfoId, WeaponRangeModifier, WorldId,
         WorldPointIdentifiedPointId, WorldPointIdentifiedTeamId>(p_context);
    Make<In::Modifiers, CascadeDestroyed, Modifier, ModifierTargetId, ModifierCreatorId>(p_context);
    Make<In::Network, CascadeDestroyed, Id, NetworkClientId, NetworkClientNetworkPeerId, NetworkPeer, UniqueUserRef,
         VoiceChannel>(p_context);
    Make<In::UI, CascadeDestroyed, CreatorRef, VisibleNotifications, HudElement, Id, JoinTeamRequestNotification,
         LoadingScreenRequest, NotificationsOverlay, Parent, PinFollowGameEntity, PinSpawned, UIGroup, UserRef>(
        p_context);
    Make<In::World, CascadeDestroyed, PlayersByTeamName, WorldPlayerByUser, PlayerHead, UserRef, WorldId>(p_context);
}
}

void MakeIndices(Context& p_context) { Indices::MakeAll(p_context); }

}
