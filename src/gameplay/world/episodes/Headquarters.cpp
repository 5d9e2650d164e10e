// Players who are not in a match are in the headquarters.
#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/components/TransformComponents.h"
#include "core/math/Random.h"
#include "core/systems/Scheduled.h"
#include "core/views/DrovPhysics.h"
#include "core/views/WorldTransformComputer.h"
#include "data/body/Physics.h"
#include "data/body/Players.h"
#include "data/body/TransformCommands.h"
#include "data/cinematics/Cinematics.h"
#include "data/realm/GameDesign.h"
#include "data/realm/Realms.h"
#include "data/world/Episodes.h"
#include "data/world/Moderation.h"
#include "gameplay/realm/RealmUtil.h"
#include "gameplay/realm/Zones.h"
#include "gameplay/world/episodes/FreePlace.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Episodes {

using Networking::Snapshots::Authority;
using Players::Player;
using Players::PlayerName;

struct PlayerIsPartOfOneExplorationAdder : DrovSystem {
    static constexpr auto Whom = AllOf<Player, InExploration, Authority>().NoneOf<PartOfOneExploration>();
    void Update(GameEntity& p_player) { p_player.Set<PartOfOneExploration>(true); }
};

struct InHQTagger : Zones::EntityInZoneTagger<HQ, InHQ, Player> {};

struct PlayerTeleportToHQ : DrovSystem {
    static constexpr auto Whom =
        AllOf<Player, Authority, PlayerName>()
            .NoneOf<Moderation::Banned, InHQ, InExploration, Cinematics::CinematicRef, Players::InFTUe>();

    void UpdateAll(GameEntities p_players) {
        if (!IsFloorThere()) return;
        Game().GetGroup(AllOf<HQSpawnPoint>()).CopyTo(m_points);
        if (m_points.empty()) return JDebug::LogError("No HQ spawn point found");
        for (const GameEntity* player : p_players) {
            // A player who was sent in the last tick is there, but gets the flag only in the next one.
            if (IsEmpty(player->Get<PlayerName>().Value) || Zones::ZonesUtil::StandsIn<HQ>(Game(), *player)) continue;
            const auto draw = [this](int p_taken) { return DrawPlace(p_taken); };
            CreateCommand<Transforms::Teleport>(Role(), DrawFreePlace(Role(), *player, draw), player->Get<Id>().Value);
        }
    }

private:
    /// There is room for some twenty players around the points. The others arrive further away.
    Transforms::Teleport DrawPlace(int p_taken) {
        constexpr float SCATTER = 2, WIDER = 0.28f, WIDTH = 0.5f, CHEST = 1.2f, DROP = 4;  // metres
        const auto [point, facing] = WorldTransformComputer::GetWorldTransform(ListExtension::Random(m_points));
        const float scatter = SCATTER + WIDER * static_cast<float>(p_taken);
        const Vector3 way{Random::Float(-scatter, scatter), 0, Random::Float(-scatter, scatter)};
        const auto* layers = Config().TryUnique<Physics::LayersConfigComponent>();
        if (!layers) return {point + way, facing};

        const auto wall =
            DrovPhysics(Role()).SphereCast(point + UP * CHEST, WIDTH, way, way.Length(), {layers->ObstacleLayers});
        const Vector3 above = point + UP * CHEST + way.Normalized() * (wall ? wall->Distance : way.Length());
        // A low thing may stand there, such as a platform. Then the player stands on it, and not inside.
        const auto ground = DrovPhysics(Role()).Raycast(above, -UP, DROP, {layers->ObstacleLayers});
        return {ground ? ground->Point : point, facing};
    }

    /// False while the tiles of the village are loading. The first players connect before that is done.
    bool IsFloorThere() const {
        using namespace Realms;
        const GameEntity* realm = Game().UniqueEntity<CurrentRealm>();
        if (!realm || !realm->Is<Realms::GD::GameDesignDataLoaded>()) return false;
        if (CLIOptions::UseRealmEditorScene()) return RealmUtil::IsCurrentTileLoaded(Game());
        size_t loaded = 0;
        for (const GameEntity& tile : Game().GetGroup(AllOf<HQTile>())) loaded += RealmUtil::IsTileLoaded(tile, Game());
        return loaded >= realm->Get<Realm>().TilesOutOfGridForHQ.size();
    }

    std::vector<GameEntity*> m_points;
};

}

SCHEDULED(Episodes::PlayerIsPartOfOneExplorationAdder)
SCHEDULED(Episodes::InHQTagger)
SCHEDULED(Episodes::PlayerTeleportToHQ)
