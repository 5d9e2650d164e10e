// The visible effects and the sounds of a weapon while it aims, charges, attacks and reloads.
#include <set>

#include "core/components/TimeComponents.h"
#include "core/components/ViewComponents.h"
#include "core/math/Random.h"
#include "core/views/SimplePool.h"
#include "data/avatars/Avatars.h"
#include "data/combat/Aiming.h"
#include "data/combat/AttackGate.h"
#include "data/combat/Attacks.h"
#include "data/combat/Blocking.h"
#include "data/combat/Damage.h"
#include "engine/devices/Haptics.h"
#include "engine/render/QuadRenderers.h"
#include "engine/tweens/Tweens.h"
#include "presentation/audio/KeptSound.h"
#include "presentation/avatars/AnimatorView.h"
#include "presentation/combat/CombatViews.h"
#include "presentation/combat/Effects.h"
#include "presentation/rendering/CameraHolders.h"

namespace Drovix::Combat::Weapon {

using namespace CombatViews;

/// Calls OnAttack once for each attack. The view compares the tick of the last attack, because the state of attacking
/// lasts only one tick, and most snapshots miss it.
class AAttackView : public ViewOf<GameEntity> {
    virtual void OnAttack() = 0;

    void Initialize() final { m_lastAttack = LastAttack(); }
    void OnUpdate() final {
        if (!IsLinked() || LastAttack() <= m_lastAttack) return;
        m_lastAttack = LastAttack();
        OnAttack();
    }
    uint32_t LastAttack() const { return Entity().GetOrDefault<WeaponLastShoot>().Value; }

    uint32_t m_lastAttack = 0;
};

struct WeaponAttackSettings {
    std::vector<AssetReference> Sounds;  ///< any one of them
    Effects::Roll Shake;
};
FIELDS(WeaponAttackSettings, Sounds, Shake)

/// Each attack enables the part "Flash" again, if there is one.
class WeaponAttackView final : public Engine::ComponentWith<WeaponAttackSettings, AAttackView> {
public:
    void ShakeCamera() const {
        if (IsLinked() && IsHeldByLocalPlayer(Game(), Entity())) Effects::ShakeCamera(Role(), Get().Shake);
    }

private:
    void OnAttack() override {
        PlaySound(EnumerableExt::RandomElement(Get().Sounds), Owner().WorldPosition());
        if (Object* flash = m_flash.Get()) {
            flash->SetActive(false);
            flash->SetActive(true);
        }
        if (IsHeldByLocalPlayer(Game(), Entity())) return Engine::Haptics::Pulse(Engine::Haptics::EPulse::Light);
        // A player who aims attacks for only one tick, and most snapshots miss that too.
        ShowOnHolder(true);
        Later(0.03f, [this] { ShowOnHolder(false); });
    }

    void ShowOnHolder(bool p_attacks) const {
        using namespace Animations;
        const GameEntity* holder = GetHolder(Game(), Entity());
        const auto* view = holder ? holder->TryGet<Views::ViewPrefabInstance>() : nullptr;
        CharacterAnimator* body = view && view->Instance ? AnimatorOf(*view->Instance) : nullptr;
        const auto* state = holder ? holder->TryGet<CharacterAttackState>() : nullptr;
        if (body && state) body->SetAttackState(p_attacks ? EAttackState::Execute : state->Current);
    }

    OptionalPart<Object> m_flash{*this, "Flash"};
};

/// Stands on a part of a weapon.
class WeaponCameraShakeTrigger final : public Engine::Component {
    void OnEnable() override {
        if (const auto* view = Owner().FindAbove<WeaponAttackView>()) view->ShakeCamera();
    }
};

struct SwingTrailSettings {
    float Seconds = 1;
};
FIELDS(SwingTrailSettings, Seconds)

/// The trail of its part "Swing" follows a strike.
class WeaponExecuteTrail final : public Engine::ComponentWith<SwingTrailSettings, AAttackView> {
    void OnAwake() override { m_trail->IsEmitting = false; }
    void OnAttack() override {
        m_trail->IsEmitting = true;
        m_end.Start(Engine::CallAfter(Get().Seconds, [this] { m_trail->IsEmitting = false; }));
    }

    Part<Engine::TrailRenderer> m_trail{*this, "Swing"};
    Engine::RunningRoutine m_end;
};

struct WeaponSoundSettings {
    AssetReference Sound;
    Times::Duration Delay;
};
FIELDS(WeaponSoundSettings, Sound, Delay)

class WeaponSuccessfulAttackView final : public GameView<WeaponSoundSettings> {
    void Initialize() override { m_heardUntil = Now(); }

