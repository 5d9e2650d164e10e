// The part of a character's poses, gestures and attacks that the simulation decides.
#include "core/components/Components.h"
#include "core/components/NetworkComponents.h"
#include "core/components/ViewComponents.h"
#include "core/life/TimeHelpers.h"
#include "core/systems/Scheduled.h"
#include "core/views/Listed.h"
#include "core/views/WorldTransformComputer.h"
#include "data/avatars/Animation.h"
#include "data/avatars/Avatars.h"
#include "data/body/PlayerController.h"
#include "data/cinematics/Cinematics.h"
#include "data/combat/Aiming.h"
#include "data/combat/AttackGate.h"
#include "data/combat/Attacks.h"
#include "data/combat/Blocking.h"
#include "data/combat/Health.h"
#include "data/realm/Realms.h"
#include "data/ui/Communication.h"
#include "engine/Part.h"
#include "engine/physics/CharacterController.h"
#include "engine/physics/Collider.h"
#include "gameplay/body/PlayerShape.h"
#include "gameplay/combat/CombatUtility.h"
#include "gameplay/realm/RealmUtil.h"
#include "net/commands/CommandHandler.h"

namespace Drovix::Avatars {

using Combat::Damages::KnockedOut;
using Networking::Snapshots::Authority;

struct AvatarRotationUpdater : DrovSystem {
    static constexpr auto Whom = AllOf<AvatarRotation, Authority>();
    void Update(GameEntity& p_entity) {
        const auto type = p_entity.Has<KnockedOut>() ? EAvatarRotation::None : EAvatarRotation::BodyAndNeck;
        p_entity.ReplaceIfDifferent<AvatarRotation>({type});
    }
};

}

namespace Drovix::Avatars::Animation {

struct PoseColliderSettings {
    float StandHeight = 1.9f, CrouchHeight = 1.3f, SitHeight = 1.5f, LyingDownHeight = 0.2f;
    Vector3 StandPosOffset, CrouchPosOffset, SitPosOffset, LyingDownPosOffset{0, 0, -1};  ///< y is not used
};
FIELDS(PoseColliderSettings, StandHeight, CrouchHeight, SitHeight, LyingDownHeight, StandPosOffset, CrouchPosOffset,
       SitPosOffset, LyingDownPosOffset)

class AvatarPoseColliderChanger final
    : public Engine::ComponentWith<PoseColliderSettings, Views::ReactiveObjectView<GameEntity, AvatarPose>> {
public:
    /// True when the character can take that pose where it is.
    bool HasRoomTo(EPose p_pose) const {
        return !m_controller || !m_capsule ||
               m_controller->HasRoom(
                   WorldTransformComputer::GetWorldPosition(&Entity()),
                   Controls::ShapeOf(Role(), Entity(), m_capsule->Get().Radius, SizeIn(p_pose).first));
    }

private:
    /// Returns the height of the body in that pose, and how far its middle is from the feet.
    std::pair<float, Vector3> SizeIn(EPose p_pose) const {
        switch (p_pose) {
            case EPose::Sit:
                return {Get().SitHeight, Get().SitPosOffset};
            case EPose::LyingDown:
                return {Get().LyingDownHeight, Get().LyingDownPosOffset};
            case EPose::Crouch:
                return {Get().CrouchHeight, Get().CrouchPosOffset};
            default:
                return {Get().StandHeight, Get().StandPosOffset};
        }
    }

    void OnChanged(GameEntity&, const AvatarPose& p_pose) override {
        const auto [height, offset] = SizeIn(p_pose.Current);
        const Vector3 center{offset.X, height / 2, offset.Z};
        if (m_capsule) m_capsule->Set({center, m_capsule->Get().Radius, height, m_capsule->IsTrigger()});
        if (m_box) m_box->Set({center, {m_box->Get().Size.X, height, m_box->Get().Size.Z}, m_box->IsTrigger()});
    }

    OptionalPart<Engine::CharacterController> m_controller{*this};
    OptionalPart<Engine::CapsuleCollider> m_capsule{*this};
    OptionalPart<Engine::BoxCollider> m_box{*this};
};

/// Somebody who stood up below a low roof, or below somebody else, would be pushed through the ground. So the character
/// stays low until it has left that place. During a cinematic, a player is elsewhere, and there may be more room.
struct StandingUp : DrovSystem {
    static constexpr auto Whom = AllOf<AvatarPose, WantsToStand>().NoneOf<KnockedOut, Cinematics::CinematicRef>();

