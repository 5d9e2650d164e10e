// Looks for holes in the world. Simulated players walk, jump, crouch and stand up all over the valley and the hub; they
// are pushed by robots, thrown, teleported, knocked out and revived. Prints each place where somebody got through solid
// ground or a wall, or couldn't get away. The same seed shows it again, in the same tick.
#include <cstdio>
#include <random>
#include <set>

#include "core/assets/AssetLoad.h"
#include "core/assets/AssetsExtensions.h"
#include "core/base/Format.h"
#include "core/components/NetworkComponents.h"
#include "core/math/Numbers.h"
#include "core/views/DrovPhysics.h"
#include "data/ai/Pathfinding.h"
#include "data/avatars/Animation.h"
#include "data/body/Controls.h"
#include "data/body/Physics.h"
#include "data/combat/Health.h"
#include "data/net/Commands.h"
#include "ecs/ContextListener.h"
#include "engine/Clock.h"
#include "engine/physics/Collider.h"
#include "gameplay/ai/pathfinding/PathfindingUtil.h"
#include "gameplay/realm/RealmUtil.h"
#include "tests/TestEpisode.h"

namespace Drovix {
namespace {

using namespace AI::Pathfinding::PathfindingUtil;
using namespace Avatars::Animation;
using namespace Combat::Damages;
using Controls::PlayerControllerVelocity;

constexpr const char* USAGE =
    "roam SECONDS [SEED]\n"
    "Runs that seed (1) and then the next ones, until the time is over. So roam 1 7 runs seed 7 alone.\n";

LayerMask SolidLayers(Contexts& p_server) {
    return p_server.config.Unique<Physics::LayersConfigComponent>().ObstacleLayers;
}

/// Gives the same numbers in each run, whatever else happens in the process.
class Dice {
public:
    explicit Dice(uint64_t p_seed) : m_random(p_seed) {}
    /// From p_min up to p_max - 1.
    int Integer(int p_min, int64_t p_max) { return p_min + static_cast<int>(m_random() % (p_max - p_min)); }
    float Float(float p_min, float p_max) { return Lerp(p_min, p_max, static_cast<float>(m_random() % 65536) / 65536); }
    Vector2 Direction() {
        const float angle = Float(0, 2 * PI);
        return {std::cos(angle), std::sin(angle)};
    }

private:
    std::mt19937_64 m_random;
};

/// The surfaces above and below a point: the ground and all that stands on it.
class Column {
public:
    Column(Contexts& p_server, Vector2 p_place)
        : m_world(DrovPhysics(p_server)), m_solid(SolidLayers(p_server)), m_place(p_place) {
        float from = TOP;
        while (const auto hit = Cast(from, -UP)) {
            m_floors.push_back(hit->Point.Y);
            from = hit->Point.Y - 0.01f;
        }
    }

    /// The heights of all surfaces, from the highest to the lowest.
    const std::vector<float>& Floors() const { return m_floors; }
    /// How much room there is above a height: none inside of something or below the ground, where the next surface
    /// above is the top of a thing.
    float RoomAbove(float p_height) const {
        const auto ceiling = Cast(p_height, UP);
        const float room = ceiling ? ceiling->Point.Y - p_height : TOP;
        for (const float floor : m_floors)
            if (floor > p_height && floor < p_height + room - 0.02f) return 0;
        return room;
    }

private:
    static constexpr float TOP = 100;

    std::optional<Engine::Hit> Cast(float p_from, Vector3 p_direction) const {
        return m_world.Raycast({m_place.X, p_from, m_place.Y}, p_direction, 2 * TOP, {m_solid});
    }

    Engine::PhysicsWorld& m_world;
    const LayerMask m_solid;
    Vector2 m_place;
    std::vector<float> m_floors;
};

/// Notes the players whom a teleport takes elsewhere, since that is no way through a wall. The game itself teleports
/// players who are stuck.
class TeleportListener final : AChangeListener {
public:
    explicit TeleportListener(Contexts& p_server) { Listen(p_server.commands); }
    std::set<uint32_t> Taken;

private:
    void ComponentChanged(Entity& p_entity, ComponentNumber p_number) override {
        const auto& command = static_cast<CommandsEntity&>(p_entity);
        if (p_number == NUMBER<In::Commands, Commands::CommandTarget> && command.Has<Commands::CommandTarget>() &&
            command.Has<Transforms::Teleport>())
            Taken.insert(command.Get<Commands::CommandTarget>().TargetID);
    }
};

class Roaming {
public:
    explicit Roaming(unsigned long long p_seed) : m_seed(p_seed), m_dice(p_seed) {
        m_match.RunTicks(1);
        while (!IsReady()) Step();
    }

