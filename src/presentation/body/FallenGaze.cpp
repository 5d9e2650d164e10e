// A player who falls in front of a wall would see nothing else until the respawn. So the view turns to a free
// direction, unless the player turns it.
#include <algorithm>
#include <cmath>

#include "core/components/NetworkComponents.h"
#include "core/components/TransformComponents.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/Scheduled.h"
#include "core/views/DrovPhysics.h"
#include "core/views/ObjectView.h"
#include "data/ai/Arena.h"
#include "data/body/Controls.h"
#include "data/body/Physics.h"
#include "data/body/Players.h"
#include "data/combat/Health.h"
#include "gameplay/body/TransformsUtil.h"
#include "net/inputs/InputService.h"
#include "presentation/body/Looking.h"
#include "presentation/touch/TouchReceivers.h"

namespace Drovix::Controls {

using Combat::Damages::KnockedOut;

struct FallenGazeTurner : DrovSystem {
    static constexpr float FAR = 12, ENOUGH = 6;      // metres
    static constexpr float LOWEST = 6, HIGHEST = -8;  // degrees of pitch: more shows only ground or sky
    static constexpr float SHARE = 0.15f;             // of the turn that is left, in a tick
    static constexpr float FASTEST = 12;              // degrees in a tick
    static constexpr uint32_t LONGEST = 45;           // ticks
    static constexpr auto Whom = AllOf<Players::LocalPlayer, KnockedOut, MovedBySwipe, Transforms::Rotation>();

    void Update(GameEntity& p_player) {
        const uint32_t fall = p_player.Get<KnockedOut>().StartTick;
        const GameEntity* head = Game().Find<Indices::PlayerHead>(p_player.Get<Id>().Value);
        if (!head || !head->Has<Transforms::Rotation>()) return;
        const float yaw = p_player.Get<Transforms::Rotation>().Value.EulerAngles().Y;
        const float pitch =
            Transforms::TransformsUtil::ClampAngle180(head->Get<Transforms::Rotation>().Value.EulerAngles().X);
        if (std::exchange(m_fall, fall) != fall) {
            m_wanted = {std::clamp(pitch, HIGHEST, LOWEST), yaw + WayToView(p_player, yaw)};
            m_endTick = TimeHelpers::Now(Role()) + LONGEST;
        }
        if (FreeFingerSwipe() != Vector2{} || !IsLookingAround(Game())) m_endTick = 0;
        if (TimeHelpers::Now(Role()) >= m_endTick) return;

        const auto step = [](float p_left) { return std::clamp(p_left * SHARE, -FASTEST, FASTEST); };
        const Vector2 speeds = p_player.Get<MovedBySwipe>().RotationSpeeds;
        if (speeds.X > 0 && speeds.Y > 0)
            CreateInput<Swipe>(Role(), {{step(std::remainder(m_wanted.Yaw - yaw, 360.f)) / speeds.X,
                                         -step(m_wanted.Pitch - pitch) / speeds.Y},
                                        false});
    }

private:
    /// The smallest turn, in degrees, after which the player sees far.
    float WayToView(const GameEntity& p_player, float p_yaw) const {
        if (Clearance(p_player, p_yaw) >= ENOUGH) return 0;
        float best = 0, farthest = 0;
        for (const float turn : {30, -30, 60, -60, 90, -90, 120, -120, 150, -150, 180}) {
            const float clear = Clearance(p_player, p_yaw + turn);
            if (clear <= farthest) continue;
            best = turn;
            farthest = clear;
        }
        return best;
    }

    /// How far the player sees in that direction, and a little beside it.
    float Clearance(const GameEntity& p_player, float p_yaw) const {
        constexpr float EYES = 0.7f, BESIDE = 15;
        const Vector3 eyes = p_player.Get<Transforms::Position>().Value + UP * EYES;
        const auto& layers = Config().Unique<Physics::LayersConfigComponent>();
        float clear = FAR;
        for (const float side : {-BESIDE, 0.f, BESIDE}) {
            const Vector3 way = Quaternion::FromAxisAngle(UP, p_yaw + side) * FORWARD + UP * 0.1f;
            if (const auto wall = DrovPhysics(Role()).Raycast(eyes, way, FAR, {layers.ObstacleLayers}))
                clear = std::min(clear, Distance(wall->Point, eyes));
            const auto other = DrovPhysics(Role()).Raycast(eyes, way, FAR, {layers.AttackMask});
            if (other && IsBuilding(other->Collider->Owner())) clear = std::min(clear, Distance(other->Point, eyes));
        }
        return clear;
    }
    /// Robots and people don't count, because they go away again.
    static bool IsBuilding(const Engine::Object& p_object) {
        const GameEntity* entity = Views::EntityBehind<GameEntity>(p_object);
        return entity && Arena::IsBuilding(*entity);
    }

    uint32_t m_fall = 0, m_endTick = 0;
    ControlsUtility::SwipeRotations m_wanted;
};

}

SCHEDULED(Controls::FallenGazeTurner)