    /// This reads the handled hits, which stay for a while. Otherwise only the last tick of a late frame would be seen.
    void OnUpdate() override {
        const auto* holder = IsLinked() ? Entity().TryGet<Holdables::HoldableOwner>() : nullptr;
        const uint32_t heard = std::exchange(m_heardUntil, Now());
        if (!holder || heard == m_heardUntil) return;
        std::set<uint32_t> attacks;
        for (const CommandsEntity& hit : Role().commands.Find<Indices::DamageAttackerId>(holder->OwnerId))
            if (hit.Is<Inactive>() && hit.Get<Times::Timer>().StartTick > heard)
                attacks.insert(hit.Get<Damages::Damage>().Tick);
        for (size_t i = 0; i < attacks.size(); ++i)
            Later(Get().Delay.Seconds(), [this] { PlaySound(Get().Sound, Owner().WorldPosition()); });
    }
    uint32_t m_heardUntil = 0;
};

/// Starts the sound of a state, which ends with the state at the latest. False when the state has already begun,
/// because replays and snapshots report it again.
static bool StartOnce(Audio::KeptSound& p_kept, const AssetReference& p_sound, Vector3 p_place) {
    if (p_kept) return false;
    p_kept = AudioManager::Play(p_sound, p_place);
    return true;
}

struct StateSoundSettings {
    AssetReference Sound;
};
FIELDS(StateSoundSettings, Sound)

template <class TState>
class AStateSoundView : public GameView<StateSoundSettings, TState> {
    void OnChanged(GameEntity&, const TState&) final {
        StartOnce(m_sound, this->Get().Sound, this->Owner().WorldPosition());
    }
    void OnRemoved(GameEntity&, Removed<TState>) final { m_sound.End(); }

    Views::UntilUnlinked<Audio::KeptSound> m_sound{*this};
};
class WeaponAimingView final : public AStateSoundView<WeaponAiming> {};
class WeaponChargingView final : public AStateSoundView<WeaponCharging> {};

struct ReloadSounds {
    AssetReference Reloading, ReloadEnd;
};
FIELDS(ReloadSounds, Reloading, ReloadEnd)

class ReloadWeaponSoundView final : public GameView<ReloadSounds, WeaponReloading> {
    void OnChanged(GameEntity& p_weapon, const WeaponReloading&) override {
        if (!StartOnce(m_sound, Get().Reloading, Owner().WorldPosition()) || !p_weapon.Has<WeaponReloadDuration>())
            return;
        m_end.Start(Engine::CallAfter(p_weapon.Get<WeaponReloadDuration>().Value.Seconds() - 0.1f,
                                      [this] { PlaySound(Get().ReloadEnd, Owner().WorldPosition()); }));
    }
    void OnRemoved(GameEntity&, Removed<WeaponReloading>) override {
        m_sound.End();
        m_end.Stop();
    }

    Views::UntilUnlinked<Audio::KeptSound> m_sound{*this};
    Views::LinkedRoutine m_end{*this};
};

struct BatBlockSettings {
    Vector3 BlockingRotation;  ///< degrees
    float Seconds = 0.1f;
};
FIELDS(BatBlockSettings, BlockingRotation, Seconds)

/// Turns the part "Model" in the local player's hand, in addition to the movement of the arms.
class BaseballBatBlockView final : public GameView<BatBlockSettings, Blocking> {
    void OnChanged(GameEntity& p_bat, const Blocking& p_block) override {
        if (!IsHeldByLocalPlayer(Game(), p_bat) ||
            std::exchange(m_isBlocking, p_block.IsBlocking) == p_block.IsBlocking)
            return;
        m_turn = Engine::TweenLocalRotation(
            *m_model, Quaternion::FromEuler(m_isBlocking ? Get().BlockingRotation : Vector3{}), Get().Seconds);
    }

    Part<Object> m_model{*this, "Model"};
    Engine::RunningTween m_turn;
    bool m_isBlocking = false;
};

struct SightSettings {
    float Scale = 1;
    float DistanceToCamera = 1;
};
FIELDS(SightSettings, Scale, DistanceToCamera)

/// Keeps the part "FirstPerson" on the local player's line of aim. Nobody else sees it.
class FirstPersonWeaponRangePositionView final : public GameView<SightSettings> {
    void OnAwake() override { m_model = m_firstPerson.Get(); }

    void OnLateUpdate() override {
        if (!IsLinked() || !m_model) return;
        Engine::Camera* eyes = Cameras::PlayerCamera::Instance.Get();
        m_model->SetActive(eyes && Entity().Has<WeaponRange>() && Entity().Is<WeaponAiming>() &&
                           IsHeldByLocalPlayer(Game(), Entity()) && Player()->Is<Avatars::FirstPersonAvatar>());
        if (!m_model->IsActive()) return;
        const Engine::CameraRay aim = eyes->ViewportRay({0.5f, Entity().Get<WeaponRange>().IronSightHeight});
        m_model->SetParent(&eyes->Owner());
        m_model->SetWorldPosition(aim.Origin + aim.Direction * Get().DistanceToCamera);
        m_model->SetWorldRotation(Quaternion::LookRotation(aim.Direction));
        m_model->SetLocalScale(ONE * Get().Scale);
    }

    Part<Object> m_firstPerson{*this, "FirstPerson"};
    Views::UntilUnlinked<SimplePool::KeptObject> m_model{*this};  // below the camera, so it doesn't go with this object
};

}

LISTED(Combat::Weapon::WeaponAttackView)
LISTED(Combat::Weapon::WeaponCameraShakeTrigger)
LISTED(Combat::Weapon::WeaponExecuteTrail)
LISTED(Combat::Weapon::WeaponSuccessfulAttackView)
LISTED(Combat::Weapon::WeaponAimingView)
LISTED(Combat::Weapon::WeaponChargingView)
LISTED(Combat::Weapon::ReloadWeaponSoundView)
LISTED(Combat::Weapon::BaseballBatBlockView)
LISTED(Combat::Weapon::FirstPersonWeaponRangePositionView)