    /// Returns how many places it has found.
    int Run() {
        for (m_tick = 0; m_tick < TICKS; ++m_tick) {
            Complete(
                m_players, PLAYERS, [this]() -> auto& { return CreatePlayer(); });
            Complete(
                m_robots, ROBOTS, [this]() -> auto& { return CreateRobot(); });
            for (auto& [id, roamer] : m_players) Act(*m_game.Find<Indices::Id>(id), roamer);
            if (m_tick % TICKS_PER_SECOND == 0) SendRobots();
            Step();
            for (auto& [id, roamer] : m_players)
                if (const GameEntity* player = m_game.Find<Indices::Id>(id)) Check(*player, roamer);
        }
        // The server complains when it had to help somebody who fell out of the world.
        const std::string errors = m_match.Errors();
        if (!errors.empty()) std::printf("Seed %llu: %s\n", m_seed, errors.c_str());
        return m_found + !errors.empty();
    }

private:
    static constexpr int TICKS = 3000, TICKS_PER_SECOND = 30;
    static constexpr size_t PLAYERS = 24, ROBOTS = 24;
    static constexpr Vector3 PARKED{0, -10000, 0};
    static constexpr float HEART = 0.4f;  // the capsule's lowest part has its centre there, in every pose
    static constexpr Vector2 BRIDGES[] = {{160, 160}, {240, 80}, {80, 240}};  // only a player who crouches fits below

    struct Roamer {
        Vector2 Stick;
        std::string Did;  ///< the last things, newest first
        Vector3 Heart;    ///< where it was in the tick before
        Vector3 Anchor;
        int TicksHere = 0;
        int Taken = 0;  ///< so many ticks ago it was taken elsewhere
    };

    bool IsReady() {
        using namespace Realms;
        for (const GameEntity& tile : m_game.GetGroup(AllOf<Views::ShouldLoadView>().AnyOf<Tile, HQTile>()))
            if (!RealmUtil::IsTileLoaded(tile, m_game)) return false;
        return Networking::IsReadyForPlayers(m_server) && ActiveMesh(m_server);
    }

    void Step() {
        m_match.RunTicks(1);
        // Threads read the content, and the same seed must give the same run.
        Assets::FinishLoads();
    }

    void Complete(auto& p_some, size_t p_count, auto&& p_create) {
        std::erase_if(p_some, [this](const auto& p_one) { return !m_game.Find<Indices::Id>(p_one.first); });
        while (p_some.size() < p_count) p_some[IdOf(p_create())];
    }

    GameEntity& Create(const AssetReference& p_template) {
        GameEntity& entity = AddEntityTemplateInstance(m_game.CreateEntity(), p_template);
        entity.Add<Transforms::Position>({PARKED});
        entity.Add<Transforms::Rotation>({});
        return entity;
    }
    /// The server takes it for a player whose connection is lost, and removes it after two minutes: then the next
    /// comes.
    GameEntity& CreatePlayer() {
        GameEntity& player = Create(m_server.config.Unique<Players::PlayersConfigComponent>().PlayerTemplate);
        player.Set<Players::Player>(true);
        player.Set<Networking::Snapshots::Authority>(true);
        return player;
    }
    GameEntity& CreateRobot() { return Create(AssetReference{"MeleeRobot1"}); }

    Vector3 AnyPlace() {
        constexpr float LOWEST_ROOM = 1.32f;  // for somebody who crouches
        for (;;) {
            const int area = m_dice.Integer(0, 8);
            const bool isInHub = area < 2, isBelowBridge = area == 2;
            const Vector2 place = isInHub         ? Vector2{m_dice.Float(-636, -564), m_dice.Float(-636, -564)}
                                  : isBelowBridge ? BRIDGES[m_dice.Integer(0, 3)] + m_dice.Direction() * 3
                                                  : Vector2{m_dice.Float(40, 280), m_dice.Float(40, 280)};
            const Column column(m_server, place);
            if (column.Floors().empty()) continue;
            const Vector3 feet{place.X, column.Floors()[m_dice.Integer(0, std::ssize(column.Floors()))] + 0.05f,
                               place.Y};
            const bool isFree = column.RoomAbove(feet.Y) > LOWEST_ROOM && !IsTooNarrow(feet);
            if (isFree && (isBelowBridge || IsReachable(feet, isInHub))) return feet;
        }
    }

