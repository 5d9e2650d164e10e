// Shows that an NPC has noticed somebody, and turns it to its target.
#include "core/components/Components.h"
#include "core/math/Vectors.h"
#include "core/views/Listed.h"
#include "core/views/WorldTransformComputer.h"
#include "data/ai/AIState.h"
#include "data/combat/Health.h"
#include "engine/Loop.h"
#include "engine/render/MeshRenderers.h"
#include "gameplay/combat/CombatUtility.h"
#include "presentation/audio/AudioManager.h"
#include "presentation/ui/widgets/View.h"

namespace Drovix::AI {

using Audio::AudioManager;

struct AIStateSettings {
    PartName AlertIndicator = "Alert";  ///< a child, shown during an alert
    PartName DebugIndicator;            ///< a child whose mesh has the colour of the state
    // Seconds for which the marker is shown, counted from the start of the alert and including the
    // delay before the weapon's sound.
    float TimeAlertAnimation = 1;
    AssetReference AlertSfx, MeleeAlertSfx, RangeAlertSfx;
};
FIELDS(AIStateSettings, AlertIndicator, DebugIndicator, TimeAlertAnimation, AlertSfx, MeleeAlertSfx, RangeAlertSfx)

class AIStateView final : public GameView<AIStateSettings, AIState> {
    // Starting from IDLE means that an NPC whose first reported state is ATTACK or SUPPORT raises
    // an alert too.
    void Initialize() override {
        ShowMarker(false);
        m_currentState = EAIState::IDLE;
    }

    void OnChanged(GameEntity&, const AIState& p_state) override {
        using enum EAIState;
        // Indexed by the number of the state. A state past the fourth colour leaves the tint as it
        // was.
        constexpr Color COLORS[] = {
            {0.5f, 0.5f, 0.5f, 1}, {1, 0, 0, 1}, {1, 0.92156863f, 0.015686275f, 1}, {1, 0, 1, 1}};
        // The exchange stores the new state whether or not an alert follows. IDLE to ATTACK
        // alerts, but ATTACK to SUPPORT doesn't; the NPC must be idle again first.
        if (std::exchange(m_currentState, p_state.State) == IDLE &&
            (p_state.State == ATTACK || p_state.State == SUPPORT)) {
            m_alert.Start(Alert());
        }
        if (const auto index = static_cast<size_t>(p_state.State); m_lamp && index < std::size(COLORS))
            m_lamp->SetTint(COLORS[index]);
    }

    Engine::Routine Alert() {
        constexpr float WEAPON_SOUND_DELAY = 0.5f;
        ShowMarker(true);
        if (Get().AlertSfx) AudioManager::PlayInTurn(Get().AlertSfx, Owner().WorldPosition());
        co_await Engine::Seconds(WEAPON_SOUND_DELAY);
        PlayWeaponSound();
        // Waits for the rest of the time: with the default of 1 second, 0.5 before the weapon's
        // sound and 0.5 after it.
        co_await Engine::Seconds(Get().TimeAlertAnimation - WEAPON_SOUND_DELAY);
        ShowMarker(false);
    }

    void PlayWeaponSound() {
        using namespace Combat::Weapon;
        // Looked up after the delay, so the sound fits the weapon held at that moment. Without a
        // weapon, the alert goes on in silence.
        const GameEntity* weapon = Combat::WeaponUtil::GetCurrentWeapon(Role().game, Entity());
        if (!weapon) return;
        // Melee comes first. A weapon of both kinds gets the range sound if no melee sound is set.
        if (weapon->Has<WeaponMelee>() && Get().MeleeAlertSfx)
            AudioManager::PlayInTurn(Get().MeleeAlertSfx, Owner().WorldPosition());
        else if (weapon->Has<WeaponRange>() && Get().RangeAlertSfx)
            AudioManager::PlayInTurn(Get().RangeAlertSfx, Owner().WorldPosition());
    }

    void ShowMarker(bool p_isShown) {
        if (m_marker) m_marker->SetActive(p_isShown);
    }

    OptionalPart<Engine::AMeshRenderer> m_lamp{*this, &Settings::DebugIndicator};
    OptionalPart<Engine::Object> m_marker{*this, &Settings::AlertIndicator};
    EAIState m_currentState = EAIState::IDLE;
    Views::LinkedRoutine m_alert{*this};
};

struct AIFacingSettings {
    PartName HipTransform = "Figure";  ///< the child that is turned
    float RotationSpeed = 20;          ///< radians a second
};
FIELDS(AIFacingSettings, HipTransform, RotationSpeed)

/// Turns the NPC to its target, or in the direction in which it walks.
class AIFacingTargetView final : public GameView<AIFacingSettings> {
    void Initialize() override { m_lastPlace.reset(); }

    // Picks a wanted direction, then turns toward it at a steady speed, since the step is divided
    // by the angle that is left. At 20 radians a second and 60 frames a second, a step is about 19
    // degrees, or 0.21 of a 90-degree turn.
    void OnLateUpdate() override {
        if (!IsLinked()) return;
        const Vector3 place = Owner().WorldPosition();
        const GameEntity* target = Role().game.Find<Indices::Id>(Entity().GetOrDefault<AIFacingTarget>().EntityRef);
        // A tree doesn't tell when it no longer fights a target, so a knocked-out one is ignored here.
        const bool isFought = target && !target->Has<Combat::Damages::KnockedOut>();
        // In the first frame after Initialize there is no last place, so the movement is zero and
        // the NPC doesn't turn.
        const Vector3 moved = place - std::exchange(m_lastPlace, place).value_or(place);
        // Without the height, the NPC stays upright when its target stands higher or lower.
        const Vector3 way =
            VectorExtension::SetY(isFought ? WorldTransformComputer::GetWorldPosition(target) - place : moved, 0);
        // The limit is a squared length, so it means 0.001 units. Below it there is no usable
        // direction, and the last wanted one stays. A knocked-out NPC gets no new direction, but
        // finishes the turn it has begun.
        if (way.SqrLength() > 1e-6f && !Entity().Has<Combat::Damages::KnockedOut>())
            m_wanted = Quaternion::LookRotation(way);
        // The turn is remembered here, because an animator overwrites the bone in each frame.
        if (const float angle = Angle(m_turn, m_wanted); angle > 0.01f)
            m_turn = Slerp(m_turn, m_wanted, Get().RotationSpeed * RADIANS_TO_DEGREES * Engine::FrameSeconds() / angle);
        m_hip->SetWorldRotation(m_turn);
    }

    Part<Engine::Object> m_hip{*this, &AIFacingSettings::HipTransform};
    std::optional<Vector3> m_lastPlace;
    // Both are world rotations: the one shown now, and the one it moves toward.
    Quaternion m_turn = Quaternion::IDENTITY, m_wanted = Quaternion::IDENTITY;
};

}

LISTED(AI::AIStateView)
LISTED(AI::AIFacingTargetView)
