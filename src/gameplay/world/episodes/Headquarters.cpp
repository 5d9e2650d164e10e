// Players who are not in a match are in the headquarters.
#include <cmath>
#include <limits>

#include "core/base/JDebug.h"
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/components/TransformComponents.h"
#include "core/math/Random.h"
#include "core/systems/Scheduled.h"
#include "core/views/WorldTransformComputer.h"
#include "data/body/Players.h"
#include "data/body/TransformCommands.h"
#include "data/cinematics/Cinematics.h"
#include "data/realm/GameDesign.h"
#include "data/realm/Realms.h"
#include "data/world/Episodes.h"
#include "data/world/Moderation.h"
#include "gameplay/realm/RealmUtil.h"
#include "gameplay/realm/Zones.h"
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
    static constexpr float SCATTER = 2, ELBOW_ROOM = 1.2f;  ///< metres each way, and between two players
    static constexpr auto Whom =
        AllOf<Player, Authority, PlayerName>()
            .NoneOf<Moderation::Banned, InHQ, InExploration, Cinematics::CinematicRef, Players::InFTUe>();

    void UpdateAll(GameEntities p_players) {
        if (!IsFloorThere()) return;
        Game().GetGroup(AllOf<HQSpawnPoint>()).CopyTo(m_points);
        if (m_points.empty()) return JDebug::LogError("No HQ spawn point found");

        m_taken.clear();
        for (const GameEntity& player :
             Game().GetGroup(AllOf<Player, InHQ, Transforms::Position, Transforms::Rotation>()))
            m_taken.push_back({player.Get<Transforms::Position>().Value, player.Get<Transforms::Rotation>().Value});
        for (const GameEntity* player : p_players) {
            if (IsEmpty(player->Get<PlayerName>().Value)) continue;
            const Transforms::Teleport arrival = FindRoom();
            m_taken.push_back(arrival);
            CreateCommand<Transforms::Teleport>(Role(), arrival, player->Get<Id>().Value);
        }
    }

private:
    /// Friends come together. They must not stand inside each other and, if there is room, not in front of each other.
    Transforms::Teleport FindRoom() const {
        constexpr int TRIES = 24;
        Transforms::Teleport best;
        for (int i = 0, least = std::numeric_limits<int>::max(); i < TRIES && least > 0; ++i) {
            const auto [place, facing] = WorldTransformComputer::GetWorldTransform(ListExtension::Random(m_points));
            const Vector3 offset{Random::Float(-SCATTER, SCATTER), 0, Random::Float(-SCATTER, SCATTER)};
            const Transforms::Teleport arrival{place + offset, facing};
            int trouble = 0;
            for (const Transforms::Teleport& other : m_taken) trouble += Trouble(other, arrival);
            if (trouble >= least) continue;
            least = trouble;
            best = arrival;
        }
        return best;
    }
    static int Trouble(const Transforms::Teleport& p_one, const Transforms::Teleport& p_other) {
        constexpr int INSIDE = 1000;
        if (Distance(p_one.Destination, p_other.Destination) < ELBOW_ROOM) return INSIDE;
        return HasBeforeEyes(p_one, p_other.Destination) + HasBeforeEyes(p_other, p_one.Destination);
    }
    static bool HasBeforeEyes(const Transforms::Teleport& p_viewer, Vector3 p_place) {
        constexpr float FARTHEST = 7, SLOPE = 0.45f;
        const Vector3 away = p_place - p_viewer.Destination;
        const float ahead = Dot(away, p_viewer.Rotation * FORWARD), aside = Dot(away, p_viewer.Rotation * RIGHT);
        return ahead > 0 && ahead < FARTHEST && std::abs(aside) < ELBOW_ROOM / 2 + ahead * SLOPE;
    }

    /// The first players connect while the server still loads.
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
    std::vector<Transforms::Teleport> m_taken;
};

}

SCHEDULED(Episodes::PlayerIsPartOfOneExplorationAdder)
SCHEDULED(Episodes::InHQTagger)
SCHEDULED(Episodes::PlayerTeleportToHQ)
