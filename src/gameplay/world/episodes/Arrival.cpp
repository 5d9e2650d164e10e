// A player who enters a match first watches its opening, and is then sent to the spawn point of the team.
#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/life/Destruction.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/Scheduled.h"
#include "core/views/WorldTransformComputer.h"
#include "data/body/Players.h"
#include "data/cinematics/Cinematics.h"
#include "data/realm/Realms.h"
#include "data/world/Episodes.h"
#include "data/world/Moderation.h"
#include "data/world/Spawning.h"
#include "gameplay/common/EpisodeUtil.h"
#include "gameplay/realm/RealmUtil.h"
#include "gameplay/realm/Zones.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Episodes {

using Cinematics::CinematicRef;
using Cinematics::StartSessionCinematicPlayed;
using Networking::Snapshots::Authority;
using Players::Player;
using Spawning::TeleportingToSpawn;

struct PlayerTeleportToWorld : DrovSystem {
    static constexpr uint32_t DELAY_TICKS = 10;
    static constexpr auto Whom = AllOf<Player, InExploration, Authority, StartSessionCinematicPlayed>()
                                     .NoneOf<Moderation::Banned, TeleportingToSpawn, CinematicRef, Players::InFTUe>();

    void Update(GameEntity& p_player) {
        if ((p_player.Is<InHQ>() || !p_player.Is<Realms::InRealm>()) && !StandsInValley(p_player))
            p_player.Add<TeleportingToSpawn>({TimeHelpers::Now(Role()) + DELAY_TICKS, false});
    }

private:
    /// True also for a player who was sent in the last tick. Such a player still has the flags of the former place.
    bool StandsInValley(const GameEntity& p_player) const {
        const Realms::Realm* realm = Realms::RealmUtil::Current(Game());
        return realm && realm->YRange.IsInRange(WorldTransformComputer::GetWorldPosition(&p_player).Y) &&
               !Zones::ZonesUtil::StandsIn<HQ>(Game(), p_player);
    }
};

struct StartSessionCinematicRequester : DrovSystem {
    static constexpr auto Whom =
        AllOf<Player, InExploration, Authority>().NoneOf<CinematicRef, StartSessionCinematicPlayed>();

    // Waits for a match here, because the player may still be marked as in one that has ended with its server.
    bool IsReady() {
        return EpisodeUtil::PhaseOf(Game()) != EPhase::None &&
               Config().HasUnique<Cinematics::CinematicConfigComponent>();
    }
    void UpdateAll(GameEntities p_players) {
        const Text key = Config().Unique<Cinematics::CinematicConfigComponent>().SessionStartCinematic.RuntimeKey();
        if (IsEmpty(key)) JDebug::LogWarning("Cinematic StartSession is null in Cinematic Config. Cinematic skipped.");
        for (GameEntity* player : p_players) {
            if (!IsEmpty(key))
                CreateCommand<Cinematics::Inputs::StartCinematicRequest>(Role(), {key}, player->Get<Id>().Value);
            player->Set<StartSessionCinematicPlayed>(true);
        }
    }
};

struct StartSessionCinematicPlayedCleaner : AComponentRemover<GameEntity, StartSessionCinematicPlayed> {
    static constexpr auto Whom = AllOf<Player, StartSessionCinematicPlayed, Authority>().NoneOf<InExploration>();
    bool IsReady() { return Game().HasUnique<Episode>(); }
};

}

SCHEDULED(Episodes::PlayerTeleportToWorld)
SCHEDULED(Episodes::StartSessionCinematicRequester)
SCHEDULED(Episodes::StartSessionCinematicPlayedCleaner)
