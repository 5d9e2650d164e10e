// Views of things that fly: the line of a hitscan shot, projectiles, and the arc of a planned throw.
#include <map>
#include <optional>

#include "core/components/NetworkComponents.h"
#include "core/components/TransformComponents.h"
#include "core/components/ViewComponents.h"
#include "core/loop/GameUpdate.h"
#include "core/views/SimplePool.h"
#include "data/combat/Aiming.h"
#include "data/combat/AttackGate.h"
#include "data/combat/Attacks.h"
#include "engine/render/Particles.h"
#include "gameplay/combat/CombatUtility.h"
#include "presentation/audio/KeptSound.h"
#include "presentation/combat/CombatViews.h"
#include "presentation/combat/Effects.h"
#include "presentation/rendering/CameraHolders.h"

namespace Drovix::Combat::Weapon {

using namespace CombatViews;
using Engine::LineRenderer;
using Engine::LineSettings;

/// The part "Muzzle" of the weapon or of its holder, or null. Shots are computed from the eyes, but are drawn from the
/// muzzle.
static Object* MuzzleOf(GameContext& p_game, const GameEntity& p_weapon) {
    for (const GameEntity* entity : std::array<const GameEntity*, 2>{&p_weapon, GetHolder(p_game, p_weapon)}) {
        const auto* view = entity ? entity->TryGet<Views::ViewPrefabInstance>() : nullptr;
        if (Object* muzzle = view && view->Instance ? FindPart(*view->Instance, "Muzzle") : nullptr) return muzzle;
    }
    return nullptr;
}

/// The tick in which a client shows an entity. The client runs ahead of the server, but shows only the entities that it
/// predicts ahead of time.
static uint32_t ShownTick(Contexts& p_role, const GameEntity& p_entity) {
    const uint32_t now = TimeHelpers::Now(p_role);
    if (p_entity.Is<Networking::Snapshots::Authority>()) return now;
    return now - p_role.game.UniqueOrDefault<Networking::Time::PredictionDuration>().Value;
}

struct ShootTrailSettings {
    ObjectReference Trail, OriginParticle, ImpactParticle, Projectile;
    float ProjectileSpeed = 5;  ///< trails a second
    bool CheckForFaction = false;
    Color OwnColor{1, 1, 1, 1}, EnemyFactionColor{1, 0, 0, 1};
    Curve FadeCurve;
    float TilingPerUnit = 3;
};
FIELDS(ShootTrailSettings, Trail, OriginParticle, ImpactParticle, Projectile, ProjectileSpeed, CheckForFaction,
       OwnColor, EnemyFactionColor, FadeCurve, TilingPerUnit)

/// The pooled objects of one shot. They may stay after the weapon's view has gone.
struct ShootEffect {
    Ref<Object> Trail, OriginParticle, ImpactParticle, Projectile;
    Vector3 Start, End;
    Ref<Object> Muzzle;
    Vector2 Drawn{0, 1};       ///< where the trail begins and ends to be drawn, in shares of its way
    Ref<LineRenderer> Line{};  ///< of the trail
    bool IsOver = false;

    void Place() const {
        if (Line)
            Line->Change([&](LineSettings& p_line) {
                p_line.Points = {Lerp(Start, End, Drawn.X), Lerp(Start, End, Drawn.Y)};
            });
        if (OriginParticle) OriginParticle->SetWorldPosition(Start);
        if (ImpactParticle) ImpactParticle->SetWorldPosition(End);
    }

    /// The trail begins at the muzzle as long as it is seen. Otherwise a player who runs forward would soon see it come
    /// from below. When the shooter is sent elsewhere meanwhile, the trail stays.
    void FollowMuzzle() {
        constexpr float FARTHEST = 2;  // metres in a frame
        const Vector3 start = Muzzle ? Muzzle->WorldPosition() : Start;
        if (start == Start || Distance(start, Start) > FARTHEST) return;
        Start = start;
        Place();
    }

    static Engine::Routine Live(std::shared_ptr<ShootEffect> p_shot, float p_seconds, Curve p_fade, float p_speed) {
        const double start = Engine::GameTime();
        for (float age = 0; age < p_seconds; age = static_cast<float>(Engine::GameTime() - start)) {
            p_shot->FollowMuzzle();
            if (p_shot->Line) p_shot->Line->OwnMaterial().SetFloat("_Fade", p_fade.Evaluate(age / p_seconds));
            if (age * p_speed >= 1) SimplePool::Despawn(std::exchange(p_shot->Projectile, {}));
            if (p_shot->Projectile)
                p_shot->Projectile->SetWorldPosition(Lerp(p_shot->Start, p_shot->End, age * p_speed));
            co_await Engine::NextFrame();
        }
        for (const auto& part : {p_shot->Trail, p_shot->OriginParticle, p_shot->ImpactParticle, p_shot->Projectile})
            SimplePool::Despawn(part);
        p_shot->IsOver = true;
    }
};

class HitscanShootTrailView final : public GameView<ShootTrailSettings, HitscanShootTrail> {
    void Initialize() override {
        for (const auto& effect : {Get().Trail, Get().OriginParticle, Get().ImpactParticle, Get().Projectile})
            Effects::Preload(effect.RuntimeKey());
    }

