// Plays like a person who does so for the first time: follows the middle road to the enemy's core, shoots at each enemy
// that it meets, late and not well, never hides, and takes the first card. It only presses what a player would press.
#pragma once
#include "data/ai/Arena.h"
#include "data/body/Physics.h"
#include "data/body/PlayerController.h"
#include "data/combat/AttackGate.h"
#include "data/combat/Health.h"
#include "data/meta/CardInputs.h"
#include "data/meta/Leveling.h"
#include "data/world/Factions.h"
#include "data/world/Spawning.h"
#include "gameplay/ai/bots/PlayerBotUtility.h"
#include "gameplay/combat/CombatUtility.h"
#include "net/inputs/InputService.h"
#include "tests/gameplay/body/TestPlayers.h"

namespace Drovix {

// Drives the client's own player by inputs alone, one decision a tick. Play() keeps the clock,
// m_tick, in which the delays are counted, and looks around every third tick; what it finds stays
// in m_target, m_firesAt and m_miss for the ticks between. Act() then aims, shoots and walks, and
// a subclass can override it to behave otherwise. The random draws depend on the seed, so the same
// seed in the same match gives the same reactions and misses.
class Newcomer {
public:
    Newcomer(Contexts& p_client, uint32_t p_seed) : m_client(p_client), m_random(p_seed) {}
    virtual ~Newcomer() = default;

    /// Call it once a tick.
    void Play() {
        using namespace Combat::Damages;
        const GameEntity* player = LocalPlayerOf(Game());
        // The clock stands still until the player has a rotation and a faction, which aiming and
        // telling friend from foe need.
        if (!player || !player->Has<Transforms::Rotation>() || !player->Has<Factions::FactionRef>()) return;
        ++m_tick;
        // Comes before the check for a knockout, so a card is also taken while the player is down.
        if (UsesMenus && player->Has<Leveling::LevelUp>() && EachSeconds(2))
            Press<Cards::Inputs::SelectCard>({player->Get<Leveling::LevelUp>().CardsDrawn.front().InstanceId});
        if (player->Has<KnockedOut>()) {
            if (UsesMenus && EachSeconds(1)) Press<Episodes::Spawning::Inputs::Respawn>({});
            return;
        }
        if (EachSeconds(0.1f)) LookAround(*player);
        // Looked up by its id each tick, since the target may have gone or fallen since the last
        // look.
        const GameEntity* target = Game().Find<Indices::Id>(m_target);
        if (!Combat::CombatUtility::CanBeDamaged(target)) target = nullptr;
        Act(*player, target);
    }

    bool UsesMenus = true;  ///< false when somebody else presses the buttons for cards and for the way back

protected:
    /// p_target is null while no enemy is in sight.
    virtual void Act(const GameEntity& p_player, const GameEntity* p_target) {
        // Walk() doesn't turn the player while there is a target, so the two never swipe against
        // each other in one tick.
        if (p_target) Shoot(p_player, *p_target);
        Walk(p_player, p_target);
    }

    static constexpr float SIGHT = 30, WORST_AIM = 4;  // metres, degrees

    Contexts& Client() { return m_client; }
    GameContext& Game() { return m_client.game; }
    // With 30 ticks a second, 0.1 means every 3rd tick and 2 every 60th. Anything below a
    // thirtieth of a second would become a modulo by 0.
    bool EachSeconds(float p_seconds) const { return m_tick % static_cast<int>(30 * p_seconds) == 0; }
    float Between(float p_from, float p_to) { return std::uniform_real_distribution(p_from, p_to)(m_random); }
    template <class T>
    void Press(T p_input) {
        CreateInput(m_client, std::move(p_input));
    }

    // Each enemy found shortens the distance that the next has to beat, so the nearest visible one
    // remains, or 0 for nobody.
    void LookAround(const GameEntity& p_player) {
        const auto& layers = m_client.config.Unique<Physics::LayersConfigComponent>();
        uint32_t nearest = 0;
        float distance = SIGHT;
        for (const GameEntity& one :
             Game().GetGroup(AllOf<Combat::Damages::CurrentHealth, Factions::FactionRef, Transforms::Position>())) {
            const float away = Distance(PlaceOf(p_player), PlaceOf(one));
            if (away >= distance || !Combat::CombatUtility::CanBeDamaged(&one) ||
                Combat::CombatUtility::AreOfOneFaction(p_player, one) ||
                !AI::PlayerBotUtility::IsTargetVisible(m_client, p_player, one, layers.ObstacleLayers))
                continue;
            nearest = IdOf(one);
            distance = away;
        }
        // A new target at tick 100 gives 107 to 110, and shots have to wait until after that. The
        // same target doesn't start the delay again.
        if (nearest != m_target) m_firesAt = m_tick + 30 * Between(0.25f, 0.35f);  // as fast as people react
        m_target = nearest;
        if (EachSeconds(0.5f)) m_miss = {Between(-WORST_AIM, WORST_AIM), Between(-WORST_AIM, WORST_AIM) / 2};
    }

