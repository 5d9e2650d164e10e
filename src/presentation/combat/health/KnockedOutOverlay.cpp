// The screen of a knocked-out player: stars, the countdown, and the button for the respawn at the base.
#include "core/math/Random.h"
#include "data/combat/Health.h"
#include "data/combat/Revive.h"
#include "data/ui/Elements.h"
#include "data/world/Spawning.h"
#include "engine/tweens/AnimationSequence.h"
#include "net/inputs/Wish.h"
#include "presentation/combat/Controls.h"

namespace Drovix::Combat::Damages {

using namespace CombatViews;
using Drovix::UI::ScreenFade;
using Episodes::Spawning::RespawnTime;
using Revive::BeingRevived;

// Shows a knocked-out player the time left until RespawnTime, then the respawn button, and turns a
// click on it into a Respawn input. The click only sets a flag: OnUpdate sends the input while the
// flag is set, and the removal of KnockedOut clears it. The black fade runs as a routine of its
// own, which owns copies of what it needs. The stars don't depend on the entity: KnockedOutStars
// adds copies, and each copy destroys itself at the end of its life, which makes room for the
// next.
struct KnockedOutOverlaySettings {
    Times::Duration FadeDuration{60};
    AssetReference KnockOutSfx, ReviveSfx, RespawnSfx;
};
FIELDS(KnockedOutOverlaySettings, FadeDuration, KnockOutSfx, ReviveSfx, RespawnSfx)

class KnockedOutOverlayView final : public GameView<KnockedOutOverlaySettings, KnockedOut> {
    void OnAwake() override { Listen(m_respawn->OnClick, this, &KnockedOutOverlayView::Respawn); }

    void OnChanged(GameEntity&, const KnockedOut&) override {
        // A further change of KnockedOut during the same knock-out must not start the animation
        // and the sound again. OnRemoved resets the flag for the next one.
        if (std::exchange(m_isAnimationPlayed, true)) return;
        m_appearance->Play();
        PlaySound(Get().KnockOutSfx);
    }
    void OnRemoved(GameEntity&, Removed<KnockedOut>) override {
        // A knock-out that ends without a click on the button counts as a revival. After a click,
        // the sound is left to Fade.
        if (std::exchange(m_isAnimationPlayed, false) && !m_isRespawning) PlaySound(Get().ReviveSfx);
        // If this stayed true, the next knock-out would send the respawn input without a click.
        m_isRespawning = false;
        m_appearance->Kill();
    }

    void OnUpdate() override {
        const auto* respawn = IsLinked() ? Entity().TryGet<RespawnTime>() : nullptr;
        const Times::Duration left = respawn ? Times::Duration::Between(Now(), respawn->Tick) : Times::Duration{};
        m_timer->Display(left.Ticks > 0);
        // The time left is not enough as a condition: without a RespawnTime, there is nothing to
        // offer yet.
        m_respawnGroup->Display(respawn && left.Ticks <= 0);
        // Rounded up, 2.1 seconds show as 3, and the last second shows as 1 instead of 0.
        if (left.Ticks > 0) m_seconds->SetText(std::to_string(ToInteger<int32_t>(std::ceil(left.Seconds()))));
        // The input goes out until the player is up again: the team may have no place to respawn yet.
        if (m_isRespawning && respawn && m_wish.MustSend(Role(), Entity(), false, Entity().Has<KnockedOut>()))
            CreateInput<Episodes::Spawning::Inputs::Respawn>(Role());
    }

    void Respawn() {
        m_isRespawning = true;
        UIEntity* screen = Role().uI.UniqueEntity<Drovix::UI::ScreenEffectOverlay>();
        // A click while the screen still has a ScreenFade renews the wish, but starts no second
        // fade.
        if (screen && !screen->Has<ScreenFade>()) Engine::LetRun(Fade(EntityHandle(*screen), Get()));
    }

    /// This routine may run longer than the overlay exists.
    static Engine::Routine Fade(EntityHandle<UIEntity> p_screen, KnockedOutOverlaySettings p_settings) {
        p_screen.Get()->Add<ScreenFade>({p_settings.FadeDuration, {0, 0, 0, 1}});
        // The sound comes halfway: in a fade of 2 seconds, after 1 second.
        co_await Engine::Seconds(p_settings.FadeDuration.Seconds() / 2);
        PlaySound(p_settings.RespawnSfx);
        co_await Engine::Seconds(p_settings.FadeDuration.Seconds() / 2);
        // The screen entity may be gone after the waits, so the handle is tested before use.
        if (p_screen) p_screen.Get()->TryRemove<ScreenFade>();
    }