    void OnChanged(GameEntity&, const HitscanShootTrail& p_trail) override {
        std::erase_if(m_shootEffects, [](const auto& p_entry) { return p_entry.second->IsOver; });
        // The shot is known already: this is the server's report of a predicted shot, or a replayed tick.
        if (const auto known = m_shootEffects.find(p_trail.EndTick); known != m_shootEffects.end()) {
            known->second->End = p_trail.EndPosition;
            return known->second->Place();
        }
        const float seconds = Times::Duration::Between(ShownTick(Role(), Entity()), p_trail.EndTick).Seconds();
        if (seconds <= 0) return;
        const auto shot = m_shootEffects[p_trail.EndTick] = std::make_shared<ShootEffect>(Create(p_trail));
        shot->Place();
        Engine::LetRun(ShootEffect::Live(shot, seconds, Get().FadeCurve, Get().ProjectileSpeed));
    }

    ShootEffect Create(const HitscanShootTrail& p_trail) const {
        Object* muzzle = MuzzleOf(Game(), Entity());
        const Vector3 start = muzzle ? muzzle->WorldPosition() : p_trail.StartPosition - UP * 0.25f;
        const Vector3 end = p_trail.EndPosition, way = end - start;
        ShootEffect shot{Effects::Spawn(Get().Trail, start),
                         Effects::Spawn(Get().OriginParticle, start, Effects::Towards(way)),
                         p_trail.Collided && !IsBeforeTheEyes(end)
                             ? Effects::Spawn(Get().ImpactParticle, end, Effects::Towards(-way))
                             : nullptr,
                         Effects::Spawn(Get().Projectile, start, Quaternion::LookRotation(way)),
                         start,
                         end,
                         muzzle,
                         AwayFromTheEyes(start, way)};
        if (!shot.Trail) return shot;
        const Color color = Get().CheckForFaction && IsOfEnemy() ? Get().EnemyFactionColor : Get().OwnColor;
        shot.Line = PartOf<LineRenderer>(*shot.Trail, ".");
        shot.Line->Change([&](LineSettings& p_line) { p_line.StartColor = p_line.EndColor = color; });
        shot.Line->OwnMaterial().SetFloat("_Tiling", way.Length() / Get().TilingPerUnit);
        return shot;
    }

    /// The part of a shot to draw, in shares of its way. Near the player's eyes, the shot of somebody else would be so
    /// thick that it hides a part of the view.
    Vector2 AwayFromTheEyes(Vector3 p_start, Vector3 p_way) const {
        constexpr float NEAR = 2, AHEAD = 6, BEFORE = 2;  // metres
        constexpr Vector2 WHOLE{0, 1};
        const GameEntity* viewer = Player();
        const float length = p_way.Length();
        if (!viewer || viewer == GetHolder(Game(), Entity()) || length <= 0) return WHOLE;
        const auto [eyes, gaze] = CombatUtility::GetEyesWorldTransform(Role(), *viewer);
        const Vector3 toEyes = eyes - p_start;
        const float nearest = Dot(toEyes, p_way) / length;
        if (nearest <= 0 || Distance(toEyes, p_way * (nearest / length)) > NEAR) return WHOLE;
        const bool isBehind = Dot(toEyes, gaze * FORWARD) > 0;
        return isBehind ? Vector2{std::min((nearest + AHEAD) / length, 1.f), 1}
                        : Vector2{0, Clamp((nearest - BEFORE) / length, 0.1f, 1)};
    }

    /// True when dust at that place would cover the view. Dust from the player's own chest would hide the attacker.
    bool IsBeforeTheEyes(Vector3 p_place) const {
        const GameEntity* viewer = Player();
        return viewer && Distance(CombatUtility::GetEyesWorldPosition(Role(), *viewer), p_place) < 1;
    }

    bool IsOfEnemy() const {
        const GameEntity *shooter = GetHolder(Game(), Entity()), *viewer = Player();
        return !shooter || !viewer || (shooter != viewer && !AreOfOneFaction(*shooter, *viewer));
    }

