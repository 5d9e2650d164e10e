// Helps players who aim with their thumbs. The client only sends inputs that the player could send too, so the server
// needn't trust it more than before.
#include <limits>

#include "core/base/Format.h"
#include "core/base/JDebug.h"
#include "core/components/NetworkComponents.h"
#include "core/components/ViewComponents.h"
#include "core/life/Destruction.h"
#include "core/life/TimeHelpers.h"
#include "core/math/Geometry.h"
#include "core/math/Vectors.h"
#include "core/systems/Scheduled.h"
#include "core/views/DrovPhysics.h"
#include "data/body/Cameras.h"
#include "data/body/Controls.h"
#include "data/body/Physics.h"
#include "data/body/PlayerController.h"
#include "data/body/Players.h"
#include "data/combat/AttackGate.h"
#include "data/combat/Holdables.h"
#include "data/world/Teams.h"
#include "engine/input/Screen.h"
#include "engine/render/Camera.h"
#include "gameplay/combat/CombatUtility.h"
#include "net/commands/CommandHandler.h"
#include "net/inputs/InputService.h"

namespace Drovix::Combat::Weapon::Input {

struct ToggleAimAssistHandler : CommandHandler<ToggleAimAssist, {.NeedCommandTarget = true}> {
    void Handle(const ToggleAimAssist&, const Command& p_command) override {
        const GameEntity& player = p_command.Target();
        if (!player.Has<CurrentWeapon>())
            JDebug::Log(Format("Player [%u] doesn't have a Current Weapon", player.Get<Id>().Value));
        // A player without a weapon is logged above, and then nothing is toggled.
        if (GameEntity* weapon = WeaponUtil::GetCurrentWeapon(Game(), player))
            weapon->Set<AimAssistEnabled>(!weapon->Is<AimAssistEnabled>());
    }
};

}

namespace Drovix::Combat::Weapon::AutoAttack {

using namespace WorldTransformComputer;
using Holdables::HoldableOwner;
using Networking::Snapshots::Authority;
using Players::LocalPlayer;

// In each update this picks the target nearest to the centre of the screen and stores it on the
// weapon. AutoAttackShooter and AutoAttackAimAssist work from that component alone and don't
// search themselves.
struct AutoAttackTargetUpdater : DrovSystem {
    static constexpr auto Whom =
        AllOf<HoldableOwner, AutoAttackSettings, WeaponAiming, Authority>().NoneOf<WeaponReloading>();

    // PlayersCamera and Choose use the camera entity and the local player without checking them,
    // so both conditions must stay here.
    bool IsReady() {
        return Config().HasUnique<WeaponConfigComponent>() && Game().Is<Cameras::FPSCamera>() &&
               Game().Is<LocalPlayer>();
    }

    void UpdateAll(GameEntities p_weapons) {
        // Targets are measured on the screen of one player, so more than one aiming weapon makes
        // no sense here, and none of them is updated.
        if (p_weapons.size() != 1) return JDebug::LogError(Format("Wrong count of weapons: %zu", p_weapons.size()));
        const Engine::Camera* camera = PlayersCamera();
        if (!camera) return;
        const CameraView lens{camera->Owner().WorldPosition(), camera->Owner().WorldRotation(),
                              camera->Get().FieldOfView, camera->PixelRect()};
        Hold(*p_weapons[0], Choose(*p_weapons[0], lens));
    }

private:
    // Used for a weapon that has no WeaponRange.
    static constexpr float RANGE_OF_OTHERS = 25;
    // As a start tick this keeps the comparison in AutoAttackShooter false, so a target can be
    // held without being shot at.
    static constexpr uint32_t NEVER = std::numeric_limits<uint32_t>::max();

    const Engine::Camera* PlayersCamera() {
        // The camera is searched for once and then kept. While the view has no instance yet, the
        // result is null, UpdateAll gives up, and the next update searches again.
        if (m_camera) return m_camera.Get();
        const auto& shown = Game().UniqueEntity<Cameras::FPSCamera>()->GetOrDefault<Views::ViewPrefabInstance>();
        if (shown.Instance) m_camera = shown.Instance->Find<Engine::Camera>();
        return m_camera.Get();
    }

    struct Candidate {
        uint32_t Id = 0;
        // The default means that nobody was found. It is beyond every limit in Hold, so no target
        // is added and a held one is dropped without a special case.
        float Distance = std::numeric_limits<float>::max();  ///< from the centre of the screen
    };