    void Shoot(const GameEntity& p_player, const GameEntity& p_target) {
        const auto [eyes, gaze] = Combat::CombatUtility::GetEyesWorldTransform(m_client, p_player);
        const Vector3 way = Combat::CombatUtility::GetBodyWorldPosition(m_client, p_target) - eyes;
        const bool isAimed = Turn(gaze, way, m_miss);
        if (isAimed && m_tick > m_firesAt && m_tick % 6 == 0) Press<Combat::Weapon::Input::Attack>({});
    }

    /// Turns towards that direction. True when the player looks there.
    bool Turn(Quaternion p_gaze, Vector3 p_way, Vector2 p_miss) {
        constexpr float FASTEST = 9, SPEED = 180;  // degrees, in a tick and in a swipe of length 1
        const Vector3 now = p_gaze.EulerAngles(), wanted = Quaternion::LookRotation(p_way).EulerAngles();
        // Takes the short way round: from 350 to 10 degrees the difference is -340, which becomes
        // 20. The swipe then covers 0.3 of it, 6 degrees.
        const float yaw = std::remainder(wanted.Y + p_miss.X - now.Y, 360.f);
        const float pitch = std::remainder(wanted.X + p_miss.Y - now.X, 360.f);
        // Some swipes are still on their way.
        const auto swipe = [&](float p_angle) { return Clamp(0.3f * p_angle, -FASTEST, FASTEST) / SPEED; };
        if (std::abs(yaw) + std::abs(pitch) > 0.3f) Press<Controls::Swipe>({{swipe(yaw), -swipe(pitch)}, true});
        // Measured before this swipe takes effect, and against the point with the miss added, not
        // against the target itself.
        return std::abs(yaw) + std::abs(pitch) < 8;
    }

    void Walk(const GameEntity& p_player, const GameEntity* p_target, bool p_goesHome = false) {
        constexpr float CLOSE = 12;
        if (EachSeconds(1)) {
            m_isStuck = Distance(PlaceOf(p_player), m_anchor) < 0.7f;
            m_anchor = PlaceOf(p_player);
            // Gives -1, 0 or 1 with about equal chances: to one side, straight on, or to the other
            // side for the next second.
            m_side = std::round(Between(-1.5f, 1.5f));
        }
        if (p_target) {
            const bool isFar = Distance(PlaceOf(p_player), PlaceOf(*p_target)) > CLOSE;
            return Press<Controls::JoystickPosition>({{m_side * 0.6f, isFar ? 0.7f : 0}});
        }
        for (const GameEntity& core : Game().GetGroup(AllOf<Arena::Core, Factions::FactionRef>())) {
            // Skips the player's own core on the way to the enemy's, and the enemy's on the way
            // home.
            if (Combat::CombatUtility::AreOfOneFaction(core, p_player) != p_goesHome) continue;
            const Vector3 way = PlaceOf(core) - PlaceOf(p_player);
            Turn(Combat::CombatUtility::GetEyesWorldRotation(m_client, p_player), {way.X, 0, way.Z}, {});
        }
        // A side of 0 also dodges to the right, so a stuck player never just keeps pushing ahead.
        Press<Controls::JoystickPosition>({m_isStuck ? Vector2{m_side < 0 ? -1.f : 1.f, 0.1f} : Vector2{0, 1}});
        if (m_isStuck && EachSeconds(0.5f)) Press<Controls::Jump>({});
    }

private:
    Contexts& m_client;
    std::minstd_rand m_random;
    int m_tick = 0, m_firesAt = 0;
    uint32_t m_target = 0;
    Vector2 m_miss;  // degrees
    Vector3 m_anchor;
    bool m_isStuck = false;
    float m_side = 1;
};

}