    Part<Engine::AnimationSequence> m_appearance{*this};
    Part<Label> m_seconds{*this, "Seconds"};
    Part<DrovButtonBase> m_respawn{*this, "Respawn"};
    Part<CanvasGroup> m_timer{*this, "Timer"}, m_respawnGroup{*this, "Respawn"};
    bool m_isAnimationPlayed = false, m_isRespawning = false;
    Networking::Wish m_wish;
};

class BeingRevivedView final : public ViewOf<GameEntity, BeingRevived> {
    void OnChanged(GameEntity&, const BeingRevived&) override { Show(true); }
    void OnRemoved(GameEntity&, Removed<BeingRevived>) override { Show(false); }
    void Show(bool p_isRevived) {
        // BeingRevived can change many times during one revival. Only a switch between shown and
        // hidden starts a tween, to an alpha of 1 or 0.
        if (std::exchange(m_wasRevived, p_isRevived) != p_isRevived) TweenAlpha(*m_beingRevived, p_isRevived, 0.125f);
    }
    Part<CanvasGroup> m_beingRevived{*this, "BeingRevived"};
    bool m_wasRevived = false;
};

/// Each Vector2 is a minimum and a maximum.
struct StarSettings {
    Times::Duration FadeDuration;
    Vector2 MoveSpeed{1, 1};  ///< degrees a second
    Vector2 LifeTime{2, 5}, Scale{0.8f, 1.2f}, Radius{0.6f, 0.8f};
};
FIELDS(StarSettings, FadeDuration, MoveSpeed, LifeTime, Scale, Radius)

/// Moves a star around the middle of its parent for a while.
class KnockedOutStarBehaviour final : public Engine::ComponentWith<StarSettings> {
public:
    void Init(float p_angle) {
        m_angle = p_angle;
        m_radius = Draw(Get().Radius);
        Owner().SetLocalRotation(Quaternion::FromAxisAngle(FORWARD, Draw({0, 360})));
        Owner().SetLocalScale(ONE * Draw(Get().Scale));
        const float fade = Get().FadeDuration.Seconds();
        // The life time includes both fades: 3 seconds with fades of 0.5 leave 3 - 2 * 0.5 = 2
        // seconds in between. If the fades need more than the drawn time, the pause is 0 and the
        // star lives for both fades.
        Tween::Sequence()
            .Append(TweenAlpha(*m_group, 1, fade).From(0.f))
            .AppendInterval(std::max(Draw(Get().LifeTime) - 2 * fade, 0.f))
            .Append(TweenAlpha(*m_group, 0, fade))
            .OnComplete([this] { Owner().Destroy(); });
        // Places the star at once, so that it does not wait for its first update at the position
        // of the template.
        OnUpdate();
    }

private:
    static float Draw(Vector2 p_range) { return Random::Float(p_range.X, p_range.Y); }
    void OnUpdate() override {
        // The speed is drawn anew in each frame, so a wide range makes the motion uneven instead
        // of giving each star its own pace.
        m_angle = std::fmod(m_angle + Draw(Get().MoveSpeed) * Engine::FrameSeconds(), 360.f);
        const Vector2 way{std::cos(m_angle * DEGREES_TO_RADIANS), std::sin(m_angle * DEGREES_TO_RADIANS)};
        // The radius is halved because positions count from the middle at 0.5: an angle of 0 and a
        // radius of 0.8 give (0.9, 0.5).
        PlaceAt(*m_rect, Vector2{0.5f, 0.5f} + way * (m_radius / 2));
    }

    Part<RectTransform> m_rect{*this};
    Part<CanvasGroup> m_group{*this};
    float m_angle = 0, m_radius = 0;
};

/// Keeps a ring of copies of its inactive part "Star".
class KnockedOutStars final : public Engine::Component {
    static constexpr size_t COUNT = 8;
    // Puts successive stars far apart: they start at 137.5, 275 and 52.5 degrees, and an angle
    // comes back only after 144 stars.
    static constexpr float GOLDEN_ANGLE = 137.5f;

    void OnUpdate() override {
        // The template is a child too, so 9 children mean 8 copies. At most one star is added per
        // frame, which staggers their fades.
        if (Owner().Children().size() > COUNT) return;
        Object& star = m_star->Clone(&Owner(), "Copy");
        star.SetActive(true);
        m_angle = std::fmod(m_angle + GOLDEN_ANGLE, 360.f);
        PartOf<KnockedOutStarBehaviour>(star, ".").Init(m_angle);
    }
    Part<Object> m_star{*this, "Star"};
    float m_angle = 0;
};

}

LISTED(Combat::Damages::KnockedOutOverlayView)
LISTED(Combat::Damages::BeingRevivedView)
LISTED(Combat::Damages::KnockedOutStarBehaviour)
LISTED(Combat::Damages::KnockedOutStars)