    Candidate Choose(const GameEntity& p_weapon, const CameraView& p_lens) const {
        const GameEntity& player = *LocalPlayerOf(Game());
        const auto& layers = Config().Unique<Physics::LayersConfigComponent>();
        const Vector3 eyes = CombatUtility::GetEyesWorldPosition(Role(), player);
        const Quaternion rotation = GetWorldRotation(&player);
        const Vector3 ahead = rotation * FORWARD;
        const WeaponRange* range = WeaponUtil::GetWeaponRange(p_weapon, Game());
        Engine::PhysicsWorld& world = DrovPhysics(Role());

        Candidate best;
        // A box rather than a ray also finds targets beside the line of sight, which the distance
        // to the centre then ranks.
        for (const Engine::Hit& hit : world.BoxCastAll(eyes, {1, 1, 0.1f}, ahead, rotation,
                                                       range ? range->Range : RANGE_OF_OTHERS, {layers.AttackMask})) {
            const GameEntity* seen = CombatUtility::TryGetTargetEntity(*hit.Collider);
            if (!CombatUtility::CanBeDamaged(seen) || !seen->Has<Teams::TeamRef>()) continue;
            if (CombatUtility::IgnoreCollision(player, *seen)) continue;
            // The ray follows the line of sight and ends 0.5 before the distance of the hit: for a
            // hit 10 away it tests 9.5. An obstacle right at the target thus doesn't hide it.
            if (world.Raycast(eyes, ahead, Distance(eyes, hit.Point) - 0.5f, {layers.ObstacleLayers})) continue;
            const Rect pixels = MathExtension::ObjectToScreenRect(p_lens, hit.Collider->WorldBounds());
            // An empty rectangle gives no outline to measure.
            if (pixels == Rect{}) continue;
            const Rect outline = MathExtension::NormalizePixelsRect(pixels, Engine::Screen::Size());
            // In normalized coordinates the centre is (0.5, 0.5) at any resolution. An outline
            // with x from 0.6 to 0.7 and y from 0.4 to 0.6 is 0.1 away, and one that covers the
            // centre is at 0.
            const float distance = MathExtension::DistancePointToRectangle({0.5f, 0.5f}, outline);
            if (distance < best.Distance) best = {seen->Get<Id>().Value, distance};
        }
        return best;
    }

    /// A target must be near the centre to be chosen. It is kept until it is farther out.
    void Hold(GameEntity& p_weapon, Candidate p_best) const {
        const AutoAttackSettings& settings = p_weapon.Get<AutoAttackSettings>();
        const float near = settings.StartShootingDistance;
        const uint32_t soon = TimeHelpers::Now(Role()) + settings.Delay.Ticks;
        const auto* held = p_weapon.TryGet<AutoAttackTarget>();
        if (!held) {
            // With a near limit of 0.1 and a stop limit of 0.3, a candidate at 0.2 isn't taken,
            // but a target already held stays at 0.2 and goes at 0.4. The gap keeps the target
            // from flickering at the edge.
            if (p_best.Distance <= near)
                p_weapon.Add<AutoAttackTarget>({p_best.Id, p_best.Distance, p_best.Distance < near ? soon : NEVER});
        } else if (p_best.Distance > settings.StopTargetingDistance) {
            p_weapon.Remove<AutoAttackTarget>();
        } else {
            // Coming back from outside the near limit starts the delay again: held at 0.2, now at
            // 0.08 in tick 200 with a delay of 5, shooting starts at 205. Otherwise the old tick
            // stays, even if p_best is now someone else.
            const bool hasComeBack = held->TargetViewportDistance > near && p_best.Distance <= near;
            p_weapon.Replace<AutoAttackTarget>(
                {p_best.Id, p_best.Distance, hasComeBack ? soon : held->StartShootingTick});
        }
    }

    Engine::Ref<Engine::Camera> m_camera;
};

struct AutoAttackTargetRemover : AComponentRemover<GameEntity, AutoAttackTarget> {
    // The updater skips weapons that don't aim, so an old target would remain on them. As a reload
    // ends the aim, the delay starts afresh after it.
    static constexpr auto Whom = AllOf<Authority, AutoAttackTarget>().NoneOf<WeaponAiming>();
};

struct AutoAttackShooter : DrovSystem {
    static constexpr auto Whom = AllOf<AutoAttackSettings, AutoAttackTarget, WeaponRangeShootMode, Authority>();