    /// True where somebody who crouches would reach into something, such as a rock that hangs over.
    bool IsTooNarrow(Vector3 p_feet) const {
        constexpr Vector3 HALF_BODY{0.25f, 0.4f, 0.25f};
        return DrovPhysics(m_server).OverlapsBox(p_feet + UP * 0.75f, HALF_BODY, Quaternion::IDENTITY,
                                                 {SolidLayers(m_server)});
    }

    /// Nobody is sent to a place that no way leads to, such as the other side of a thin wall.
    bool IsReachable(Vector3 p_place, bool p_isInHub) const {
        const Vector3 start = p_isInHub ? Vector3{-600, 0, -612} : Vector3{160, 16, 140};
        const auto nearest = ActiveMesh(m_server)->Nearest(p_place);
        if (!nearest || Distance(*nearest, p_place) >= 0.7f || !IsPositionReachable(m_server, start, p_place))
            return false;
        const Vector3 way = p_place - *nearest;
        return !DrovPhysics(m_server).Raycast(*nearest + UP * HEART, way, way.Length(), {SolidLayers(m_server)});
    }

    void Act(GameEntity& p_player, Roamer& p_roamer) {
        const uint32_t id = IdOf(p_player);
        if (!p_player.Has<Controls::PlayerController>()) return;  // its template is still loading
        if (p_player.Get<Transforms::Position>().Value.Y < -5000) return Take(p_player, p_roamer, "arrives");
        const auto does = [&](int p_seconds) { return m_dice.Integer(0, p_seconds * TICKS_PER_SECOND) == 0; };

        if (does(2)) p_roamer.Stick = m_dice.Direction();
        // Somebody who gets no further tries every direction, later with a jump.
        const int attempt = p_roamer.TicksHere / 10;
        if (attempt > 0) p_roamer.Stick = {std::cos(attempt * 0.6f), std::sin(attempt * 0.6f)};
        CreateCommand<Controls::JoystickPosition>(m_server, {p_roamer.Stick}, id);
        if (does(3) || attempt > 12) CreateCommand<Controls::Jump>(m_server, {}, id);
        if (does(2)) {
            const EPose pose = m_dice.Integer(0, 2) == 0 ? EPose::Stand : EPose::Crouch;
            CreateCommand<ChangeAvatarPose>(m_server, {pose}, id);
            Note(p_roamer, pose == EPose::Stand ? "stands up" : "crouches");
        }
        if (does(15)) {
            p_player.Replace<PlayerControllerVelocity>(
                {{m_dice.Float(-12, 12), m_dice.Float(-4, 12), m_dice.Float(-12, 12)}});
            p_player.Set<Controls::PlayerControllerGrounded>(false);
            Note(p_roamer, "is thrown");
        }
        if (does(30)) Take(p_player, p_roamer, "is teleported");
        if (p_player.Has<KnockedOut>() ? does(4) : does(20)) {
            const bool isDown = p_player.Has<KnockedOut>();
            p_player.Replace<CurrentHealth>({isDown ? p_player.Get<Health>().Value : 0});
            Note(p_roamer, isDown ? "is revived" : "is knocked out");
            if (isDown && m_dice.Integer(0, 2) == 0) Take(p_player, p_roamer, "respawns");
        }
    }

    void Take(const GameEntity& p_player, Roamer& p_roamer, const char* p_how) {
        CreateCommand<Transforms::Teleport>(m_server, {AnyPlace()}, IdOf(p_player));
        Note(p_roamer, p_how);
    }

    void Note(Roamer& p_roamer, const char* p_what) const {
        p_roamer.Did = Format("%s (%d), ", p_what, m_tick) + p_roamer.Did.substr(0, 120);
    }

    /// Each robot appears beside a player and walks into it for a while, also where the player gets no further.
    void SendRobots() {
        constexpr int SECONDS = 4;
        for (auto& [id, target] : m_robots) {
            GameEntity& robot = *m_game.Find<Indices::Id>(id);
            robot.TryRemove<AI::BehaviourTree>();
            if (!robot.Has<AI::Pathfinding::AgentDestination>()) continue;
            if (!m_players.contains(target) || static_cast<int>(m_tick / TICKS_PER_SECOND + id) % SECONDS == 0) {
                const auto next = std::next(m_players.begin(), m_dice.Integer(0, std::ssize(m_players)));
                target = next->first;
                const Vector2 aside = m_dice.Direction() * 2;
                const Vector3 place = PlaceOf(*m_game.Find<Indices::Id>(next->first)) + Vector3{aside.X, 0, aside.Y};
                robot.Replace<Transforms::Position>({NearestWalkable(m_server, place)});
            }
            robot.Replace<AI::Pathfinding::AgentDestination>({PlaceOf(*m_game.Find<Indices::Id>(target))});
        }
    }