    void Update(GameEntity& p_character) {
        const std::optional<EPose> pose = HighestPose(p_character);
        if (!pose) return;
        p_character.ReplaceIfDifferent<AvatarPose>({*pose});
        if (*pose == EPose::Stand) p_character.Remove<WantsToStand>();
    }

private:
    /// None as long as the character's object or the ground is loading.
    std::optional<EPose> HighestPose(const GameEntity& p_character) const {
        // Nothing pushes a bot: it goes where its agent does.
        if (!p_character.Has<Controls::PlayerController>()) return EPose::Stand;
        const auto* view = p_character.TryGet<Views::ViewPrefabInstance>();
        if (!view || !view->Instance || !Realms::RealmUtil::IsGroundLoaded(p_character, Game())) return std::nullopt;
        const auto* body = view->Instance->Find<AvatarPoseColliderChanger>();
        if (!body || body->HasRoomTo(EPose::Stand)) return EPose::Stand;
        // A player who was knocked out may have slid to where nobody can even crouch.
        const bool staysDown = p_character.Get<AvatarPose>().Current == EPose::LyingDown;
        return staysDown && !body->HasRoomTo(EPose::Crouch) ? EPose::LyingDown : EPose::Crouch;
    }
};

struct AvatarPoseChanger : CommandHandler<ChangeAvatarPose, {.NeedCommandTarget = true}> {
    void Handle(const ChangeAvatarPose& p_change, const Command& p_command) override {
        // Clients may choose only some poses: a cheater who could lie down would run about as a target of 20 cm height.
        if (p_command.Source && p_change.Pose != EPose::Stand && p_change.Pose != EPose::Crouch) return;
        GameEntity& target = p_command.Target();
        if (!target.Has<AvatarPose>() || target.Has<KnockedOut>()) return;
        // Somebody who still lies where there is no room to crouch gets up first.
        const bool isDown = target.Get<AvatarPose>().Current == EPose::LyingDown;
        const bool rises = p_change.Pose == EPose::Stand || (isDown && p_change.Pose == EPose::Crouch);
        target.Set<WantsToStand>(rises);
        if (!rises) target.ReplaceIfDifferent<AvatarPose>({p_change.Pose});
    }
};

struct AvatarHoldingMapChanger : CommandHandler<ChangeAvatarHoldingMap, {.NeedCommandTarget = true}> {
    void Handle(const ChangeAvatarHoldingMap& p_change, const Command& p_command) override {
        if (!p_command.Target().Has<KnockedOut>()) p_command.Target().Set<AvatarHoldingMap>(p_change.Value);
    }
};

struct PlayEmoteHandler : CommandHandler<PlayEmote, {.NeedCommandTarget = true}> {
    static constexpr Times::Duration LONGEST = Times::Duration::FromSeconds(15);

    void Handle(const PlayEmote& p_emote, const Command& p_command) override {
        if (p_command.Source && !IsOfTheMenu(p_emote)) return;
        p_command.Target().Replace<Emote>({p_emote.EmoteName, TimeHelpers::Now(Role()), p_emote.Lifetime});
    }

private:
    bool IsOfTheMenu(const PlayEmote& p_emote) const {
        using Communication::EmotesConfigComponent;
        const auto* menu = Config().TryUnique<EmotesConfigComponent>();
        if (p_emote.Lifetime.Ticks <= 0 || p_emote.Lifetime > LONGEST || !menu) return false;
        for (size_t i = 0; i < menu->EmoteAssets.size(); ++i)
            if (p_emote.EmoteName == "Emote" + std::to_string(i)) return true;
        return false;
    }
};

/// Ends an emote. Otherwise its camera would stay on during cinematics, and after the player was knocked out.
struct EmoteRemover : DrovSystem {
    static constexpr float WALKING = 0.05f;  ///< metres a tick; a player who crouches is slow
    static constexpr auto Whom = AllOf<Emote, Authority>();

    void Update(GameEntity& p_entity) {
        const Emote& emote = p_entity.Get<Emote>();
        const bool isOver = Times::Duration::Between(emote.StartTick, TimeHelpers::Now(Role())) > emote.Lifetime;
        const bool isCutOff = p_entity.Has<KnockedOut>() || p_entity.Has<Cinematics::CinematicRef>();
        const bool isWalking = p_entity.GetOrDefault<Animations::Motion>().Value.Length() > WALKING;
        if (isOver || isCutOff || isWalking) p_entity.Remove<Emote>();
    }
};

}

namespace Drovix::Animations {

using namespace Combat::Weapon;
using Networking::Snapshots::Authority;

struct CharacterAttackStateApplier : DrovSystem {
    static constexpr uint32_t SHOT_TICKS = 6;
    static constexpr auto Whom = AllOf<CurrentWeapon, Authority>();

    bool IsReady() { return Game().Is<Realms::CurrentRealm>(); }
    void Update(GameEntity& p_entity) {
        const GameEntity* weapon = Combat::WeaponUtil::GetCurrentWeapon(Game(), p_entity);
        if (!weapon || !weapon->Is<Authority>()) return;
        const uint32_t now = TimeHelpers::Now(Role());
        const EAttackState state = StateOf(*weapon, now);
        if (!p_entity.Has<CharacterAttackState>() || p_entity.Get<CharacterAttackState>().Current != state)
            p_entity.Replace<CharacterAttackState>({state, now});
    }

private:
    static EAttackState StateOf(const GameEntity& p_weapon, uint32_t p_now) {
        if (p_weapon.Has<WeaponReloading>()) return EAttackState::Reloading;
        if (p_weapon.Is<WeaponAttack>()) return EAttackState::Execute;
        if (p_weapon.Is<WeaponAiming>()) return EAttackState::Aiming;
        if (p_weapon.Has<WeaponCharging>() && p_weapon.Has<WeaponCharge>() && !p_weapon.Is<WeaponCannotAttack>())
            return EAttackState::Charging;
        if (p_weapon.GetOrDefault<Blocking>().IsBlocking) return EAttackState::Defending;
        const auto* shot = p_weapon.TryGet<WeaponLastShoot>();
        return shot && p_now - shot->Value < SHOT_TICKS ? EAttackState::Execute : EAttackState::Idle;
    }
};

}

SCHEDULED(Avatars::AvatarRotationUpdater)
SCHEDULED(Avatars::Animation::AvatarPoseChanger)
SCHEDULED(Avatars::Animation::StandingUp)
SCHEDULED(Avatars::Animation::AvatarHoldingMapChanger)
SCHEDULED(Avatars::Animation::PlayEmoteHandler)
SCHEDULED(Avatars::Animation::EmoteRemover)
SCHEDULED(Animations::CharacterAttackStateApplier)
LISTED(Avatars::Animation::AvatarPoseColliderChanger)