    std::map<uint32_t, std::shared_ptr<ShootEffect>> m_shootEffects;  // by their end ticks
};

struct BallisticProjectileSettings {
    ObjectReference FollowThrough;  ///< the trail, which fades out after the projectile has gone
    AssetReference FlightSound;
};
FIELDS(BallisticProjectileSettings, FollowThrough, FlightSound)

/// Its part "Model" appears one frame after the launch, because at the muzzle it would cover the shooter's view.
class BallisticProjectileView final : public GameView<BallisticProjectileSettings> {
    void Initialize() override {
        Effects::Preload(Get().FollowThrough.RuntimeKey());
        m_model->SetActive(false);
    }

    void OnUpdate() override {
        const auto* flight = IsLinked() ? Entity().TryGet<BallisticProjectileTrajectory>() : nullptr;
        if (!flight || Now() <= flight->StartTick) return;
        Owner().SetWorldRotation(Quaternion::LookRotation(flight->Direction));
        if (m_flightSound)
            Fly(*flight);
        else
            Launch(flight->StartPosition);
        if (m_followThrough) m_followThrough->SetWorldPosition(Owner().WorldPosition());
    }

    /// Shows a projectile at the server's place. The player's own projectile is shown at its predicted place, where the
    /// player will see it hit.
    void Fly(const BallisticProjectileTrajectory& p_flight) {
        if (m_hasHit) return;
        const uint32_t tick = ShownTick(Role(), Entity());
        const Vector3 place =
            Lerp(CombatUtility::GetBallisticProjectilePosition(p_flight, tick - 1),
                 CombatUtility::GetBallisticProjectilePosition(p_flight, tick), GameUpdate::Instance()->ShownShare());
        const auto obstacle = ObstacleBefore(place);
        m_hasHit = obstacle.has_value();
        m_course = obstacle.value_or(place);
        m_offCourse *= std::exp(-RETURN_RATE * Engine::FrameSeconds());
        m_model->SetActive(!m_hasHit);
        Owner().SetWorldPosition(m_course + m_offCourse);
    }

    /// A client hears some ticks late that the server has ended a flight. Without this test, a stone would seem to fly
    /// through walls and people until then.
    std::optional<Vector3> ObstacleBefore(Vector3 p_place) const {
        const GameEntity* shooter = Game().Find<Indices::Id>(Entity().GetOrDefault<BallisticProjectile>().ShooterId);
        const Vector3 way = p_place - m_course;
        if (!shooter || Entity().Is<Networking::Snapshots::Authority>() || way.SqrLength() == 0) return std::nullopt;
        const auto result = CombatUtility::CheckCollision(Role(), *shooter, {m_course, way.Normalized()}, way.Length());
        return result.Hit ? std::optional(result.Hit->Point) : std::nullopt;
    }

    void Launch(Vector3 p_start) {
        const GameEntity* weapon = Game().Find<Indices::Id>(Entity().GetOrDefault<BallisticProjectile>().WeaponId);
        const Object* muzzle = weapon ? MuzzleOf(Game(), *weapon) : nullptr;
        m_course = p_start;
        m_offCourse = muzzle ? muzzle->WorldPosition() - p_start : Vector3{};
        Owner().SetWorldPosition(p_start + m_offCourse);
        m_followThrough = Effects::Spawn(Get().FollowThrough, Owner().WorldPosition());
        m_flightSound = AudioManager::Instantiate(Get().FlightSound, Owner());
        m_flightSound->SetLoop(true);
        m_flightSound->Play();
    }

    void OnUnlinked() override {
        const auto* trail = m_followThrough ? m_followThrough->Find<Engine::TrailRenderer>() : nullptr;
        SimplePool::Despawn(std::exchange(m_followThrough, {}), trail ? trail->Get().Time : 0.4f);
    }

    static constexpr float RETURN_RATE = 5;
    Part<Object> m_model{*this, "Model"};
    Vector3 m_course, m_offCourse;
    bool m_hasHit = false;
    Ref<Object> m_followThrough;
    Views::UntilUnlinked<Audio::KeptSound> m_flightSound{*this};  // none before the launch
};

/// A throw begins before the eyes, where it would cover the target. So its part "Flight" leaves the hand, small at
/// first, and is soon at the real place.
class ThrownProjectileView final : public ViewOf<GameEntity> {
    void OnUpdate() override {
        if (!IsLinked()) return;
        if (!m_toHand) m_toHand = ToHand();
        m_flight->SetLocalPosition(Owner().WorldRotation().Inverse() * *m_toHand * m_share);
        m_flight->SetLocalScale(ONE * (1 - m_share / 2));
        m_share *= std::exp(-RETURN_RATE * Engine::FrameSeconds());
    }
    void OnUnlinked() override {
        m_toHand.reset();
        m_share = 1;
    }