    void Check(const GameEntity& p_player, Roamer& p_roamer) {
        const Vector3 place = PlaceOf(p_player), heart = place + UP * HEART;
        const Vector3 before = std::exchange(p_roamer.Heart, heart);
        if (m_teleports.Taken.erase(IdOf(p_player))) p_roamer.Taken = 0;
        // A place that is a bit too narrow may need one more tick, in which the player is moved aside.
        if (++p_roamer.Taken < 4 || place.Y < -5000) {
            p_roamer.TicksHere = 0;
            return;
        }
        if (const auto hit =
                DrovPhysics(m_server).Raycast(before, heart - before, Distance(before, heart), {SolidLayers(m_server)}))
            return Report(p_player, p_roamer, hit->Normal.Y > 0.5f ? "fell through the ground" : "got through a wall");
        if (m_tick % 10 == 0 && Column(m_server, {place.X, place.Z}).RoomAbove(heart.Y) == 0)
            return Report(p_player, p_roamer, "is inside of something");
        if (!HasRoom(p_player)) return Report(p_player, p_roamer, "is too high for the place");

        const Vector3 way = place - p_roamer.Anchor;  // to jump up and down leads nowhere
        const bool isFree = Vector2{way.X, way.Z}.Length() > 0.5f || p_player.Is<Controls::Frozen>();
        p_roamer.TicksHere = isFree ? 0 : p_roamer.TicksHere + 1;
        if (isFree) p_roamer.Anchor = place;
        if (p_roamer.TicksHere >= 10 * TICKS_PER_SECOND) Report(p_player, p_roamer, "is stuck");
    }

    /// False when the player's capsule reaches into something from the heart up, as after it grew without room.
    bool HasRoom(const GameEntity& p_player) const {
        const auto* capsule = p_player.Get<Views::ViewPrefabInstance>().Instance->Find<Engine::CapsuleCollider>();
        const float top = capsule->Get().Height - 0.1f;  // the controller is lower than its collider, and round
        if (top < HEART) return true;                    // a player who lies on the ground
        const Vector3 halfSize{0.1f, (top - HEART) / 2, 0.1f};
        return !DrovPhysics(m_server).OverlapsBox(PlaceOf(p_player) + UP * (HEART + halfSize.Y), halfSize,
                                                  Quaternion::IDENTITY, {SolidLayers(m_server)});
    }

    void Report(const GameEntity& p_player, Roamer& p_roamer, const char* p_what) {
        const Vector3 place = PlaceOf(p_player);
        ++m_found;
        std::printf("Seed %llu, tick %d: player %u %s at (%.2f, %.2f, %.2f). Before, it %s\n", m_seed, m_tick,
                    IdOf(p_player), p_what, place.X, place.Y, place.Z, p_roamer.Did.c_str());
        Take(p_player, p_roamer, "was found");
    }

    const Replaced m_options{CLIOptions::Current, LocalWorld()};
    TestMatch m_match{{ETarget::Server}, TestMatch::ConfigsWithRealm()};
    Contexts& m_server = m_match.Server();
    GameContext& m_game = m_server.game;
    TeleportListener m_teleports{m_server};
    const unsigned long long m_seed;
    Dice m_dice;
    int m_tick = 0, m_found = 0;
    std::map<uint32_t, Roamer> m_players;
    std::map<uint32_t, uint32_t> m_robots;  // by id; the value is the player whom the robot follows
};

}
}

int main(int p_count, char** p_arguments) {
    using namespace Drovix;
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    const auto seconds = p_count > 1 ? ParseNumber<int>(p_arguments[1]) : std::nullopt;
    const auto first = p_count > 2 ? ParseNumber<unsigned long long>(p_arguments[2]) : 1;
    if (p_count > 3 || !seconds || !first) {
        std::fputs(USAGE, stderr);
        return 2;
    }
    const double end = Engine::SecondsSinceStart() + *seconds;
    unsigned long long seed = *first;
    int found = 0;
    do found += Roaming(seed++).Run();
    while (Engine::SecondsSinceStart() < end);
    std::printf("Seeds %llu to %llu: %d places\n", *first, seed - 1, found);
    return found == 0 ? 0 : 1;
}
