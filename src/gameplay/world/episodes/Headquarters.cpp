// Players who are not in a match are in the headquarters.
#include <algorithm>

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
#include "data/world/Teams.h"
#include "gameplay/realm/RealmUtil.h"
#include "gameplay/realm/Zones.h"
#include "gameplay/world/episodes/ArrivalRoom.h"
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
    static constexpr float SCATTER = 2;  ///< metres each way
    static constexpr auto Whom =
        AllOf<Player, Authority, PlayerName>()
            .NoneOf<Moderation::Banned, InHQ, InExploration, Cinematics::CinematicRef, Players::InFTUe>();

    void UpdateAll(GameEntities p_players) {
        if (!IsFloorThere()) return;
        Game().GetGroup(AllOf<HQSpawnPoint>()).CopyTo(m_points);
        if (m_points.empty()) return JDebug::LogError("No HQ spawn point found");

        m_there.clear();
        m_places.clear();
        for (const GameEntity& player :
             Game().GetGroup(AllOf<Player, InHQ, Transforms::Position, Transforms::Rotation>()))
            NoteWhereItIs(player);
        // Players who were sent in the last tick are there, but get their flag only in the next one.
        for (const GameEntity* player : p_players)
            if (StandsInVillage(*player)) NoteWhereItIs(*player);
        // After a restart of the server, a full village arrives at once. To find room for one player takes up to 1 ms.
        constexpr int MOST_AT_ONCE = 20;
        int arrivals = 0;
        for (const GameEntity* player : p_players) {
            if (IsEmpty(player->Get<PlayerName>().Value) || StandsInVillage(*player)) continue;
            if (++arrivals > MOST_AT_ONCE) break;
            for (size_t i = 0; i < m_there.size(); ++i) m_places[i].IsFriend = AreFriends(*player, *m_there[i]);
            const Transforms::Teleport arrival =
                FindRoom(m_places, true, [this](int p_failures) { return DrawPlace(p_failures); });
            Note(*player, arrival);
            CreateCommand<Transforms::Teleport>(Role(), arrival, player->Get<Id>().Value);
        }
    }

private:
    void Note(const GameEntity& p_player, const Transforms::Teleport& p_place) {
        m_there.push_back(&p_player);
        m_places.push_back({p_place});
    }
    void NoteWhereItIs(const GameEntity& p_player) {
        Note(p_player, {p_player.Get<Transforms::Position>().Value, p_player.Get<Transforms::Rotation>().Value});
    }
    bool StandsInVillage(const GameEntity& p_player) const {
        return p_player.Has<Transforms::Position>() && p_player.Has<Transforms::Rotation>() &&
               Zones::ZonesUtil::StandsIn<HQ>(Game(), p_player);
    }
    static bool AreFriends(const GameEntity& p_one, const GameEntity& p_other) {
        const Text& team = p_one.GetOrDefault<Teams::TeamNameRef>().TeamName;
        return !IsEmpty(team) && team == p_other.GetOrDefault<Teams::TeamNameRef>().TeamName;
    }

    /// There is room for some twenty players around the points. When it is taken, others arrive further away, where
    /// they could have walked to.
    Transforms::Teleport DrawPlace(int p_failures) {
        constexpr int PATIENCE = 8, WIDEST = 40;  // beyond that, players would arrive outside the village
        constexpr float WIDER = 0.7f, WIDTH = 0.5f, CHEST = 1.2f, DROP = 4;  // metres
        const auto [point, facing] = WorldTransformComputer::GetWorldTransform(ListExtension::Random(m_points));
        const float scatter =
            SCATTER + WIDER * static_cast<float>(std::clamp(p_failures - PATIENCE, 0, WIDEST - PATIENCE));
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
    std::vector<const GameEntity*> m_there;
    std::vector<Neighbour> m_places;  // the places of m_there, in the same order
};

}

SCHEDULED(Episodes::PlayerIsPartOfOneExplorationAdder)
SCHEDULED(Episodes::InHQTagger)
SCHEDULED(Episodes::PlayerTeleportToHQ)