    void Update(GameEntity& p_weapon) {
        // Release and Hold are left to WeaponRangeShootModeHandler. From the start tick on there
        // is a request in each tick, and the attack gate limits the rate.
        if (p_weapon.Get<WeaponRangeShootMode>().ShootMode == ERangeWeaponShootMode::Auto &&
            TimeHelpers::Now(Role()) >= p_weapon.Get<AutoAttackTarget>().StartShootingTick)
            CreateInput<Input::Attack>(Role());
    }
};

struct AutoAttackAimAssist : DrovSystem {
    static constexpr auto Whom =
        AllOf<HoldableOwner, AutoAttackSettings, AutoAttackTarget, AimAssistStart, AimAssistEnabled, Authority>();

    void Update(GameEntity& p_weapon) {
        const GameEntity* target = Game().Find<Indices::Id>(p_weapon.Get<AutoAttackTarget>().TargetId);
        const GameEntity* player = Holdables::HoldableUtil::GetHolder(Game(), p_weapon);
        const auto* turning = player ? player->TryGet<Controls::MovedBySwipe>() : nullptr;
        // The speed is a divisor below, so 0 must be ruled out.
        if (!target || !turning || turning->RotationSpeeds.X == 0) return;
        const AutoAttackSettings& settings = p_weapon.Get<AutoAttackSettings>();
        // Signed, because the start may still lie ahead: at tick 100 with start 105 this is -5,
        // and nothing happens. With a duration of 20 the assist works from tick 105 to 125.
        const int64_t elapsed = int64_t{TimeHelpers::Now(Role())} - p_weapon.Get<AimAssistStart>().StartTick;
        if (elapsed < 0 || elapsed > settings.AimAssistDuration.Ticks) return;

        // Heights are removed from both directions, so the assist turns the player sideways and
        // leaves the vertical aim alone.
        const Vector3 ahead = VectorExtension::SetY(GetWorldRotation(player) * FORWARD, 0);
        const Vector3 wanted = VectorExtension::SetY(GetWorldPosition(target) - GetWorldPosition(player), 0);
        // The remaining angle caps the step, so the aim doesn't overshoot: 12 at a speed of 5 is
        // turned as 5, 5 and 2.
        const float step = std::min(Angle(ahead, wanted), settings.AimAssistAngularSpeed);
        // The sign of Y tells the side: for ahead (0, 0, 1) and wanted (1, 0, 0) it is 1, and the
        // turn is positive.
        const float turn = Cross(ahead, wanted).Y >= 0 ? step : -step;
        // Dividing takes out the player's own swipe speed: a turn of 5 at a speed of 0.5 is sent
        // as 10.
        CreateInput<Controls::Swipe>(Role(), {{turn / turning->RotationSpeeds.X, 0}, false});
    }
};

struct WeaponAutoReload : DrovSystem {
    static constexpr auto Whom = AllOf<LocalPlayer, CurrentWeapon>();

    void Update(GameEntity& p_player) {
        const GameEntity* weapon = WeaponUtil::GetCurrentWeapon(Game(), p_player);
        // Once WeaponReloading is there, the requests stop; until then an empty magazine sends one
        // in each update.
        if (!weapon || !weapon->Has<AutoAttackSettings>() || weapon->Has<WeaponReloading>()) return;
        if (weapon->Has<WeaponMagazine>() && weapon->Get<WeaponMagazine>().Current == 0)
            CreateInput<Input::Reload>(Role());
    }
};

struct WeaponAimAssistStartRemover : AComponentRemover<GameEntity, AimAssistStart> {
    // The focus decides here, not the aim, so a reload in between doesn't remove the start tick.
    static constexpr auto Whom = AllOf<AimAssistStart, Authority>().NoneOf<Holdables::HoldableInFocus>();
};

}

SCHEDULED(Combat::Weapon::Input::ToggleAimAssistHandler)
SCHEDULED(Combat::Weapon::AutoAttack::AutoAttackTargetUpdater)
SCHEDULED(Combat::Weapon::AutoAttack::AutoAttackTargetRemover)
SCHEDULED(Combat::Weapon::AutoAttack::AutoAttackShooter)
SCHEDULED(Combat::Weapon::AutoAttack::AutoAttackAimAssist)
SCHEDULED(Combat::Weapon::AutoAttack::WeaponAutoReload)
SCHEDULED(Combat::Weapon::AutoAttack::WeaponAimAssistStartRemover)