    Vector3 ToHand() const {
        const GameEntity* weapon = Game().Find<Indices::Id>(Entity().GetOrDefault<PhysicsProjectile>().WeaponId);
        const Object* hand = weapon ? MuzzleOf(Game(), *weapon) : nullptr;
        return hand ? hand->WorldPosition() - Owner().WorldPosition() : Vector3{};
    }

    static constexpr float RETURN_RATE = 6;
    Part<Object> m_flight{*this, "Flight"};
    std::optional<Vector3> m_toHand;
    float m_share = 1;  // of the way to the hand that is left
};

struct WeaponProjectileSettings {
    AssetReference ActivationSfx;
    bool SfxOnlyForLocalPlayer = false;
    Times::Duration ThrowDuration;  ///< from the input until the hand lets go
};
FIELDS(WeaponProjectileSettings, ActivationSfx, SfxOnlyForLocalPlayer, ThrowDuration)

/// The part "Projectile" is visible on the weapon while it is ready.
class WeaponProjectileView final : public GameView<WeaponProjectileSettings> {
    void OnUpdate() override {
        if (!IsLinked()) return;
        const auto* magazine = Entity().TryGet<WeaponMagazine>();
        const bool isReady =
            IsThrowing() || (!WeaponUtil::IsCoolingDown(Entity(), Now()) && !(magazine && magazine->Current == 0));
        if (m_projectile->IsActive() == isReady) return;
        m_projectile->SetActive(isReady);
        if (!Get().SfxOnlyForLocalPlayer || IsHeldByLocalPlayer(Game(), Entity()))
            PlaySound(Get().ActivationSfx, Owner().WorldPosition());
    }

    bool IsThrowing() const {
        const auto* shot = Entity().TryGet<WeaponLastShoot>();
        return shot && Now() < shot->Value + Get().ThrowDuration.Ticks;
    }

    Part<Object> m_projectile{*this, "Projectile"};
};

struct ThrowPreviewSettings {
    int32_t PointsOnTrajectory = 10;
    float PredictionSeconds = 2;
    float XOffset = 0.1f, YOffset = -0.2f;  ///< from the eyes towards the hand; they get smaller along the arc
    int32_t YOffsetSamples = 3;
};
FIELDS(ThrowPreviewSettings, PointsOnTrajectory, PredictionSeconds, XOffset, YOffset, YOffsetSamples)

/// Draws the line "Arc" while the local player aims.
class WeaponPhysicsView final : public GameView<ThrowPreviewSettings> {
    void OnLateUpdate() override {
        const Engine::Camera* eyes = Cameras::PlayerCamera::Instance.Get();
        m_arc->SetEnabled(eyes && IsLinked() && Entity().Is<WeaponAiming>() && Entity().Has<WeaponPhysics>() &&
                          Entity().Has<WeaponRange>() && IsHeldByLocalPlayer(Game(), Entity()));
        if (m_arc->IsEnabled()) m_arc->Change([&](LineSettings& p_line) { Trace(eyes->Owner(), p_line.Points); });
    }

    void Trace(const Object& p_eyes, std::vector<Vector3>& p_points) const {
        constexpr float GRAVITY = 9.81f;
        const WeaponPhysics& weapon = Entity().Get<WeaponPhysics>();
        const Quaternion sight = p_eyes.WorldRotation();
        const Vector3 origin = p_eyes.WorldPosition() + sight * FORWARD * Entity().Get<WeaponRange>().StartDistance;
        const Vector3 velocity =
            sight * Quaternion::FromAxisAngle(RIGHT, -weapon.InitialAngle) * FORWARD * weapon.InitialSpeed.MPS;
        const auto fading = [](int32_t p_point, int32_t p_end) {
            return p_point < p_end ? 1 - 1.f * p_point / p_end : 0;
        };
        const auto [count, seconds, aside, down, lowered] = Get();
        p_points.clear();
        for (int32_t i = 0; i < count; ++i) {
            const float time = seconds * i / count;
            p_points.push_back(origin + velocity * time + sight * RIGHT * (aside * fading(i, count)) +
                               UP * (down * fading(i, lowered) - GRAVITY * time * time / 2));
        }
    }

    Part<LineRenderer> m_arc{*this, "Arc"};
};

}

LISTED(Combat::Weapon::HitscanShootTrailView)
LISTED(Combat::Weapon::BallisticProjectileView)
LISTED(Combat::Weapon::ThrownProjectileView)
LISTED(Combat::Weapon::WeaponProjectileView)
LISTED(Combat::Weapon::WeaponPhysicsView)
