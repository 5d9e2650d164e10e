// On the server, a ping creates a marker at the point where the player looks. Friends near the player see it.
#include "backend/users/UserDBUtil.h"
#include "core/assets/AssetsExtensions.h"
#include "core/components/Components.h"
#include "core/components/TransformComponents.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/Scheduled.h"
#include "core/views/DrovPhysics.h"
#include "data/body/Players.h"
#include "data/net/Connections.h"
#include "data/world/Factions.h"
#include "data/world/Moderation.h"
#include "data/world/Users.h"
#include "gameplay/combat/CombatUtility.h"
#include "gameplay/common/NotificationsUtil.h"
#include "gameplay/social/MarkersUtil.h"
#include "gameplay/social/Mutes.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Markers {

using Factions::FactionRef;
using MarkersUtil::IsInCooldown;
using Networking::NetworkClientRef;
using Transforms::Position;

// CurrentMarker holds only an id, so it must be removed once that id finds no entity.
struct CurrentMarkerRemover : DrovSystem {
    static constexpr auto Whom = AllOf<CurrentMarker>();
    void Update(GameEntity& p_player) {
        if (!Game().Find<Indices::Id>(p_player.Get<CurrentMarker>().MarkerId)) p_player.Remove<CurrentMarker>();
    }
};

// A marker lives only as long as some player refers to it. If two players hold marker 7 and a new
// ping gives both marker 9, nobody refers to 7 any more and it is destroyed. The same happens to a
// marker that reached nobody.
struct UnreferencedMarkerDestroyer : DrovSystem {
    static constexpr auto Whom = AllOf<Marker>();
    void Update(GameEntity& p_marker) {
        if (Game().Find<Indices::CurrentMarker>(p_marker.Get<Id>().Value).empty()) p_marker.Set<Destroyed>(true);
    }
};

struct CreateMarkerHandler : CommandHandler<CreateMarker, {.NeedCommandTarget = true}> {
    void Handle(const CreateMarker&, const Command& p_command) override {
        GameEntity& player = p_command.Target();
        const auto* user = player.TryGet<Users::UserRef>();
        const auto* record =
            user && player.Has<FactionRef>() ? DB::UserDBUtil::Find(DB(), View(user->UserID)) : nullptr;
        // The record is checked first, so a ping without user, faction or record does not count
        // towards the cooldown.
        if (!record || !TryUpdateMarkersCreator(player)) return;
        const auto [eyes, look] = Combat::CombatUtility::GetEyesWorldTransform(Role(), player);
        const auto hit =
            DrovPhysics(Role()).Raycast(eyes, look * FORWARD, Settings().RaycastRange, {Settings().RaycastMask});
        if (!hit) return;

        GameEntity& marker = AddEntityTemplateInstance(Game().CreateEntity(), Settings().MarkerTemplate);
        marker.Add<Position>({hit->Point});
        marker.Add<Marker>({player.Get<Id>().Value});
        marker.Add<Times::Lifetime>({Settings().MarkerLifetime});

        // The user id goes along with the name, because SpeakerIn finds the pinging user by this
        // variable and names are not unique.
        const NotificationsUtil::Notice notice{
            Settings().NotificationTerm,
            Config().Unique<UI::Notifications::NotificationConfigComponent>().ServerDefaultColor,
            {"PLAYER_NAME", record->DisplayName, Audio::Voice::SPEAKER_VARIABLE, user->UserID}};
        // The pinging player is not left out of this loop. Players without a client get neither
        // marker nor notice.
        for (GameEntity& one : Game().GetGroup(AllOf<Players::Player, Position, FactionRef, NetworkClientRef>())) {
            // The distance is measured from the eyes of the pinging player, not from the marker: a
            // friend beside the hit point but far from the player gets nothing.
            if (!Combat::CombatUtility::AreOfOneFaction(one, player) ||
                Distance(WorldTransformComputer::GetWorldPosition(&one), eyes) > Settings().AlertDistance)
                continue;
            // Replace leaves each player with one current marker; the older one loses this holder
            // and may then be destroyed.
            one.Replace<CurrentMarker>({marker.Get<Id>().Value});
            // A ping of a force-muted player still shows its marker, but sends no notice.
            if (!player.Is<Moderation::ForceMuted>())
                NotificationsUtil::CreateServerNotification(Role(), notice, one.Get<NetworkClientRef>().Id);
        }
    }

private:
    const MarkersConfigComponent& Settings() const { return Config().Unique<MarkersConfigComponent>(); }

    /// Counts the ping, even if it will hit nothing. False while the player must wait.
    bool TryUpdateMarkersCreator(GameEntity& p_player) const {
        const uint32_t now = TimeHelpers::Now(Role());
        std::vector<uint32_t> ticks = p_player.GetOrDefault<MarkersCreator>().LastCreationTicks;
        // A refused ping is not recorded, so trying again does not prolong the wait. With a
        // threshold of 3, a threshold delay of 60 ticks and a cooldown of 200, pings at 100, 120
        // and 150 are a burst, as 50 <= 60. Tick 300 is still refused, 301 is not.
        if (IsInCooldown(Settings(), now, ticks)) return false;
        // IsInCooldown needs the newest tick first, and reads the start of the burst at index
        // threshold - 1.
        ticks.insert(ticks.begin(), now);
        // With a threshold of 3, a ping at 90 turns 50, 40, 30 into 90, 50, 40, 30, and then 30 is
        // dropped.
        if (std::ssize(ticks) > Settings().CooldownThreshold) ticks.pop_back();
        p_player.Replace<MarkersCreator>({std::move(ticks)});
        return true;
    }
};

/// Removing the component tells the player's button that the wait is over.
struct MarkersCreatorRemover : DrovSystem {
    static constexpr auto Whom = AllOf<MarkersCreator>();
    // Update reads the settings without a check, so it must not run before they exist.
    bool IsReady() { return Config().HasUnique<MarkersConfigComponent>(); }

    void Update(GameEntity& p_player) {
        const auto& settings = Config().Unique<MarkersConfigComponent>();
        const auto& ticks = p_player.Get<MarkersCreator>().LastCreationTicks;
        // A shorter list stays, since its pings still count towards a burst. A full list that is
        // no burst goes at once, and the count starts anew: with a threshold delay of 60 ticks,
        // this happens after pings at 0, 100 and 200.
        if (std::ssize(ticks) == settings.CooldownThreshold && !IsInCooldown(settings, TimeHelpers::Now(Role()), ticks))
            p_player.Remove<MarkersCreator>();
    }
};

}

SCHEDULED(Markers::CurrentMarkerRemover)
SCHEDULED(Markers::UnreferencedMarkerDestroyer)
SCHEDULED(Markers::CreateMarkerHandler)
SCHEDULED(Markers::MarkersCreatorRemover)
